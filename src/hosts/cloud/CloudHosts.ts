import { type Clock, systemClock } from '#platform/clock.ts'
import type { Changes } from '#relay/changes.ts'
import type { CloudHostRow } from '#relay/cloud/discovery.ts'
import { definedFields } from '#shared/definedFields.ts'
import { Listeners } from '#shared/Listeners.ts'

const pollMs = 30_000
/** How soon after a loss to look again; each further look takes twice as long. */
const lookAgainMs = 1500

export interface CloudHostList {
  /** Those that can be opened, or could be a moment ago. */
  hosts: readonly CloudHostRow[]
  /** The devices of all that the relay lists, also of those that rest. Nothing until it has told. */
  listed?: readonly string[]
  /** The relay has told, or failed to. */
  isKnown: boolean
  /** Why they couldn't be asked for. */
  error?: string
}

/** What the list needs of the app-wide controller. */
interface CloudController {
  cloudModuleHosts(): Promise<unknown>
  readonly cloud: {
    readonly hosts: readonly CloudHostRow[]
    readonly listed: ReadonlyMap<string, { ready: boolean }> | undefined
    /** Another one for each account and relay; empty while signed out. */
    moduleOwnerKey(): string
  }
  readonly changes: Pick<Changes, 'subscribe'>
}

/** The user's assistants in the cloud, asked for again and again while somebody looks. */
export class CloudHosts {
  #list: CloudHostList = { hosts: [], isKnown: false }
  #outcome: { owner: string; error?: string } | undefined
  #asking = ''
  /** They have changed since that began. */
  #isOutdated = false
  #waitMs = lookAgainMs
  #cancelLook: (() => void) | undefined
  readonly #listeners = new Listeners()
  readonly subscribe = this.#listeners.add

  constructor(
    private readonly ctl: CloudController,
    private readonly clock: Clock = systemClock,
    private readonly page: EventTarget & { readonly hidden: boolean } = document,
  ) {}

  snapshot = () => this.#list

  /** Keeps the list up to date; the answer ends it. */
  start() {
    const stops = [this.ctl.changes.subscribe(this.#follow), this.clock.every(pollMs, this.#poll)]
    this.page.addEventListener('visibilitychange', this.load)
    this.load()
    return () => {
      this.page.removeEventListener('visibilitychange', this.load)
      this.#stopLooking()
      for (const stop of stops) stop()
    }
  }

  #poll = () => {
    // One that comes back only to be lost again mustn't be looked for every moment.
    if (!this.#isIncomplete()) this.#waitMs = lookAgainMs
    this.load()
  }

  /** Asks for them now, unless that is under way or nobody looks. */
  load = () => {
    const owner = this.ctl.cloud.moduleOwnerKey()
    if (!owner || owner === this.#asking || this.page.hidden) return
    this.#asking = owner
    this.ctl.cloudModuleHosts().then(
      () => this.#answered({ owner }),
      (error) => this.#answered({ owner, error: error instanceof Error ? error.message : String(error) }),
    )
  }

  /** Asks for them when somebody knows that they have changed: an answer that is under way may not. */
  reload = () => {
    this.#isOutdated = this.#asking !== ''
    this.load()
  }

  #answered(outcome: { owner: string; error?: string }) {
    if (this.#asking === outcome.owner) this.#asking = ''
    if (this.ctl.cloud.moduleOwnerKey() === outcome.owner) this.#outcome = outcome
    this.#follow()
    if (!this.#isOutdated || this.#asking) return
    this.#isOutdated = false
    this.load()
  }

  /** Most outages are over in a moment. */
  #lookAgain() {
    if (this.#cancelLook || this.#waitMs > pollMs) return
    this.#cancelLook = this.clock.after(this.#waitMs, () => {
      this.#cancelLook = undefined
      this.#waitMs *= 2
      this.load()
    })
  }

  #stopLooking() {
    this.#cancelLook?.()
    this.#cancelLook = undefined
  }

  /** One that is ready may be missing: a refused session takes the way to it. */
  #isIncomplete = () => {
    const { hosts, listed } = this.ctl.cloud
    const isThere = (device: string) => hosts.some((host) => host.device === device && host.online)
    return (
      this.#outcome?.error !== undefined ||
      listed === undefined ||
      hosts.some(({ online }) => !online) ||
      [...listed].some(([device, { ready }]) => ready && !isThere(device))
    )
  }

  #follow = () => {
    const owner = this.ctl.cloud.moduleOwnerKey()
    const outcome = this.#outcome?.owner === owner ? this.#outcome : undefined
    if (!outcome) this.load()
    // What was known before the sign-in was renewed stands until the next answer.
    const { hosts } = this.ctl.cloud
    const listed = this.ctl.cloud.listed && [...this.ctl.cloud.listed.keys()]
    const list: CloudHostList = outcome
      ? definedFields({ hosts, listed, isKnown: true, error: outcome.error })
      : { ...this.#list, ...(listed && { listed }) }
    if (outcome && this.#isIncomplete()) this.#lookAgain()
    else this.#stopLooking()
    if (JSON.stringify(list) === JSON.stringify(this.#list)) return
    this.#list = list
    this.#listeners.tell()
  }
}
