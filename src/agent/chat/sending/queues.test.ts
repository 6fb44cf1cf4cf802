/*
 * Checks how messages wait, leave, join a running turn or come back, with a simulated phone and
 * computer on a clock that is moved by hand. A typical test seeds the storage or sets
 * computer.runId, opens a chat, starts an action without awaiting it and advances the clock so
 * that the action can proceed. Then it looks at computer.runs, the turns begun and not yet ended,
 * at computer.delivered, the messages handed over without such a turn, and at snapshots of the
 * chat. Functions put into computer.answers decide what the computer replies to a method.
 */
import { expect, test } from 'vitest'
import { sleep } from '#platform/clock.ts'
import { HostReplyError, RelayLinkError } from '#relay/errors.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { said, TestPhone } from '../testComputer.ts'

/**
 * The stored form of a waiting queue: queued('first', 'second') gives the entries q0 and q1, both
 * without pictures and both of the account demo.
 */
const queued = (...texts: string[]) =>
  JSON.stringify(texts.map((text, i) => ({ id: `q${i}`, text, images: [], account: 'demo' })))
/**
 * Stands for a computer that says no. The table of the stop test also compares against this very
 * function to know in which row a notice is due.
 */
const refuse = () => {
  throw new HostReplyError('busy')
}
/**
 * It has to be the key that the opened chat uses, since tests put entries there beforehand and
 * look there afterwards.
 */
const queueKey = 'tovra.chat.queue.code.pc.s1'

test('messages that wait on the phone go one after the other, each in a turn of its own', async () => {
  const phone = new TestPhone()
  const { computer, clock, storage } = phone
  storage.set(queueKey, queued('first', 'second'))
  const chat = await phone.open()
  // Opening the chat doesn't start the queue by itself; here the end of the turn for 'now' does.
  expect(computer.runs).toEqual([])

  chat.draft.write('now')
  void chat.send()
  // What is sent by hand goes ahead of what waits. The list holds exactly one prompt at each step,
  // so no turn begins before the one ahead of it has ended.
  for (const text of ['now', 'first', 'second']) {
    await clock.advance(10)
    expect(computer.runs.map(({ params }) => params.prompt)).toEqual([text])
    const { clientMessageId } = computer.runs[0]!.params
    // The history gets the message under the id that the phone gave it, and before the turn ends,
    // so it is there when the phone looks.
    computer.write(said(String(clientMessageId), text))
    computer.runs[0]?.emit({ type: 'done' })
    computer.runs[0]?.end()
  }
  await clock.advance(10)
  expect(computer.runs).toEqual([])
  // A queue that has run empty leaves no entry in the storage, not even an empty list.
  expect(storage.get(queueKey)).toBeUndefined()
  expect(chat.transcript.snapshot().messages).toHaveLength(3)
})

test('a waiting message that another window has sent isn’t sent again', async () => {
  const phone = new TestPhone()
  const { computer, clock, storage } = phone
  storage.set(queueKey, queued('first', 'second'))
  // Both windows are open before either of them sends, so both have started with 'first' at the
  // head. The second one must notice that it is gone and take 'second'.
  const windows = [await phone.open(), await phone.open()]
  for (const chat of windows) {
    void chat.resumeQueue()
    await clock.advance(10)
  }
  expect(computer.runs.map(({ params }) => params.prompt)).toEqual(['first', 'second'])
})

test('a message of which nothing is left to send holds up nobody, and isn’t dropped in silence', async () => {
  const phone = new TestPhone()
  const { computer, clock, storage } = phone
  // The entry q0 has neither text nor pictures, so no turn can be made of it.
  storage.set(queueKey, queued('', 'second'))
  const chat = await phone.open()
  void chat.resumeQueue()
  await clock.advance(10)
  expect(computer.runs.map(({ params }) => params.prompt)).toEqual(['second'])
  // It stays in the queue, marked with one lost part, while 'second' has passed it.
  expect(chat.localQueue.snapshot().entries).toMatchObject([{ id: 'q0', lost: 1 }])
})

test('a message that cannot begin its turn comes back and holds the queue', async () => {
  const phone = new TestPhone()
  const { computer, clock, storage } = phone
  storage.set(queueKey, queued('first', 'second'))
  const chat = await phone.open()
  void chat.runQueuedNow('q0')
  await clock.advance(10)
  // The refusal comes before the run has emitted anything, so the turn counts as never begun.
  computer.runs[0]?.fail(new HostReplyError('busy'))
  await clock.advance(10)
  expect(computer.runs).toEqual([])
  // The message is back at the head, in front of 'second', and the hold keeps 'second' from
  // leaving in its stead.
  expect(chat.localQueue.snapshot()).toMatchObject({
    held: true,
    entries: [{ text: 'first' }, { text: 'second' }],
  })

  // Resuming lifts the hold, and the order is still the old one.
  void chat.resumeQueue()
  await clock.advance(10)
  expect(computer.runs.map(({ params }) => params.prompt)).toEqual(['first'])
})

test('nothing that waits leaves while the link is down', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  // A run that goes on before the chat is opened is found by it, and so the message added below
  // has to wait.
  computer.runId = 'r1'
  const chat = await phone.open()
  chat.localQueue.add('q1', { text: 'first' })
  computer.cutLink()
  await clock.advance(2000)
  // Without a link the chat no longer counts the run as running. The queue mustn't take that for
  // the end of the turn, or it would send into nothing.
  expect(chat.run.running).toBe(false)
  expect(chat.localQueue.snapshot().entries).toHaveLength(1)
  // The run ends while nobody can hear it. The chat finds that out when the link is back, and
  // sends without being asked.
  computer.runId = undefined
  computer.restoreLink()
  await clock.advance(10)
  expect(computer.runs.map(({ params }) => params.prompt)).toEqual(['first'])
})

test('what another account wrote is neither shown nor sent, and is still there for it', async () => {
  const phone = new TestPhone()
  const { computer, storage } = phone
  computer.runId = 'r1'
  const first = await phone.open()
  first.draft.write('a secret')
  first.localQueue.add('q1', { text: 'another' })
  first.close()

  // The account changes while no chat is open, so the next one starts with the other account from
  // the beginning.
  computer.ctl.account = 'guest'
  const second = await phone.open()
  expect(second.draft.snapshot().text).toBe('')
  expect(second.localQueue.snapshot().entries).toEqual([])
  second.draft.write('mine')
  second.localQueue.add('q2', { text: 'mine too' })
  // Adding and removing makes this account write the queue twice, the second time with nothing of
  // its own left. Neither write may take away the entry of the other account under the same key.
  second.localQueue.remove('q2')
  second.close()

  computer.ctl.account = 'demo'
  const third = await phone.open()
  expect(third.draft.snapshot().text).toBe('a secret')
  expect(third.localQueue.snapshot().entries).toMatchObject([{ text: 'another' }])
  expect(storage.get(queueKey)).toContain('another')
  // The same the other way round: emptying this draft must leave the one of the other account,
  // which is read last.
  third.draft.write('')
  third.close()

  computer.ctl.account = 'guest'
  expect((await phone.open()).draft.snapshot().text).toBe('mine')
})

test('a message that is sent while the assistant works joins the turn until it was read', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const chat = await phone.open()
  chat.draft.write('one more thing')
  void chat.send()
  await clock.advance(10)
  // While r1 runs, the message is delivered into it and no second turn is begun.
  expect(computer.runs).toEqual([])
  const [message] = computer.delivered
  expect(chat.pending.snapshot().items).toMatchObject([{ id: message?.id, state: 'sent' }])

  // The inserted message carries the id under which it was delivered. By that the pending entry is
  // found and removed, and the text moves into the live blocks of the run.
  const inserted = { ...said(message!.id, message!.text), insertedMidRun: true }
  computer.subscriptions[0]?.emit({ type: 'user-inserted', message: inserted, before: 'a1' })
  await clock.advance(20)
  expect(chat.pending.snapshot().items).toEqual([])
  expect(chat.run.snapshot().live?.blocks).toMatchObject([{ kind: 'user', text: 'one more thing' }])
})

test('a phone that stores slowly doesn’t take a message for unsent that the computer has', async () => {
  const phone = new TestPhone()
  const { computer, clock, outbox } = phone
  const { set } = outbox
  // A write takes 300 ms, but the stop comes after 10 ms, so it falls into the time in which the
  // phone hasn't finished noting the message.
  outbox.set = async (key, value) => {
    await sleep(300, clock)
    await set(key, value)
  }
  computer.runId = 'r1'
  const chat = await phone.open()
  chat.draft.write('one more thing')
  void chat.send()
  await clock.advance(10)
  void chat.stop()
  await clock.advance(2000)
  // The message is still 'sent' and isn't put back into the queue, from where it would have left a
  // second time.
  expect(chat.pending.snapshot().items).toMatchObject([{ text: 'one more thing', state: 'sent' }])
  expect(chat.localQueue.snapshot().entries).toEqual([])
  expect(computer.delivered).toHaveLength(1)
})

test('a stop keeps back what waits, also after a restart, until the user lets it go on', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const first = await phone.open()
  first.localQueue.add('q1', { text: 'later' })
  void first.stop()
  await clock.advance(1000)
  // The stop also asks the computer to hold its own queue, not just to end the run.
  expect(computer.asked('agent.abort')).toMatchObject([{ runId: 'r1', holdQueue: true }])
  first.close()
  // This is a new chat object, so the hold it shows must come from something that outlives the
  // first.
  const chat = await phone.open()
  expect(computer.runs).toEqual([])
  expect(chat.localQueue.snapshot()).toMatchObject({ held: true, entries: [{ text: 'later' }] })
  void chat.resumeQueue()
  await clock.advance(10)
  expect(computer.runs.map(({ params }) => params.prompt)).toEqual(['later'])
})

// A row has the name for the title, the action and a pattern for the prompt. Nothing waits in this
// chat, so resuming sends the word 继续, which tells the assistant to go on. The hold after a stop
// mustn't delay either of them.
test.each<[string, (chat: ConversationCoordinator) => unknown, RegExp]>([
  ['the command "/review"', (chat) => chat.runSlashCommand('/review'), /^Review /],
  ['"继续"', (chat) => chat.resumeQueue(), /^继续$/],
])('after a stop %s begins a turn at once', async (_, say, prompt) => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const chat = await phone.open()
  void chat.stop()
  await clock.advance(1000)
  void say(chat)
  await clock.advance(1000)
  expect(computer.runs.map(({ params }) => params.prompt)).toEqual([expect.stringMatching(prompt)])
})

// A row has the title, the run that is going on when the answer comes, the answer to the
// promotion, and the run that must be left at the end. Only in the last row is r1 stopped.
test.each([
  ['another runs by then', 'r2', () => null, 'r2'],
  ['the computer refuses', 'r1', refuse, 'r1'],
  ['nothing else has happened', 'r1', () => null, undefined],
])('a run is stopped for a message only in its own place: %s', async (_, now, answer, left) => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const chat = await phone.open()
  // Three seconds pass before the answer, time enough for the run to change in between.
  computer.answers['queue.promote'] = async () => {
    await sleep(3000, clock)
    return answer()
  }
  void chat.promoteHostQueued('h1')
  if (now !== 'r1') {
    computer.runId = now
    // The loop goes over a copy, so a subscription that leaves the list when it ends can't make
    // the loop skip the next.
    for (const { end } of [...computer.subscriptions]) end()
  }
  await clock.advance(5000)
  expect(computer.runId).toBe(left)
  // The reason is shown when the computer refuses; in the other rows there is nothing to tell.
  expect(chat.notices.snapshot().screen).toBe(answer === refuse ? 'busy' : undefined)
})

test('a message that waits on the computer after a stop doesn’t wait on the phone as well', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  // Both answers say that the message lies in the computer's queue, so the computer has it and the
  // phone needs no copy.
  computer.answers['agent.deliverUserMessage'] = ({ id }) => ({ id, state: 'queued', offered: false })
  computer.answers['agent.deliveryStatus'] = () => ({ state: 'queued' })
  const chat = await phone.open()
  chat.draft.write('later')
  void chat.send()
  await clock.advance(100)
  void chat.stop()
  await clock.advance(100)
  // The app reports itself active after the stop. Looking at its messages again mustn't bring a
  // second one into the queue of the phone.
  phone.appActive.tell(true)
  await clock.advance(100)
  expect(chat.localQueue.snapshot().entries).toEqual([])
  expect(chat.pending.snapshot().items).toMatchObject([{ text: 'later', state: 'queued' }])
})

test('a held queue of which nothing is left lets the assistant go on, but only when the user saw that, and sends nothing that was set aside', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  let items = [{ id: 'q1', text: 'later' }]
  // The function reads the variable anew for each request, so emptying it further down changes the
  // answer without a word to the chat.
  computer.answers['queue.list'] = () => ({ items, drainPaused: true, drainVersion: 2, heldByStop: true })
  const chat = await phone.open()
  chat.localQueue.setAside('a', { text: 'taken back' })
  items = []
  // The first time, the chat still showed 'later' and finds it gone, so it sends nothing. The
  // second time the user has seen the empty queue, and the assistant is told to go on.
  for (const prompts of [[], ['继续']]) {
    void chat.resumeQueue()
    await clock.advance(10)
    expect(computer.runs.map(({ params }) => params.prompt)).toEqual(prompts)
  }
  computer.runs[0]!.end()
  await clock.advance(2000)
  expect(computer.runs).toEqual([])
  // The entry that was set aside has stayed through both attempts and the end of the turn.
  expect(chat.localQueue.snapshot().entries).toMatchObject([{ id: 'a', isAside: true }])
})

test('what leaves the computer’s queue stays in sight until the history has it', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  computer.answers['queue.list'] = () => [{ id: 'q1', text: 'from elsewhere' }]
  const chat = await phone.open()
  // An entry that has left the computer's queue moves from items to begun, so both together are
  // what the user sees of it.
  const shown = () => {
    const { items, begun } = chat.hostQueue.snapshot()
    return [...items, ...begun].map(({ id }) => id)
  }
  computer.answers['queue.list'] = () => []
  // Slow answers open a gap between the empty queue and the history that has the message. The
  // entry mustn't vanish in that gap.
  computer.delayMs = 200
  computer.notify('queue')
  await clock.advance(500)
  expect(shown()).toEqual(['q1'])
  computer.write(said('q1', 'from elsewhere'))
  await clock.advance(1000)
  expect(shown()).toEqual([])
})

test('the computer queues a new turn behind one that it runs already', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  chat.draft.write('hello')
  void chat.send()
  // Advancing by nothing lets the work at hand finish, so the run exists, but no time has passed.
  await clock.advance(0)
  const [run] = computer.runs
  computer.runId = 'r1'
  // Another run has got in first. The phone's own request ends at once with the news that its
  // message is queued.
  run?.emit({ type: 'queued', id: run.params.clientMessageId }, { type: 'done' })
  run?.end()
  await clock.advance(10)
  // The message is shown as queued and not as part of the history, the draft isn't given back, and
  // the chat follows the run that goes on.
  expect(chat.pending.snapshot().items).toMatchObject([{ text: 'hello', state: 'queued' }])
  expect(chat.transcript.snapshot().messages).toEqual([])
  expect(chat.draft.snapshot().text).toBe('')
  expect(chat.run.snapshot()).toMatchObject({ running: true, runId: 'r1' })
})

test('a message that the computer queues after the user pressed stop stays in sight', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  chat.draft.write('hello')
  void chat.send()
  await clock.advance(0)
  const [run] = computer.runs
  // The stop comes before the computer has said what it did with the message, so the two cross.
  void chat.stop()
  run?.emit({ type: 'queued', id: run.params.clientMessageId })
  run?.end()
  await clock.advance(10)
  expect(chat.pending.snapshot().items).toMatchObject([{ text: 'hello', state: 'queued' }])
})

test('messages written without a link arrive in their order, however often the link comes back', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  computer.cutLink()
  for (const text of ['one', 'two', 'three']) {
    chat.draft.write(text)
    void chat.send()
    await clock.advance(100)
  }
  // The link breaks during the delivery itself, so the phone can't know whether 'one' has arrived.
  computer.answers['agent.deliverUserMessage'] = () => {
    computer.cutLink()
    throw new RelayLinkError('连接已断开')
  }
  computer.restoreLink()
  await clock.advance(100)
  delete computer.answers['agent.deliverUserMessage']
  // Now there is a link, but the question about the message fails. That is no proof that it is
  // missing either, so nothing may be sent on the strength of it.
  computer.answers['agent.deliveryStatus'] = () => {
    throw new HostReplyError('still waking up')
  }
  computer.restoreLink()
  await clock.advance(100)
  delete computer.answers['agent.deliveryStatus']
  chat.draft.write('four')
  void chat.send()
  await clock.advance(100)
  // The link is up and 'four' could leave, but it has to stay behind the three that are still
  // unsettled.
  expect(computer.delivered).toEqual([])
  await clock.advance(3000)
  expect(computer.delivered.map(({ text }) => text)).toEqual(['one', 'two', 'three', 'four'])
  expect(computer.runs).toEqual([])
})

// A row says where the computer has the message, what must be delivered afterwards, and what must
// still be pending.
test.each([
  ['neither', ['hello'], [{ state: 'sent' }]],
  ['history', [], []],
  ['queue', [], [{ state: 'queued' }]],
])(
  'an old computer shows where a message is: it leaves once more when it is in %s',
  async (place, sent, waiting) => {
    const phone = new TestPhone()
    const { computer, clock } = phone
    computer.answers['agent.deliveryStatus'] = () => {
      // The computer doesn't know the method. The phone must then look for the id in the history
      // and in the queue, and deliver again only if it is in neither.
      throw new HostReplyError('Unknown method: agent.deliveryStatus')
    }
    const chat = await phone.open()
    chat.draft.write('hello')
    void chat.send()
    await clock.advance(0)
    const id = String(computer.runs[0]?.params.clientMessageId)
    if (place === 'history') computer.write(said(id, 'hello'))
    if (place === 'queue') computer.answers['queue.list'] = () => [{ id, text: 'hello' }]
    computer.cutLink()
    await clock.advance(10)
    computer.restoreLink()
    await clock.advance(5000)
    expect(computer.delivered.map(({ text }) => text)).toEqual(sent)
    expect(chat.pending.snapshot().items).toMatchObject(waiting)
    expect(chat.localQueue.snapshot().entries).toEqual([])
  },
)

test('a conversation that is closed in mid-turn leaves alone what is written after it', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const first = await phone.open()
  first.draft.write('one')
  void first.send()
  await clock.advance(0)
  // The run keeps going on the computer under the id the phone gave it, after the chat is closed.
  computer.runId = String(computer.runs[0]?.params.runId)
  computer.answers['agent.deliveryStatus'] = ({ id }) => ({ state: id === 'p2' ? 'queued' : 'unknown' })
  first.localQueue.add('q1', { text: 'first' })
  first.close()

  const second = await phone.open()
  second.localQueue.add('q2', { text: 'second' })
  await second.pending.keep({ id: 'p2', text: 'on its way', state: 'sent' })
  // The closed chat still changes its queue and hears its run. If it wrote its old view back to
  // the storage, 'second' and p2 would be lost.
  first.localQueue.remove('q1')
  computer.runs[0]?.emit({ type: 'message-start', messageId: 'a1' })
  await clock.advance(10)
  second.close()
  const third = await phone.open()
  expect(third.localQueue.snapshot().entries).toMatchObject([{ text: 'second' }])
  expect(third.pending.snapshot().items).toMatchObject([{ text: 'one' }, { id: 'p2' }])
})

test('a stopped message that turns out to be lost doesn’t take the place of what was written since', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.write(said('m1', 'before'))
  const first = await phone.open()
  first.draft.write('one')
  void first.send()
  await clock.advance(100)
  // With three seconds for an answer, the stop is still under way when the chat is closed.
  computer.delayMs = 3000
  void first.stop()
  computer.runs[0]!.end()
  await clock.advance(10)
  first.close()
  const second = await phone.open()
  second.draft.write('two')
  await clock.advance(60_000)
  second.close()
  const { draft, localQueue } = await phone.open()
  // The draft is taken by 'two', so the lost text goes into the queue instead of over it.
  expect(draft.snapshot().text).toBe('two')
  expect(localQueue.snapshot().entries).toMatchObject([{ text: 'one' }])
})

// The number is the time between the return of the link and the correction. With 0 the correction
// is written while the link is still down.
test.each([
  ['after the line is back', 5000],
  ['before it is', 0],
])(
  'a message that was stopped and got lost doesn’t follow its correction, though its conversation was left, written %s',
  async (_, ms) => {
    const phone = new TestPhone()
    const { computer, clock } = phone
    computer.write(said('m1', 'before'))
    const first = await phone.open()
    first.draft.write('one')
    void first.send()
    await clock.advance(100)
    void first.stop()
    first.close()
    computer.cutLink()
    const second = await phone.open()
    if (ms) computer.restoreLink()
    await clock.advance(ms)
    second.draft.write('rather two')
    void second.send()
    await clock.advance(100)
    computer.restoreLink()
    await clock.advance(20_000)
    const begun = computer.runs.map(({ params }) => params.prompt)
    // Begun turns and deliveries are looked at together, since the old text could slip out by
    // either way.
    expect([...begun, ...computer.delivered.map(({ text }) => text)]).not.toContain('one')
    expect(second.localQueue.snapshot().entries).toMatchObject([{ text: 'one', isAside: true }])
  },
)

test('a message for a session that is being deleted begins the next one', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  chat.draft.write('hello')
  void chat.send()
  await clock.advance(0)
  // The computer says that the session is being deleted and asks to wait. The chat takes that as a
  // delay, so it shows no error and keeps the message in the queue.
  computer.runs[0]?.fail(new HostReplyError('会话正在删除，请稍后'))
  await clock.advance(10)
  expect(chat.localQueue.snapshot().entries).toMatchObject([{ text: 'hello' }])
  expect(chat.notices.snapshot().run).toBeUndefined()
  await clock.advance(500)
  expect(computer.runs.map(({ params }) => params.prompt)).toEqual(['hello'])
})

test('a storage that never answers keeps no message back, and a full one says so until the next has left', async () => {
  const phone = new TestPhone()
  const { computer, clock, storage } = phone
  // This promise never settles, so sending mustn't depend on the outbox having answered.
  phone.outbox.set = () => new Promise(() => {})
  const chat = await phone.open()
  const send = async (text: string) => {
    chat.draft.write(text)
    void chat.send()
    await clock.advance(4000)
  }
  await send('a turn')
  expect(computer.runs.map(({ params }) => params.prompt)).toEqual(['a turn'])
  computer.runId = String(computer.runs[0]?.params.runId)
  computer.runs[0]?.emit({ type: 'message-start', messageId: 'a1' })
  await send('into the turn')
  expect(computer.delivered.map(({ text }) => text)).toEqual(['into the turn'])

  const { set } = storage
  // Now the storage refuses too. The message isn't delivered, and its text is back in the draft
  // with a notice.
  storage.set = () => false
  await send('nowhere')
  expect(chat.draft.snapshot().text).toBe('nowhere')
  expect(chat.notices.snapshot().composer).toMatch('草稿已恢复')
  storage.set = set
  await send('nowhere')
  expect(computer.delivered.map(({ text }) => text)).toEqual(['into the turn', 'nowhere'])
  // The notice is gone as soon as a message has left again.
  expect(chat.notices.snapshot().composer).toBeUndefined()
})
