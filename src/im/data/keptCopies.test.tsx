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

test('the end of each conversation is kept for its account, until somebody signs out', async () => {
  await keptThreads.write('ann', 'd:1', { from: 1, through: 120, rows })
  await keptThreads.write('ann', 'd:2', { from: 1, through: 7, rows: rows.slice(0, 7) })
  expect(await keptThreads.read('ann', 'd:1')).toEqual({ from: 71, through: 120, rows: rows.slice(70) })
  expect(await keptThreads.read('ann', 'd:2')).toMatchObject({ from: 1, rows: { length: 7 } })
  expect(await keptThreads.read('bob', 'd:1')).toBeUndefined()

  const store = memoryKeyValue({
    'tovra.im.convs.ann': '[]',
    'tovra.im.thread.ann:d:1': '[]',
    'tovra.im.composer.v2.x': 'typed',
  })
  await outboxStorage.set(imSendQueueKey('ann'), '[]')
  await keptFiles.set('ann/1', new File(['a'], 'a.png'))
  // Other tests of the browser may keep files of their own.
  const filesOfAnn = async () => (await keptFiles.keys()).filter((key) => String(key).startsWith('ann/'))
  const unsent = async () => [await outboxStorage.get(imSendQueueKey('ann')), await filesOfAnn()]
  await forgetMessaging({ isByRelay: true }, store)
  expect(await unsent()).toEqual(['[]', ['ann/1']])
  await forgetMessaging({}, store)
  expect(await unsent()).toEqual([undefined, []])
  expect(store.keys()).toEqual(['tovra.im.composer.v2.x'])
  expect(await keptThreads.read('ann', 'd:1')).toBeUndefined()
})

test('in a full store copies give way to what somebody writes', () => {
  onTestFinished(() => localStorage.clear())
  let count = 0
  for (let size = 2 ** 20; size > 1; size /= 2)
    while (keyValue.set(`${copyPrefix}ann:profile:${count}`, 'x'.repeat(size))) count++
  expect(keyValue.set('draft', 'typed'.repeat(100))).toBe(true)
  expect(keyValue.keys()).toEqual(['draft'])
})
