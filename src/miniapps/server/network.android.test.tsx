/*
 * Sends requests from the gateway through the plugin of an Android phone, with the window's fetch
 * mocked. One run is registered and used for a full answer, for a request stopped half-way and for
 * one after the app is revoked, to see that each ends the way the app has to hear it.
 */
import { expect, test, vi } from 'vitest'
import { playPhone } from '../../../sandbox/shell/page/playPhone.ts'
import type { MiniAppLaunch } from '../records/launch.ts'

// The two modules are imported only after this call, so that they load with the Android phone in
// place; static imports would run before it.
playPhone('android')
const { miniAppNetworkPlugin } = await import('#platform/plugins/miniAppNetwork.ts')
const { MiniAppNetworkGateway } = await import('./MiniAppNetworkGateway.ts')

const networkOrigins = ['https://weather.example.com']
const authorization = {
  ...{ schemaVersion: 1, mode: 'client-direct', appId: 'a', versionId: 'v', launchId: 'l', revision: 1 },
  ...{ permissions: ['network'], networkOrigins, issuedAt: 0, expiresAt: 60_000 },
  ...{ protectedHosts: ['relay.example.com'], protectedAddresses: ['10.0.0.1'] },
}
const launch = {
  ...{ launchId: 'l', app: { id: 'a', revision: 1 }, permissions: ['network'] },
  version: { id: 'v', manifest: { networkOrigins } },
} as unknown as MiniAppLaunch

test('the phone asks an author’s server while the relay allows it', async () => {
  // The set-cookie header is dropped before the app gets the answer, while etag comes through.
  const reply = { status: 200, headers: { etag: '"1"', 'set-cookie': 'a=1' }, body: '9°' }
  const fetched = vi.spyOn(window, 'fetch').mockImplementation(async () => Response.json(reply))
  const gateway = new MiniAppNetworkGateway({
    account: () => 'lin',
    request: async () => ({ authorization }),
    token: () => 'token',
    plugin: miniAppNetworkPlugin(),
  })
  gateway.register(launch)
  const url = `${networkOrigins[0]}/today`
  const send = (signal?: AbortSignal) =>
    gateway.network('a', { launchId: 'l', request: { url, method: 'GET', headers: {} } }, signal)
  expect(await send()).toEqual({ status: 200, headers: { etag: '"1"' }, body: '9°' })

  fetched.mockImplementation(
    (_, init) =>
      new Promise((_, reject) => init?.signal?.addEventListener('abort', () => reject(new Error('gone')))),
  )
  const run = new AbortController()
  const stopped = expect(send(run.signal)).rejects.toMatchObject({ code: 'network_outcome_unknown' })
  // The abort has to wait for the second fetch: before that nothing would have been sent, and the
  // code would be a different one.
  await vi.waitFor(() => expect(fetched).toHaveBeenCalledTimes(2))
  run.abort()
  await stopped

  gateway.revoke('a', 1)
  await expect(send()).rejects.toMatchObject({ code: 'network_not_dispatched' })
  // A phone tells the sandbox of every call that it wouldn't put up with.
  expect(new Set(fetched.mock.calls.map(([address]) => address))).toEqual(new Set(['/sandbox/authors']))
})
