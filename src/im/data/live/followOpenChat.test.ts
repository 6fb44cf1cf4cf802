/*
 * Drives followOpenChat with hand-told listeners and mocks: list() plays the chat list arriving,
 * pulled plays messages coming in. Each test then looks at what was fetched or told.
 */
import { expect, test, vi } from 'vitest'
import { Listeners } from '#shared/Listeners.ts'
import { followOpenChat } from './followOpenChat.ts'

const own = { sender: 'demo', seq: 4 }

/** The chat "g:1" is open; the relay's messages go to 3, and the user has just sent the fourth. */
function open() {
  const [fetched, pulled, opened] = [new Listeners<[never[]]>(), new Listeners<never>(), new Listeners()]
  const [catchUp, tell] = [vi.fn(), vi.fn()]
  // The user's own message 4 is in the rows, but the relay's go to 3, so opening counts own
  // messages up to min(4, 3) = 3. Pulling 4 later is therefore still new.
  const thread = { lastServerSeq: 3, snapshot: () => ({ rows: [own] }) }
  const parts = {
    chats: { fetched },
    news: { tell },
    openChat: { snapshot: () => ({ conv: 'g:1' }), subscribe: opened.add },
    signIn: { me: 'demo' },
    threads: { catchUp, known: () => thread, pulled },
  }
  followOpenChat(parts as never)
  opened.tell()
  // Opening has already told its own topics, "reads" among them; without this the last test would
  // pass by that alone.
  tell.mockClear()
  return { catchUp, tell, list: (lastSeq: number) => fetched.tell([{ id: 'g:1', lastSeq }] as never), pulled }
}

test('messages of which only the list tells how far they go are fetched', () => {
  const { catchUp, list } = open()
  list(3)
  expect(catchUp).not.toHaveBeenCalled()
  list(4)
  expect(catchUp).toHaveBeenCalledWith('g:1', 4)
})

test('who has read a message is asked once the relay shows it, be it sent before the chat was opened', () => {
  const { pulled, tell } = open()
  pulled.tell(...(['g:1', [own]] as never))
  expect(tell).toHaveBeenCalledWith('reads', 'g:1')
})
