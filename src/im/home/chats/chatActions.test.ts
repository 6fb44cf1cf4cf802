/*
 * Runs the chat actions against a sandbox server in three situations: the server refuses, its
 * answer gets lost, or a message arrives while a chat is being emptied. Each test orders a
 * message, starts messaging, and compares the chat and its messages before and after.
 */
import { expect, test, vi } from 'vitest'
import { startSandbox } from '../../../../sandbox/server.ts'
import { testGroup } from '../../data/groups/testGroup.ts'
import { clearHistory, hideChat, toggleMuted, togglePinned, toggleUnread } from './chatActions.ts'

const it = testGroup(startSandbox)

test.each([
  ['put on top', togglePinned],
  ['silenced', toggleMuted],
  ['marked as unread', toggleUnread],
  ['emptied', clearHistory],
  ['hidden', hideChat],
])('a chat that couldn’t be %s is as it was, and that is told', async (_, act) => {
  it.order('message', { from: 'lin', text: '八点走', conv: it.conv })
  const messaging = await it.start()
  const { chats, notice, signIn, threads } = messaging
  await threads.catchUp(it.conv)
  // With nothing unread, toggleUnread takes the way that sets a mark, whose failure is told.
  await chats.markConversationRead(it.conv, 1)
  await chats.refreshConversations()
  const before = chats.find(it.conv)!
  const words = () =>
    threads
      .of(it.conv)
      .snapshot()
      .rows.map(({ body }) => body)
  const { ask } = signIn
  const refusal = vi
    .spyOn(signIn, 'ask')
    .mockImplementation(async (...request) =>
      request[0] === 'POST' ? { error: '不行', status: 503 } : ask(...request),
    )
  await act(messaging, before)
  expect(notice.snapshot().text).toBe('不行')
  expect([chats.find(it.conv), words()]).toEqual([before, ['八点走']])

  // The same action now goes through, which proves that the first part didn't pass merely because
  // the action does nothing.
  refusal.mockRestore()
  await act(messaging, before)
  await chats.refreshConversations()
  // Either the row or the messages must differ: emptying leaves no words, and a hidden chat is no
  // longer found, which makes its JSON undefined.
  const isSame = JSON.stringify(chats.find(it.conv)) === JSON.stringify(before)
  expect(isSame && words().length > 0).toBe(false)
})

test.each([
  ['pin', togglePinned],
  ['mute', toggleMuted],
  ['mark-unread', toggleUnread],
  ['clear', clearHistory],
  ['hide', hideChat],
])('the answer to “%s” may get lost: nobody is told that it failed', async (path, act) => {
  it.order('message', { from: 'lin', text: '八点走', conv: it.conv })
  const messaging = await it.start()
  const { chats, notice } = messaging
  await chats.refreshConversations()
  await chats.markConversationRead(it.conv, 1)
  const before = chats.find(it.conv)!
  // The request is hindered by its path, so each case names the one its action uses.
  it.order('hinder', { request: `POST /app/im/conversations/${path}` })
  await act(messaging, before)
  expect(notice.snapshot().text).toBe('')
  expect(chats.find(it.conv)).not.toEqual(before)
})

test('what comes in while a chat is emptied stays', async () => {
  const say = (text: string) => it.order('message', { from: 'lin', text, conv: it.conv })
  say('八点走')
  const { chats, signIn, threads } = await it.start()
  const words = () =>
    threads
      .of(it.conv)
      .snapshot()
      .rows.map(({ body }) => body)
  await threads.catchUp(it.conv)
  await chats.refreshConversations()
  const { ask } = signIn
  // Holds back the answer to the clearing until a second message has reached the thread.
  // clearHistory took its last number before asking, so the newer message lies above it and must
  // survive.
  vi.spyOn(signIn, 'ask').mockImplementation(async (...request) => {
    const answer = await ask(...request)
    if (!request[1].endsWith('/clear')) return answer
    say('带伞')
    await vi.waitFor(() => expect(words()).toContain('带伞'))
    return answer
  })
  await clearHistory({ chats, signIn, threads } as never, chats.find(it.conv)!)
  await threads.catchUp(it.conv)
  expect(words()).toEqual(['带伞'])
})
