import { createHash, randomBytes } from 'node:crypto'
import type { Account } from '../../core/account.ts'
import { Decline, type SignedInVisit } from '../../core/endpoint.ts'
import { demo } from '../../core/order.ts'
import { stateOf } from '../../core/stateOf.ts'
import { catalogue, type MiniApp } from './catalogue.ts'

/** One run of one app. */
export interface Launch {
  id: string
  nonce: string
  app: MiniApp
  expiresAt: number
}

/** What the relay does about the next questions whether a run may go on. */
export interface AuthorizeTrouble {
  times: number
  ms?: number | undefined
  code?: string | undefined
}

const idleMs = 5 * 60_000

export const newId = (length: number) => randomBytes(length).toString('base64url')

/** What people of the cast have opened; the second of each is a favourite. */
const usedBy: Record<string, readonly string[]> = {
  demo: ['four-in-a-row', 'shopping-list', 'convert-inch'],
  lin: ['city-weather', 'four-in-a-row'],
  chen: ['convert-inch', 'shopping-list', 'little-piano'],
}

/** The small apps as one account has them. */
export class OwnMiniApps {
  readonly favorites: Set<string>
  /** Newest first. */
  recent: string[]
  readonly launches = new Map<string, Launch>()
  /** Apps that may recognise this user. */
  readonly consents = new Set<string>()
  readonly stored = new Map<string, { value: unknown; revision: number }>()
  /** Those the user has made, with their secrets. */
  readonly secrets = new Map<string, string>()
  /** Apps that were taken back for this account, or came back since, by their ids. */
  readonly #standing = new Map<string, { revision: number; revoked: MiniApp['revoked'] }>()
  readonly troubles: AuthorizeTrouble[] = []

  constructor(readonly account: Account) {
    this.recent = [...(usedBy[account.name] ?? [])]
    this.favorites = new Set(this.recent.slice(1, 2))
    if (account.name === demo.username)
      for (const id of ['shopping-list', 'four-in-a-row']) this.secrets.set(id, newId(30))
  }

  standingOf({ id, revoked }: MiniApp) {
    return this.#standing.get(id) ?? { revision: 1, revoked }
  }

  /** A revision that was taken back never counts again; whoever lets the app back in gives it a new one. */
  setStanding(app: MiniApp, revoked: MiniApp['revoked']) {
    const { revision } = this.standingOf(app)
    this.#standing.set(app.id, { revision: revoked ? revision : revision + 1, revoked })
  }

  launch(app: MiniApp, now: number) {
    const launch = { id: newId(12), nonce: newId(32), app, expiresAt: now + idleMs }
    this.launches.set(launch.id, launch)
    this.recent = [app.id, ...this.recent.filter((id) => id !== app.id)]
    return launch
  }

  /** Whoever still asks for a run keeps it alive. */
  keepAlive(launch: Launch, now: number) {
    launch.expiresAt = now + idleMs
    return { expiresAt: launch.expiresAt }
  }

  /** The number by which an app knows this user; another app has another one. */
  playerIdIn = (app: MiniApp) =>
    createHash('sha256').update(`${app.id} ${this.account.name}`).digest('base64url').slice(0, 20)
}

export const ownMiniAppsOf = stateOf((account: Account) => new OwnMiniApps(account))

export const findApp = (id: string) => catalogue.find((app) => app.id === id)

type AppVisit = Pick<SignedInVisit, 'account' | 'path' | 'say' | 'world'>

export function appIn({ path, say }: Pick<AppVisit, 'path' | 'say'>) {
  const app = findApp(path.app ?? '')
  if (!app) throw new Decline(404, say('没有这个小程序', 'There is no such mini app'))
  return app
}

/** Refuses an app that was taken back. */
export function expectAllowed(own: OwnMiniApps, app: MiniApp) {
  const { revoked } = own.standingOf(app)
  if (revoked) throw new Decline(410, `Miniapp ${revoked}`, `miniapp_${revoked}`)
}

/** The run that a request belongs to. One that has ended is refused; one of another app is this app's fault. */
export function runIn(visit: AppVisit, launchId: string) {
  const own = ownMiniAppsOf(visit.account)
  const app = appIn(visit)
  const launch = own.launches.get(launchId)
  expectAllowed(own, app)
  if (launch?.app !== app || launch.expiresAt < visit.world.clock.now())
    throw new Decline(410, 'Miniapp session expired', 'session_expired')
  return { own, app, launch }
}
