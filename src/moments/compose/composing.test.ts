/*
 * Checks that Composing keeps a draft across restarts and in step between windows. Both tests
 * build several Composing objects over one in-memory storage, each with its own keptForms, so
 * whatever one of them learns of another has gone through that storage. The queue is a stub whose
 * timing the first test controls.
 */
import { expect, test, vi } from 'vitest'
import { keptForms } from '#im/data/keptForms.ts'
import { pickedFromAlbum } from '#media/picker/handles/albumPick.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { settled } from '#platform/manualClock.ts'
import type { PostDraft } from '../queue/PostQueue.ts'
import { Composing } from './Composing.ts'

// Picks restored from the album have no url at first. This picture gives them one, which the poll
// on the third start waits for.
vi.mock('#media/picker/handles/albumPicture.ts', () => ({ albumPicture: async () => new Blob(['sea']) }))

test('what was begun outlives the app, for the same people, until the phone has it as a post', async () => {
  const storage = memoryKeyValue()
  const handedOver: PostDraft[] = []
  const kept = new Set<string | undefined>()
  // Ends the latest enqueueMoment. Until it is called, the queue doesn't have the post yet and its
  // form has to stay.
  let settle = () => {}
  const queue = {
    enqueueMoment(draft: PostDraft) {
      handedOver.push(draft)
      return new Promise<void>((resolve) => {
        settle = resolve
      })
    },
    async holds(key: string) {
      await settled()
      return kept.has(key)
    },
  }
  /** The app as it starts on the phone. */
  const start = () => {
    const forms = keptForms(storage, 'ann')
    return new Composing({ forms, queue: queue as never, makePoster: async () => undefined, say: () => {} })
  }
  const audience = { users: ['lin'], groups: [], orgs: [] }
  const exportOptions = { mode: 'original', stripGps: true, video: 'original' } as const
  const photo = { id: 'sea', kind: 'image', addedAt: 1, exportOptions } as const
  const first = start()
  first.add([pickedFromAlbum(photo)])
  // A pick from the album is enough to keep the form, even before a word is written.
  expect(start().snapshot().picks).toMatchObject([{ media: { album: photo } }])
  first.write('早')
  first.setVisibility('exclude', audience)
  first.write('早安')
  const again = start()
  const begun = { text: '早安', visibility: 'exclude', audience, picks: [{ media: { album: photo } }] }
  expect(again.snapshot()).toMatchObject(begun)
  expect(again.post()).toBe(true)
  const empty = { text: '', visibility: 'friends', audience: { users: [] }, picks: [] }
  expect(again.snapshot()).toMatchObject(empty)
  expect(handedOver).toMatchObject([begun])

  // The app ends before the phone has the post, then right after that.
  const opened = () => {
    const composing = start()
    composing.subscribe(() => {})
    return composing
  }
  // The handover hasn't ended and holds says no, so the draft comes back whole.
  const third = opened()
  await expect.poll(() => third.snapshot().picks[0]?.url).toBeDefined()
  expect(third.snapshot()).toMatchObject(begun)
  // Now the queue knows the key, so the next start drops the draft instead of offering a post that
  // is already on its way.
  kept.add(handedOver[0]?.key)
  await expect.poll(opened().snapshot).toMatchObject(empty)

  // The third text is written while the second is still being handed over, and gets a new key.
  // When settle ends that handover, the keys differ, so the newer form isn't dropped.
  again.write('晚安')
  again.post()
  again.write('再写一个')
  settle()
  await Promise.resolve()
  expect(start().snapshot().text).toBe('再写一个')
  again.post()
  settle()
  await Promise.resolve()
  expect(start().snapshot()).toMatchObject(empty)
})

test('a post that another window writes on, shows to fewer people or sends is so in this one', async () => {
  const storage = memoryKeyValue()
  const queue = { enqueueMoment: async () => {}, holds: async () => false }
  const [here, there] = [1, 2].map(() => {
    const forms = keptForms(storage, 'ann')
    const parts = { forms, queue: queue as never, makePoster: async () => undefined, say: () => {} }
    return new Composing(parts)
  }) as [Composing, Composing]
  // Subscribing makes this window catch up with the storage; the subscription is ended at once, so
  // it follows only when asked.
  const seen = () => {
    here.subscribe(() => {})()
    return here.snapshot()
  }
  here.write('早')
  expect(there.subscribe(() => {})).toBeTypeOf('function')
  there.write('早安')
  there.setVisibility('private', { users: [], groups: [], orgs: [] })
  expect(seen()).toMatchObject({ text: '早安', visibility: 'private' })
  there.post()
  await Promise.resolve()
  // Once the form is gone, the other window clears text and key but keeps the visibility last
  // chosen.
  expect(seen()).toMatchObject({ text: '', visibility: 'private' })
})
