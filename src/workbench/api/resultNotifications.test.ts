/*
 * Drives the notification pump with a scripted relay and a key-value store in memory, so paging,
 * resuming and stopping can be followed without a network. One helper builds the parts for a test,
 * which then compares the numbers shown with the requests made. Progress lives in the store alone,
 * so handing the same store to a second reader plays a later start.
 */
import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { AccountController } from '#relay/http/signIn.ts'
import {
  type ResultNotification,
  resultNotifications,
  resultNotificationText,
} from './resultNotifications.ts'

/** Somebody whose relay has that many notices for them; `seen` are those that were shown. */
function reader(total: number, storage = memoryKeyValue()) {
  // Read anew at each call, so a test can change the region, the rows or the interest after the
  // pump was made.
  const relay = {
    base: 'https://cn.relay.test' as string | undefined,
    // With 230 in all, `since` 200 gives min(100, 30) rows, numbered 201 to 230.
    page: (since: number): unknown[] =>
      Array.from({ length: Math.min(100, total - since) }, (_, at) => ({
        seq: since + at + 1,
        kind: 'reply',
        conv: 'g:1',
      })),
    isWanted: true,
  }
  const ctl = {
    username: 'Ann',
    account: '',
    httpAuth: () => (relay.base ? { base: relay.base, token: 't' } : null),
  }
  const ask = vi.fn(async (_: string, path: string) => ({
    ok: { notifications: relay.page(Number(path.split('since=')[1])) },
  }))
  const seen: number[] = []
  const show = vi.fn(({ seq }: ResultNotification): unknown => seen.push(seq))
  const signIn = { ctl, ask, isCurrent: () => true, me: 'ann' } as unknown as SignedIn<AccountController>
  const pump = resultNotifications(signIn, { isWanted: () => relay.isWanted, show }, storage)
  return { ask, pump, relay, seen, show, storage }
}

const upTo = (last: number) => Array.from({ length: last }, (_, at) => at + 1)

// A page of 100 counts as full and leads to another request: 99 ends at once, 100 needs an empty
// second page, 230 comes as 100, 100 and 30.
test.each([
  [99, 1],
  [100, 2],
  [230, 3],
])('%i notices take %i requests, and are shown once for good', async (total, requests) => {
  const { ask, pump, seen, storage } = reader(total)
  await pump()
  expect(seen).toEqual(upTo(total))
  expect(ask).toHaveBeenCalledTimes(requests)
  const later = reader(total, storage)
  await later.pump()
  expect(later.seen).toEqual([])
})

test('a row that nobody can read neither ends the list nor hides the others', async () => {
  const { pump, relay, seen } = reader(150)
  const { page } = relay
  // With the null, 99 readable rows make 100. Fullness is counted before the filter, so a second
  // page is asked since 99 and brings 100 to 150.
  relay.page = (since) => (since === 0 ? [null, ...page(0).slice(0, 99)] : page(since))
  await pump()
  expect(seen).toEqual(upTo(150))
})

test('whoever asks during a pass gets one more, however many they are', async () => {
  const { ask, pump } = reader(3)
  // The first call marks itself as running before it waits; the other two set the same flag, which
  // makes a single further pass.
  await Promise.all([pump(), pump(), pump()])
  expect(ask).toHaveBeenCalledTimes(2)
})

test('what couldn’t be shown comes again, nothing else does', async () => {
  const { pump, seen, show } = reader(3)
  // 1 is stored; 2 fails before it is stored, so the next pass asks since 1.
  show.mockImplementationOnce(({ seq }) => seen.push(seq)).mockRejectedValueOnce(new Error('no'))
  await expect(pump()).rejects.toThrow('no')
  await pump()
  expect(seen).toEqual([1, 2, 3])
})

test('numbers that don’t rise stop it, and nothing is counted as shown', async () => {
  const { pump, relay, show, storage } = reader(1)
  await pump()
  // Whatever `since` is, 1 comes again while 1 is already stored, and is refused before `show` is
  // called.
  relay.page = () => [{ seq: 1, kind: 'reply', conv: 'g:1' }]
  await expect(pump()).rejects.toThrow('Invalid result notification sequence')
  expect(show).toHaveBeenCalledTimes(1)
  expect(storage.get('im-result-notifications:["ann","https://cn.relay.test"]')).toBe('1')
})

test('nothing is asked before the relay is known, and each region has its own numbers', async () => {
  const { ask, pump, relay, seen } = reader(2)
  relay.base = undefined
  await pump()
  expect(ask).not.toHaveBeenCalled()
  // The second visit to cn makes a new pump, but it finds 2 in the store and shows nothing.
  for (const region of ['cn', 'intl', 'cn']) {
    relay.base = `https://${region}.relay.test`
    await pump()
  }
  expect(seen).toEqual([1, 2, 1, 2])
})

test('when nobody reads them any more, the rest waits for the next time', async () => {
  const { pump, relay, seen, show } = reader(3)
  show.mockImplementationOnce(({ seq }) => {
    // Interest is checked before each notice, so 1 is still stored after this and 2 is never
    // handed over.
    relay.isWanted = false
    seen.push(seq)
  })
  await pump()
  expect(seen).toEqual([1])
  relay.isWanted = true
  await pump()
  expect(seen).toEqual([1, 2, 3])
})

test.each([
  ['group-workbench-task', 'reply', '工作台 | 你的工作台任务收到回复'],
  ['something', 'mention', '群成果讨论 | 有人在成果讨论中提到了你'],
  [undefined, 'party', '群成果讨论 | '],
])('a notice of %s, "%s", reads %j', (kind, what, text) => {
  const { body, title } = resultNotificationText({ kind: what, origin: kind ? { kind } : undefined })
  expect(`${title} | ${body}`).toBe(text)
})
