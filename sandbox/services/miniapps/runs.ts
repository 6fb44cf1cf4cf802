/*
 * Serves the life of a mini app run, from opening it to closing it. Launching puts the run into
 * the account's state; renewing, authorizing, login, giving consent and storage find it again
 * through runIn, which checks the app, its standing and the expiry. Renewing and authorizing push
 * that expiry out, while login and storage leave it alone.
 */
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { anything, count, object, oneOf, type Reader, record, ShapeError, text } from '../../core/shape.ts'
import type { MiniApp, Permission } from './catalogue.ts'
import { appRow, manifestOf, versionIdOf } from './rows.ts'
import { type AuthorizeTrouble, appIn, expectAllowed, newId, ownMiniAppsOf, runIn } from './state.ts'

/**
 * An authorization holds for one minute, a run for five idle ones, so an app that asks again each
 * time also keeps its run alive.
 */
const validMs = 60_000

/** What no app's request may reach: the relay itself, and whatever stands in a home. */
const protection = {
  protectedHosts: ['relay.example.com', 'accounts.example.com'],
  protectedAddresses: ['127.0.0.1', '10.0.0.1', '192.168.1.1', '::1', 'fe80::1'],
}

const launchOf = (visit: SignedInVisit) => runIn(visit, visit.path.launch ?? '')

/** Hinders this question whether a run may go on, if somebody has ordered that. */
async function sufferTrouble({ world }: SignedInVisit, troubles: readonly AuthorizeTrouble[]) {
  // The test itself counts down and find stops at the first entry with something left, so troubles
  // are used up in order: with times 2 and then 1, two questions meet the first entry and the
  // third meets the second.
  const trouble = troubles.find((one) => one.times-- > 0)
  if (trouble?.ms) await world.clock.wait(trouble.ms)
  if (trouble?.code) throw new Decline(410, 'Not authorized', trouble.code)
}

const forRun = object({ launchId: text })

const storageRequest: Reader<StorageRequest> = (value, name) => {
  const { op } = record(value, name)
  const shape = { launchId: text, key: text, op: oneOf('get', 'set', 'delete') }
  if (op === 'get') return object(shape)(value, name)
  const change = { ...shape, expectedRevision: count }
  if (op === 'delete') return object(change)(value, name)
  // Looks for the key itself, so null counts as a value and only a set without one is refused
  // here.
  if (!('value' in record(value, name))) throw new ShapeError(`${name}.value is missing`)
  return object({ ...change, value: anything })(value, name)
}

interface StorageRequest {
  launchId: string
  key: string
  op: 'get' | 'set' | 'delete'
  expectedRevision?: number
  value?: unknown
}

/**
 * Compared with the length of the JSON text, so quotes count too: a plain string without escapes
 * may have 65,534 characters.
 */
const mostStored = 64 * 1024

/** What becomes of an app from the moment it is opened. */
export const miniAppRunEndpoints: Endpoints = {
  'POST /app/miniapps/:app/launch': signedIn({}, (visit) => {
    const own = ownMiniAppsOf(visit.account)
    const app = appIn(visit)
    // Must precede the launch, or a revoked app would get a run and move to the front of the
    // recent apps.
    expectAllowed(own, app)
    const { id, nonce, expiresAt } = own.launch(app, visit.world.clock.now())
    return {
      launchId: id,
      bridgeNonce: nonce,
      entryUrl: `/app/miniapp-runtime/${app.id}/index.html?nonce=${nonce}`,
      app: appRow(app, own),
      version: { id: versionIdOf(app), manifest: manifestOf(app) },
      permissions: app.permissions ?? [],
      expiresAt,
      loginConsented: own.consents.has(app.id),
    }
  }),

  'DELETE /app/miniapps/:app/launch/:launch': signedIn({}, ({ account, path }) => {
    // Deleting an unknown or already closed run changes nothing, so closing can be repeated.
    ownMiniAppsOf(account).launches.delete(path.launch ?? '')
    return {}
  }),

  'POST /app/miniapps/:app/launch/:launch/renew': signedIn({}, (visit) => {
    const { own, launch } = launchOf(visit)
    return own.keepAlive(launch, visit.world.clock.now())
  }),

  'POST /app/miniapps/:app/launch/:launch/authorize': signedIn({}, async (visit) => {
    // Comes before the lookup, so a refusal leaves the expiry untouched, and after a wait the run
    // is judged by the clock as it then stands.
    await sufferTrouble(visit, ownMiniAppsOf(visit.account).troubles)
    const { own, app, launch } = launchOf(visit)
    const now = visit.world.clock.now()
    own.keepAlive(launch, now)
    const { permissions = [], origins = [] } = app
    return {
      authorization: {
        ...{ schemaVersion: 1, mode: 'client-direct' },
        ...{ appId: app.id, versionId: versionIdOf(app), launchId: launch.id },
        ...{ revision: own.standingOf(app).revision, permissions, networkOrigins: origins },
        ...{ issuedAt: now, expiresAt: now + validMs },
        ...(permissions.includes('network') && protection),
      },
    }
  }),

  'POST /app/miniapps/:app/login': signedIn({ body: forRun }, (visit) => {
    const { own, app } = runIn(visit, visit.body.launchId)
    expectPermission(app, 'login')
    // Consent belongs to the app, not to the run, so it outlasts the launch until it is withdrawn.
    if (!own.consents.has(app.id))
      throw new Decline(403, 'The user has not agreed yet', 'login_consent_required')
    return { code: newId(18), expiresAt: visit.world.clock.now() + 5 * 60_000 }
  }),
  'POST /app/miniapps/:app/login/consent': signedIn({ body: forRun }, (visit) => {
    const { own, app } = runIn(visit, visit.body.launchId)
    own.consents.add(app.id)
    return {}
  }),
  'DELETE /app/miniapps/:app/login/consent': signedIn({}, (visit) => {
    ownMiniAppsOf(visit.account).consents.delete(appIn(visit).id)
    return {}
  }),

  'POST /app/miniapps/:app/storage': signedIn({ body: storageRequest }, (visit) => {
    const { launchId, key, op, expectedRevision, value } = visit.body
    const { own, app } = runIn(visit, launchId)
    expectPermission(app, 'storage')
    const place = `${app.id} ${key}`
    // A key that was never set, or was deleted, has revision 0, so the first set must expect 0.
    const { revision, ...stored } = own.stored.get(place) ?? { revision: 0 }
    if (op === 'get') return { key, revision, ...stored }
    // Keeps one writer from overwriting another: if two have read revision 3, the first set stores
    // 4 and the second, still expecting 3, is refused and told 4.
    if (expectedRevision !== revision)
      throw new Decline(409, 'The value has changed meanwhile', 'storage_conflict', { revision })
    // A delete carries no value, and JSON.stringify(undefined) gives no string to measure, hence
    // the null.
    if (JSON.stringify(value ?? null).length > mostStored)
      throw new Decline(413, 'The value is too long', 'storage_full')
    if (op === 'delete') own.stored.delete(place)
    else own.stored.set(place, { value, revision: revision + 1 })
    return { key, revision: op === 'delete' ? 0 : revision + 1 }
  }),
}

/** The phone itself has to keep apps from what they may not do. */
export function expectPermission({ id, permissions = [] }: MiniApp, wanted: Permission) {
  if (!permissions.includes(wanted)) throw new ShapeError(`${id} may not use ${wanted}`)
}
