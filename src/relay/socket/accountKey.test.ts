import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { fetchAccountKey } from './accountKey.ts'

const keyOf = (length: number) => Buffer.alloc(length, 3).toString('base64')
const answering = (body: unknown, status = 200) =>
  (async () => new Response(JSON.stringify(body), { status })) as typeof fetch

test('the key is asked for with the token, past every cache', async () => {
  const asked: unknown[] = []
  const request = async (url: unknown, init?: RequestInit) => {
    asked.push(url, init?.headers, init?.cache, init?.redirect)
    return new Response(JSON.stringify({ key: keyOf(32) }))
  }
  expect(await fetchAccountKey('wss://relay.example.org/', 'token', request as typeof fetch)).toHaveLength(32)
  expect(asked).toEqual([
    'https://relay.example.org/account/e2e-key',
    { authorization: 'Bearer token' },
    'no-store',
    'error',
  ])
})

// 31 and 33 bytes lie just beside the one accepted length, 32.
test.each([{ key: keyOf(31) }, { key: keyOf(33) }, {}, [], { key: 5 }])('%j holds no key', async (body) => {
  await expect(fetchAccountKey('x', 't', answering(body))).rejects.toThrow('无效的账号通道密钥')
})

// Only a 401 together with the code counts as a changed password. The code may stand at the top or
// inside `error`; an `error` that is a plain string has none.
test.each([
  [401, { code: 'password_changed' }, true],
  [401, { error: { code: 'password_changed' } }, true],
  [401, { error: 'expired' }, false],
  [403, { code: 'password_changed' }, false],
])('a refusal with %i and %j', async (status, body, passwordChanged) => {
  await expect(fetchAccountKey('x', 't', answering(body, status))).rejects.toMatchObject({
    message: `账号通道密钥不可用（HTTP ${status}）`,
    status,
    passwordChanged,
  })
})

test('a relay that stays silent is given up after 15 seconds', async () => {
  const clock = new ManualClock()
  const silent = (_: unknown, init?: RequestInit) =>
    new Promise((_resolve, reject) =>
      init?.signal?.addEventListener('abort', () => reject(init.signal?.reason)),
    )
  const key = fetchAccountKey('x', 't', silent as typeof fetch, clock)
  // The expectation is attached before the clock moves, so the rejection finds a handler when it
  // comes.
  const failure = expect(key).rejects.toThrow('timed out')
  await clock.advance(15_000)
  await failure
  expect(clock.pending).toBe(0)
})
