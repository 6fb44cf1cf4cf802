/*
 * Plays whole conversations between a test phone and a test computer on a clock that moves only
 * when a test advances it. Messages go out through the draft, the computer's side is played by
 * emitting run events and writing stored messages, and the outcome is read from the snapshots of
 * transcript, run, pending items and notices. Much of it is about broken links, closed
 * conversations and refusals, where a message must neither be lost nor sent or shown twice.
 * Closing a conversation and opening it again on the same phone shows what the phone itself has
 * kept.
 */
import { expect, test, vi } from 'vitest'
import { sleep } from '#platform/clock.ts'
import { HostReplyError } from '#relay/errors.ts'
import { visibleText } from '#shared/transcript/sessionMessages.ts'
import { transcriptWindowCache } from '../mirror/TranscriptCache.ts'
import type { ConversationCoordinator } from './ConversationCoordinator.ts'
import { said, TestPhone } from './testComputer.ts'
import { emptyWindow } from './transcript/TranscriptStore.ts'

/**
 * The texts of the transcript in order. The streamed part of an answer isn't among them; output()
 * reads that.
 */
const shown = ({ transcript }: ConversationCoordinator) => transcript.snapshot().messages.map(visibleText)
/**
 * Undefined when no run is live. A block without text is represented by its kind.
 */
const output = ({ run }: ConversationCoordinator) =>
  run.snapshot().live?.blocks.map((block) => ('text' in block ? block.text : block.kind))

/**
 * Begins an answer and leaves it open, as there is no message-stop, so the text stays part of the
 * live run.
 */
const answering = (id: string, text: string) => [
  { type: 'message-start', messageId: id },
  { type: 'text-delta', text },
]

test('a conversation is read, asked and answered', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.write(said('m1', 'earlier'))
  const chat = await phone.open()
  expect(shown(chat)).toEqual(['earlier'])
  expect(chat.sync.snapshot()).toEqual({ syncing: false, failed: false, retrying: false })

  chat.draft.write(' hello ')
  // Not awaited, since sending goes on while the test plays the computer's part. Advancing by 0
  // lets what is due now happen without time passing.
  void chat.send()
  await clock.advance(0)
  expect(shown(chat)).toEqual(['earlier', 'hello'])
  expect(chat.draft.snapshot().text).toBe('')
  const [run] = computer.runs
  // The draft was ' hello ', so the spaces around it are gone by the time it is sent.
  expect(run?.params).toMatchObject({ sessionId: 's1', prompt: 'hello', inputSource: 'typed', lean: 1 })

  run?.emit(...answering('a1', 'Hi '), { type: 'text-delta', text: 'there' })
  // Both deltas belong to one message and come out as a single block.
  await clock.advance(16)
  expect(output(chat)).toEqual(['Hi there'])
  const replies: string[] = []
  chat.onReply((text) => replies.push(text))
  run?.emit({ type: 'message-stop', message: said('a1', 'Hi there', 'assistant') })
  // No clock step lies between the event and this check: a listener is told while message-stop is
  // being handled.
  expect(replies).toEqual(['Hi there'])

  // The computer stores the message under the id that the phone gave it. This is how the stored
  // copy takes the place of the phone's own, and 'hello' is listed once.
  const id = String(run?.params.clientMessageId)
  computer.write(said(id, 'hello'), said('a1', 'Hi there', 'assistant'))
  run?.emit({ type: 'done' })
  run?.end()
  await clock.advance(0)
  expect(shown(chat)).toEqual(['earlier', 'hello', 'Hi there'])
  // Nothing of the run may linger beside the stored answer, or the reply would be seen twice.
  expect(chat.run.snapshot()).toMatchObject({ running: false, live: undefined, retained: [], asks: {} })
  expect(chat.pending.snapshot().items).toEqual([])
})

test('why an answer breaks off is told as whole answers are', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  chat.draft.write('hello')
  void chat.send()
  await clock.advance(0)
  const told = vi.fn()
  chat.onReply(told)
  computer.runs[0]?.emit(...answering('a1', 'Hi '), { type: 'error', message: '模型繁忙' }, { type: 'done' })
  // Neither the unfinished 'Hi ' nor the closing done event is told, just the reason.
  expect(told).toHaveBeenCalledExactlyOnceWith('模型繁忙')
})

test('what is sent while the conversation still opens leaves once it is open', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  // Created but not started, so the message is sent before the conversation has read anything.
  const chat = phone.create()
  chat.draft.write('hello')
  void chat.send()
  await clock.advance(0)
  chat.start()
  await clock.advance(100)
  expect(computer.runs.map(({ params }) => params.prompt)).toEqual(['hello'])
  expect(chat.draft.snapshot().text).toBe('')
})

test('what is sent without a link arrives once, when the link is back', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  computer.cutLink()
  chat.draft.write('hello')
  void chat.send()
  await clock.advance(100)
  // With the link gone the phone can't tell whether the message arrived, hence unknown rather than
  // failed.
  expect(chat.pending.snapshot().items).toMatchObject([{ text: 'hello', state: 'unknown' }])
  expect(chat.run.running).toBe(false)

  computer.restoreLink()
  await clock.advance(100)
  // The message that is caught up on arrives among the delivered ones, and the single entry shows
  // that it was sent once.
  expect(computer.delivered.map(({ text }) => text)).toEqual(['hello'])
  expect(chat.pending.snapshot().items).toMatchObject([{ text: 'hello', state: 'sent' }])
})

test('what arrived before the link went is not sent again', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  chat.draft.write('hello')
  void chat.send()
  await clock.advance(0)
  // Stored before the link breaks, though the phone never heard of it. After the return the id in
  // the history proves the arrival, so nothing is delivered again and the pending item goes.
  computer.write(said(String(computer.runs[0]?.params.clientMessageId), 'hello'))
  computer.cutLink()
  await clock.advance(100)
  computer.restoreLink()
  await clock.advance(100)
  expect(computer.delivered).toEqual([])
  expect(chat.pending.snapshot().items).toEqual([])
  expect(shown(chat)).toEqual(['hello'])
})

test('a message outlives an app that is closed before the computer answers', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const first = await phone.open()
  first.draft.write('hello')
  void first.send()
  await clock.advance(0)
  first.close()
  // Takes the run away from the computer without storing its message, so the first attempt leaves
  // nothing behind there.
  const lost = computer.runs.splice(0)
  expect(lost).toHaveLength(1)

  // The text can only come from what the phone kept, because the first conversation is closed and
  // the computer has no trace of it.
  const second = await phone.open()
  await clock.advance(1000)
  expect(computer.delivered.map(({ text }) => text)).toEqual(['hello'])
  expect(second.draft.snapshot().text).toBe('')
})

test('a refused message comes back to the composer and leaves no trace', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.write(said('m1', 'earlier'))
  const chat = await phone.open()
  chat.draft.write('hello')
  void chat.send()
  await clock.advance(0)
  // An answer that says no, unlike a broken link, settles the matter: the message surely didn't
  // get through and can be handed back.
  computer.runs[0]?.fail(new HostReplyError('no such model'))
  await clock.advance(0)
  expect(chat.draft.snapshot().text).toBe('hello')
  expect(shown(chat)).toEqual(['earlier'])
  expect(chat.notices.snapshot().run).toBe('no such model')
  expect(chat.pending.snapshot().items).toEqual([])
  // The copy saved on the phone is checked too, or the refused message could return the next time
  // the conversation is opened.
  expect((await phone.mirror.readSession('s1'))?.messages?.map(({ id }) => id)).toEqual(['m1'])
})

test('a refused message waits in the queue when the user wrote on meanwhile', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  chat.draft.write('hello')
  void chat.send()
  await clock.advance(0)
  // The composer is in use again, so putting 'hello' back would overwrite what was written since.
  chat.draft.write('something else')
  computer.runs[0]?.fail(new HostReplyError('busy'))
  await clock.advance(0)
  expect(chat.draft.snapshot().text).toBe('something else')
  // Held means that the entry isn't sent by itself; the check below finds no new run.
  expect(chat.localQueue.snapshot()).toMatchObject({ held: true, entries: [{ text: 'hello' }] })
  expect(computer.runs).toEqual([])
})

test('a run goes on in sight after the link was away', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  chat.draft.write('hello')
  void chat.send()
  await clock.advance(0)
  const { clientMessageId, runId } = computer.runs[0]!.params
  // Lets the computer report the run as still going when the phone returns, so the phone takes it
  // up again instead of treating it as over.
  computer.runId = String(runId)
  computer.write(said(String(clientMessageId), 'hello'))
  const question = { type: 'question-ask', questionId: 'q1', request: { question: 'Which one?' } }
  computer.runs[0]?.emit(...answering('a1', 'One, '), question)
  await clock.advance(16)
  computer.cutLink()
  await clock.advance(100)
  // The app tells of the link in one place for all screens.
  expect(chat.notices.snapshot().run).toBeUndefined()
  expect(chat.sync.snapshot().offline).toBe(true)
  expect(output(chat)).toEqual(['One, '])
  // Somebody may be writing an answer.
  expect(chat.run.snapshot().asks).toMatchObject({ question: { questionId: 'q1' } })
  expect(chat.draft.snapshot().text).toBe('')

  computer.restoreLink()
  await clock.advance(100)
  expect(output(chat)).toEqual(['One, '])
  expect(chat.run.snapshot().retained).toEqual([])
  // After the return the run is followed through a subscription; the stream of the original
  // request ended with the link.
  const [stream] = computer.subscriptions
  // The retry discards the first attempt at a1, so its text is replaced and not continued: 'One, '
  // becomes 'One, two' rather than 'One, One, two'.
  stream?.emit({ type: 'turn-retry', discardedMessageId: 'a1' }, ...answering('a1', 'One, two'))
  await clock.advance(16)
  expect(output(chat)).toEqual(['One, two'])
  expect(chat.notices.snapshot().run).toBeUndefined()
  expect(shown(chat)).toEqual(['hello'])

  // The whole answer is stored and the run cleared before the stream ends, so whatever the phone
  // reads afterwards already holds the result.
  computer.write(said('a1', 'One, two', 'assistant'))
  computer.runId = undefined
  stream?.end()
  await clock.advance(1000)
  expect(shown(chat)).toEqual(['hello', 'One, two'])
  expect(chat.run.snapshot()).toMatchObject({ running: false, live: undefined, retained: [] })
})

test('a run that ended while the link was away gives way to the history', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  // The run is there before the conversation opens, so the phone follows it by subscription
  // without having sent anything.
  computer.runId = 'r1'
  const chat = await phone.open()
  computer.subscriptions[0]?.emit(...answering('a1', 'half'))
  await clock.advance(16)
  computer.cutLink()
  await clock.advance(100)
  // The run ends and its answer is stored while the phone can't see either. On return the
  // unfinished 'half' has to make way for the stored text.
  computer.runId = undefined
  computer.write(said('m1', 'hello'), said('a1', 'half and whole', 'assistant'))
  computer.restoreLink()
  await clock.advance(100)
  expect(shown(chat)).toEqual(['hello', 'half and whole'])
  expect(chat.run.snapshot()).toMatchObject({ running: false, live: undefined, retained: [] })
})

test('a conversation that is opened again in mid-run shows what it had', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const first = await phone.open()
  computer.subscriptions[0]?.emit(...answering('a1', 'half'))
  await clock.advance(16)
  first.close()
  // Drops the old subscription. The second conversation gets no events before the check, so 'half'
  // must come from what was kept of the first.
  computer.subscriptions.splice(0)
  const second = await phone.open()
  expect(output(second)).toEqual(['half'])
  expect(second.run.running).toBe(true)
})

test('a message that has arrived is there when its conversation is opened again without a link', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.write(said('m1', 'earlier'))
  const first = await phone.open()
  first.draft.write('hello')
  void first.send()
  await clock.advance(0)
  // An answer that begins to stream shows that the message arrived, even though the computer
  // hasn't stored it yet.
  computer.runs[0]?.emit(...answering('a1', 'Hi'))
  await clock.advance(16)
  first.close()
  computer.cutLink()
  const second = await phone.open()
  // The message is read here without a link, from the phone alone.
  expect(shown(second)).toEqual(['earlier', 'hello'])

  // The computer stores the message under another id than the phone's. The phone's copy must still
  // give way, so 'hello' appears once and not twice.
  computer.write(said('m2', 'hello'), said('a1', 'Hi', 'assistant'))
  computer.restoreLink()
  await clock.advance(100)
  expect(shown(second)).toEqual(['earlier', 'hello', 'Hi'])
})

test('a message that had arrived before its line broke is never out of sight on a slow one', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  chat.draft.write('hello')
  void chat.send()
  await clock.advance(0)
  const id = String(computer.runs[0]?.params.clientMessageId)
  // The link breaks before the computer stores the message, so the phone learns of its arrival
  // only from the history it reads later.
  computer.cutLink()
  await clock.advance(10)
  computer.write(said(id, 'hello'))
  const { messages, revision } = computer
  // Answers with the messages taken above, but only after 3000 ms of the test clock, which leaves
  // a long gap between the return of the link and the history.
  computer.answers['sessions.get'] = () => sleep(3000, clock).then(() => ({ id: 's1', revision, messages }))
  computer.restoreLink()
  // Walks through that gap in steps of 500 ms. As long as the transcript lacks the message it must
  // be among the pending items, so at no step is it in neither place.
  while (!chat.transcript.has(id)) {
    expect(chat.pending.snapshot().items).toMatchObject([{ text: 'hello' }])
    await clock.advance(500)
  }
  await clock.advance(10_000)
  expect(chat.pending.snapshot().items).toEqual([])
})

// The same order is expected whether the conversation stays open, is read from memory or has to do
// without it.
test.each(['stays', 'is left and opened again', 'is opened after a restart'])(
  'a message stands above what its turn has done, though the computer stores it last: the conversation %s',
  async (event) => {
    const phone = new TestPhone()
    const { computer, clock } = phone
    // Times come from the test clock, so the second of waiting below puts this message clearly
    // before the new turn.
    computer.write({ ...said('m1', 'earlier', 'assistant'), createdAt: clock.now() })
    await clock.advance(1000)
    let chat = await phone.open()
    chat.draft.write('hello')
    void chat.send()
    await clock.advance(1000)
    const [run] = computer.runs
    computer.runId = String(run?.params.runId)
    run?.emit(...answering('a1', 'First this'))
    await clock.advance(100)
    // The answer is stored while 'hello' isn't in the history yet. Simply appending the phone's
    // own message to that history would put it below the answer.
    computer.write({ ...said('a1', 'First this', 'assistant'), createdAt: clock.now() })
    computer.notify('sessions')
    await clock.advance(1000)
    if (event !== 'stays') {
      chat.close()
      // The window kept in memory would not survive a restart, so it is removed and the order has
      // to be rebuilt without it.
      if (event === 'is opened after a restart') transcriptWindowCache.delete(chat.binding.cacheKey)
      chat = await phone.open()
      await clock.advance(10_000)
    }
    expect(shown(chat)).toEqual(['earlier', 'hello', 'First this'])
  },
)

test('a conversation that was to begin anew and didn’t shows its old messages again, beside what began there', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.write(said('m1', 'old', 'assistant'))
  const before = await phone.open()
  before.close()
  // Claims that the session has no messages, as if it had begun anew, while the computer still
  // holds 'old'.
  const empty = { record: { id: 's1' }, window: emptyWindow, shownCount: 40, archiveTotal: 0 }
  transcriptWindowCache.set(before.binding.cacheKey, empty)
  // Offline for the rest of the test: the new message stays pending, and 'old' has to come from
  // the phone's own copy.
  computer.setOnline(false)
  const chat = await phone.open()
  chat.draft.write('begun here')
  void chat.send()
  await clock.advance(100)
  chat.readOldMessages()
  await clock.advance(100)
  expect(shown(chat)).toEqual(['old'])
  // The new message is kept apart from the old ones, so going back to them doesn't discard it.
  expect(chat.pending.snapshot().items).toMatchObject([{ text: 'begun here' }])
})

test('a stop that fails brings the run back into sight', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  computer.answers['agent.abort'] = () => {
    throw new Error('电脑端无响应（可能离线）')
  }
  const chat = await phone.open()
  computer.subscriptions[0]?.emit(...answering('a1', 'half'))
  await clock.advance(16)
  void chat.stop()
  // Checked right after the call, before the computer could refuse: the run leaves the screen at
  // once but is retained, since the stop may still fail.
  expect(chat.run.snapshot()).toMatchObject({ running: false, live: undefined, retained: [{ runId: 'r1' }] })
  await clock.advance(100)
  expect(chat.notices.snapshot().screen).toBe('电脑端无响应（可能离线）')
  // The retained run becomes the live one again with the text it had, and the reason for the
  // failure is shown on the screen's notice.
  expect(chat.run.snapshot()).toMatchObject({ running: true, retained: [] })
  expect(output(chat)).toEqual(['half'])
})

// Each row hides and shows something else: the whole app, or one conversation while the app stays
// active.
test.each<[string, (phone: TestPhone, chat: ConversationCoordinator, isSeen: boolean) => void]>([
  ['the app', (phone, _, isSeen) => phone.appActive.tell(isSeen)],
  ['the conversation', (_, chat, isSeen) => chat.setShown(isSeen)],
])('a computer is left alone while nobody sees %s, and asked at once when they do', async (_, show) => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  show(phone, chat, false)
  // Counted after hiding, so calls made while opening don't matter. A full minute of the test
  // clock may not add a single one.
  const before = computer.calls.length
  await clock.advance(60_000)
  expect(computer.calls.length).toBe(before)
  show(phone, chat, true)
  // Ten milliseconds are enough, so the call comes from being seen again and not from a slow
  // regular check.
  await clock.advance(10)
  expect(computer.calls.length).toBeGreaterThan(before)
})
