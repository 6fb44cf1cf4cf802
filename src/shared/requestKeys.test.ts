/*
 * Checks that a request keeps its key across restarts until it is settled. Each `start()` makes a
 * new `RequestKeys` over the same store, as a restart of the app would; minted keys are numbered,
 * so an equal key can only be a remembered one.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { RequestKeys } from './RequestKeys.ts'

function phone(store = memoryKeyValue()) {
  let minted = 0
  return { store, start: () => new RequestKeys({ store, mint: () => `key-${++minted}` }) }
}

test('the same is asked for under the same key until the answer is certain', async () => {
  const { start, store } = phone()
  const claim = ['ann', 'claim', 'gift'] as const
  const first = await start().begin(claim, { text: 'tea' })
  expect((await start().begin(claim, { text: 'tea' })).key).toBe(first.key)
  expect(await start().open(claim, { text: 'coffee' })).toBe('other')

  const other = await start().begin(claim, { text: 'coffee' })
  expect(other.key).not.toBe(first.key)
  // The request for coffee has taken this one's place, so settling the older one must leave the
  // newer key on record.
  first.settle()
  expect(await start().open(claim, { text: 'coffee' })).toBe('same')
  other.settle()
  expect((await start().begin(claim, { text: 'coffee' })).key).not.toBe(other.key)
  await start().forget(claim)
  expect(store.keys()).toEqual([])
})

test('a part that is done stays done until the whole is settled', async () => {
  const { start } = phone()
  const part = ['ann', 'forward', 1] as const
  ;(await start().begin(part)).done()
  const again = await start().begin(part)
  expect(again.isDone).toBe(true)
  // Settling drops the done mark together with the key, so the next `begin` starts afresh.
  again.settle()
  expect((await start().begin(part)).isDone).toBe(false)
})

test('what ends late leaves alone what has been asked for since', async () => {
  const { start } = phone()
  const part = ['ann', 'forward', 1] as const
  const first = await start().begin(part, 'tea')
  const second = await start().begin(part, 'coffee')
  first.done()
  expect(await start().begin(part, 'coffee')).toMatchObject({ key: second.key, isDone: false })
})

test('a full phone remembers the key as long as the app runs', async () => {
  // Here `set` reports failure, so the key can only come from the memory of this one instance;
  // that is why `start()` is called just once.
  const keys = phone({ ...memoryKeyValue(), set: () => false }).start()
  const { key, settle } = await keys.begin(['ann', 'mail'])
  expect((await keys.begin(['ann', 'mail'])).key).toBe(key)
  settle()
  expect(await keys.open(['ann', 'mail'])).toBeUndefined()
})
