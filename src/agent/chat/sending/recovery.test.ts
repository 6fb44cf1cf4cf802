/*
 * Checks what becomes of messages, runs and stop orders when links break, answers are slow or
 * storage fails. The tests drive a simulated phone and computer by hand: they cut or restore the
 * link, write to the computer's history, and advance the clock so that timeouts and retries take
 * their course. Closing a chat and opening another on the same phone stands for a restart, so what
 * the second one knows must have been stored or asked for. The recurring question is whether a
 * message reaches the computer exactly once and in its order.
 */
import { expect, test, vi } from 'vitest'
import { sleep } from '#platform/clock.ts'
import { settled } from '#platform/manualClock.ts'
import { HostReplyError, RelayLinkError } from '#relay/errors.ts'
import { visibleText } from '#shared/transcript/sessionMessages.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { said, type TestComputer, TestPhone } from '../testComputer.ts'

/**
 * The sending isn't awaited, because it may need time to pass, and the clock stands still until
 * the test moves it.
 */
const say = (chat: ConversationCoordinator, text: string) => {
  chat.draft.write(text)
  void chat.send()
}

const shown = ({ transcript }: ConversationCoordinator) => transcript.snapshot().messages.map(visibleText)
/**
 * A message reaches the computer in two ways, delivered or as the prompt of a turn. Many checks
 * below look at both, so that a message sent twice by different ways would show.
 */
const arrived = ({ delivered }: TestComputer) => delivered.map(({ text }) => text)
const begun = ({ runs }: TestComputer) => runs.map(({ params }) => params.prompt)

/** The computer takes up the turn that was begun last. */
function takeUp(computer: TestComputer) {
  // A turn must have been begun already. The computer reports the id that the phone chose as its
  // running one, and the first event tells the chat that it is heard.
  const run = computer.runs.at(-1)!
  computer.runId = String(run.params.runId)
  run.emit({ type: 'message-start', messageId: 'a1' })
}

test.each([
  ['into a turn', true],
  ['while nothing runs', false],
])('what is written %s to a computer that is away leaves by itself, in its place', async (_, isRunning) => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  if (isRunning) computer.runId = 'r1'
  const chat = await phone.open()
  computer.setOnline(false)
  for (const text of ['one', 'two']) {
    say(chat, text)
    // Ten minutes pass after each message, so they aren't just waiting for a short retry.
    await clock.advance(600_000)
  }
  expect([arrived(computer), begun(computer)]).toEqual([[], []])
  expect(chat.pending.snapshot().items).toMatchObject([{ text: 'one' }, { text: 'two' }])
  computer.setOnline(true)
  // This one is written when the computer is back already, and still has to go behind the two
  // older ones.
  say(chat, 'three')
  await clock.advance(100)
  expect(arrived(computer)).toEqual(['one', 'two', 'three'])
  // What waited is delivered in both rows, and even with nothing running no turn is begun from the
  // phone for it.
  expect(begun(computer)).toEqual([])
})

// When the computer is back, 'one' is about 70.5 hours old in the first row (70 hours and three
// times ten minutes) and about 72.1 in the second. In each row 'two' is ten minutes younger.
test.each([
  ['a weekend', 70, false],
  ['a holiday', 71.6, true],
])('orders to a computer that was off for %s leave by themselves, or ask', async (_, hours, asks) => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const earlier = await phone.open()
  computer.setOnline(false)
  for (const text of ['one', 'two']) {
    say(earlier, text)
    await clock.advance(600_000)
  }
  earlier.close()
  await clock.advance(hours * 3_600_000)
  const chat = await phone.open()
  say(chat, 'back again')
  await clock.advance(600_000)
  computer.setOnline(true)
  await clock.advance(3000)
  // An entry that merely waits gives no text here, so the expected list also proves that both are
  // set aside.
  const waiting = () => chat.localQueue.snapshot().entries.map(({ isAside, text }) => isAside && text)
  const gone = () => [...arrived(computer), ...begun(computer)]
  const old = ['one', 'two']
  expect([gone(), waiting()]).toEqual(asks ? [['back again'], old] : [[...old, 'back again'], []])
  if (!asks) return
  computer.runs.at(-1)?.end()
  await clock.advance(3000)
  // Only the order that the user picks leaves; the other stays aside.
  await chat.runQueuedNow(chat.localQueue.snapshot().entries[0]!.id)
  await clock.advance(100)
  expect([gone(), waiting()]).toEqual([['back again', 'one'], ['two']])
})

test('what is written right after a start stays behind what was sent before it', async () => {
  const phone = new TestPhone()
  const { computer, clock, outbox } = phone
  const first = await phone.open()
  computer.cutLink()
  say(first, 'one')
  await clock.advance(100)
  first.close()
  computer.restoreLink()
  // Reading the outbox takes half a second, so 'two' is written before the new chat can know of
  // 'one'. It must wait for that reading, or it would overtake.
  phone.outbox = { ...outbox, get: (key) => sleep(500, clock).then(() => outbox.get(key)) }
  say(await phone.open(), 'two')
  await clock.advance(3000)
  expect([arrived(computer), begun(computer)]).toEqual([['one', 'two'], []])
})

// A row has the title, what the history holds already, and what must reach the computer.
test.each([
  ['is on its way', [], ['hello']],
  ['has arrived', [said('q1', 'hello')], []],
])('a message that still waits here though it %s is a copy', async (_, messages, sent) => {
  const phone = new TestPhone()
  const { computer, clock, storage } = phone
  computer.write(said('m0', 'before'), ...messages)
  // This chat is created but not opened. It lends its queue key and keeps the same id q1 among the
  // pending messages, so that one message is noted in two places.
  const earlier = phone.create()
  storage.set(
    earlier.binding.queueKey,
    JSON.stringify([{ id: 'q1', text: 'hello', images: [], isDue: true }]),
  )
  if (sent.length > 0) await earlier.pending.keep({ id: 'q1', text: 'hello', state: 'unknown' })
  const chat = await phone.open()
  await clock.advance(3000)
  // The shared id makes the two one message: it goes out once, or not at all if the history has
  // it.
  expect([...arrived(computer), ...begun(computer)]).toEqual(sent)
  expect(chat.localQueue.snapshot().entries).toEqual([])
})

test('words written anew stay open without a computer, and say why only as long as that is true', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.write(said('m1', 'look'))
  const chat = await phone.open()
  chat.edits.keep('m1', { text: 'look closer' })
  computer.cutLink()
  await chat.editAndResend('m1', 'look closer')
  // The edit stays open with the reason beside it, that the connection is broken.
  expect(chat.edits.get('m1')).toMatchObject({ text: 'look closer', error: '连接已断开' })
  computer.restoreLink()
  await clock.advance(10)
  // With the link back the reason no longer holds and is removed. The words stay, and nothing is
  // sent until the user does so.
  expect(chat.edits.get('m1')).toEqual({ text: 'look closer' })
  expect(computer.runs).toEqual([])
})

test('a run is heard again from its message on once its computer is back, for some of it was lost', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const chat = await phone.open()
  // Only two of the three backticks of a code fence are heard before the computer goes away.
  computer.subscriptions[0]?.emit(
    { type: 'message-start', messageId: 'a1' },
    { type: 'text-delta', text: '``' },
  )
  computer.setOnline(false)
  await clock.advance(1000)
  computer.setOnline(true)
  await clock.advance(100)
  // The retry drops a1, and its text comes again from the start. If it were added to what was
  // heard before, the block would begin with five backticks.
  computer.subscriptions
    .at(-1)
    ?.emit(
      { type: 'turn-retry', discardedMessageId: 'a1' },
      { type: 'message-start', messageId: 'a1' },
      { type: 'text-delta', text: '```js' },
    )
  await clock.advance(20)
  expect(chat.run.snapshot().live?.blocks).toMatchObject([{ text: '```js' }])
})

test('a message waits for one before it that a slow choice of the model holds back', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  let saved = () => {}
  // Runs wait for this promise, which the test settles through saved().
  computer.beforeRuns = new Promise<void>((resolve) => {
    saved = resolve
  })
  for (const text of ['one', 'two', 'three']) {
    say(chat, text)
    await clock.advance(3000)
  }
  expect([begun(computer), arrived(computer)]).toEqual([[], []])
  saved()
  await clock.advance(100)
  // Only the first begins a turn. The others wait until the computer has taken it up, and then
  // join it as deliveries.
  expect([begun(computer), arrived(computer)]).toEqual([['one'], []])
  takeUp(computer)
  await clock.advance(100)
  expect(arrived(computer)).toEqual(['two', 'three'])
})

test('a message is on its way until the computer has said something of it', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  say(chat, 'hello')
  await clock.advance(100)
  const message = () => chat.transcript.snapshot().messages.at(-1)
  expect(message()).toMatchObject({ isLeaving: true })
  // The run counts as running from the moment of sending, but has nothing live to show before the
  // first event.
  expect(chat.run.snapshot()).toMatchObject({ running: true, live: undefined })
  takeUp(computer)
  // One event is enough: the message is no longer leaving, and is marked as not yet read by the
  // assistant.
  expect(message()).toMatchObject({ isLeaving: undefined, deliveryUnread: true })
  expect(chat.run.snapshot().live).toBeDefined()
})

test.each([
  ['never came', false],
  ['it thinks about', true],
])('after some seconds of silence the computer is asked for a message that %s', async (_, hasIt) => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  say(chat, 'hello')
  await clock.advance(100)
  const [run] = computer.runs
  // Here the computer names the run as its own but says nothing of it, as it does while it thinks.
  if (hasIt) computer.runId = String(run?.params.runId)
  await clock.advance(10_000)
  // A message that never came is delivered anew, while one that the computer has is left alone.
  expect(arrived(computer)).toEqual(hasIt ? [] : ['hello'])
  expect(chat.draft.snapshot().text).toBe('')
  expect([chat.run.running, chat.run.isHeard, shown(chat)]).toEqual(
    hasIt ? [true, true, ['hello']] : [false, false, []],
  )
  // The old run speaks up late. Its text is shown if the chat still follows it, and ignored if it
  // had been given up.
  run?.emit({ type: 'message-start', messageId: 'a1' }, { type: 'text-delta', text: 'Hi' })
  await clock.advance(100)
  expect(chat.run.snapshot().live?.blocks.length ?? 0).toBe(hasIt ? 1 : 0)
})

test('a message whose turn is over isn’t on its way any more, even if the computer has put it into other words', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const first = await phone.open()
  say(first, 'hello')
  await clock.advance(100)
  computer.runId = String(computer.runs[0]?.params.runId)
  await clock.advance(10_000)
  first.close()
  const second = await phone.open()
  await clock.advance(1000)
  expect(second.pending.snapshot().items).toMatchObject([{ text: 'hello', state: 'sent' }])
  computer.runId = undefined
  // The history has neither the id nor the exact text that was sent, so the message can't be
  // recognised by them. The end of its turn has to settle it.
  computer.write(said('own', 'Hello.'), said('a1', 'Hi', 'assistant'))
  computer.runs.at(-1)?.end()
  computer.notify('run')
  await clock.advance(10_000)
  expect(second.pending.snapshot().items).toEqual([])
})

// With a minute for each answer, neither the message nor the stop is answered within the eleven
// seconds of the test. With 0 both are.
test.each([
  ['while neither a message nor the stop after it is answered', 60_000, true],
  ['no longer once they are', 0, false],
])('the link is looked after %s', async (_, delayMs, isChecked) => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const chat = await phone.open()
  const checkLinkTo = vi.spyOn(computer.ctl, 'checkLinkTo')
  computer.delayMs = delayMs
  say(chat, 'one')
  await clock.advance(1000)
  void chat.stop()
  await clock.advance(10_000)
  expect(checkLinkTo.mock.calls.length > 0).toBe(isChecked)
})

test('a run whose end got lost is over after some seconds of silence', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  say(chat, 'hello')
  await clock.advance(0)
  takeUp(computer)
  const id = String(computer.runs[0]?.params.clientMessageId)
  // While it is silent and goes on, nothing changes.
  await clock.advance(30_000)
  // The computer still names the run when asked, so half a minute of silence doesn't end it.
  expect(chat.run.phase).toBe('followed')
  computer.write(said(id, 'hello'), said('a1', 'Hi', 'assistant'))
  // The run is over on the computer, but no event says so. The chat has to find out by asking, and
  // then reads the history.
  computer.runId = undefined
  await clock.advance(10_000)
  expect(chat.run.running).toBe(false)
  expect(shown(chat)).toEqual(['hello', 'Hi'])
})

/** The computer goes on with a run whose stop it hasn't heard of. */
async function stoppedWithoutLink() {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const chat = await phone.open()
  computer.cutLink()
  // The promise travels inside the object, because an async function that returned it bare would
  // wait for it.
  const hasStopped = chat.stop()
  await clock.advance(1000)
  return { chat, clock, computer, hasStopped }
}

test('an order to stop that is given without a link says so, and is carried out once there is one', async () => {
  const { chat, clock, computer, hasStopped } = await stoppedWithoutLink()
  const now = () => [chat.run.running, computer.runId, chat.notices.snapshot().screen]
  // The phone shows the run as stopped while the computer goes on with r1, and the notice says
  // that it will stop once connected.
  expect(now()).toEqual([false, 'r1', '电脑没连上，连上后就停下'])
  // The answer is false, since the order hasn't been carried out at this point.
  expect(await hasStopped).toBe(false)
  computer.restoreLink()
  await clock.advance(100)
  expect(now()).toEqual([false, undefined, undefined])
})

test('what is written after a stop without a link doesn’t join the stopped run', async () => {
  const { chat, clock, computer } = await stoppedWithoutLink()
  say(chat, 'rather this')
  await clock.advance(1000)
  // Slow answers make it visible if the message doesn't wait for the stop, and the emptied list
  // holds only what is asked after the return.
  computer.delayMs = 100
  computer.calls.length = 0
  computer.restoreLink()
  await clock.advance(2000)
  const orders = computer.calls
    .map(({ method }) => method)
    .filter((method) => /abort|deliverUser/.test(method))
  expect(orders).toEqual(['agent.abort', 'agent.deliverUserMessage'])
  // Nor does it wait behind a queue that the stop would hold.
  expect(computer.asked('agent.abort')).toMatchObject([{ runId: 'r1', holdQueue: false }])
})

test('a computer that goes on all the same is told to stop once more, not at every look', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  // The order is accepted, but the run goes on.
  computer.answers['agent.abort'] = () => {
    // Whoever asks for ever would never come to the end of this test.
    if (computer.asked('agent.abort').length > 9) computer.runId = undefined
    return {}
  }
  const chat = await phone.open()
  computer.cutLink()
  void chat.stop()
  await clock.advance(1000)
  computer.restoreLink()
  // Each notice gives the chat an occasion to look at the run again and find it still going.
  for (let look = 0; look < 3; look++) {
    await clock.advance(1000)
    computer.notify('sessions')
  }
  await clock.advance(1000)
  // Two orders in all, though the run never ended.
  expect(computer.asked('agent.abort')).toHaveLength(2)
})

test('a message that the computer refuses says why, and changes nothing for the next', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  computer.answers['agent.deliverUserMessage'] = () => {
    throw new HostReplyError('too long')
  }
  const chat = await phone.open()
  say(chat, 'one')
  await clock.advance(100)
  const [refused] = chat.pending.snapshot().items
  // The refused message stays in sight with the computer's reason, and isn't tried again.
  expect(refused).toMatchObject({ state: 'rejected', reason: 'too long' })

  computer.runId = undefined
  computer.subscriptions[0]?.end()
  await clock.advance(1000)
  say(chat, 'two')
  await clock.advance(100)
  expect(begun(computer)).toEqual(['two'])
  chat.draft.write('three')
  // The draft holds other text, so taking the message back is declined with a notice, and the
  // message stays where it is.
  chat.takeBack(refused!.id)
  expect(chat.pending.snapshot().items).toMatchObject([{ text: 'one' }, { text: 'two' }])
  expect(chat.notices.snapshot().screen).toContain('输入框里还有内容')
  chat.draft.write('')
  // With an empty draft the text moves there and leaves the pending messages.
  chat.takeBack(refused!.id)
  expect(chat.pending.snapshot().items).toMatchObject([{ text: 'two' }])
  expect(chat.draft.snapshot().text).toBe('one')
})

test.each([
  ['has', true, []],
  ['never got', false, ['hello']],
])('with a full storage the computer is asked first for a message that it %s', async (_, hasIt, sent) => {
  const phone = new TestPhone()
  const { computer, clock, storage } = phone
  phone.outbox.set = async () => {
    throw new Error('full')
  }
  const chat = await phone.open()
  // Neither the outbox nor the storage takes anything from here on, so the chat has only its own
  // memory of the message.
  storage.set = () => false
  say(chat, 'hello')
  await clock.advance(0)
  // The history shows that the message has arrived, though the phone loses the link before it
  // hears so.
  if (hasIt) computer.write(said(String(computer.runs[0]?.params.clientMessageId), 'hello'))
  computer.cutLink()
  await clock.advance(1000)
  expect(chat.draft.snapshot().text).toBe('')
  computer.restoreLink()
  await clock.advance(3000)
  expect(arrived(computer)).toEqual(sent)
  expect(chat.draft.snapshot().text).toBe('')
})

test.each([
  ['begins a turn', false],
  ['joins one', true],
])('a message that %s outlives a page that goes away in the moment of sending', async (_, isRunning) => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  if (isRunning) computer.runId = 'r1'
  const { outbox } = phone
  // The outbox never finishes a write, though it can be read, so what is sent now can't be found
  // there later.
  phone.outbox = { ...outbox, set: () => new Promise(() => {}) }
  const first = await phone.open()
  say(first, 'hello')
  // The work at hand may finish, but the clock doesn't move, so the chat is closed in the same
  // moment.
  await settled()
  first.close()
  phone.outbox = outbox

  const second = await phone.open()
  await clock.advance(1000)
  // The second chat must have found the message elsewhere, and brings it to the computer once.
  expect([...arrived(computer), ...begun(computer)]).toEqual(['hello'])
  expect(second.draft.snapshot().text).toBe('')
})

test('a closed conversation asks for nothing more', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  chat.close()
  await clock.advance(100)
  // Whatever was asked up to here is allowed; in the two minutes after it the number mustn't grow.
  const { length } = computer.calls
  await clock.advance(120_000)
  expect(computer.calls).toHaveLength(length)
})

test('a message that got lost before anything was read of its conversation leaves again by itself', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  // The history has one message that is a day old, so the conversation isn't a new one.
  computer.write({ ...said('old', 'long ago'), createdAt: clock.now() - 86_400_000 })
  // The answers are held back until release() is called, which happens after the link is cut. So
  // 'hello' leaves before the chat has read anything.
  const release = computer.hold()
  const chat = await phone.open()
  say(chat, 'hello')
  await clock.advance(100)
  computer.cutLink()
  await release()
  await clock.advance(1000)
  computer.restoreLink()
  await clock.advance(10_000)
  expect(chat.localQueue.snapshot().entries).toEqual([])
  expect(arrived(computer)).toEqual(['hello'])
})

test('a message that got lost in the first turn of a conversation leaves again by itself', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const { answers } = computer
  // The computer doesn't know the session yet, and deliveries into its first turn break off.
  answers['sessions.get'] = () => null
  answers['agent.deliverUserMessage'] = () => {
    throw new RelayLinkError('连接已断开')
  }
  const chat = await phone.open({ isNew: true })
  say(chat, 'one')
  await clock.advance(100)
  takeUp(computer)
  say(chat, 'two')
  await clock.advance(100)
  // From here the computer answers as it normally does, and its history has 'one'. Only 'two' is
  // missing, and it leaves without being put into the queue.
  delete answers['sessions.get']
  delete answers['agent.deliverUserMessage']
  computer.write(said(String(computer.runs[0]!.params.clientMessageId), 'one'))
  await clock.advance(10_000)
  expect([arrived(computer), chat.localQueue.snapshot().entries]).toEqual([['two'], []])
})

test('a turn that got lost begins again as the same one, so that it can be known later', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.answers['sessions.get'] = () => null
  const chat = await phone.open({ isNew: true })
  say(chat, 'one')
  await clock.advance(100)
  computer.cutLink()
  await clock.advance(1000)
  computer.restoreLink()
  await clock.advance(10_000)
  // The list has both attempts, as the first was never ended. They share one run id, so whichever
  // of them the computer has can be matched to this message.
  const [first, again] = computer.runs.map(({ params }) => params)
  expect(again).toMatchObject({ prompt: 'one', runId: first?.runId })
})
