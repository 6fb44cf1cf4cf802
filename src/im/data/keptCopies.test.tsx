/*
 * Checks which copies of messages, lists and files stay on the device. The first test fills the
 * thread cache, the send queue, the kept files and a key-value store for two accounts, then
 * forgets one of them in three increasingly thorough ways. The second fills the browser's storage
 * with copies and expects them to make room for a draft.
 */
import { expect, onTestFinished, test } from 'vitest'
import { copyPrefix, keyValue, memoryKeyValue } from '#platform/keyValue.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { outboxStorage } from '#shared/outboxStorage.ts'
import { forgetMessaging } from './forgetMessaging.ts'
import { imSendQueueKey } from './outbox/KeptQueue.ts'
import { keptFiles } from './send/files/OutgoingFiles.ts'
import { keptThreads } from './threads/ImThreadCache.ts'

const message = (seq: number): ImMessage => ({
  seq,
  id: `m${seq}`,
  sender: 'lin',
  type: 'text',
  body: '',
  at: seq,
})
const rows = Array.from({ length: 120 }, (_, at) => message(at + 1))

test('whoever signs out takes along what the relay has of anybody, and what they themselves haven’t sent', async () => {
  await keptThreads.write('ann', 'd:1', { from: 1, through: 120, rows })
  await keptThreads.write('ann', 'd:2', { from: 1, through: 7, rows: rows.slice(0, 7) })
  // Of a long thread only the newest 50 rows are kept, and `from` moves up with them: 1 to 120
  // comes back as 71 to 120. Seven rows come back whole.
  expect(await keptThreads.read('ann', 'd:1')).toEqual({ from: 71, through: 120, rows: rows.slice(70) })
  expect(await keptThreads.read('ann', 'd:2')).toMatchObject({ from: 1, rows: { length: 7 } })
  expect(await keptThreads.read('bob', 'd:1')).toBeUndefined()

  // This draft names the file "drafted", which is why that file outlives an ordinary sign-out and
  // "sent" doesn't.
  const draft = '{"version":2,"text":"typed","files":["drafted"]}'
  const store = memoryKeyValue({
    'tovra.im.convs.ann': '[]',
    'tovra.im.unlisted.ann': '[]',
    'tovra.im.thread.ann:d:1': '[]',
    'tovra.im.composer.v2.x': draft,
  })
  for (const account of ['ann', 'bob']) {
    await outboxStorage.set(imSendQueueKey(account), '[]')
    for (const key of ['drafted', 'sent']) await keptFiles.set(`${account}/${key}`, new File(['a'], 'a.png'))
  }
  const unsent = async (account: string) => {
    const keys = (await keptFiles.keys()).filter((key) => key.startsWith(`${account}/`))
    return [await outboxStorage.get(imSendQueueKey(account)), ...keys.map((key) => key.split('/')[1])]
  }
  const all = ['[]', 'drafted', 'sent']
  // When the relay ends the session, nothing unsent may be lost.
  await forgetMessaging({ username: 'ann', isByRelay: true }, store)
  expect(await unsent('ann')).toEqual(all)
  await forgetMessaging({ username: 'ann' }, store)
  expect([await unsent('ann'), await unsent('bob')]).toEqual([[undefined, 'drafted'], all])
  // With the account deleted, the drafted file goes too. Bob's things stay untouched throughout.
  await forgetMessaging({ username: 'ann', isDeleted: true }, store)
  expect([await unsent('ann'), await unsent('bob')]).toEqual([[undefined], all])
  expect(store.keys()).toEqual(['tovra.im.composer.v2.x'])
  expect(await keptThreads.read('ann', 'd:1')).toBeUndefined()
})

test('in a full store copies give way to what somebody writes', () => {
  onTestFinished(() => localStorage.clear())
  let count = 0
  // Each size is written until it no longer fits, then half of it, down to 2 characters. So the
  // 500 characters of the draft can only fit if copies are removed.
  for (let size = 2 ** 20; size > 1; size /= 2)
    while (keyValue.set(`${copyPrefix}ann:profile:${count}`, 'x'.repeat(size))) count++
  expect(keyValue.set('draft', 'typed'.repeat(100))).toBe(true)
  expect(keyValue.keys()).toEqual(['draft'])
})
