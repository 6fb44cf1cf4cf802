/*
 * Runs the messaging against a sandbox server whose lists lag by 1500 ms. Others write, react, add
 * a to-do and read on, and every store must come to show it although its first look may still find
 * the old state.
 */
import { expect, test, vi } from 'vitest'
import { startSandbox } from '../../../../sandbox/server.ts'
import { testGroup } from '../groups/testGroup.ts'

const it = testGroup(startSandbox)

test('what others do is seen soon by somebody whose lists lag behind the news', async () => {
  it.order('plain', { lagMs: 1500 })
  const { chats, openChat, reactions, reads, threads, todos } = await it.start()
  const { conv } = it
  const { seq } = it.order('message', { from: 'lin', conv, text: '出发' }) as { seq: number }
  // Sent by the user to lin, which gives the direct chat whose read position is checked at the
  // end.
  const greeting = { account: 'lin', from: it.username, text: '在吗' }
  const { conv: direct } = it.order('message', greeting) as { conv: string }
  openChat.loadOpenedThread(conv)
  const words = () =>
    threads
      .of(conv)
      .snapshot()
      .rows.map(({ body }) => body)
  await vi.waitFor(() => expect(words()).toEqual(['出发']))
  await vi.waitFor(() => expect(chats.find(direct)?.lastSeq).toBe(1))

  // Everything is loaded before the next orders, so these must arrive as changes and not with a
  // first load.
  await vi.waitFor(() => expect(todos.of(conv).snapshot().isLoaded).toBe(true))
  it.order('message', { from: 'lin', conv, text: '到了' })
  it.order('react', { from: 'yuan', conv, seq, emoji: '👍' })
  it.order('todo', { from: 'lin', conv, text: '订车' })
  it.order('message', { from: 'yuan', text: '你好' })
  it.order('read', { from: 'yuan', conv })
  it.order('read', { from: 'lin', conv: direct })
  // Repeated until all of it holds at the same time.
  await vi.waitFor(() => {
    expect(words()).toEqual(['出发', '到了'])
    expect(reactions.of(conv).snapshot().bySeq.get(seq)).toHaveLength(1)
    expect(todos.of(conv).snapshot().rows).toHaveLength(1)
    expect(chats.findDirect('yuan')).toMatchObject({ unread: 1, last: { body: '你好' } })
    // yuan read after the second message, which follows `seq` directly, hence `seq + 1`.
    expect(reads.of(conv).snapshot().receipts?.members).toContainEqual(
      expect.objectContaining({ username: 'yuan', seq: seq + 1 }),
    )
    expect(chats.find(direct)?.peerReadSeq).toBe(1)
  })
})
