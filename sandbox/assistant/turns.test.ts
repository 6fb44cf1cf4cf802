/*
 * Runs whole turns of the simulated assistant through a TestCaller and checks what they leave
 * behind: the events of the call, the notices told to everybody and the stored transcript. The
 * prompt picks what happens, for instance an error, a tool or a request for consent. Tests that
 * need only the outcome await phone.say; those that act in the middle generally start the turn
 * with phone.begin, poll with until and await the result last. A turn that asks something ends
 * only after an answer, so awaiting it earlier would hang.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { kindPeers } from '../core/plain.ts'
import { TestCaller } from './testCaller.ts'

const main = { sessionId: 'workspace-main', world: 'workspace' }
let phone: TestCaller

beforeEach(() => {
  phone = new TestCaller()
})

const typesOf = (events: { type?: unknown }[]) => [...new Set(events.map(({ type }) => type))]
/**
 * Joins only what was spoken; reasoning and tool output have event types of their own.
 */
const textOf = (events: Record<string, unknown>[]) =>
  events.flatMap(({ type, text }) => (type === 'text-delta' ? [text] : [])).join('')
const lastMessages = async (tail: number) =>
  (await phone.ask('sessions.get', { id: main.sessionId, tail })).messages

/** Waits for something that a running turn brings about. */
const until = (holds: () => unknown) => expect.poll(holds, { interval: 1 }).toBeTruthy()
const eventOf = (events: Record<string, unknown>[], type: string) =>
  events.find((event) => event.type === type)

describe('a turn', () => {
  test('streams in the language of the question and lands in the transcript', async () => {
    const events = await phone.say('show me a table', { clientMessageId: 'mine', runId: 'r1' })
    expect(events.at(-1)).toEqual({ type: 'done' })
    expect(textOf(events)).toContain('| Memory | tens of MB |')

    const [question, reply] = await lastMessages(2)
    expect(question).toMatchObject({ id: 'mine', role: 'user', content: [{ text: 'show me a table' }] })
    // One text part equal to the joined deltas: nothing is stored that wasn't streamed, or the
    // reverse.
    expect(reply.content).toEqual([{ type: 'text', text: textOf(events) }])
    expect(phone.told('__run__')).toEqual([
      { kind: 'start', runId: 'r1', sessionId: main.sessionId },
      { kind: 'end', runId: 'r1', sessionId: main.sessionId },
    ])
  })

  test('changes the file that it says it changes', async () => {
    const events = await phone.say('改文件')
    const { result } = eventOf(events, 'tool-result') as {
      result: { details: { path: string; newText: string } }
    }
    const { dataBase64 } = await phone.ask('fs.read', { path: result.details.path })
    expect(Buffer.from(dataBase64, 'base64').toString()).toBe(result.details.newText)
    expect(result.details.newText).toContain('note.name === name')
  })

  test.each([
    ['allow', 'removed 214 files', '删掉了'],
    ['deny', '用户拒绝了', '那就留着'],
  ])('waits for consent and goes on after "%s"', async (behavior, result, reply) => {
    const { events, result: end } = phone.begin('agent.run', {
      ...main,
      runId: 'r',
      permissionMode: 'global-auto',
      prompt: '权限',
    })
    await until(() => eventOf(events, 'permission-ask'))
    const { permissionId } = eventOf(events, 'permission-ask')!
    expect((await phone.ask('attention.list')).items).toMatchObject([
      { id: permissionId, state: 'pending', runId: 'r' },
    ])

    await phone.ask('agent.permission', { permissionId, decision: { behavior, scope: 'once' } })
    await end
    expect(eventOf(events, 'ask-answered')).toEqual({ type: 'ask-answered', permissionId })
    // A refusal is an ordinary tool result as well, so the turn goes on and can answer it in
    // words.
    expect(eventOf(events, 'tool-result')).toMatchObject({ result: { content: result } })
    expect(textOf(events)).toContain(reply)
    expect((await phone.ask('attention.list')).items).toEqual([])
  })

  test('asks no more once the user allowed it for the conversation', async () => {
    const first = phone.begin('agent.run', {
      ...main,
      runId: 'r',
      permissionMode: 'global-auto',
      prompt: '权限',
    })
    await until(() => eventOf(first.events, 'permission-ask'))
    const { permissionId } = eventOf(first.events, 'permission-ask')!
    await phone.ask('agent.permission', { permissionId, decision: { behavior: 'allow', scope: 'session' } })
    await first.result
    // mayUse has put the tool into the session's allowedTools, so this turn goes straight on. Were
    // it to ask again, say would wait for an answer that nobody gives.
    expect(typesOf(await phone.say('权限'))).not.toContain('permission-ask')
  })

  test('a question can be answered from the list of waiting requests, by the first who sees its present state', async () => {
    const { events, result } = phone.begin('agent.run', {
      ...main,
      runId: 'r',
      permissionMode: 'global-auto',
      prompt: '提问',
    })
    await until(() => eventOf(events, 'question-ask'))
    const [{ id, revision }] = (await phone.ask('attention.list')).items
    const answer = { id, revision, answer: { selected: ['fast'] } }
    // revision says which state of the request the phone has seen. A wrong one is turned down
    // without closing the request, so the right one still gets through; repeating that fails
    // because the request is answered by then.
    expect(await phone.ask('attention.answer', { ...answer, revision: revision + 1 })).toEqual({
      accepted: false,
    })
    expect(await phone.ask('attention.answer', answer)).toEqual({ accepted: true })
    expect(await phone.ask('attention.answer', answer)).toEqual({ accepted: false })
    await result
    expect(textOf(events)).toContain('记下来，只要一秒')
  })

  test('breaks off with its reason, which stays readable', async () => {
    const events = await phone.say('出错')
    const { message } = eventOf(events, 'error')!
    const [question, reply] = await lastMessages(2)
    expect(question.runOutcome).toEqual({ error: message })
    // breakOff adds its last words to the text part that is already there, behind a blank line,
    // without sending a delta. So the transcript holds more than the streamed text, and the stream
    // tells the reason in its error event.
    expect(reply.content[0].text).toBe(`${textOf(events)}\n\n⚠️ ${message}`)
  })

  test('keeps what it wrote when the user stops it, and holds what waits', async () => {
    // #pace saves up waits until the owed milliseconds divided by the speed reach 4. At the usual
    // 5000 that is 20 seconds of writing at once; at 50 it is 200 ms, about twelve tokens at 60 a
    // second, so the stop meets a half-written text.
    phone = new TestCaller({ speed: 50 })
    const { events, result } = phone.begin('agent.run', {
      ...main,
      runId: 'r',
      permissionMode: 'global-auto',
      prompt: '长文',
    })
    await until(() => textOf(events).length > 20)
    await phone.ask('queue.add', { sessionId: main.sessionId, text: '表格' })
    // holdQueue keeps the waiting message from starting a turn after the stop; it runs only after
    // queue.resume.
    expect(await phone.ask('agent.abort', { ...main, runId: 'r', holdQueue: true })).toMatchObject({
      drainPaused: true,
      heldByStop: true,
    })
    await result
    expect(events.at(-1)).toEqual({ type: 'aborted' })
    // The first of the three is the question. The stop stands as a message of its own behind the
    // reply, so the kept text stays free of it.
    const [, reply, note] = await lastMessages(3)
    expect(reply.content[0].text).toBe(textOf(events))
    expect(note.runStop).toEqual({ reason: 'user-stop' })

    expect(await phone.ask('queue.resume', main)).toMatchObject({ drainPaused: false })
    await until(async () => (await lastMessages(1))[0].content[0].text.startsWith('三种存储方式'))
  })

  test('a second message begins no second turn; it is read in the same one', async () => {
    phone = new TestCaller({ speed: 50 })
    const { events, result } = phone.begin('agent.run', {
      ...main,
      runId: 'r',
      permissionMode: 'global-auto',
      prompt: '工具',
    })
    // From the first words on, the turn holds an open draft; the second message has to wait until
    // #readMessages takes it in after a step or at the end.
    await until(() => eventOf(events, 'text-delta'))
    const message = { ...main, id: 'second', text: '公式' }
    expect(await phone.ask('agent.deliverUserMessage', message)).toEqual({
      id: 'second',
      state: 'queued',
      offered: true,
    })
    expect(await phone.ask('agent.deliveryStatus', { ...main, id: 'second' })).toEqual({
      id: 'second',
      state: 'queued',
    })
    await result
    expect(eventOf(events, 'user-inserted')).toMatchObject({
      message: { id: 'second', insertedMidRun: true },
    })
    expect(textOf(events)).toContain('每月等额还款')
    expect(phone.told('__run__')).toHaveLength(2)
    // The same id again is no new message: the answer tells what became of the first delivery, so
    // a phone may repeat a call whose reply it lost.
    expect(await phone.ask('agent.deliverUserMessage', message)).toMatchObject({ state: 'inserted' })
  })

  test('only of delivered messages is anything promised', async () => {
    phone.computer.account.plain = { ...kindPeers, thinksMs: 20_000, storesLate: true, renames: true }
    const [before] = await lastMessages(1)
    const saying = phone.say('谢谢', { clientMessageId: 'asked' })
    await until(async () => (await phone.ask('agent.status', main)).inProgress)
    expect(await lastMessages(1)).toEqual([before])
    expect(await phone.ask('agent.deliveryStatus', { ...main, id: 'asked' })).toMatchObject({
      state: 'unknown',
    })
    await saying
    const [asked] = await lastMessages(2)
    expect(asked).toMatchObject({ role: 'user', content: [{ text: '谢谢' }] })
    expect([asked.id === 'asked', asked.deliveryConsumed]).toEqual([false, undefined])

    await phone.ask('agent.deliverUserMessage', { ...main, id: 'delivered', text: '谢谢' })
    // The delivered message is already stored under its own id when the call returns, before any
    // reply stands behind it.
    expect(await lastMessages(1)).toMatchObject([{ id: 'delivered', deliveryConsumed: true }])
  })

  test.each([
    ['a message is lost', true, 'earlier'],
    ['it stays', false, 'asked'],
  ])('of a turn that is stopped before it begins %s', async (_, losesUnbegun, last) => {
    // Gives the transcript a user message to fall back on. The settings that delay and lose come
    // only afterwards, so this turn runs through.
    await phone.say('谢谢', { clientMessageId: 'earlier' })
    phone.computer.account.plain = { ...kindPeers, thinksMs: 20_000, losesUnbegun }
    const { result } = phone.begin('agent.run', {
      ...main,
      runId: 'r',
      permissionMode: 'global-auto',
      prompt: '表格',
      clientMessageId: 'asked',
    })
    await until(async () => (await phone.ask('agent.status', main)).inProgress)
    await phone.ask('agent.abort', { ...main, runId: 'r' })
    await result
    // Four messages reach back past the reply and any note of the stop to both questions; the
    // filter leaves the user's own words.
    const said = (await lastMessages(4)).filter(
      ({ role, runStop }: { role: string; runStop?: object }) => role === 'user' && !runStop,
    )
    expect(said.at(-1).id).toBe(last)
  })

  test('written anew, a message takes the place of all that came after it', async () => {
    await phone.say('表格', { clientMessageId: 'first' })
    await phone.say('公式')
    await phone.say('代码', { editFromMessageId: 'first', runId: 'edit' })
    const messages = await lastMessages(2)
    expect(messages[0].content).toEqual([{ type: 'text', text: '代码' }])
    // The edited turn told its end last, so its start is the notice before; there phones learn
    // from which message on the history is replaced.
    const { historyReset } = phone.told('__run__').at(-2)!
    expect(historyReset).toMatchObject({ runId: 'edit', messageId: 'first' })
    expect(messages[0].createdAt).toBeGreaterThan(0)
  })
})

describe('somebody who joins a running turn', () => {
  test('gets the message being written whole, and the requests that are open', async () => {
    phone = new TestCaller({ speed: 50 })
    const { events, result } = phone.begin('agent.run', {
      ...main,
      runId: 'r',
      permissionMode: 'global-auto',
      prompt: '思考',
    })
    await until(() => textOf(events).length > 10)
    const late = phone.begin('agent.subscribe', { sessionId: main.sessionId, lean: 1 })
    expect(await phone.ask('agent.status', main)).toEqual({ inProgress: true, runId: 'r' })
    await Promise.all([result, late.result])
    const { messageId } = eventOf(events, 'message-start')!
    expect(late.events[0]).toMatchObject({ type: 'message-start', messageId })
    // The late caller missed some deltas, but #soFar sends the draft's text so far as one delta
    // and the rest follows live, so both join to the same text.
    expect(textOf(late.events)).toBe(textOf(events))
    expect(await phone.ask('agent.status', main)).toEqual({ inProgress: false })

    const asking = phone.begin('agent.run', {
      ...main,
      runId: 'r2',
      permissionMode: 'global-auto',
      prompt: '提问',
    })
    await until(() => eventOf(asking.events, 'question-ask'))
    const second = phone.begin('agent.subscribe', { sessionId: main.sessionId })
    const ask = eventOf(second.events, 'question-ask')
    expect(ask).toEqual(eventOf(asking.events, 'question-ask'))
    await phone.ask('agent.answer', { questionId: ask!.questionId, selected: [] })
    await Promise.all([asking.result, second.result])
  })
})

test('a team works in the background and reports to its conversation', async () => {
  await phone.say('后台')
  const known = await phone.ask('tasks.list', { delta: {} })
  // Four notices are two turns: the one that was asked for, and the one that the report sets off
  // when the team is done.
  await until(() => phone.told('__run__').length >= 4)
  const { base, upsert, remove } = await phone.ask('tasks.list', { delta: { etag: known.etag } })
  expect({ base, remove }).toEqual({ base: known.etag, remove: [] })
  expect(upsert).toMatchObject([{ status: 'done', agentCount: 3 }])
  // The report comes as a message and the assistant answers it, so it is the last but one.
  const report = (await lastMessages(2))[0]
  expect(report.id).toBe(`bg-wake:${upsert[0].id}`)

  await phone.ask('tasks.clearFinished')
  expect(await phone.ask('tasks.list')).toEqual([])
})

test('the whole error of a failed task comes in pages without its secrets', async () => {
  let whole = ''
  for (let offset: number | null = 0; offset !== null; ) {
    const page: { text: string; nextOffset: number | null } = await phone.ask('tasks.error', {
      id: 'bg-backup',
      audience: 'user',
      offset,
    })
    whole += page.text
    offset = page.nextOffset
  }
  const { error, userErrorChars } = await phone.ask('tasks.get', { id: 'bg-backup' })
  // Pages end with a null offset. userErrorChars counts the text after the credential was
  // replaced, since the pages hold that text.
  expect(whole).toHaveLength(userErrorChars)
  expect(whole).toContain('password=[credential omitted]')
  expect(error).toContain('password=not-a-real-one')
})
