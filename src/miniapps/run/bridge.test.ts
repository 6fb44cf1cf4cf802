/*
 * Drives a real `Bridge` over a `MessageChannel`, with the tests playing the app at the far port
 * and a faked client playing the relay. `bridge()` builds the pair; `ask` sends a request under a
 * fresh id and waits for the message that carries the same id. Everything that comes back piles up
 * in `heard`, which tests empty when they reuse an id or count later answers. Spies in `calls`
 * show what the bridge tells its owner, and `over` ends it from outside.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { parseMiniAppShareUri } from '#shared/miniapps/share.ts'
import type { MiniAppLaunch } from '../records/launch.ts'
import { MiniAppError } from '../records/MiniAppError.ts'
import type { MiniAppClient } from '../server/MiniAppClient.ts'
import { Bridge, type BridgeOptions } from './Bridge.ts'
import type { MiniAppContext } from './BridgeCalls.ts'
import { app, launch, noteClient } from './testLaunch.ts'

const ports: MessagePort[] = []
// `splice(0)` empties the list while handing out its ports, so each channel is closed once and the
// next test starts with none.
afterEach(() => {
  for (const port of ports.splice(0)) port.close()
})

/**
 * `launch` alone grants nothing, which the test without permissions relies on; this one grants all
 * four.
 */
const allowed: MiniAppLaunch = { ...launch, permissions: ['storage', 'network', 'login', 'multiplayer'] }

/** The app's end of a bridge: `ask` answers with what comes back for the id, in the order of arrival. */
function bridge(answers: Partial<MiniAppClient> = {}, options: Partial<BridgeOptions> = {}) {
  const { port1, port2 } = new MessageChannel()
  ports.push(port1, port2)
  const over = new AbortController()
  const heard: Record<string, unknown>[] = []
  port2.onmessage = ({ data }) => heard.push(data)
  const calls = { close: vi.fn(), onInvalidated: vi.fn(), onLoginConsented: vi.fn() }
  // One session feeds the bridge, the faked client and the context's `runId`, so a test that
  // passes its own keeps the three in step.
  const session = options.session ?? allowed
  // `options` is spread last and so replaces any default above it, the spies in `calls` included.
  // A test that passes its own callback must look at that one.
  const made = new Bridge(port1, {
    session,
    name: app.name,
    client: noteClient(session, answers).client,
    context: () => ({ runId: session.launchId }) as MiniAppContext,
    beforeRequest: async () => {},
    confirmLogin: async () => true,
    signal: over.signal,
    ...calls,
    ...options,
  })
  let ids = 0
  const send = (message: unknown) => port2.postMessage(message)
  // `waitFor` tries again as long as the callback throws, so a missing answer fails the test after
  // a while instead of hanging it. `find` takes the first match: before an id is used a second
  // time `heard` must be emptied, or the old answer is returned.
  const answerTo = (id: string) =>
    vi.waitFor(() => {
      const answer = heard.find((one) => one.id === id)
      if (!answer) throw new Error(`no answer to ${id}`)
      return answer
    })
  const ask = (method: string, params?: unknown) => {
    const id = `q${++ids}`
    send({ id, method, params })
    return answerTo(id)
  }
  return { answerTo, ask, bridge: made, calls, heard, over, send }
}

const refusal = (code: string, message: string) => ({ ok: false, error: { code, message } })

// The key ' a ' has to arrive with its blanks, and `null` counts as a value to store. The `admin`
// flag and the `value` of a removal are extras that must be dropped on the way.
test.each<[string, unknown, object]>([
  ['storage.get', { key: ' a ' }, { op: 'get', key: ' a ' }],
  [
    'storage.set',
    { key: 'a', expectedRevision: 0, value: null },
    { op: 'set', expectedRevision: 0, value: null },
  ],
  [
    'storage.remove',
    { key: 'a', expectedRevision: 0, value: 1 },
    { op: 'delete', key: 'a', expectedRevision: 0 },
  ],
  [
    'room.join',
    { code: 'ABCD2345', name: undefined, admin: true },
    { op: 'join', code: 'ABCD2345', name: undefined },
  ],
])(
  '%s goes to the relay with the run’s id and nothing that nobody knows',
  async (method, params, request) => {
    // The faked relay answers with the body it was given, so `result` is exactly what the bridge
    // has sent.
    const echo = async (_: string, body: object) => body
    const { ask } = bridge({ storage: echo, room: echo })
    const { result } = (await ask(method, params)) as { result: Record<string, unknown> }
    expect(result).toMatchObject({ launchId: 'launch-1', ...request })
    expect(result).not.toHaveProperty('admin')
    if (method === 'storage.remove') expect(result).not.toHaveProperty('value')
  },
)

// These run with all permissions, so the parameters or the method name alone cause the refusal.
// Revisions must be whole and not negative: -1 and 1.5 fail where 0 passes above. A missing value
// is refused although `null` is not. 'constructor' is a name that plain objects inherit, so a
// careless lookup of methods would find something. The last two rows hide the run's id in the
// parameters and its nonce in the title.
test.each<[string, unknown, string, string]>([
  ['storage.get', { key: ' ' }, 'invalid_params', 'Invalid storage key'],
  ['storage.get', { key: 'k'.repeat(121) }, 'invalid_params', 'Invalid storage key'],
  ['storage.remove', { key: 'a', expectedRevision: -1 }, 'invalid_params', 'A storage revision is required'],
  [
    'storage.set',
    { key: 'a', expectedRevision: 1.5, value: 1 },
    'invalid_params',
    'A storage revision is required',
  ],
  ['storage.set', { key: 'a', expectedRevision: 1 }, 'invalid_params', 'A value is required'],
  ['room.kick', {}, 'unsupported_method', 'Unsupported room operation'],
  ['room.join', [], 'invalid_params', 'Invalid room parameters'],
  ['constructor', {}, 'unsupported_method', 'Unsupported SDK method'],
  [
    'network.request',
    { url: 'https://a.example.com/' },
    'invalid_params',
    'Network origin is not declared by this app.',
  ],
  [
    'share.create',
    { params: { from: 'launch-1' } },
    'invalid_params',
    'Runtime credentials cannot be included in a public share',
  ],
  [
    'share.create',
    { title: `来玩 ${launch.bridgeNonce}` },
    'invalid_params',
    'Runtime credentials cannot be included in a public share',
  ],
])('%s with %o is refused', async (method, params, code, message) => {
  expect(await bridge().ask(method, params)).toMatchObject(refusal(code, message))
})

// No parameters are sent, yet the answer is about the permission: that check comes before the one
// of the parameters. 'room.kick' is likewise denied here but unsupported once multiplayer is
// granted. An unknown method is reported as such even without permission.
test.each([
  ['storage.get', 'permission_denied', 'Storage permission is not granted'],
  ['network.request', 'permission_denied', 'Network permission is not granted'],
  ['room.kick', 'permission_denied', 'Multiplayer permission is not granted'],
  ['login', 'permission_denied', 'Login permission is not granted'],
  ['storage.steal', 'unsupported_method', 'Unsupported SDK method'],
])('without any permission %s says so', async (method, code, message) => {
  expect(await bridge({}, { session: launch }).ask(method)).toMatchObject(refusal(code, message))
})

test('eight requests run at once, and one more can be sent again later; what was served once never is again', async () => {
  // The executor of a promise runs at once, so `go` is already the real resolver when the requests
  // below start to wait on it.
  let go = () => {}
  const wait = new Promise<void>((resolve) => {
    go = resolve
  })
  const { answerTo, ask, heard, send } = bridge({ storage: async () => wait })
  const waiting = Array.from({ length: 8 }, () => ask('storage.get', { key: 'a' }))
  // Needs no relay, but still counts towards the eight. Its refusal must not use up the id, since
  // the same one is served after `go()`.
  send({ id: 'ninth', method: 'context.get' })
  expect(await answerTo('ninth')).toMatchObject(refusal('rate_limited', 'Too many requests'))
  go()
  await Promise.all(waiting)
  heard.length = 0
  send({ id: 'ninth', method: 'context.get' })
  expect(await answerTo('ninth')).toMatchObject({ ok: true, result: { runId: 'launch-1' } })

  // None of these may be answered: a served id, an id that isn't a string, and two messages that
  // aren't objects with an id.
  for (const message of [
    { id: 'ninth', method: 'context.get' },
    { id: 7, method: 'context.get' },
    'close',
    null,
  ])
    send(message)
  await ask('context.get')
  // `heard` was emptied before the second 'ninth', so the two are its answer and that of the last
  // `ask`, which was sent after the four bad messages.
  expect(heard).toHaveLength(2)
})

test('a message may have 270,000 bytes in all', async () => {
  const { answerTo, heard, send } = bridge()
  // Fills a message to an exact size in UTF-8. Each '好' is one character but three bytes, so
  // 20,000 of them make 60,000 bytes. With the 48 bytes around them, 'fits' needs 209,952 times
  // 'x' to reach 270,000, while its text is only 230,000 characters long. A limit that counted
  // characters would let 'more' through.
  const long = (id: string, bytes: number) => {
    const message = { id, method: 'context.get', params: '' }
    message.params = '好'.repeat(20_000)
    message.params += 'x'.repeat(bytes - new TextEncoder().encode(JSON.stringify(message)).length)
    return message
  }
  send(long('fits', 270_000))
  send(long('more', 270_001))
  expect(await answerTo('fits')).toMatchObject({ ok: true })
  expect(await answerTo('more')).toMatchObject(refusal('too_large', 'Request too large'))
  heard.length = 0
  // A refusal for size leaves the id free, so a small message may use it again.
  send({ id: 'more', method: 'context.get' })
  expect(await answerTo('more')).toMatchObject({ ok: true })
})

test('whoever talks without end isn’t heard any more after 20,000 requests', async () => {
  const { answerTo, heard, send } = bridge()
  for (let id = 1; id <= 20_001; id++) send({ id: `${id}`, method: 'context.get' })
  expect(await answerTo('20001')).toMatchObject(refusal('rate_limited', 'Too many requests'))
  // One refusal among 20,001 answers also shows that the limit of eight at once wasn't met: each
  // `context.get` is done before enough others pile up.
  expect(heard.filter(({ ok }) => !ok)).toHaveLength(1)
})

test('what the app has begun ends with the bridge', async () => {
  // Never settles, so the request is still open when the bridge ends. The parameters are spelled
  // out to give `lastCall` a typed third entry, the signal.
  const storage = vi.fn(async (_app: string, _body: object, _signal?: AbortSignal) => new Promise(() => {}))
  const { over, send } = bridge({ storage })
  send({ id: 'a', method: 'storage.get', params: { key: 'a' } })
  await vi.waitFor(() => expect(storage).toHaveBeenCalled())
  over.abort()
  // Checked without waiting: the abort has to reach the client's signal synchronously.
  expect(storage.mock.lastCall![2]?.aborted).toBe(true)
})

// The app gets the relay's code and message in all three cases. Only a ban or a withdrawal makes
// the launch itself invalid; a storage conflict is for the app to handle.
test.each([
  ['miniapp_banned', 1],
  ['miniapp_withdrawn', 1],
  ['storage_conflict', 0],
])('a request that the relay refuses with "%s" ends the run %i times', async (code, times) => {
  const storage = async () => {
    throw new MiniAppError('No', code)
  }
  const { ask, calls } = bridge({ storage })
  expect(await ask('storage.get', { key: 'a' })).toMatchObject(refusal(code, 'No'))
  expect(calls.onInvalidated).toHaveBeenCalledTimes(times)
})

test('a request to the author’s server goes out as the checks have left it', async () => {
  const network = vi.fn(async () => ({ status: 200, headers: {}, body: '' }))
  const manifest = { networkOrigins: ['https://a.example.com'] }
  const { ask } = bridge({ network }, { session: { ...allowed, version: { id: 'v1', manifest } } })
  await ask('network.request', { url: 'https://A.example.com', headers: { Accept: 'text/plain' } })
  // The host is in lower case and has a slash after it, the missing method has become GET, and the
  // header's name is in lower case.
  const request = { url: 'https://a.example.com/', method: 'GET', headers: { accept: 'text/plain' } }
  expect(network).toHaveBeenCalledWith(app.id, { launchId: 'launch-1', request }, expect.anything())
})

test('the app’s own facts don’t wait for the relay; all else does', async () => {
  const { ask, calls } = bridge(
    {},
    {
      // Stands for a launch whose authorization has run out. `context.get` is answered without
      // calling it, but `share.create` has to pass it, and the thrown 'session_expired' also
      // reports the run as invalid.
      beforeRequest: async () => {
        throw new MiniAppError('Runtime authorization expired', 'session_expired', 410)
      },
    },
  )
  expect(await ask('context.get')).toMatchObject({ ok: true })
  expect(calls.onInvalidated).not.toHaveBeenCalled()
  expect(await ask('share.create')).toMatchObject(refusal('session_expired', 'Runtime authorization expired'))
  expect(calls.onInvalidated).toHaveBeenCalledOnce()
})

test('a share says what the app’s version says of itself, unless the app has something else to say', async () => {
  const manifest = { share: { title: '来下棋', description: '四个一排' } }
  const { ask } = bridge({}, { session: { ...allowed, version: { id: 'v1', manifest } } })
  // Only the description is given, so the title must still come from the manifest: the two are
  // filled in separately.
  const { result } = (await ask('share.create', { description: '就差你' })) as { result: { uri: string } }
  expect(parseMiniAppShareUri(result.uri)).toEqual({ appId: app.id, title: '来下棋', description: '就差你' })
})

test('a share has the app’s name and its parameters; inside texts of the phone never reach the app', async () => {
  const { ask } = bridge({
    storage: async () => {
      // A plain `Error`, unlike a `MiniAppError`, has no code and text meant for the app, so a
      // general 'request_failed' takes its place.
      throw new Error('database at /home/somebody is broken')
    },
  })
  const { result } = (await ask('share.create', { params: { room: 'R1' } })) as { result: { uri: string } }
  expect(parseMiniAppShareUri(result.uri)).toEqual({ appId: app.id, title: app.name, params: { room: 'R1' } })
  expect(await ask('storage.get', { key: 'a' })).toMatchObject(refusal('request_failed', 'Request failed'))
})

test.each([
  ['agrees', true, { ok: true, result: { code: 'once' } }, 1],
  ['refuses', false, refusal('login_declined', 'The user declined to share their identity'), 0],
])('whoever %s is asked only when the relay wants to know', async (_, agrees, answer, consents) => {
  let hasConsented = false
  const { ask, calls } = bridge(
    {
      login: async () => {
        // The relay's first answer asks for consent. If the user agrees, `loginConsent` flips the
        // flag and the bridge has to call `login` again to get the code; without the second call
        // this row would end in a refusal.
        if (!hasConsented) throw new MiniAppError('Not yet', 'login_consent_required', 403)
        return { code: 'once' }
      },
      loginConsent: async () => {
        hasConsented = true
      },
    },
    { confirmLogin: async () => agrees },
  )
  expect(await ask('login')).toMatchObject(answer)
  expect(calls.onLoginConsented).toHaveBeenCalledTimes(consents)
})

test('an app that was allowed to recognise its user counts as allowed, though the answer got lost', async () => {
  const { ask, calls } = bridge(
    {
      login: async () => {
        throw new MiniAppError('Not yet', 'login_consent_required', 403)
      },
      // The consent may have been recorded before the line broke, so the owner is told of it even
      // though the app's own request fails.
      loginConsent: async () => {
        throw new Error('The line broke')
      },
    },
    { confirmLogin: async () => true },
  )
  expect(await ask('login')).toMatchObject(refusal('request_failed', 'Request failed'))
  expect(calls.onLoginConsented).toHaveBeenCalledOnce()
})

test('a login that fails for another reason bothers nobody', async () => {
  const confirmLogin = vi.fn(async () => true)
  const login = async () => {
    // Any code but 'login_consent_required' must go straight to the app, without the question.
    throw new MiniAppError('Later', 'unavailable', 503)
  }
  expect(await bridge({ login }, { confirmLogin }).ask('login')).toMatchObject(
    refusal('unavailable', 'Later'),
  )
  expect(confirmLogin).not.toHaveBeenCalled()
})

test('an app that closes itself hears of it, and nothing after that', async () => {
  const { ask, bridge: made, calls, heard, send } = bridge()
  expect(await ask('close')).toMatchObject({ ok: true, result: { ok: true } })
  expect(calls.close).toHaveBeenCalledOnce()
  send({ id: 'late', method: 'context.get' })
  made.event({ event: 'visibility', data: true })
  // Silence can't be awaited, so a short pause gives a wrong answer or event the time to arrive.
  // The one message in `heard` is the answer to 'close' itself.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(heard).toHaveLength(1)
})
