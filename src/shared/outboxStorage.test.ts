import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { createOutboxStorage } from './outboxStorage.ts'

test('what an earlier version left in the small store moves over, and never comes back', async () => {
  const small = memoryKeyValue({ a: 'earlier' })
  const outbox = createOutboxStorage(small)
  expect(await outbox.get('a')).toBe('earlier')
  expect(small.keys()).toEqual([])
  await outbox.set('a', 'later')
  small.set('a', 'old copy')
  expect(await outbox.get('a')).toBe('later')
  await outbox.remove('a')
  small.set('a', 'old copy')
  expect(await createOutboxStorage(small).get('a')).toBeUndefined()
})
