/*
 * Runs whole conversations against a simulated computer and a clock that is moved by hand, and
 * checks what the phone shows when answers are late, lost, refused or contradicted by a cut of the
 * history. A test usually changes the computer, sends a notice and advances the clock, since
 * requests and retries only get on with it. A function in computer.answers replaces the reply to
 * one command until it is deleted. What computer.hold() keeps back arrives when the function it
 * returned is called, which lets a test choose the order of the answers.
 */
import { expect, test } from 'vitest'
import { sleep } from '#platform/clock.ts'
import { visibleText } from '#shared/transcript/sessionMessages.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { said, TestPhone } from '../testComputer.ts'

const shown = ({ transcript }: ConversationCoordinator) => transcript.snapshot().messages.map(visibleText)

test('the answer to the latest question counts, however late the others come', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  computer.write(said('m1', 'one'))
  const release = computer.hold()
  computer.notify('run', { kind: 'start' })
  await clock.advance(10)
  computer.write(said('m2', 'two'))
  const releaseSecond = computer.hold()
  computer.notify('run', { kind: 'end' })
  await clock.advance(10)
  // The second answer is let go first. The other one was asked for before 'two' was written and
  // arrives last, so it must not take 'two' away again.
  await releaseSecond()
  await clock.advance(10)
  expect(shown(chat)).toEqual(['one', 'two'])
  await release()
  await clock.advance(10)
  expect(shown(chat)).toEqual(['one', 'two'])
})

test('a reading beside a run that is overtaken by a cut of the transcript keeps no later one back', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.write(said('m1', 'one'), said('m2', 'two'))
  computer.runId = 'r1'
  const chat = await phone.open()
  expect(chat.run.phase).toBe('followed')
  // Holds the reading that the next notice causes, so that the cut overtakes it.
  const release = computer.hold()
  computer.notify('sessions')
  await clock.advance(100)
  computer.messages = computer.messages.slice(0, 1)
  computer.revision++
  // The cutIndex is the number of messages that stay: with 1, 'one' is left and m2 is the first to
  // go.
  const cut = { revision: computer.revision, runId: 'r1', cutIndex: 1, messageId: 'm2' }
  computer.notify('sessions', { historyReset: cut })
  await release()
  await clock.advance(100)
  // The held reading is of no use after the cut. What matters here is that it doesn't block the
  // next one, which brings 'three'.
  computer.write(said('m3', 'three'))
  computer.notify('sessions')
  await clock.advance(100)
  expect(shown(chat)).toEqual(['one', 'three'])
})

test('a cut of the transcript keeps out what was read before it', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.write(said('m1', 'one'), said('m2', 'two'), said('m3', 'three'))
  const chat = await phone.open()
  computer.write(said('m4', 'four'))
  const release = computer.hold()
  computer.notify('run', { kind: 'start' })
  await clock.advance(10)

  // A second hold for whatever is asked from here on, so that the cut alone decides what is shown
  // until it is released.
  const stopHolding = computer.hold()
  computer.messages = computer.messages.slice(0, 1)
  computer.revision++
  const cut = { revision: computer.revision, runId: 'r9', cutIndex: 1, messageId: 'm2' }
  computer.notify('sessions', { historyReset: cut })
  // The clock hasn't moved since the notice, so the transcript is shortened by the cut itself and
  // doesn't wait for a reading.
  expect(shown(chat)).toEqual(['one'])
  // This answer was asked for while there were four messages. It must not bring back the three
  // that were cut.
  await release()
  await clock.advance(10)
  expect(shown(chat)).toEqual(['one'])
  computer.write(said('m5', 'anew'))
  await stopHolding()
  computer.notify('sessions')
  await clock.advance(100)
  expect(shown(chat)).toEqual(['one', 'anew'])
})

test('a computer that is off leaves the transcript readable, and is asked again and again', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.write(said('m1', 'one'))
  ;(await phone.open()).close()
  computer.answers['sessions.get'] = () => {
    throw new Error('电脑端无响应（可能离线）')
  }
  const chat = await phone.open()
  expect(shown(chat)).toEqual(['one'])
  expect(chat.sync.snapshot()).toMatchObject({ failed: true, syncing: false })
  delete computer.answers['sessions.get']
  computer.write(said('m2', 'two'))
  // No notice is sent here: the phone has to ask again by itself within these five seconds.
  await clock.advance(5000)
  expect(chat.sync.snapshot().failed).toBe(false)
  expect(shown(chat)).toEqual(['one', 'two'])
})

test.each([
  ['that the computer no longer has is forgotten', false, []],
  ['stays while the computer works on it', true, ['one']],
])('a session %s', async (_, isWorking, left) => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.write(said('m1', 'one'))
  const chat = await phone.open()
  // A reply of null means that the computer has no such session. Only a run under way keeps the
  // phone from believing it.
  computer.answers['sessions.get'] = () => null
  if (isWorking) computer.runId = 'r1'
  computer.notify('sessions')
  await clock.advance(100)
  expect(shown(chat)).toEqual(left)
  // The copy on the phone has to agree with the screen, or a forgotten session would be back at
  // the next visit.
  expect((await phone.mirror.readSession('s1'))?.messages?.length ?? 0).toBe(left.length)
})

test('a message is written anew: what came after it goes, and comes back when the computer refuses', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.write(said('m1', 'one'), said('a1', 'answer', 'assistant'), said('m2', 'two'))
  const chat = await phone.open()
  chat.edits.keep('m1', { text: 'one, better' })
  // Not awaited, because the run stays open until the test lets it fail or end.
  void chat.editAndResend('m1', 'one, better')
  await clock.advance(0)
  // The edited words are in place, and the answer and 'two' are gone, before the computer has
  // agreed to anything.
  expect(shown(chat)).toEqual(['one, better'])
  // User turns are counted from 0, and m1 is the first.
  expect(computer.runs[0]?.params).toMatchObject({ editFromMessageId: 'm1', editFromUserTurn: 0 })
  expect(computer.runs[0]?.params).not.toHaveProperty('clientMessageId')
  computer.runs[0]?.fail(new Error('busy'))
  await clock.advance(0)
  expect(shown(chat)).toEqual(['one', 'answer', 'two'])
  // After the refusal the words are kept with the message they belong to, together with the
  // reason. They must not end up in the draft for a new message.
  expect(chat.edits.get('m1')).toEqual({ text: 'one, better', state: 'new', error: 'busy' })
  expect(chat.draft.isEmpty).toBe(true)

  void chat.editAndResend('m1', 'one, better')
  await clock.advance(0)
  const runId = computer.runs[0]?.params.runId
  computer.messages = []
  computer.write(said('m9', 'one, better'))
  // The notice carries the id of the phone's own run. The cut therefore belongs to this edit and
  // must not end the run, although a cutIndex of 0 leaves nothing of the old transcript; m9 is the
  // edited message under its new id.
  computer.notify('sessions', {
    historyReset: { revision: computer.revision, runId, cutIndex: 0, messageId: 'm1' },
  })
  await clock.advance(10)
  expect(shown(chat)).toEqual(['one, better'])
  expect(chat.run.running).toBe(true)
  computer.runs[0]?.emit({ type: 'done' })
  computer.runs[0]?.end()
  await clock.advance(10)
  // The kept edit is needed until the run has gone through, since it would have to come back after
  // a refusal.
  expect(chat.edits.has('m1')).toBe(false)
})

// Two ways to lose sight of a run. In both, goOn lets the computer finish more steps while the
// phone isn't following.
test.each([
  [
    'after a restart',
    async (phone: TestPhone, chat: Awaited<ReturnType<TestPhone['open']>>, goOn: () => void) => {
      chat.close()
      goOn()
      return phone.open()
    },
  ],
  [
    'after an outage',
    async (
      { computer, clock }: TestPhone,
      chat: Awaited<ReturnType<TestPhone['open']>>,
      goOn: () => void,
    ) => {
      computer.cutLink()
      goOn()
      await clock.advance(10)
      computer.restoreLink()
      await clock.advance(100)
      return chat
    },
  ],
])('a long job that goes on doesn’t seem to begin anew %s', async (_, leave) => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const begun = (steps: number[]) =>
    steps.flatMap((step) => [
      { type: 'message-start', messageId: `a${step}` },
      { type: 'text-delta', text: `step ${step}` },
    ])
  // The end is left out: steps(1, 21) gives 1 to 20.
  const steps = (from: number, to: number) => Array.from({ length: to - from }, (_, at) => from + at)
  const finish = (done: number[]) =>
    computer.write(...done.map((step) => said(`a${step}`, `step ${step}`, 'assistant')))
  computer.write(said('m1', 'work'))
  computer.runId = 'r1'
  const first = await phone.open()
  finish(steps(1, 21))
  // Twenty steps are finished in the transcript, but the run has told of 21, the last still under
  // way. So 21 blocks are live.
  computer.subscriptions[0]?.emit(...begun(steps(1, 22)))
  await clock.advance(500)
  expect(first.run.snapshot().live?.blocks).toHaveLength(21)

  const chat = await leave(phone, first, () => finish(steps(21, 121)))
  expect(chat.run.running).toBe(true)
  // Steps 21 to 120 were finished in the meantime and are in the transcript now. None of them may
  // be drawn again as live, so the list is empty until step 121 begins.
  expect(chat.run.snapshot().live?.blocks).toEqual([])
  computer.subscriptions.at(-1)?.emit(...begun([121]))
  await clock.advance(16)
  expect(chat.run.snapshot().live?.blocks).toMatchObject([{ text: 'step 121' }])
})

test('an answer that is lost on its way brings the request back', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const chat = await phone.open()
  const ask = {
    type: 'question-ask',
    questionId: 'q1',
    request: { question: 'Which?', options: [{ label: 'A' }] },
  }
  computer.subscriptions[0]?.emit(ask)
  // An option that comes without a value gets its label as the value.
  expect(chat.run.snapshot().asks.question?.request.options).toEqual([{ value: 'A', label: 'A' }])
  const answer = { selected: ['A'], freeText: 'long words' }
  // No reply is set for agent.answer yet, so this answer doesn't get through and the question is
  // asked again.
  await chat.answerQuestion(answer)
  expect(chat.run.snapshot().asks.question?.questionId).toBe('q1')

  computer.answers['agent.answer'] = () => undefined
  await chat.answerQuestion(answer)
  await clock.advance(0)
  expect(chat.run.snapshot().asks).toEqual({})
  expect(computer.asked('agent.answer').at(-1)).toMatchObject({ questionId: 'q1', ...answer })
})

test('of several requests at once the oldest is answered first, and one whose answer is lost comes last', async () => {
  const phone = new TestPhone()
  const { computer } = phone
  computer.runId = 'r1'
  const chat = await phone.open()
  const asks = ['p1', 'p2'].map((permissionId) => ({ type: 'permission-ask', permissionId }))
  const questions = ['q1', 'q2', 'q3'].map((questionId) => ({ type: 'question-ask', questionId }))
  computer.subscriptions[0]?.emit(...asks, ...questions)
  const { permission } = chat.run.snapshot().asks
  expect(permission?.permissionId).toBe('p1')
  await chat.answers.answerPermission('p1', { behavior: 'deny', scope: 'once' })
  expect(chat.run.snapshot().asks.permission?.permissionId).toBe('p2')

  // Someone answers q2 while it still waits behind q1, so it never gets its turn.
  computer.subscriptions[0]?.emit({ type: 'ask-answered', questionId: 'q2' })
  const seen: (string | undefined)[] = []
  // The first answer is lost, which puts q1 behind q3. The reply set at the end of the first round
  // lets the others through, so the order is q1, q3 and q1 again.
  for (let answered = 0; answered < 3; answered++) {
    seen.push(chat.run.snapshot().asks.question?.questionId)
    await chat.answerQuestion({ selected: [] })
    computer.answers['agent.answer'] = () => undefined
  }
  expect(seen).toEqual(['q1', 'q3', 'q1'])
  expect(chat.run.snapshot().asks.question).toBeUndefined()
})

test.each<[string, (computer: TestPhone['computer']) => void]>([
  [
    'somebody else has answered',
    ({ subscriptions }) => subscriptions[0]?.emit({ type: 'ask-answered', questionId: 'q1' }),
  ],
  [
    'another run goes on',
    (computer) => {
      computer.runId = 'r2'
      computer.subscriptions[0]?.end()
    },
  ],
])('a request whose answer got lost doesn’t come back when %s', async (_, happen) => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const chat = await phone.open()
  computer.subscriptions[0]?.emit({ type: 'question-ask', questionId: 'q1' })
  // The answer fails only after five seconds on the test's clock, which leaves time for the other
  // event to come first.
  computer.answers['agent.answer'] = async () => {
    await sleep(5000, clock)
    throw new Error('busy')
  }
  // Awaiting this would never end, because the clock is only advanced further down.
  void chat.answerQuestion({ selected: [] })
  happen(computer)
  await clock.advance(10_000)
  expect(chat.run.snapshot()).toMatchObject({ running: true, asks: {} })
  // The empty asks above match any object, so the missing question is checked separately.
  expect(chat.run.snapshot().asks.question).toBeUndefined()
})

test('a private answer that is lost on its way is asked for anew', async () => {
  const phone = new TestPhone()
  const { computer } = phone
  computer.runId = 'r1'
  const chat = await phone.open()
  computer.subscriptions[0]?.emit({ type: 'question-ask', questionId: 'q1', request: { secret: true } })
  // A lost answer to a secret question isn't kept for another try. The question returns with an
  // error, and neither may contain what was typed.
  await chat.answerQuestion({ selected: [], freeText: '481516' })
  const { question } = chat.run.snapshot().asks
  expect(question?.error).toBeTruthy()
  expect(JSON.stringify(question)).not.toContain('481516')
})

test('a computer that was set back to an earlier day is believed', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  for (const text of ['one', 'two', 'three']) computer.write(said(text, text))
  const chat = await phone.open()
  computer.messages = [said('one', 'one'), said('other', 'another way')]
  // The revision goes down, as when an older state is restored. Refusing every lower revision
  // would leave 'two' and 'three' on the screen for good.
  computer.revision = 2
  computer.notify('sessions')
  await clock.advance(100)
  expect(shown(chat)).toEqual(['one', 'another way'])
  // The phone's copy has to follow as well, or the next visit would begin with the messages that
  // are gone.
  const copy = await phone.mirror.readSession('s1')
  expect(copy?.messages?.map(({ id }) => id)).toEqual(['one', 'other'])
})

test('a session that begins anew under its old id is read, however young it is', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.write(said('m1', 'one'), said('m2', 'two'))
  const chat = await phone.open()
  // The cut raises what the phone has seen to revision 50. The null reply below ends that session,
  // and with it the claim of that number; otherwise the new session's revision 1 would be refused
  // as too old.
  computer.revision = 50
  computer.notify('sessions', { historyReset: { revision: 50, runId: 'r1', cutIndex: 0 } })
  await clock.advance(100)
  computer.answers['sessions.get'] = () => null
  computer.notify('sessions')
  await clock.advance(100)
  expect(shown(chat)).toEqual([])
  delete computer.answers['sessions.get']
  computer.messages = [said('n1', 'anew')]
  computer.revision = 1
  computer.notify('sessions')
  await clock.advance(100)
  expect(shown(chat)).toEqual(['anew'])
})

test('changes that do not fit what is loaded lead to the whole', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.write(said('m1', 'one'))
  const chat = await phone.open()
  computer.write(said('m2', 'two'))
  // The reply depends on what the phone says it has. If it names a state, it gets changes on a
  // base of 9 that it doesn't have; only a request with an empty sync brings the messages. 'two'
  // can thus appear only if the phone gives up on the changes and asks for the whole.
  computer.answers['sessions.get'] = ({ sync }) => ({
    id: 's1',
    revision: computer.revision,
    msgTotal: 2,
    ...(Object.keys(sync as object).length > 0
      ? { sync: { mode: 'delta', base: 9, entries: [] } }
      : { messages: computer.messages, msgOffset: 0, sync: { mode: 'reset', reason: 'first' } }),
  })
  computer.notify('sessions')
  await clock.advance(100)
  expect(shown(chat)).toEqual(['one', 'two'])
})

test.each([
  ['notices that come faster than the answers', 200, 'notify'],
  ['a computer that failed and is slow now', 5000, 'fail'],
])('%s keep no answer out', async (_, everyMs, how) => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.write(said('m1', 'one'))
  const chat = await phone.open()
  // Brings the phone into the failed state first, so that the slow answers belong to its own
  // retries and not to notices.
  if (how === 'fail') {
    computer.answers['sessions.get'] = () => {
      throw new Error('off')
    }
    computer.notify('sessions')
    await clock.advance(100)
    expect(chat.sync.snapshot().failed).toBe(true)
    delete computer.answers['sessions.get']
  }
  computer.write(said('m2', 'two'))
  // Each answer takes longer than one round: 280 ms with a notice every 200, or 7000 ms in rounds
  // of 5000. If every new question made the earlier ones void, no answer would ever count.
  computer.delayMs = everyMs * 1.4
  for (let i = 0; i < 8; i++) {
    if (how === 'notify') computer.notify('sessions')
    await clock.advance(everyMs)
  }
  expect(shown(chat)).toEqual(['one', 'two'])
})

test('a computer that was away is read again when it is back', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.write(said('m1', 'one'))
  const chat = await phone.open()
  const off = () => {
    throw new Error('电脑端无响应（可能离线）')
  }
  // Both commands fail, so the phone can't learn from the status either that the computer is
  // there.
  Object.assign(computer.answers, { 'agent.status': off, 'sessions.get': off })
  await clock.advance(5000)
  expect(chat.sync.snapshot().failed).toBe(true)
  computer.write(said('m2', 'two'))
  delete computer.answers['agent.status']
  delete computer.answers['sessions.get']
  // Again without a notice: the phone finds out by asking that the computer is back.
  await clock.advance(5000)
  expect(shown(chat)).toEqual(['one', 'two'])
})

test('a failure is noted without secrets, and the assistant is asked about in its own world', async () => {
  const phone = new TestPhone()
  const { computer } = phone
  computer.answers['sessions.get'] = () => {
    throw new Error('refused: token=abcdef0123456789')
  }
  await phone.open({ world: 'workspace' })
  // The note has to name the command and the session, so that a failure can be traced.
  expect(console.warn).toHaveBeenCalledWith(
    expect.stringContaining('catch-up sessions.get failed session=s1'),
  )
  // The error's text contains a token, and not even its beginning may reach the log.
  expect(console.warn).not.toHaveBeenCalledWith(expect.stringContaining('abcdef'))
  // Exactly one question, with the world in it; without that the computer couldn't tell which
  // world the session belongs to.
  expect(computer.asked('agent.status')).toEqual([{ sessionId: 's1', world: 'workspace' }])
})
