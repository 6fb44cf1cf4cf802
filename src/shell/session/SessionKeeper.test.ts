/*
 * Drives a SessionKeeper through restoring a stored sign-in, refreshing its token and renewing it
 * after the relay has dropped it. setUp builds the keeper on faked services and an in-memory
 * store, and the tests look at the requests made, the connection opened and the snapshot shown to
 * the user. Many of them change the account or end the sign-in during an await, because the keeper
 * has to notice that before it acts on the reply. endGeneration stands for signing out.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { noteDeletion } from '#account/security/askedDeletion.ts'
import { StoredSession } from '#account/storedSession.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { endGeneration } from '#relay/http/signIn.ts'
import { SessionKeeper } from './SessionKeeper.ts'
import type { SessionServices, SignInResult } from './sessionServices.ts'

/**
 * Both keys are the Base64 text of 32 bytes. The letter "n" is byte 110, with which
 * fetchAccountKey fills its answer, so otherKey in a connection shows that the key was fetched,
 * and keyText that the stored one was used.
 */
const keyText = btoa('k'.repeat(32))
const otherKey = btoa('n'.repeat(32))
const changed = '密码已在其他设备修改，请重新登录'
/**
 * Importing is faked, so an empty object will do; connections are told apart by the key's text.
 */
const key = {} as CryptoKey

/**
 * The one error that refusedKey below recognises. Its flag separates a changed password from a
 * token that is merely refused.
 */
class KeyRefused extends Error {
  constructor(readonly passwordChanged: boolean) {
    super('refused')
  }
}

/**
 * The same entries fill the credentials and the plain store, so a test needn't know which of the
 * two holds a name. The result is what login answers unless a test overrides it.
 */
function setUp(entries: Record<string, string>, result: SignInResult = { token: 't2' }) {
  const credentials = new Map(Object.entries(entries))
  const store = memoryKeyValue(entries)
  const stored = new StoredSession(store, {
    get: (name) => credentials.get(name),
    set: (name, value) => void credentials.set(name, value),
    remove: (name) => void credentials.delete(name),
  })
  const ctl = {
    status: 'disconnected',
    relayUrl: undefined as string | undefined,
    authProblem: undefined as 'password_changed' | undefined,
    auth: null as { base: string; token: string } | null,
    // Reads the field at each call, so a test can switch the account while a request is under way.
    httpAuth: () => ctl.auth,
    setToken: vi.fn(),
    login: vi.fn(async () => result),
    connectWithKey: vi.fn(),
  }
  const services = {
    ctl,
    clock: new ManualClock(),
    defaultRelayUrl: () => 'wss://default',
    pickFastestRelay: vi.fn(async () => 'wss://fast'),
    fetchAccountKey: vi.fn(async () => new Uint8Array(32).fill(110)),
    importE2eKey: vi.fn(async () => key),
    refusedKey: (error: unknown) => (error instanceof KeyRefused ? error : undefined),
    // fetch rejects with a TypeError when the network fails, so that type counts as an outage
    // here.
    isOutage: (error: unknown) => error instanceof TypeError,
    ensureStorefrontForHints: vi.fn(async () => {}),
    loginRequestHints: () => ({}),
    refreshToken: vi.fn(
      async () => ({ status: 200, token: 't9' }) as { status: number; token?: string; code?: string },
    ),
    endSignIn: vi.fn(),
    logout: vi.fn(),
  }
  const keeper = new SessionKeeper(services satisfies SessionServices, stored)
  // Skips the fourth and fifth arguments of connectWithKey and joins the rest, so that one string
  // shows relay, token, user and key.
  const connected = () =>
    ctl.connectWithKey.mock.calls.map(([url, token, user, , , text]) => [url, token, user, text].join(' '))
  return { keeper, store, stored, credentials, ctl, services, connected }
}

const remembered = { 'tovra.remember': '1', 'tovra.user': 'mia', 'tovra.url': 'wss://old' }
const withPassword = { ...remembered, 'tovra.pw': 'secret' }
const withToken = { 'tovra.token': 't1', 'tovra.e2ekey': keyText }

describe('restoring a stored sign-in', () => {
  // The counts show what each stored item saves: a token saves the login, a key saves fetching it,
  // and a chosen region saves the probe. Without a password there is no probe either.
  test.each([
    [
      'token and key alone: no request before the socket',
      { ...remembered, ...withToken },
      `wss://old t1 mia ${keyText}`,
      { probes: 0, keys: 0, logins: 0 },
    ],
    [
      'password, token and key: the stored key serves again',
      { ...withPassword, ...withToken },
      `wss://fast t1 mia ${keyText}`,
      { probes: 1, keys: 0, logins: 0 },
    ],
    [
      'password and token: the key is fetched',
      { ...withPassword, 'tovra.token': 't1' },
      `wss://fast t1 mia ${otherKey}`,
      { probes: 1, keys: 1, logins: 0 },
    ],
    [
      'a chosen region needs no probe',
      { ...withPassword, ...withToken, 'tovra.node': 'cn' },
      `wss://old t1 mia ${keyText}`,
      { probes: 0, keys: 0, logins: 0 },
    ],
    [
      'only a password: a fresh sign-in',
      withPassword,
      `wss://fast t2 mia ${otherKey}`,
      { probes: 1, keys: 1, logins: 1 },
    ],
    [
      'not to be remembered: nothing',
      { ...withPassword, 'tovra.remember': '' },
      undefined,
      { probes: 0, keys: 0, logins: 0 },
    ],
  ])('%s', async (_, entries, connection, { probes, keys, logins }) => {
    const { keeper, services, ctl, connected } = setUp(entries)
    // Two calls at once must still lead to one connection and one set of requests.
    await Promise.all([keeper.restore(), keeper.restore()])
    expect(connected()).toEqual(connection ? [connection] : [])
    expect(services.pickFastestRelay).toHaveBeenCalledTimes(probes)
    expect(services.fetchAccountKey).toHaveBeenCalledTimes(keys)
    expect(ctl.login).toHaveBeenCalledTimes(logins)
    expect(keeper.snapshot().showSignIn).toBe(false)
  })

  test.each([
    ['only a name is stored', remembered],
    ['the stored key is none', { ...remembered, ...withToken, 'tovra.e2ekey': '?' }],
  ])('where %s, the user is asked to sign in at once', async (_, entries) => {
    const { keeper, services } = setUp(entries)
    // In the second case the key can't be imported. The error is a TypeError, which otherwise
    // counts as an outage, yet the user must be asked and not kept waiting.
    services.importE2eKey.mockRejectedValue(new TypeError('no key'))
    await keeper.restore()
    expect(keeper.snapshot()).toMatchObject({ showSignIn: true, notice: undefined })
  })

  test('a token that the relay refuses is replaced by a fresh sign-in', async () => {
    const { keeper, services, credentials, connected } = setUp({ ...withPassword, 'tovra.token': 't1' })
    // Only the first fetch is refused; the one after the fresh login succeeds and gives otherKey
    // with the new token t2.
    services.fetchAccountKey.mockRejectedValueOnce(new KeyRefused(false))
    await keeper.restore()
    expect(connected()).toEqual([`wss://fast t2 mia ${otherKey}`])
    expect(credentials.get('tovra.token')).toBe('t2')
  })

  test('a password changed elsewhere ends the session without telling the relay', async () => {
    const { keeper, services, credentials, stored } = setUp({ ...withPassword, 'tovra.token': 't1' })
    services.fetchAccountKey.mockRejectedValueOnce(new KeyRefused(true))
    await keeper.restore()
    expect(services.logout).toHaveBeenCalledWith(true)
    expect(keeper.snapshot()).toMatchObject({ showSignIn: true, notice: changed })
    // Password and token must both go and remembering must end, or the next start would try the
    // old password again.
    expect([credentials.get('tovra.pw'), credentials.get('tovra.token'), stored.remember]).toEqual([
      undefined,
      undefined,
      false,
    ])
  })

  test.each([
    ['a refused password', { status: 401, error: 'wrong' }, { showSignIn: true, notice: changed }, 1],
    [
      'another refusal stays silent and may be tried again',
      { status: 503, error: 'busy' },
      { showSignIn: false, notice: undefined },
      2,
    ],
  ])('%s', async (_, result, request, logins) => {
    const { keeper, ctl } = setUp(withPassword, result)
    await keeper.restore()
    // The second call shows what the first has left behind: after a 401 there is nothing more to
    // try, after a 503 the password is still there and a second login follows.
    await keeper.restore()
    expect(keeper.snapshot()).toMatchObject(request)
    expect(ctl.login).toHaveBeenCalledTimes(logins)
  })

  test('an account whose deletion had no answer isn’t said to have another password', async () => {
    const { keeper } = setUp(withPassword, { status: 401, error: 'wrong' })
    noteDeletion('mia')
    // The note lies outside the keeper and names mia, whom the other tests use as well, so it is
    // taken back.
    onTestFinished(() => noteDeletion(''))
    await keeper.restore()
    expect(keeper.snapshot().notice).toMatch('应该已注销')
  })

  test('a bad key tells its reason', async () => {
    const { keeper, services } = setUp({ ...withPassword, 'tovra.token': 't1' })
    // One byte short of the 32 that the other tests use; the reason has to reach the notice.
    services.fetchAccountKey.mockResolvedValueOnce(new Uint8Array(31))
    await keeper.restore()
    expect(keeper.snapshot()).toMatchObject({ showSignIn: true, notice: 'Error: 无效的账号通道密钥' })
  })

  test.each([
    ['signing out', () => endGeneration()],
    [
      'another user',
      (stored: StoredSession) => {
        stored.user = 'leo'
      },
    ],
  ])('%s during a wait stops it', async (_, interrupt) => {
    const { keeper, services, stored, connected } = setUp({ ...withPassword, ...withToken })
    // Replaced by the resolve function of the probe's promise, so the test decides when the relay
    // answers.
    let answer = (_url: string) => {}
    services.pickFastestRelay.mockReturnValueOnce(
      new Promise((resolve) => {
        answer = resolve
      }),
    )
    const restoring = keeper.restore()
    // Runs while restoring is held at the probe. The answer that follows must neither connect nor
    // overwrite the stored address.
    interrupt(stored)
    answer('wss://fast')
    await restoring
    expect(connected()).toEqual([])
    expect(stored.url).toBe('wss://old')
  })
})

test('signing out just before the password would be sent keeps it here', async () => {
  const { keeper, ctl, services } = setUp(withPassword)
  // The sign-in ends in the last wait before login, so the keeper has to check once more after it.
  services.ensureStorefrontForHints.mockImplementationOnce(async () => endGeneration())
  await keeper.restore()
  expect(ctl.login).not.toHaveBeenCalled()
})

test('a sign-in that comes after the user has signed out is ended', async () => {
  const { keeper, ctl, services, connected } = setUp(withPassword)
  ctl.login.mockImplementationOnce(async () => {
    endGeneration()
    return { token: 't2' }
  })
  await keeper.restore()
  // The relay has already issued t2, so the token must be ended at the relay that gave it, not
  // just forgotten here.
  expect(services.endSignIn.mock.calls).toEqual([['wss://fast', 't2']])
  expect(connected()).toEqual([])
})

describe('while signed in', () => {
  let set: ReturnType<typeof setUp>
  beforeEach(() => {
    // No key is stored, so each renewed connection has to fetch one and shows otherKey.
    set = setUp({ ...withPassword, 'tovra.token': 't1' })
    set.ctl.auth = { base: 'https://r', token: 't1' }
  })

  test('the token is refreshed when the link comes up, at most once an hour, even after a failure', async () => {
    const { keeper, services, ctl, credentials } = set
    // A failed refresh uses up the hour as well: the "pending" that follows asks for nothing.
    // After 3,600,000 ms the next "online" does, and gets t9.
    services.refreshToken.mockRejectedValueOnce(new Error('lost'))
    await keeper.statusChanged('online')
    await keeper.statusChanged('pending')
    expect(services.refreshToken).toHaveBeenCalledTimes(1)
    await services.clock.advance(3_600_000)
    await keeper.statusChanged('online')
    expect(ctl.setToken.mock.calls).toEqual([['t9']])
    expect(credentials.get('tovra.token')).toBe('t9')
  })

  test.each([
    ['where the sign-in isn’t to be remembered', { 'tovra.user': 'mia' }],
    ['beside that of somebody whom another window remembers', { ...remembered, 'tovra.user': 'leo' }],
  ])('the new token doesn’t rest on the phone %s', async (_, entries) => {
    const { keeper, ctl, credentials } = setUp(entries)
    ctl.auth = { base: 'https://r', token: 't1' }
    await keeper.statusChanged('online')
    // The running connection gets t9, but nothing is written to the credentials.
    expect([ctl.setToken.mock.calls, credentials.has('tovra.token')]).toEqual([[['t9']], false])
  })

  test('whoever signs in in another window keeps their sign-in, which isn’t taken over here', async () => {
    const { keeper, store, ctl, credentials } = set
    // Written straight to the store, as another window would do it, while this keeper still holds
    // mia's connection.
    store.set('tovra.user', 'leo')
    await keeper.statusChanged('online')
    expect([ctl.setToken.mock.calls, credentials.get('tovra.token')]).toEqual([[['t9']], 't1'])
    // The stored password now stands beside leo's name, so it must not be used for a new sign-in;
    // the user is asked.
    await keeper.statusChanged('disconnected')
    expect([ctl.login.mock.calls.length, keeper.snapshot().showSignIn]).toEqual([0, true])
  })

  test('a reply that comes after the account changed is dropped', async () => {
    const { keeper, ctl } = set
    // Not awaited, so that the account changes between the request and its reply.
    const refreshing = keeper.statusChanged('online')
    ctl.auth = { base: 'https://r', token: 'other' }
    await refreshing
    expect(ctl.setToken).not.toHaveBeenCalled()
  })

  test('the relay drops the session: one new sign-in until it is online again', async () => {
    const { keeper, ctl, connected } = set
    await keeper.statusChanged('disconnected')
    // The second drop comes before the link was online again, so it starts no further login. Only
    // "online" allows the next one.
    await keeper.statusChanged('disconnected')
    expect(connected()).toEqual([`wss://old t2 mia ${otherKey}`])
    await keeper.statusChanged('online')
    await keeper.statusChanged('disconnected')
    expect(ctl.login).toHaveBeenCalledTimes(2)
  })

  test('an outage only delays the new sign-in, which goes to the region in use', async () => {
    const { keeper, services, ctl, connected } = set
    ctl.relayUrl = 'wss://intl'
    // Three failures in a row: a login without an answer, one with 503, and then a login that
    // succeeds but whose key can't be fetched. None of them may ask the user to sign in.
    ctl.login.mockResolvedValueOnce({ error: 'Failed to fetch' }).mockResolvedValueOnce({ status: 503 })
    services.fetchAccountKey.mockRejectedValueOnce(new TypeError('Failed to fetch'))
    const ended = keeper.statusChanged('disconnected')
    await settled()
    // One region may still come and go meanwhile.
    await keeper.statusChanged('online')
    // The renewal is pausing by now, and this drop must not start another beside it: the count of
    // logins stays at 1.
    await keeper.statusChanged('disconnected')
    expect(keeper.snapshot()).toEqual({ showSignIn: false, notice: undefined, isRenewing: true })
    expect(ctl.login).toHaveBeenCalledTimes(1)
    await services.clock.advance(10_000)
    await ended
    expect(connected()).toEqual([`wss://intl t2 mia ${otherKey}`])
    expect(keeper.snapshot()).toEqual({ showSignIn: false, notice: undefined, isRenewing: false })
  })

  test('signing out ends the wait for a new sign-in', async () => {
    const { keeper, services, ctl } = set
    // Each login would fail, so within the 60 seconds below more tries would follow if signing out
    // didn't stop them.
    ctl.login.mockResolvedValue({ error: 'Failed to fetch' })
    const ended = keeper.statusChanged('disconnected')
    await settled()
    endGeneration()
    await services.clock.advance(60_000)
    await ended
    expect(ctl.login).toHaveBeenCalledTimes(1)
    expect(keeper.snapshot()).toEqual({ showSignIn: false, notice: undefined, isRenewing: false })
  })

  test('whoever signs in while a renewal for the one before pauses gets one of their own', async () => {
    const { keeper, ctl } = set
    ctl.login.mockResolvedValueOnce({ error: 'Failed to fetch' })
    // Never awaited, and the clock isn't advanced, so this renewal is still pausing when the next
    // drop comes.
    void keeper.statusChanged('disconnected')
    await settled()
    endGeneration()
    await keeper.statusChanged('online')
    await keeper.statusChanged('disconnected')
    // One login for the old sign-in and one for the new: the pause of the first must not block the
    // second.
    expect(ctl.login).toHaveBeenCalledTimes(2)
  })

  test('without a password only the user can sign in again', async () => {
    const { keeper, ctl } = setUp({ ...remembered, ...withToken })
    await keeper.statusChanged('online')
    await keeper.statusChanged('disconnected')
    expect([keeper.snapshot().showSignIn, ctl.login.mock.calls.length]).toEqual([true, 0])
  })

  test.each([
    [
      'the relay says so on the socket',
      async () => {
        // The problem is set before the status changes, because the keeper reads it when the link
        // drops.
        set.ctl.authProblem = 'password_changed'
        await set.keeper.statusChanged('disconnected')
      },
    ],
    [
      'the refresh is refused',
      async () => {
        set.services.refreshToken.mockResolvedValueOnce({ status: 401, code: 'password_changed' })
        await set.keeper.statusChanged('online')
      },
    ],
  ])('a changed password is handled once: %s', async (_, happen) => {
    const { keeper, services, ctl, stored } = set
    // Signing out drops the link, which calls the keeper again while it is still dealing with the
    // changed password. That second call must not log out once more.
    services.logout.mockImplementation(() => void keeper.statusChanged('disconnected'))
    await happen()
    await settled()
    expect(services.logout.mock.calls).toEqual([[true]])
    expect(keeper.snapshot()).toMatchObject({ showSignIn: true, notice: changed })
    // In the refresh case the test itself never sets authProblem, so the value must come from the
    // keeper.
    expect([ctl.authProblem, stored.remember]).toEqual(['password_changed', false])
  })
})
