/*
 * Runs MiniAppClient and MiniAppRestProxy, partly against a sandbox relay with an account signed
 * in there and partly against hand-made answers. Calls go from the client through the proxy's
 * request to the sign-in's ask, and failures come back as errors, many with a code and a status.
 * The sandbox tests follow whole courses such as launch, consent and release; the tables pin down
 * which paths, answers and launches are refused.
 */
import { expect, test, vi } from 'vitest'
import { signedInTo } from '#relay/http/SignedIn.ts'
import { testPhone } from '#relay/testPhone.ts'
import { miniAppShareUri } from '#shared/miniapps/share.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { MiniAppError } from '../records/MiniAppError.ts'
import { MiniAppClient } from './MiniAppClient.ts'
import { MiniAppRestProxy } from './MiniAppRestProxy.ts'

const relay = testPhone(startSandbox)

/**
 * Each call signs in a new account, so favourites and recent apps of one test don't show in
 * another; order sends the sandbox commands for just that account.
 */
async function openPhone() {
  const account = relay.newAccount()
  const signIn = signedInTo(await relay.signIn(account))
  const proxy = new MiniAppRestProxy(signIn)
  const order = (fields: object) => relay.sandbox.control({ account: account.username, ...fields } as never)
  return { client: new MiniAppClient(proxy.request), order, proxy, signIn }
}

test('the directory is found, searched and paged through, whatever is typed', async () => {
  const { client } = await openPhone()
  const first = await client.list('store')
  expect(first.apps).toHaveLength(40)
  const second = await client.list('store', '', first.nextCursor)
  const names = [...first.apps, ...second.apps].map(({ id }) => id)
  expect(new Set(names).size).toBe(names.length)
  expect(await client.list('store', 'a..b')).toEqual({ apps: [] })
  const [found] = (await client.list('store', '四子')).apps
  expect(found).toMatchObject({ id: 'four-in-a-row', orientation: 'auto', canvas: { shortSide: 390 } })
  expect(miniAppShareUri({ appId: found!.id })).toContain(found!.id)

  await client.favorite('four-in-a-row', true)
  expect((await client.list('favorites')).apps).toMatchObject([{ id: 'four-in-a-row', favorite: true }])
  await client.favorite('four-in-a-row', false)
  expect(await client.list('favorites')).toEqual({ apps: [] })
})

test('a favourite whose answer got lost is one', async () => {
  const { proxy } = await openPhone()
  // The relay gets each call, but the answer to one with a method is thrown away afterwards. Reads
  // still work, so the client has a way to find out that the favourite was set.
  const client = new MiniAppClient(async (path, options) => {
    const answer = await proxy.request(path, options)
    if (options?.method) throw new TypeError('Failed to fetch')
    return answer
  })
  await client.favorite('four-in-a-row', true)
  expect((await client.list('favorites')).apps).toMatchObject([{ id: 'four-in-a-row' }])
  // Here the reads fail as well, so nothing can confirm the change and the failure has to come
  // through.
  const unreachable = new MiniAppClient(() => Promise.reject(new TypeError('Failed to fetch')))
  await expect(unreachable.favorite('four-in-a-row', false)).rejects.toThrow('Failed to fetch')
})

test('a consent is taken back though the answer got lost', async () => {
  const lost = new TypeError('Failed to fetch')
  // Only the first call fails and the later ones answer with an empty object, so revokeLogin can
  // succeed here only by asking again; once each call fails, it rejects.
  const request = vi.fn(async () => ({})).mockRejectedValueOnce(lost)
  await new MiniAppClient(request).revokeLogin('do-you-know-me')
  request.mockRejectedValue(lost)
  await expect(new MiniAppClient(request).revokeLogin('do-you-know-me')).rejects.toThrow('Failed to fetch')
})

test('an app is launched, kept alive, and lets its user sign in once they have agreed', async () => {
  const { client, signIn } = await openPhone()
  const id = 'do-you-know-me'
  const { launchId, entryUrl, permissions, loginConsented } = await client.launch(id)
  expect({ permissions, loginConsented }).toEqual({ permissions: ['login'], loginConsented: false })
  expect(new URL(entryUrl).origin).toBe(new URL(signIn.ctl.httpAuth()!.base).origin)
  expect(await client.authorize(id, launchId)).toMatchObject({ launchId, permissions: ['login'] })
  // Signing in needs the consent first: the same call with the same launch gives 403 here and a
  // code after loginConsent.
  await expect(client.login(id, launchId)).rejects.toMatchObject({
    code: 'login_consent_required',
    status: 403,
  })
  await client.loginConsent(id, launchId)
  expect(await client.login(id, launchId)).toMatchObject({ code: expect.any(String) })
  await client.release(id, launchId)
  // A released launch is refused with 410, yet its app stays among the recent ones.
  await expect(client.authorize(id, launchId)).rejects.toMatchObject({ code: 'session_expired', status: 410 })
  expect((await client.recent()).apps).toMatchObject([{ id }])
})

test('a secret is shown to the author of an app only, and ends when it is changed', async () => {
  const { client, order } = await openPhone()
  await expect(client.credentials('shopping-list')).rejects.toMatchObject({ status: 403 })
  order({ action: 'miniAppAuthor' })
  const { appSecret } = await client.credentials('shopping-list')
  const changed = await client.rotateCredentials('shopping-list')
  expect(changed.appSecret).not.toBe(appSecret)
  expect(await client.credentials('shopping-list')).toEqual(changed)
})

test('an app that was taken back says why', async () => {
  const { client } = await openPhone()
  await expect(client.launch('lucky-wheel')).rejects.toMatchObject({ code: 'miniapp_banned' })
  await expect(client.get('old-almanac')).rejects.toMatchObject({ status: 404 })
})

test.each([
  ['/app/miniapps', true],
  ['/app/miniapps?query=a..b', true],
  ['/app/miniapps/abc/networks', true],
  ['/app/miniappsx', false],
  ['/account/me', false],
  ['/app/miniapps/../account', false],
  ['/app/miniapps/abc/network?x=1', false],
])('the way to the relay leads to its small apps only: %s', async (path, isAllowed) => {
  // The outcome of the request is ignored; what counts is whether ask was reached, since a refused
  // path has to stop before it. Dots in a query such as a..b are fine, dots that climb out of the
  // path are not.
  const ask = vi.fn(async () => ({ ok: {} }))
  const ctl = { httpAuth: () => ({ base: 'https://relay.example.com', token: 'a' }) }
  const { request } = new MiniAppRestProxy({ ask, ctl } as never)
  await request(path).catch(() => {})
  expect(ask).toHaveBeenCalledTimes(isAllowed ? 1 : 0)
})

/**
 * The base has a path of its own, /cn, but an address that starts with a slash is resolved from
 * the root of the host, so the icon below comes back without /cn.
 */
const ctl = { httpAuth: () => ({ base: 'https://relay.example.com/cn', token: 'a' }) }
const answering = (answer: object) => new MiniAppRestProxy({ ask: async () => answer, ctl } as never)

// Each row gives what ask returns and what the proxy has to throw: the relay's own words win when
// the body has them, otherwise the status makes the message, as in HTTP 500. An error with status
// 200 stands for an answer that was no JSON.
test.each([
  [
    'its own words',
    { error: 'x', status: 404, body: { error: 'Gone', code: 'gone' } },
    { message: 'Gone', code: 'gone', status: 404 },
  ],
  ['no words', { error: 'x', status: 500 }, { message: 'HTTP 500', code: 'request_failed', status: 500 }],
  [
    'no JSON',
    { error: 'x', status: 200 },
    { message: 'Invalid mini app response', code: 'invalid_response' },
  ],
  [
    'an icon from elsewhere',
    { ok: { apps: [{ iconUrl: 'https://evil.example/app/miniapps/a.png' }] } },
    { message: 'Invalid miniapp resource' },
  ],
  ['a page of its own', { ok: { entryUrl: '/account' } }, { message: 'Invalid miniapp resource' }],
])('a relay that answers with %s', async (_, answer, failure) => {
  await expect(answering(answer).request('/app/miniapps')).rejects.toMatchObject(failure)
})

test('an answer without content is one, and addresses come back whole', async () => {
  // A 204 reaches the proxy as an error, too, yet it has to turn into an empty object.
  expect(await answering({ error: 'x', status: 204 }).request('/app/miniapps/a/favorite')).toEqual({})
  const { app } = await answering({ ok: { app: { iconUrl: '/app/miniapps/a.png' } } }).request(
    '/app/miniapps/a',
  )
  expect(app).toEqual({ iconUrl: 'https://relay.example.com/app/miniapps/a.png' })
})

test('an answer that nobody waits for any more is dropped', async () => {
  const order = new AbortController()
  // No answer at all counts as a changed account. The second call disposes the proxy while it
  // waits, so even a good answer is dropped; the third has an aborted signal from the start and
  // doesn't reach ask, which leaves two calls.
  const ask = vi.fn(async (): Promise<object | undefined> => undefined)
  const proxy = new MiniAppRestProxy({ ask, ctl } as never)
  await expect(proxy.request('/app/miniapps')).rejects.toThrow('Account changed')
  ask.mockImplementation(async () => {
    proxy.dispose()
    return { ok: { apps: [] } }
  })
  await expect(proxy.request('/app/miniapps')).rejects.toThrow('Account changed')
  order.abort()
  const { request } = new MiniAppRestProxy({ ask, ctl } as never)
  await expect(request('/app/miniapps', { signal: order.signal })).rejects.toThrow('aborted')
  expect(ask).toHaveBeenCalledTimes(2)
})

test('nothing comes back once the account is closed', async () => {
  const { client, proxy } = await openPhone()
  const running = client.list('store')
  proxy.dispose()
  await expect(running).rejects.toThrow('Account changed')
  await expect(client.recent()).rejects.toThrow('Account changed')
})

test.each([
  ['of another app', { app: { id: 'b' } }],
  ['with a short nonce', { bridgeNonce: 'a'.repeat(31) }],
  ['over http', { entryUrl: 'http://relay.example.com/app/miniapp-runtime/a/' }],
  ['with a mark in its page', { entryUrl: 'https://relay.example.com/app/miniapp-runtime/a/#b' }],
  ['with a page of the relay itself', { entryUrl: 'https://relay.example.com/app/miniapp-runtime/a' }],
])('a launch %s is none', async (_, change) => {
  // This launch is valid, and each row changes one field of it. A nonce of 32 characters passes
  // where 31 fail, and the page needs its closing slash.
  const launch = {
    ...{ launchId: 'l', bridgeNonce: 'a'.repeat(32), app: { id: 'a' }, permissions: [], expiresAt: 1 },
    entryUrl: 'https://relay.example.com/app/miniapp-runtime/a/',
    version: { id: 'v', manifest: { networkOrigins: ['https://B.example.com', 'https://a.example.com'] } },
  }
  const launched = (reply: object) =>
    new MiniAppClient(async () => reply as Record<string, unknown>).launch('a')
  // Origins come back in lower case and sorted, whatever their order in the manifest.
  expect((await launched(launch)).version.manifest.networkOrigins).toEqual([
    'https://a.example.com',
    'https://b.example.com',
  ])
  await expect(launched({ ...launch, ...change })).rejects.toThrow('Invalid miniapp launch')
})

test('the word of the relay for another run is none', async () => {
  const authorization = {
    ...{ schemaVersion: 1, mode: 'client-direct', appId: 'a', versionId: 'v', launchId: 'l', revision: 1 },
    ...{ permissions: [], networkOrigins: [], issuedAt: 0, expiresAt: 1 },
  }
  // The answer names app a and launch l whatever is asked, so a question about launch m or app b
  // gets an authorization that isn't its own.
  const client = new MiniAppClient(async () => ({ authorization }))
  expect(await client.authorize('a', 'l')).toEqual(authorization)
  await expect(client.authorize('a', 'm')).rejects.toThrow('Invalid runtime authorization')
  await expect(client.authorize('b', 'l')).rejects.toThrow('Invalid runtime authorization')
})

// A 429 says that the request was turned down, so it passes unchanged. A 502 may come after the
// server has acted and becomes an unknown outcome that keeps its status; an error without a status
// gets 0.
test.each([
  ['too many requests', new MiniAppError('Slow down', 'busy', 429), { code: 'busy' }],
  [
    'a broken line',
    new MiniAppError('Bad gateway', 'busy', 502),
    { code: 'network_outcome_unknown', status: 502 },
  ],
  ['anything else', new TypeError('x'), { code: 'network_outcome_unknown', status: 0 }],
])('after %s an app knows whether its author’s server may have acted', async (_, error, failure) => {
  const client = new MiniAppClient(vi.fn(), () => Promise.reject(error))
  const request = { url: 'https://a.example.com/', method: 'GET', headers: {} } as const
  await expect(client.network('a', { launchId: 'l', request })).rejects.toMatchObject(failure)
})
