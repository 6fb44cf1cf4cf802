/*
 * Plays messages and changes of the chat list to NewMessages and looks at isNew. watched builds
 * the little of Messaging that the store uses, with a clock moved by hand, and subscribes at once,
 * since the store listens only while somebody does.
 */
import { expect, test } from 'vitest'
import type { Messaging } from '#im/data/Messaging.ts'
import { ManualClock } from '#platform/manualClock.ts'
import type { ImEvent } from '#relay/socket/frames.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import { Listeners } from '#shared/Listeners.ts'
import { NewMessages } from './NewMessages.ts'

type Row = Partial<ImConversation>

function watched(rows: Record<string, Row>) {
  const clock = new ManualClock()
  const changed = new Listeners()
  let hear = (_: ImEvent) => {}
  const onIm = (listener: typeof hear) => {
    hear = listener
    // Leaving swaps the listener for one that does nothing, so a later arrive goes nowhere.
    return () => {
      hear = () => {}
    }
  }
  const ctl = { account: 'u1', username: 'me', httpAuth: () => null, onIm }
  const chats = {
    subscribe: changed.add,
    // A row is unread with lastSeq 1 unless the test says otherwise, which fits the default
    // message with seq 1. A conversation without a row stays undefined.
    find: (conv: string) => rows[conv] && { unread: 1, lastSeq: 1, ...rows[conv] },
  }
  const store = new NewMessages({ chats, signIn: { ctl, me: 'me' } } as unknown as Messaging, clock)
  const leave = store.subscribe(() => {})
  return {
    leave,
    isFollowing: () => changed.any(),
    clock,
    isNew: () => store.snapshot().isNew,
    arrive: (event: ImEvent) => hear({ event: 'message', conv: 'a', seq: 1, from: 'lin', ...event }),
    show: (conv: string, row: Row) => {
      rows[conv] = row
      changed.tell()
    },
  }
}

// Each case names just what differs from an ordinary message by lin. 'Me' against 'me' shows that
// the case of a name doesn't matter.
test.each<[string, boolean, ImEvent, Row]>([
  ['from somebody', true, {}, {}],
  ['of one’s own', false, { from: 'Me' }, {}],
  ['that was blocked', false, { blocked: true }, {}],
  ['of the system', false, { sys: true }, {}],
  ['of the system in a private chat', true, { sys: true, privateMessage: true }, {}],
  ['in a muted chat', false, {}, { muted: true }],
  ['that names one in a muted chat', true, { mentioned: true }, { muted: true }],
  ['that was read elsewhere', false, {}, { unread: 0 }],
  ['that the list hasn’t got yet', false, {}, { lastSeq: 0 }],
])('a message %s', (_, isNew, event, row) => {
  const pet = watched({ a: row })
  pet.arrive(event)
  expect(pet.isNew()).toBe(isNew)
})

test('it is new for six seconds or until it is read, whatever else comes', async () => {
  const pet = watched({ a: {}, loud: { muted: true } })
  pet.arrive({})
  await pet.clock.advance(5000)
  // The message in the muted chat must neither end the news nor prolong it: 5000 and 1000 make the
  // six seconds of the first message.
  pet.arrive({ conv: 'loud' })
  expect(pet.isNew()).toBe(true)
  await pet.clock.advance(1000)
  expect(pet.isNew()).toBe(false)

  pet.arrive({})
  expect(pet.isNew()).toBe(true)
  pet.show('a', { unread: 0 })
  expect(pet.isNew()).toBe(false)
})

test('nothing is new to a pet that nobody sees, and nothing is followed for it', () => {
  const pet = watched({ a: {} })
  pet.arrive({})
  // Leaving forgets the message at once, without waiting for its six seconds.
  pet.leave()
  expect([pet.isNew(), pet.isFollowing()]).toEqual([false, false])
  pet.arrive({})
  expect(pet.isNew()).toBe(false)
})
