/*
 * Supplies a fixed listing, a launch of it and an authorization to go with it, plus a fake client
 * that answers from a session and records the name of each method called. The authorization takes
 * its permissions and version from the launch passed in, but its app and launch ids from the
 * constants here, so a session with other ids won't match it.
 */
import type { RuntimeAuthorization } from '../records/authorization.ts'
import type { MiniAppLaunch } from '../records/launch.ts'
import type { MiniAppListing } from '../records/listing.ts'
import type { MiniAppClient } from '../server/MiniAppClient.ts'

export const app: MiniAppListing = { id: 'shopping-list', name: '购物清单', favorite: false, available: true }

export const launch: MiniAppLaunch = {
  launchId: 'launch-1',
  bridgeNonce: 'n'.repeat(32),
  entryUrl: 'https://relay.example.com/app/miniapp-runtime/shopping-list/index.html',
  app: { id: app.id, revision: 3 },
  version: { id: 'v1', manifest: { canvas: { shortSide: 360, longSide: 640 } } },
  permissions: [],
  expiresAt: 0,
}

/** The relay's word that this launch may go on, for as long as it can. */
export const authorization = ({ permissions, version }: MiniAppLaunch): RuntimeAuthorization => ({
  schemaVersion: 1,
  mode: 'client-direct',
  appId: app.id,
  versionId: version.id,
  launchId: launch.launchId,
  revision: 3,
  permissions: permissions as RuntimeAuthorization['permissions'],
  networkOrigins: permissions.includes('network') ? version.manifest.networkOrigins! : [],
  issuedAt: 0,
  expiresAt: 60_000,
})

/** A client that knows how to launch and to authorize, and notes all that it is asked for. */
export function noteClient(session: MiniAppLaunch, answers: Partial<MiniAppClient> = {}) {
  const calls: string[] = []
  const usual: Partial<MiniAppClient> = {
    launch: async () => session,
    authorize: async () => authorization(session),
    login: async () => ({ code: 'once' }),
    loginConsent: async () => {},
    favorite: async () => {},
    release: async () => {},
    revokeLogin: async () => {},
  }
  const all = { ...usual, ...answers } as Record<string, (...args: unknown[]) => unknown>
  const client = new Proxy(
    {},
    {
      // Each property read yields a function, and only calling it is recorded. A name without an
      // answer is noted first and then throws a TypeError; that goes for `then` too, so awaiting
      // the client itself would reject.
      get:
        (_, name: string) =>
        (...args: unknown[]) => {
          calls.push(name)
          return all[name]!(...args)
        },
    },
  ) as MiniAppClient
  return { client, calls }
}
