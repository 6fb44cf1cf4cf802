/*
 * Runs whole Messaging instances against a sandbox relay and checks what a chat has beside its
 * messages: reactions, read receipts, withdrawals and word that somebody is typing. Orders to the
 * sandbox stand for what others do, and since their effects arrive as news, the tests wait for
 * them with vi.waitFor. Where the course of a request matters, a spy on signIn.ask loses, holds
 * back or counts answers. The last test uses a relay line with its own clock instead, so that it
 * can let time run out.
 */
import { expect, test, vi } from 'vitest'
import { readReceiptCount } from '#shared/im/readReceipts.ts'
import { startSandbox } from '../../../../sandbox/server.ts'
import { testGroup } from '../groups/testGroup.ts'
import type { Messaging } from '../Messaging.ts'
import { TestRelayLine } from '../send/testRelayLine.ts'
import { memoryPhone } from '../testSurroundings.ts'
import { revokeMessage } from './revokeMessage.ts'

const it = testGroup(startSandbox)

/**
 * Posts directly, past the phone's own sending, so the message reaches the thread only by way of
 * the relay. A refused post gives NaN rather than failing here.
 */
const send = async ({ signIn }: Pick<Messaging, 'signIn'>, id: string) =>
  Number((await signIn.ask('POST', '/app/im/send', { body: { id, conv: it.conv, body: id } }))?.ok?.seq)

test('reactions of everybody show; the same again takes one back', async () => {
  const messaging = await it.start()
  const { openChat, reactions } = messaging
  openChat.loadOpenedThread(it.conv)
  const first = await send(messaging, 'message-1')
  const second = await send(messaging, 'message-2')
  const chat = reactions.of(it.conv)
  const at = (seq: number) => chat.snapshot().bySeq.get(seq)
  const mine = chat.react(first, '👍')
  // Checked before the request is awaited: the reaction has to show without the relay's answer.
  expect(at(first)).toEqual([{ emoji: '👍', username: it.username }])
  await mine
  it.order('react', { from: 'lin', conv: it.conv, seq: first, emoji: '👍' })
  it.order('react', { from: 'lin', conv: it.conv, seq: first, emoji: '😂' })
  await vi.waitFor(() => expect(at(first)).toHaveLength(3))
  const before = at(first)
  it.order('react', { from: 'yuan', conv: it.conv, seq: second, emoji: '🙏' })
  await vi.waitFor(() => expect(at(second)).toHaveLength(1))
  // The same array, not just an equal one: a change to the second message must leave what is kept
  // for the first untouched.
  expect(at(first)).toBe(before)
  // The user's 👍 is there already, so this takes it back. Lin's 👍 and 😂 stay, which is why the
  // name appears twice.
  await chat.react(first, '👍')
  expect(at(first)?.map(({ username }) => username)).toEqual(['lin', 'lin'])
})

test('who has read a message counts, as far as the phone has asked; the next start knows it too', async () => {
  const phone = memoryPhone()
  const messaging = await it.start(it.username, phone)
  const { openChat, reads, threads } = messaging
  openChat.loadOpenedThread(it.conv)
  const seq = await send(messaging, 'message-1')
  const receipts = () => reads.of(it.conv).snapshot().receipts
  // Lin and yuan read only after this point, so the receipts must first reach the message and then
  // change.
  await vi.waitFor(() => expect(receipts()?.through).toBe(seq))
  it.order('read', { from: 'yuan', conv: it.conv })
  const message = () => threads.of(it.conv).find(seq)!
  await vi.waitFor(() => expect(readReceiptCount(receipts()!.members, message()).read).toBeGreaterThan(0))
  expect(receipts()!.members.map(({ username }) => username)).toEqual(['lin', 'yuan'])
  const known = receipts()
  // The second start shares the phone's storage and doesn't open the chat, so the receipts must be
  // there from what was kept.
  const next = await it.start(it.username, phone)
  expect(next.reads.of(it.conv).snapshot().receipts).toEqual(known)
})

test('a chat that this phone never had open tells who has read it', async () => {
  const seq = await send(await it.start(), 'message-1')
  const { openChat, reads } = await it.start()
  openChat.loadOpenedThread(it.conv)
  await vi.waitFor(() => expect(reads.of(it.conv).snapshot().receipts?.through).toBe(seq))
})

test('a reaction whose answer was lost, or after which the list can’t be had, is there all the same', async () => {
  const messaging = await it.start()
  const { notice, reactions, signIn } = messaging
  const seq = await send(messaging, 'message-1')
  const chat = reactions.of(it.conv)
  const mine = () =>
    chat
      .snapshot()
      .bySeq.get(seq)
      ?.map(({ emoji }) => emoji) ?? []
  const { ask } = signIn
  const spy = vi.spyOn(signIn, 'ask')
  await chat.react(seq, '👍')
  expect(mine()).toEqual(['👍'])
  // The request does go to the relay; only its answer is swapped for a 502. The reaction has
  // therefore been made, and must neither vanish nor be reported.
  spy.mockImplementationOnce(async (...question) => {
    await ask(...question)
    return { error: 'Bad gateway', status: 502 }
  })
  await chat.react(seq, '😂')
  expect([mine(), notice.snapshot().text]).toEqual([['👍', '😂'], ''])
  // The two are used up in order: the post passes through to the relay, and the request after it,
  // for the list, fails.
  spy.mockImplementationOnce(ask).mockResolvedValueOnce({ error: 'Bad gateway', status: 502 })
  await chat.react(seq, '😮')
  expect(mine()).toEqual(['👍', '😂', '😮'])
  await chat.react(seq, '😮')
  // Whoever changes their mind meanwhile gets what they want in the end.
  const quickly = [chat.react(seq, '🙏'), chat.react(seq, '🙏')]
  // Two taps made without waiting cancel each other out, at once and also after both requests are
  // through.
  expect(mine()).toEqual(['👍', '😂'])
  await Promise.all(quickly)
  expect(mine()).toEqual(['👍', '😂'])
})

test('a reaction that is refused goes again, and says so', async () => {
  const { notice, reactions, signIn } = await it.start()
  const chat = reactions.of(it.conv)
  // Each request fails, so the reaction shown at the tap has to be taken out again and the reason
  // told.
  const ask = vi.spyOn(signIn, 'ask').mockResolvedValue({ error: 'offline' })
  await chat.react(1, '👍')
  expect([chat.snapshot().bySeq.size, notice.snapshot().text]).toEqual([0, 'offline'])
  ask.mockRestore()
})

test('however many read at a time, the relay is asked now and then', async () => {
  const { openChat, signIn } = await it.start()
  openChat.loadOpenedThread(it.conv)
  it.order('messages', { conv: it.conv, count: 30 })
  const ask = vi.spyOn(signIn, 'ask')
  const began = performance.now()
  for (let seq = 1; seq <= 30; seq++) it.order('message', { from: 'lin', text: `${seq}`, conv: it.conv })
  await new Promise((resolve) => setTimeout(resolve, 700))
  // The time is measured, so a slow machine gets a higher limit. After exactly 700 ms it is 1.4 +
  // 3 = 4.4, so at most four requests may have gone out for thirty messages.
  const halfSeconds = (performance.now() - began) / 500
  expect(ask.mock.calls.filter(([, path]) => path.endsWith('/reads')).length).toBeLessThan(halfSeconds + 3)
})

test('a group that the user reads on another device is read here too', async () => {
  const { chats } = await it.start()
  it.order('message', { from: 'lin', text: '到了', conv: it.conv })
  await vi.waitFor(() => expect(chats.find(it.conv)?.unread).toBeGreaterThan(0))
  const computer = await it.start()
  // Another start of the same user marks the group as read up to its last message; the first start
  // must hear of it through the relay.
  await computer.chats.markConversationRead(it.conv, computer.chats.find(it.conv)!.lastSeq)
  await vi.waitFor(() => expect(chats.find(it.conv)?.unread).toBe(0))
})

test('positions with a broken one among them change nothing, neither does a late answer', async () => {
  const { groups, reads, signIn, threads } = await it.start()
  await send({ signIn }, 'message-1')
  await threads.catchUp(it.conv)
  await groups.of(it.conv).loadGroupInfo()
  const chat = reads.of(it.conv)
  const answers: ((seq: number) => void)[] = []
  // Holds each request open until the test gives its answer, so that answers can arrive in another
  // order than they were asked for.
  const ask = vi
    .spyOn(signIn, 'ask')
    .mockImplementation(
      () =>
        new Promise((resolve) =>
          answers.push((seq) => resolve({ ok: { reads: [{ username: 'lin', seq }] } })),
        ),
    )
  // All three have to be asked for before this line is done, as the second answer is given right
  // after it without waiting.
  const [slow, quick, broken] = [1, 2, 3].map(() => chat.refreshGroupReads())
  answers[1]!(1)
  await quick
  // The first request is answered last with an older position, 0, and the third with -1, which is
  // no position. Lin must stay at 1, as the second answer said.
  answers[0]!(0)
  answers[2]!(-1)
  await Promise.all([slow, broken])
  expect(chat.snapshot().receipts?.members).toMatchObject([{ username: 'lin', seq: 1 }])
  ask.mockRestore()
})

test('a withdrawn message goes from the chat; one of somebody else is refused aloud', async () => {
  const messaging = await it.start()
  const { notice, openChat, threads } = messaging
  openChat.loadOpenedThread(it.conv)
  const seq = await send(messaging, 'message-1')
  const thread = threads.of(it.conv)
  await vi.waitFor(() => expect(thread.find(seq)).toBeDefined())
  // Taken before the withdrawal, to compare with the text that the thread keeps for a withdrawn
  // message.
  const { body } = thread.find(seq)!
  it.order('plain', { lagMs: 60_000 })
  // revokeMessage marks the row itself once the relay agrees and doesn't wait for the thread to
  // catch up, so the row is checked straight away.
  expect(await revokeMessage(messaging, it.conv, seq)).toBeUndefined()
  expect([thread.find(seq)?.type, thread.withdrawnText(seq)]).toEqual(['revoked', body])
  it.order('plain', {})
  const { seq: theirs } = it.order('message', { from: 'lin', text: '?', conv: it.conv }) as { seq: number }
  // The reason comes back to the caller and is shown as a notice as well.
  expect(await revokeMessage(messaging, it.conv, theirs)).toMatch(/撤回/)
  expect(notice.snapshot().text).toMatch(/撤回/)
})

test('a message is withdrawn, though the answer got lost', async () => {
  const messaging = await it.start()
  const seq = await send(messaging, 'message-1')
  it.order('hinder', { request: 'POST /app/im/revoke' })
  // After a failed answer revokeMessage catches up and finds the row revoked, so it neither
  // returns a reason nor shows one.
  expect(await revokeMessage(messaging, it.conv, seq)).toBeUndefined()
  expect(messaging.notice.snapshot().text).toBe('')
})

test('others hear now and then that somebody writes', async () => {
  const { signIn, typing } = await it.start()
  const lin = await it.start('lin')
  lin.openChat.loadOpenedThread(it.conv)
  const ask = vi.spyOn(signIn, 'ask')
  // One request for four calls: the first two chats send nothing, and the group, told twice in a
  // row, sends once. That it was the group's shows when lin sees who is typing.
  for (const conv of ['new:lin', `s:${it.username}`, it.conv, it.conv]) typing.tell(conv)
  expect(ask).toHaveBeenCalledTimes(1)
  await vi.waitFor(() => expect(lin.openChat.snapshot().typing).toBe(it.username))
})

test.each<[string, (messaging: Messaging) => Promise<unknown>]>([
  ['withdrawal', (messaging) => revokeMessage(messaging, 'd:1', 1)],
  ['change of a group', ({ groups }) => groups.of('g:1').kick('lin')],
])('a %s that had no answer is told soon after that', async (_, change) => {
  const relay = new TestRelayLine()
  const { messaging } = await relay.open()
  relay.change('silent')
  // Not awaited, because the change only comes to an end as the clock is moved on below.
  void change(messaging)
  await relay.clock.advance(24_000)
  expect(messaging.notice.snapshot().text).toBe('网络错误')
})
