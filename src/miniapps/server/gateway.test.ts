/*
 * Tests MiniAppNetworkGateway with a mocked phone plugin and a clock that is moved by hand. A run
 * is registered first; a request then asks the relay for an authorization, has the phone install
 * it, and only then goes out through the plugin. The tests break this path at each stage and check
 * which failure the app hears: one that says nothing was sent, or one that leaves the outcome
 * open.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import type { MiniAppNetworkPlugin } from '#platform/plugins/miniAppNetwork.ts'
import type { MiniAppLaunch } from '../records/launch.ts'
import { MiniAppError } from '../records/MiniAppError.ts'
import { MiniAppClient } from './MiniAppClient.ts'
import { MiniAppNetworkGateway } from './MiniAppNetworkGateway.ts'

const origins = ['https://a.example.com', 'https://b.example.com']
const launch = {
  ...{ launchId: 'l', app: { id: 'a', revision: 3 }, permissions: ['network'] },
  version: { id: 'v', manifest: { networkOrigins: origins } },
} as unknown as MiniAppLaunch

/**
 * The origins stand in reverse compared with the launch, and requests still go out: their order
 * doesn't count, only which ones there are.
 */
const authorization = {
  ...{ schemaVersion: 1, mode: 'client-direct', appId: 'a', versionId: 'v', launchId: 'l', revision: 3 },
  ...{ permissions: ['network'], networkOrigins: [...origins].reverse(), issuedAt: 0, expiresAt: 60_000 },
  ...{ protectedHosts: ['relay.example.com'], protectedAddresses: ['10.0.0.1'] },
}

const request = { url: 'https://a.example.com/x', method: 'GET', headers: {} } as const
const receipt = { status: 200, headers: {}, body: 'fine' }
const unknown = { code: 'network_outcome_unknown' }
const notSent = { code: 'network_not_dispatched' }

/**
 * Wires a client to a gateway whose surroundings a test can change: ask plays the relay, plugin
 * the phone. Unless told otherwise everything succeeds, with token-0 as the signed-in token.
 */
function openGateway({ plugin: hasPlugin = true } = {}) {
  const clock = new ManualClock()
  const plugin = {
    install: vi.fn(async (_: Parameters<MiniAppNetworkPlugin['install']>[0]): Promise<unknown> => undefined),
    request: vi.fn(async (_: Parameters<MiniAppNetworkPlugin['request']>[0]): Promise<unknown> => receipt),
    cancel: vi.fn(async () => {}),
    release: vi.fn(async () => {}),
    revoke: vi.fn(async () => {}),
  }
  const ask = vi.fn(async (): Promise<Record<string, unknown>> => ({ authorization }))
  const token = vi.fn((): string | undefined => 'token-0')
  const gateway = new MiniAppNetworkGateway({
    ...{ account: () => 'lin', request: ask, token, clock },
    plugin: hasPlugin ? plugin : undefined,
  })
  const client = new MiniAppClient(ask, gateway.network)
  const send = (change: object = {}, signal?: AbortSignal) =>
    client.network('a', { launchId: 'l', request: { ...request, ...change } }, signal)
  return { ask, clock, gateway, plugin, send, token }
}

test('a request goes out once, under a word of the relay that is still good', async () => {
  const { ask, clock, gateway, plugin, send } = openGateway()
  gateway.register(launch)
  // The relay takes 500 ms to answer, and the wait counts against the authorization: 60,000 - 500
  // leaves a lifetime of 59,500 ms.
  ask.mockImplementation(async () => {
    await clock.advance(500)
    return { authorization }
  })
  expect(await send()).toEqual(receipt)
  const [installed] = plugin.install.mock.calls[0]!
  expect(installed).toMatchObject({ account: 'lin', lifetimeMs: 59_500, blockedCredentials: ['token-0'] })
  expect(plugin.request.mock.calls).toMatchObject([
    [{ scopeId: installed.scopeId, appId: 'a', launchId: 'l', request }],
  ])
})

// An older revision, another version or one more origin than the launch has is refused just like
// an unreadable answer: with 403, and before anything is installed.
test.each([
  ['of an older revision', { revision: 2 }],
  ['for another version', { versionId: 'w' }],
  ['for a server more', { networkOrigins: [...origins, 'https://c.example.com'] }],
  [
    'without the network',
    { permissions: [], networkOrigins: [], protectedHosts: undefined, protectedAddresses: undefined },
  ],
  ['that nobody can read', { mode: 'relay' }],
])('an authorization %s lets nothing out', async (_, change) => {
  const { ask, gateway, plugin, send } = openGateway()
  gateway.register(launch)
  ask.mockResolvedValue({ authorization: { ...authorization, ...change } })
  await expect(send()).rejects.toMatchObject({ ...notSent, status: 403 })
  expect(plugin.install).not.toHaveBeenCalled()
})

test('a word of the relay that took too long to come lets nothing out', async () => {
  const { ask, clock, gateway, plugin, send } = openGateway()
  gateway.register(launch)
  ask.mockImplementation(async () => {
    // The wait uses up the whole 60,000 ms between issuedAt and expiresAt, so no lifetime is left
    // to install.
    await clock.advance(60_000)
    return { authorization }
  })
  await expect(send()).rejects.toMatchObject({ ...notSent, status: 403 })
  expect(plugin.install).not.toHaveBeenCalled()
})

test('what the user has signed in with lately leaves with no app', async () => {
  const { gateway, plugin, send, token } = openGateway()
  gateway.register(launch)
  const post = (body: string) => send({ method: 'POST', body })
  await expect(post('my token-0')).rejects.toThrow('Tovra credentials cannot be sent to author backends')
  // Eight newer tokens follow token-0. After them token-1 is still held back but token-0 may go
  // out, so the last eight are remembered.
  for (let at = 1; at <= 8; at++) {
    token.mockReturnValue(`token-${at}`)
    await send()
  }
  await expect(post('my token-1')).rejects.toMatchObject(notSent)
  await post('my token-0')
  expect(plugin.request).toHaveBeenCalledTimes(9)
})

test('an app that is taken back is cut off, and stays so for that revision', async () => {
  const { gateway, plugin, send } = openGateway()
  gateway.register(launch)
  // This run of the same app has revision 4, so revoking revision 3 must leave it alone: only
  // launch l is released.
  gateway.register({ ...launch, launchId: 'newer', app: { id: 'a', revision: 4 } })
  // The app is revoked while its request is under way. The request may have reached the server by
  // then, so the outcome is unknown rather than not sent.
  plugin.request.mockImplementation(async () => {
    gateway.revoke('a', 3)
    return receipt
  })
  await expect(send()).rejects.toMatchObject({
    ...unknown,
    message: expect.stringContaining('Runtime ended'),
  })
  expect(plugin.cancel).toHaveBeenCalledTimes(1)
  expect(plugin.release.mock.calls).toMatchObject([[{ launchId: 'l' }]])
  gateway.register(launch)
  await expect(send()).rejects.toMatchObject(notSent)
})

test('a word of the relay counts no more once there was one for a newer revision', async () => {
  const { ask, gateway, send } = openGateway()
  gateway.register(launch)
  // The first answer is for revision 4, newer than the launch, and is accepted. From then on
  // revision 3 is outdated, so the usual answer is refused.
  ask.mockResolvedValueOnce({ authorization: { ...authorization, revision: 4 } })
  await send()
  await expect(send()).rejects.toMatchObject(notSent)
})

test('a run that ends while the phone makes ready sends nothing, and leaves nothing behind', async () => {
  const { gateway, plugin, send } = openGateway()
  const end = gateway.register(launch)
  // The run ends in the middle of install, which still succeeds, so the gateway has to look again
  // before it sends.
  plugin.install.mockImplementation(async () => end())
  await expect(send()).rejects.toMatchObject({ ...notSent, status: 403 })
  expect(plugin.request).not.toHaveBeenCalled()
  // What was made ready after the end has to go, too.
  expect(plugin.release).toHaveBeenCalledTimes(2)
})

test('whoever stops a request hears whether it may have been sent', async () => {
  const { ask, gateway, plugin, send } = openGateway()
  gateway.register(launch)
  const early = new AbortController()
  // The signal is aborted while the relay is still being asked, before the phone has anything, so
  // the failure can say that nothing was sent.
  ask.mockImplementationOnce(async () => {
    early.abort()
    return { authorization }
  })
  await expect(send({}, early.signal)).rejects.toMatchObject(notSent)
  expect(plugin.install).not.toHaveBeenCalled()

  const late = new AbortController()
  // This request stays open until cancel is called, and it is cancel that makes it fail.
  plugin.request.mockImplementation(
    () =>
      new Promise((_, reject) =>
        plugin.cancel.mockImplementation(async () => reject(new Error('cancelled'))),
      ),
  )
  const running = send({}, late.signal)
  const ended = expect(running).rejects.toMatchObject({ ...unknown, message: 'cancelled' })
  // Lets the request get as far as the plugin first; an abort before that would count as not sent.
  await settled()
  late.abort()
  await ended
})

// Up to the installation, a failure without a code of its own means that nothing was sent. From
// the request on it means an unknown outcome, unless the phone itself says network_not_dispatched.
test.each([
  [
    'the phone refuses to send',
    { install: { code: 'network_unsupported', message: 'old' } },
    { code: 'network_unsupported', message: 'old' },
  ],
  ['the phone says nothing sensible', { install: {} }, notSent],
  ['the line breaks', { request: { data: { status: 502 } } }, { ...unknown, status: 502 }],
  ['the name is not found', { request: notSent }, notSent],
])('when %s, the app hears so', async (_, failures, failure) => {
  const { gateway, plugin, send } = openGateway()
  gateway.register(launch)
  for (const [name, error] of Object.entries(failures)) plugin[name as 'install'].mockRejectedValue(error)
  await expect(send()).rejects.toMatchObject(failure)
})

test('an answer that is none may still have changed something', async () => {
  const { gateway, plugin, send } = openGateway()
  gateway.register(launch)
  // The status alone isn't a whole receipt, but the request has gone out, so the app must not take
  // it for unsent.
  plugin.request.mockResolvedValue({ status: 200 })
  await expect(send()).rejects.toMatchObject(unknown)
})

test('a failed question to the relay has sent nothing', async () => {
  const { ask, gateway, send } = openGateway()
  gateway.register(launch)
  // The relay's message and status are kept, while the code busy gives way to
  // network_not_dispatched.
  ask.mockRejectedValue(new MiniAppError('Busy', 'busy', 503))
  await expect(send()).rejects.toMatchObject({ ...notSent, message: 'Busy', status: 503 })
})

test('without a run, a permission or a phone nobody is asked', async () => {
  const { ask, gateway, plugin, send } = openGateway()
  await expect(send()).rejects.toMatchObject({ ...notSent, status: 403 })
  gateway.register({ ...launch, permissions: ['storage'] })
  await expect(send()).rejects.toMatchObject(notSent)
  const end = gateway.register(launch)
  // Launch l belongs to app a, so app b can't use it even while it is running.
  await expect(gateway.network('b', { launchId: 'l', request })).rejects.toMatchObject(notSent)
  end()
  await expect(send()).rejects.toMatchObject(notSent)
  gateway.dispose()
  expect(() => gateway.register(launch)).toThrow('no longer authorized')
  expect(plugin.release).toHaveBeenLastCalledWith({ scopeId: expect.any(String) })
  await expect(openGateway({ plugin: false }).send()).rejects.toMatchObject({ code: 'network_unsupported' })
  expect(ask).not.toHaveBeenCalled()
})
