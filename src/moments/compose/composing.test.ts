import { expect, test, vi } from 'vitest'
import { keptForms } from '#im/data/keptForms.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { Composing } from './Composing.ts'

test('what was begun is there after a restart, for the same people, and gone once it is posted', () => {
  const storage = memoryKeyValue()
  const queue = { enqueueMoment: vi.fn() }
  /** The app as it starts on the phone. */
  const start = () => {
    const forms = keptForms(storage, 'ann')
    return new Composing({ forms, queue: queue as never, makePoster: async () => undefined, say: () => {} })
  }
  const audience = { users: ['lin'], groups: [], orgs: [] }
  const first = start()
  first.write('早')
  first.setVisibility('exclude', audience)
  first.write('早安')
  const again = start()
  const begun = { text: '早安', visibility: 'exclude', audience }
  expect(again.snapshot()).toMatchObject(begun)
  expect(again.post()).toBe(true)
  expect(queue.enqueueMoment).toHaveBeenCalledExactlyOnceWith(expect.objectContaining(begun))
  expect(start().snapshot()).toMatchObject({ text: '', visibility: 'friends', audience: { users: [] } })
})
