/*
 * Runs the sheet for two messages in a browser against a test relay and checks what reaches the
 * relay, in which order, and what is told and remembered afterwards. Each test gives start a
 * function that plays the relay's answer to a forward: an object for success, a number for a
 * refusal, or a held promise to stop the run midway. The ledger of open forwards is read straight
 * from localStorage, which start clears, so start has to come first.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { messagingFor } from '#im/data/Messaging.ts'
import { systemClock } from '#platform/clock.ts'
import { windows } from '#platform/windows.ts'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { heldReply, testRelay } from '#relay/testRelay.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { missedForwards } from '../ledger/missedForwards.ts'
import { readForwardRecents } from '../picker/recents.ts'
import { ForwardMessagesSheet } from './ForwardMessagesSheet.tsx'

/**
 * The part of a forward request that the tests look at.
 */
interface Forward {
  seq: number
  to: string
}

/** The sheet for two messages, in a relay that takes them or not. */
async function start(
  take: (forward: Forward) => object | number | Promise<object>,
  { conv = 'd:demo+ming', ...traits }: { conv?: string; body?: string; senderBot?: boolean } = {},
) {
  localStorage.clear()
  const chat = (peer: string) => ({ id: `d:demo+${peer}`, kind: 'direct', peer, lastSeq: 1, unread: 0 })
  // Collects what is posted as text rather than forwarded, as "recipient text": the notes, and
  // also messages whose words were changed for people.
  const notes: unknown[] = []
  const relay = testRelay('demo', {
    'GET /app/im/conversations': {
      conversations: [chat('lin'), chat('zhou'), { ...chat(''), id: 's:demo', kind: 'self' }],
    },
    'POST /app/im/forward': (body) => take(body as Forward),
    'POST /app/im/send': (body) => {
      const { body: note, to } = body as { body: string; to: string }
      notes.push(`${to} ${note}`)
      return { ok: true, seq: 2 }
    },
  })
  const ctl = Object.assign(relay.ctl, {
    changes: new Changes(),
    hosts: [],
    colleagues: [],
    imStatus: 'online',
  })
  // The newer message comes first, so that the order test fails if the sheet sends them as given.
  const messages = [10, 9].map((seq) => ({
    seq,
    id: `${seq}`,
    sender: 'ming',
    type: 'text',
    body: '',
    at: seq,
    ...traits,
  }))
  const onForwarded = vi.fn()
  const close = vi.fn()
  const page = await render(
    <ForwardMessagesSheet
      ctl={ctl as unknown as MultiNodeController}
      conv={conv}
      messages={messages}
      onClose={closeWith(close)}
      onForwarded={onForwarded}
    />,
  )
  return { close, ctl, notes, onForwarded, page }
}

test('messages go out in the order in which they were written', async () => {
  const forwarded: number[] = []
  const { onForwarded, page } = await start(({ seq }) => {
    forwarded.push(seq)
    return { ok: true, seq: 1 }
  })
  await page.getByRole('checkbox', { name: 'lin' }).first().click()
  await page.getByRole('button', { name: '发送(1)' }).click()
  await vi.waitFor(() => expect(onForwarded).toHaveBeenCalled())
  expect(forwarded).toEqual([9, 10])
})

test('a message that is withdrawn before it is sent on holds back no other', async () => {
  const forwarded: number[] = []
  const { ctl, onForwarded, page } = await start(({ seq }) => {
    forwarded.push(seq)
    return { ok: true, seq: 1 }
  })
  const thread = messagingFor(ctl as unknown as MultiNodeController).threads.of('d:demo+ming')
  const withdrawn = { seq: 9, id: '9', sender: 'ming', type: 'revoked', body: '', at: 9 }
  // Replaced after the sheet has been rendered: the sheet reads the thread again at each try,
  // finds 9 withdrawn and sends only 10.
  vi.spyOn(thread, 'snapshot').mockReturnValue({ ...thread.snapshot(), rows: [withdrawn] })
  await page.getByRole('checkbox', { name: 'lin' }).first().click()
  await page.getByRole('button', { name: '发送(1)' }).click()
  await vi.waitFor(() => expect(onForwarded).toHaveBeenCalled())
  expect(forwarded).toEqual([10])
})

// The two cases reach the rewriting by different ways: the first by the senderBot flag of the
// message, the second by the kind "self" of the chat that it is from.
test.each([
  ['a bot', { conv: 'g:1', senderBot: true }],
  ['one’s own devices', { conv: 's:demo' }],
])('people don’t get the folders of a computer with what %s have written', async (_, from) => {
  const copied = vi.fn(() => ({ ok: true, seq: 1 }))
  const { notes, onForwarded, page } = await start(copied, { ...from, body: '[报告](/Users/demo/报告.md)' })
  await page.getByRole('checkbox', { name: 'lin' }).first().click()
  await page.getByRole('button', { name: '发送(1)' }).click()
  await vi.waitFor(() => expect(onForwarded).toHaveBeenCalled())
  // The words differ from the body once the path is gone, so the relay isn't asked to copy
  // anything. Both messages go out as text instead, hence the same line twice.
  expect([copied.mock.calls, notes]).toEqual([[], ['lin 报告', 'lin 报告']])
})

test('whoever missed it gets it with the next try, for which all is still there', async () => {
  // While this is set, the relay refuses zhou and takes lin, which makes the first try fail in
  // part.
  let isFull = true
  const got: string[] = []
  const { close, notes, onForwarded, page } = await start(({ seq, to }) => {
    if (isFull && to === 'zhou') return 403
    got.push(`${to} ${seq}`)
    return { ok: true, seq: 1 }
  })
  for (const name of ['lin', 'zhou']) await page.getByRole('checkbox', { name }).first().click()
  const note = page.getByPlaceholder('给这条加句话(选填)')
  await note.fill('看看')
  await page.getByRole('button', { name: '发送(2)' }).click()
  const trouble = page.getByText(/1 个失败/)
  await expect.element(trouble).toBeVisible()
  await expect.element(note).toHaveValue('看看')
  // After a partial failure the sheet neither closes nor reports that everybody has the messages.
  expect([close.mock.calls, onForwarded.mock.calls]).toEqual([[], []])
  // Only lin counts as recent, since zhou got nothing.
  expect(readForwardRecents('demo')).toEqual([expect.stringContaining('lin')])

  isFull = false
  // The note is changed between the tries to show which of them each recipient's note comes from.
  await note.fill('看看这个')
  await page.getByRole('button', { name: '发送(1)' }).click()
  await expect.element(trouble).not.toBeInTheDocument()
  await vi.waitFor(() => expect(onForwarded).toHaveBeenCalledOnce())
  expect(close).toHaveBeenCalledOnce()
  // The second try sends only to zhou: lin's two messages aren't repeated, and lin gets no second
  // note with the new words.
  expect(got).toEqual(['lin 9', 'lin 10', 'zhou 9', 'zhou 10'])
  expect(notes).toEqual(['lin 看看', 'zhou 看看这个'])
})

// Both cases stop at lin's first message, whose answer is held. Cancelling lets that one arrive
// but sends nothing more, so lin has one of two and both recipients count as failed. Closing lets
// the run go on: 9 and 10 for lin, then 9 and 10 for zhou.
test.each([
  ['stays here once somebody cancels', '取消', [9], '已转发给 0 个,2 个失败；已取消；lin 已收到 1 条'],
  ['goes out though the sheet is closed', '关闭', [9, 10, 9, 10], '已转发给 2 个'],
])('a message that hasn’t left yet %s', async (_, button, expected, outcome) => {
  const forwarded: number[] = []
  const { reply, give } = heldReply<object>()
  const { close, page } = await start(({ seq }) => {
    forwarded.push(seq)
    return reply
  })
  for (const name of ['lin', 'zhou']) await page.getByRole('checkbox', { name }).first().click()
  await page.getByRole('button', { name: '发送(2)' }).click()
  // Proves that the run waits for each answer: with the first one held, no second request has
  // left.
  await vi.waitFor(() => expect(forwarded).toEqual([9]))
  await page.getByRole('button', { name: button, exact: true }).click()
  expect(close).toHaveBeenCalled()
  // Given only after the click, so that the cancel or the close falls in the middle of the run.
  give({ ok: true, seq: 1 })
  await expect.element(page.getByText(outcome, { exact: true }).last()).toBeVisible()
  await vi.waitFor(() => expect(forwarded).toEqual(expected))
})

/**
 * The ledger entries in storage; each value is a JSON list of the names that are still waiting.
 */
const open = () => Object.entries(localStorage).filter(([key]) => key.startsWith('tovra.forwarding.'))

test('whoever hasn’t got it when the page is reloaded is named by its next start, too: only what was read is forgotten', async () => {
  const { page } = await start(() => 502)
  await page.getByRole('checkbox', { name: 'zhou' }).first().click()
  // Catches what is to happen later without running it, so that the test can look at the entry
  // before and after that moment.
  const later = vi.spyOn(systemClock, 'after').mockReturnValue(() => {})
  await page.getByRole('button', { name: '发送(1)' }).click()
  await expect.element(page.getByText(/1 个失败/)).toBeVisible()
  expect(open()).toEqual([[expect.any(String), '["zhou"]']])
  // Runs the caught actions by hand, as if the time had passed; only then is the entry forgotten.
  for (const [, action] of later.mock.calls) action()
  expect(open()).toEqual([])
  later.mockRestore()
})

test('whoever hasn’t got it when the app ends is named by its next start, once', async () => {
  const { reply, give } = heldReply<object>()
  // Lin is answered at once and zhou is held, so the run stays open with only zhou in its entry.
  const { onForwarded, page } = await start(({ to }) => (to === 'zhou' ? reply : { ok: true, seq: 1 }))
  for (const name of ['lin', 'zhou']) await page.getByRole('checkbox', { name }).first().click()
  await page.getByRole('button', { name: '发送(2)' }).click()
  await vi.waitFor(() => expect(open()).toEqual([[expect.any(String), '["zhou"]']]))
  // What a window has left that is closed by now.
  const [key, names] = open()[0]!
  // Copies the entry under the name of another window, which isn't there to end it. This window's
  // own entry stays beside it.
  localStorage.setItem(key.replace(windows.own, 'closed'), names)
  // The second call for demo must find nothing more to tell, as the first has used up the leftover
  // entry.
  for (const username of ['ming', 'demo', 'demo']) missedForwards.tellMissed(username)
  await expect.element(page.getByText('可能没收到：zhou')).toBeVisible()
  // The copy is gone, but the own entry is still there: its run hasn't ended, so it mustn't be
  // taken for a missed one.
  expect(open()).toEqual([[key, names]])
  give({ ok: true, seq: 1 })
  await vi.waitFor(() => expect(onForwarded).toHaveBeenCalled())
  // Once the held answer is given, the run finishes and removes its own entry.
  expect(open()).toEqual([])
})
