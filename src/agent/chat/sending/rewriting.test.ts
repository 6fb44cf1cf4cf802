import { expect, test } from 'vitest'
import { sleep } from '#platform/clock.ts'
import { RelayLinkError } from '#relay/errors.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { busy, kind, plain } from '../testAssistant.ts'
import { said, type TestComputer, TestPhone } from '../testComputer.ts'
import { TestPhoneInUse } from '../testPhoneInUse.ts'

const queued = (...texts: string[]) =>
  JSON.stringify(texts.map((text, i) => ({ id: `q${i}`, text, images: [], account: 'demo' })))

/** Whatever is sent to the computer waits there: the ids. */
function queueOn({ answers }: TestComputer) {
  const waiting = new Set<unknown>()
  answers['agent.deliverUserMessage'] = ({ id }) => {
    waiting.add(id)
    return { id, state: 'queued' }
  }
  answers['agent.deliveryStatus'] = ({ id }) => ({ state: waiting.has(id) ? 'queued' : 'unknown' })
  answers['queue.list'] = () => [...waiting].map((id) => ({ id, text: 'and this' }))
  answers['queue.cancel'] = ({ id }) => void waiting.delete(id)
  return waiting
}

test('the queue passes over a message that is being rewritten, until that is done', async () => {
  const phone = new TestPhone()
  const { computer, clock, storage } = phone
  storage.set('tovra.chat.queue.code.pc.s1', queued('first', 'second'))
  const chat = await phone.open()
  const prompts = () => computer.runs.map(({ params }) => params.prompt)
  const finish = async () => {
    const { clientMessageId, prompt } = computer.runs[0]!.params
    computer.write(said(String(clientMessageId), String(prompt)))
    computer.runs[0]?.emit({ type: 'done' })
    computer.runs[0]?.end()
    await clock.advance(10)
  }
  chat.draft.write('now')
  void chat.send()
  await clock.advance(10)
  chat.edits.keep('q0', { text: 'first, but bet' })
  await finish()
  expect(prompts()).toEqual(['second'])
  await finish()
  expect(prompts()).toEqual([])
  // Nobody has to go on with it once the conversation is left.
  expect(chat.isUnfinished).toBe(false)

  chat.edits.keep('q0', { text: 'first, but better' })
  await chat.saveQueuedEdit('q0')
  await clock.advance(10)
  expect(prompts()).toEqual(['first, but better'])
})

test.each(['book two', 'continue'])(
  'a message that is sent again as “%s” and stopped before the assistant begins keeps its photo',
  async (text) => {
    const phone = new TestPhone()
    const { computer, clock } = phone
    const photo = { type: 'image', mediaType: 'image/png', dataBase64: 'YQ==' } as const
    const old = said('m1', 'book two')
    computer.write({ ...old, content: [...old.content, photo] }, said('m2', 'continue'))
    const chat = await phone.open()
    chat.edits.keep('m1', { text, state: 'sent' })
    void chat.editAndResend('m1', text)
    await clock.advance(0)
    const run = computer.runs[0]!
    computer.messages = []
    computer.write()
    computer.runId = String(run.params.runId)
    await clock.advance(8000)
    void chat.stop()
    computer.runId = undefined
    run.end()
    await clock.advance(8000)
    expect(chat.draft.snapshot()).toMatchObject({ text, attachments: [{ image: photo }] })
  },
)

test('a rewritten message that a broken line kept here and that is sent at once again doesn’t come back too', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.write(said('m1', 'book two'))
  const chat = await phone.open()
  const resend = () => {
    chat.edits.keep('m1', { text: 'book three', state: 'sent' })
    void chat.editAndResend('m1', 'book three')
  }
  resend()
  await clock.advance(10)
  computer.cutLink()
  await clock.advance(2000)
  computer.delayMs = 400
  computer.restoreLink()
  while (!chat.edits.get('m1')?.error) await clock.advance(20)
  resend()
  await clock.advance(450)
  const run = computer.runs.at(-1)!
  computer.messages = []
  computer.write(said('m2', 'book three'))
  run.emit({ type: 'text', text: 'Done' })
  await clock.advance(3000)
  computer.write(said('m3', 'Done', 'assistant'))
  run.emit({ type: 'done' })
  run.end()
  await clock.advance(10_000)
  expect([chat.draft.snapshot().text, chat.localQueue.snapshot().entries]).toEqual(['', []])
})

test.each([
  ['stopped', 'behind others', [said('m1', 'earlier', 'assistant')], true, undefined],
  ['stopped', 'at the beginning', [], true, undefined],
  ['stopped and left at once', 'behind others', [said('m1', 'earlier', 'assistant')], true, 0],
  ['stopped and left soon', 'behind others', [said('m1', 'earlier', 'assistant')], true, 700],
  ['refused', 'behind others', [said('m1', 'earlier', 'assistant')], false, undefined],
])(
  'what is rewritten and %s before the assistant begins comes back (%s)',
  async (_, _where, earlier, isStopped, leftAfterMs) => {
    const phone = new TestPhone()
    const { computer, clock } = phone
    const photo = { type: 'image', mediaType: 'image/png', dataBase64: 'YQ==' } as const
    const old = said('m2', 'book two')
    computer.write(...earlier, { ...old, content: [...old.content, photo] }, said('m3', 'done', 'assistant'))
    const chat = await phone.open()
    chat.edits.keep('m2', { text: 'book three' })
    void chat.editAndResend('m2', 'book three')
    await clock.advance(0)
    const run = computer.runs[0]!
    // The old words go at once, and the new ones are stored only with what the assistant says.
    computer.messages = [...earlier]
    computer.write()
    computer.runId = String(run.params.runId)
    await clock.advance(8000)
    if (isStopped) void chat.stop()
    else run.emit({ type: 'lease-wait' }, { type: 'error', message: 'in use' }, { type: 'done' })
    computer.runId = undefined
    run.end()
    await clock.advance(leftAfterMs ?? 8000)
    if (leftAfterMs !== undefined) chat.close()
    const next = leftAfterMs === undefined ? chat : await phone.open()
    await clock.advance(8000)
    expect(next.draft.snapshot()).toMatchObject({ text: 'book three', attachments: [{ image: photo }] })
    expect([
      next.localQueue.snapshot().entries,
      next.pending.snapshot().items,
      next.edits.all().size,
    ]).toEqual([[], [], 0])
    expect(next.notices.snapshot().run).toBe(isStopped ? undefined : 'in use')
  },
)

test('what is rewritten and stopped before the computer hears of it stays open where it was', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  chat.draft.write('book two')
  void chat.send()
  await clock.advance(10)
  const id = String(computer.runs[0]!.params.clientMessageId)
  computer.write(said(id, 'book two'), said('a1', 'done', 'assistant'))
  computer.runs[0]!.emit({ type: 'done' })
  computer.runs[0]!.end()
  await clock.advance(1000)
  chat.edits.keep(id, { text: 'book three', state: 'sent' })
  void chat.editAndResend(id, 'book three')
  await clock.advance(10)
  void chat.stop()
  computer.runs[0]!.end()
  await clock.advance(8000)
  expect(chat.edits.get(id)).toMatchObject({ text: 'book three', state: 'new' })
  expect([chat.draft.isEmpty, chat.pending.snapshot().items]).toEqual([true, []])
})

test('what is rewritten in one window and stopped in another is there once, with its photo', async () => {
  const phone = new TestPhoneInUse(plain)
  const { computer, clock } = phone
  const photo = { type: 'image', mediaType: 'image/png', dataBase64: 'YQ==' } as const
  const old = said('m1', 'book two')
  computer.write({ ...old, content: [...old.content, photo] }, said('m2', 'done', 'assistant'))
  const windows = [phone.start(), phone.start()] as const
  const [here, there] = [await windows[0].show(), await windows[1].show()]
  here.edits.keep('m1', { text: 'book three', state: 'sent' })
  void here.editAndResend('m1', 'book three')
  await clock.advance(5000)
  expect(there.draft.snapshot().text).toBe('')
  void there.stop()
  await clock.advance(10_000)
  for (const window of windows) window.leave()
  const next = await windows[0].show()
  expect(next.draft.snapshot()).toMatchObject({ text: 'book three', attachments: [{ image: photo }] })
  expect(next.localQueue.snapshot().entries).toEqual([])
})

test.each([
  ['has the new words', true, ''],
  ['lost them', false, 'continue'],
])(
  'a rewritten message is stopped, and its computer can’t be asked at first: it %s',
  async (_, isStored, left) => {
    const phone = new TestPhone()
    const { computer, clock } = phone
    const earlier = [said('m0', 'continue'), said('m1', 'done', 'assistant')]
    computer.write(...earlier, said('m2', 'go on'), said('m3', 'done', 'assistant'))
    const chat = await phone.open()
    chat.edits.keep('m2', { text: 'continue' })
    void chat.editAndResend('m2', 'continue')
    await clock.advance(0)
    const run = computer.runs[0]!
    computer.answers['agent.status'] = () => Promise.reject(new Error('busy'))
    void chat.stop()
    run.end()
    await clock.advance(8000)
    computer.messages = [...earlier]
    computer.write(...(isStored ? [said('m4', 'continue')] : []))
    delete computer.answers['agent.status']
    computer.notify('sessions')
    await clock.advance(8000)
    expect(chat.draft.snapshot().text).toBe(left)
    expect(chat.transcript.snapshot().messages.map(({ id }) => id)).toEqual(
      isStored ? ['m0', 'm1', 'm4'] : ['m0', 'm1'],
    )
  },
)

test('what a stop holds back on the computer can be rewritten, and taken back for good', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const chat = await phone.open()
  chat.draft.write('and this')
  void chat.send()
  await clock.advance(10)
  const { id } = computer.delivered[0]!
  computer.answers['queue.list'] = () => ({
    items: [{ id, text: 'and this' }],
    drainPaused: true,
    drainVersion: 2,
  })
  computer.answers['queue.updateText'] = () => null
  computer.answers['queue.cancel'] = () => null
  await chat.stop()
  computer.notify('queue')
  await clock.advance(10)
  chat.edits.keep(id, { text: 'and that' })
  await chat.saveQueuedEdit(id)
  expect(chat.edits.has(id)).toBe(false)
  expect(computer.asked('queue.updateText')).toMatchObject([{ id, text: 'and that' }])
  expect(chat.pending.snapshot().items).toMatchObject([{ text: 'and that' }])

  computer.delivered.length = 0
  await chat.cancelHostQueued(id)
  computer.restoreLink()
  await clock.advance(100)
  expect(chat.pending.snapshot().items).toEqual([])
  expect(computer.delivered).toEqual([])
})

test('a message that is rewritten comes back from the computer, which might send it as it was', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const chat = await phone.open()
  for (const text of ['one', 'two']) {
    chat.draft.write(text)
    void chat.send()
    await clock.advance(10)
  }
  const [one, two] = computer.delivered.map(({ id }) => id)
  computer.answers['queue.cancel'] = () => null
  computer.answers['agent.deliveryStatus'] = ({ id }) => ({ state: id === two ? 'inserted' : 'unknown' })
  for (const id of [one!, two!]) {
    chat.edits.keep(id, { text: 'better' })
    await chat.keepQueuedHere(id)
  }
  expect(chat.localQueue.snapshot().entries).toMatchObject([{ id: one, text: 'one' }])
  expect(chat.pending.snapshot().items).toMatchObject([{ id: two }])
})

/** "first" and "second" wait on a computer that was busy with something else when they were sent. */
async function behindAnotherTurn() {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  const waiting = queueOn(computer)
  chat.draft.write('first')
  void chat.send()
  await clock.advance(0)
  const [run] = computer.runs
  const id = String(run?.params.clientMessageId)
  computer.runId = 'r1'
  waiting.add(id)
  computer.answers['agent.deliveryStatus'] = () => ({ state: 'unknown' })
  run?.emit({ type: 'queued', id }, { type: 'done' })
  run?.end()
  await clock.advance(2000)
  const endTurn = async () => {
    computer.runId = undefined
    computer.write(said('a1', 'Done', 'assistant'))
    for (const stream of [...computer.subscriptions]) {
      stream.emit({ type: 'done' })
      stream.end()
    }
    computer.notify('run')
    await clock.advance(5000)
  }
  const prompts = () => computer.runs.map(({ params }) => params.prompt)
  return { chat, computer, clock, id, waiting, endTurn, prompts }
}

test('a message that the computer queued behind another turn leaves by itself after that, as it was corrected', async () => {
  const { chat, clock, id, endTurn, prompts } = await behindAnotherTurn()
  chat.edits.keep(id, { text: 'better' })
  void chat.keepQueuedHere(id)
  await clock.advance(3000)
  void chat.saveQueuedEdit(id)
  await clock.advance(3000)
  expect([chat.edits.get(id), prompts()]).toEqual([{ text: 'better', state: 'saved' }, []])
  await endTurn()
  expect([chat.edits.has(id), prompts()]).toEqual([false, ['better']])
})

test('what the computer holds back stays so, though one of it is corrected', async () => {
  const { chat, computer, clock, id, waiting, endTurn, prompts } = await behindAnotherTurn()
  waiting.add('second')
  computer.answers['queue.list'] = () => ({
    items: [...waiting].map((id) => ({ id, text: 'as it was' })),
    drainPaused: true,
    drainVersion: 2,
  })
  await endTurn()
  computer.notify('queue')
  await clock.advance(1000)
  chat.edits.keep(id, { text: 'better' })
  void chat.keepQueuedHere(id)
  await clock.advance(3000)
  void chat.saveQueuedEdit(id)
  await clock.advance(5000)
  expect([prompts(), [...waiting]]).toEqual([[], ['second']])
  expect(chat.localQueue.snapshot()).toMatchObject({ held: true, entries: [{ id, text: 'better' }] })
})

test('a message that is corrected before it is back leaves as it was corrected, and isn’t open meanwhile', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const chat = await phone.open()
  chat.draft.write('on Friday')
  void chat.send()
  await clock.advance(10)
  const { id } = computer.delivered.pop()!
  computer.answers['queue.cancel'] = () => null
  computer.delayMs = 500
  chat.edits.keep(id, { text: 'on Saturday' })
  void chat.keepQueuedHere(id)
  void chat.saveQueuedEdit(id)
  expect(chat.edits.get(id)).toMatchObject({ state: 'saved' })
  await clock.advance(2000)
  expect(chat.edits.has(id)).toBe(false)
  expect(chat.localQueue.snapshot().entries).toMatchObject([{ id, text: 'on Saturday' }])
  expect(chat.pending.snapshot().items).toEqual([])
})

test.each([
  ['at once', 0],
  ['later', 5000],
])('a message whose way back broke off doesn’t leave as it was, saved %s', async (_, ms) => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const chat = await phone.open()
  chat.draft.write('on Friday')
  void chat.send()
  await clock.advance(10)
  const { id } = computer.delivered[0]!
  computer.answers['queue.list'] = () => computer.delivered.map(({ id, text }) => ({ id, text }))
  computer.answers['queue.updateText'] = () => null
  computer.notify('queue')
  await clock.advance(10)
  computer.answers['queue.cancel'] = () => {
    computer.delivered.length = 0
    computer.cutLink()
  }
  chat.edits.keep(id, { text: 'on Saturday' })
  void chat.keepQueuedHere(id)
  await clock.advance(100)
  computer.answers['queue.cancel'] = () => null
  computer.delayMs = 500
  computer.restoreLink()
  await clock.advance(ms)
  void chat.saveQueuedEdit(id)
  await clock.advance(5000)
  expect(computer.delivered).toEqual([])
  expect(chat.localQueue.snapshot().entries).toMatchObject([{ text: 'on Saturday' }])
  expect(chat.pending.snapshot().items).toEqual([])
})

test('a message that was on its way back when the app ended is there once, as it was corrected', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const first = await phone.open()
  await first.pending.keep({ id: 'q1', text: 'on Friday', state: 'queued' })
  first.localQueue.add('q1', { text: 'on Saturday' })
  first.close()
  computer.runId = undefined
  const chat = await phone.open()
  await clock.advance(1000)
  expect([computer.delivered, computer.runs.map(({ params }) => params.prompt)]).toEqual([
    [],
    ['on Saturday'],
  ])
  expect(chat.pending.snapshot().items).toHaveLength(1)
})

test.each([
  ['before the computer has heard it', false],
  ['before its answer', true],
])('a message is cancelled for good though the line breaks %s', async (_, isHeard) => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const waiting = queueOn(computer)
  const chat = await phone.open()
  chat.draft.write('and this')
  void chat.send()
  await clock.advance(100)
  const [id] = waiting
  computer.answers['queue.cancel'] = () => {
    if (isHeard) waiting.delete(id)
    throw new RelayLinkError('连接已断开')
  }
  void chat.cancelHostQueued(String(id))
  computer.cutLink()
  chat.close()

  computer.answers['queue.cancel'] = () => void waiting.delete(id)
  computer.restoreLink()
  const next = await phone.open()
  await clock.advance(10_000)
  expect([...waiting, ...next.pending.snapshot().items, ...next.hostQueue.snapshot().items]).toEqual([])
  expect(next.isUnfinished).toBe(false)
})

test.each([
  ['is gone at once', true, []],
  ['waits for the user', false, [{ text: 'and this', isAside: true }]],
])('a message that another device cancels isn’t sent again: it %s', async (_, isOpen, left) => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const waiting = queueOn(computer)
  const chat = await phone.open()
  chat.draft.write('and this')
  void chat.send()
  await clock.advance(100)
  computer.notify('queue')
  await clock.advance(100)
  if (!isOpen) chat.close()
  waiting.clear()
  computer.notify('queue')
  await clock.advance(5000)
  const next = isOpen ? chat : await phone.open()
  phone.appActive.tell(true)
  await clock.advance(5000)
  expect([...waiting, ...next.pending.snapshot().items]).toEqual([])
  expect(next.localQueue.snapshot().entries).toMatchObject(left)
})

test.each([
  ['is away meanwhile', true],
  ['does so unnoticed', false],
])('what a computer forgets as it starts anew waits for the user: it %s', async (_, isAway) => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const waiting = queueOn(computer)
  const state = { drainPaused: false, drainVersion: 1, drainEpoch: 'before' }
  computer.answers['queue.list'] = () => ({ items: [...waiting].map((id) => ({ id })), ...state })
  const chat = await phone.open()
  for (const text of ['first', 'second', 'third']) {
    chat.draft.write(text)
    void chat.send()
    await clock.advance(100)
  }
  computer.notify('queue')
  await clock.advance(100)
  if (isAway) computer.setOnline(false)
  waiting.clear()
  state.drainEpoch = 'after'
  if (isAway) computer.setOnline(true)
  else computer.notify('queue')
  await clock.advance(10_000)
  const left = chat.localQueue.snapshot().entries.map(({ text }) => text)
  expect(left).toEqual(['first', 'second', 'third'])
})

test('a message that is cancelled while the computer is asked after it isn’t sent again', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const waiting = queueOn(computer)
  const chat = await phone.open()
  chat.draft.write('and this')
  void chat.send()
  await clock.advance(100)
  computer.delayMs = 500
  void chat.cancelHostQueued(String([...waiting][0]))
  phone.appActive.tell(true)
  await clock.advance(10_000)
  expect([...waiting]).toEqual([])
})

/** A message waits at the computer, and the window that sent it is in use. */
async function waitingAtComputer() {
  const phone = new TestPhoneInUse()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const waiting = queueOn(computer)
  const here = await phone.start().show()
  here.draft.write('and this')
  void here.send()
  await clock.advance(1000)
  here.draft.write('and')
  await clock.advance(100)
  return { phone, waiting, here }
}

test('a message that one window has cancelled isn’t sent again by another that comes into sight', async () => {
  const { phone, waiting, here } = await waitingAtComputer()
  const { clock } = phone
  const there = await phone.start().show()
  await clock.advance(1000)
  expect(there.pending.snapshot().items).toHaveLength(1)
  void here.cancelHostQueued(String([...waiting][0]))
  await clock.advance(1000)
  phone.appActive.tell(true)
  await clock.advance(10_000)
  expect([...waiting, ...there.pending.snapshot().items]).toEqual([])
})

test.each([
  ['cancelled', (chat: ConversationCoordinator, id: string) => chat.cancelHostQueued(id)],
  [
    'rewritten',
    (chat: ConversationCoordinator, id: string) => {
      chat.edits.keep(id, { text: 'and that' })
      return chat.keepQueuedHere(id)
    },
  ],
])('a message that is %s isn’t sent again by a window that has just opened', async (_, change) => {
  const { phone, waiting, here } = await waitingAtComputer()
  const { computer, clock } = phone
  computer.delayMs = 500
  await phone.start().show()
  void change(here, String([...waiting][0]))
  await clock.advance(10_000)
  expect([...waiting]).toEqual([])
})

test('words that the computer didn’t take stay open in their editor', async () => {
  const phone = new TestPhone()
  const { computer } = phone
  computer.runId = 'r1'
  computer.answers['queue.list'] = () => [{ id: 'h1', text: 'hello' }]
  const chat = await phone.open()
  chat.edits.keep('h1', { text: 'hi' })
  await chat.saveQueuedEdit('h1')
  expect(chat.edits.get('h1')).toEqual({ text: 'hi' })
  expect(chat.notices.snapshot().screen).toBe('电脑端版本过旧，暂不支持编辑排队消息')
})

test.each([
  ['to the composer', '', ['look closer', []]],
  ['as a message that waits for the user, beside other words', 'and then', ['and then', ['look closer']]],
])('half a correction of a message that another phone rewrites comes back %s', async (_, written, left) => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const earlier = Array.from({ length: 100 }, (_, at) => said(`m${at}`, `message ${at}`))
  computer.write(...earlier, said('last', 'look'))
  const first = await phone.open()
  first.edits.keep('last', { text: 'look closer' })
  first.edits.keep('m0', { text: 'not loaded yet' })
  first.draft.write(written)
  computer.write(said('more', 'so'))
  computer.notify('sessions')
  await clock.advance(100)
  expect([...first.edits.snapshot().drafts.keys()]).toEqual(['last', 'm0'])
  first.close()
  computer.messages = earlier
  computer.write(said('other', 'look there'))
  const { edits, draft, localQueue } = await phone.open()
  await clock.advance(10_000)
  expect([...edits.snapshot().drafts.keys()]).toEqual(['m0'])
  const waiting = localQueue.snapshot().entries.map(({ text }) => text)
  expect([draft.snapshot().text, waiting, computer.runs]).toEqual([...left, []])
})

test('a correction that another window is just sending isn’t taken for half written', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const before = said('m0', 'before')
  computer.write(before, said('m1', 'look'))
  const { edits, draft } = await phone.open()
  edits.keep('m1', { text: 'look closer' })
  for (const messages of [[before], [before, said('m2', 'look closer')]]) {
    computer.messages = []
    computer.write(...messages)
    computer.notify('sessions')
    await clock.advance(1000)
    expect(draft.snapshot().text).toBe('')
  }
  await clock.advance(10_000)
  expect([draft.snapshot().text, edits.has('m1')]).toEqual(['', false])
})

test('a correction that was sent as the app ended isn’t taken for unsent once it is written anew, too', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const before = said('m0', 'before')
  computer.write(before, said('m1', 'look'))
  const first = await phone.open()
  first.edits.keep('m1', { text: 'look closer' })
  first.close()
  const tell = async (...messages: SessionMessage[]) => {
    computer.messages = [before]
    computer.write(...messages)
    computer.notify('sessions')
    await clock.advance(10_000)
  }
  computer.runId = 'r1'
  await tell(said('m2', 'look closer'))
  const { draft, localQueue } = await phone.open()
  await clock.advance(10_000)
  computer.runId = undefined
  await tell(said('m3', 'look there'))
  expect([draft.snapshot().text, localQueue.snapshot().entries]).toEqual(['', []])
})

test.each([
  [300, 'starts again'],
  [6000, 'starts again'],
  [300, 'is open in another window'],
])(
  'a message that was sent anew stays in sight while the assistant thinks, though it ends after %i ms: the app %s',
  async (ms, event) => {
    const phone = new TestPhoneInUse(plain)
    const { computer, clock, assistant } = phone
    computer.write(said('m1', 'three tickets'))
    const window = phone.start()
    const chat = await window.show()
    void chat.editAndResend('m1', 'four tickets')
    await clock.advance(ms)
    computer.messages = []
    if (event === 'starts again') window.kill()
    const next = phone.start()
    await next.show()
    await clock.advance(500)
    window.kill()
    await clock.advance(500)
    expect(next.placesOf('four tickets')).toEqual(['message'])
    await clock.advance(30_000)
    expect([next.placesOf('four tickets'), assistant.heard]).toEqual([['message'], ['four tickets']])
  },
)

test('a message that is rewritten outlives its window, though another one still takes it for the computer’s', async () => {
  const phone = new TestPhoneInUse()
  const { computer, clock, assistant } = phone
  const window = phone.start()
  const here = await window.show()
  assistant.beBusy()
  computer.answers['agent.deliverUserMessage'] = ({ id }) => ({ id, state: 'queued' })
  computer.answers['queue.cancel'] = () => null
  await clock.advance(500)
  here.draft.write('buy it')
  void here.send()
  await clock.advance(1000)
  const there = await phone.start().show()
  const { id } = here.pending.snapshot().items[0]!
  here.edits.keep(id, { text: 'leave it' })
  await clock.advance(100)
  expect(there.pending.snapshot().items).toHaveLength(1)
  void here.keepQueuedHere(id)
  await clock.advance(1000)
  computer.cutLink()
  here.draft.write('thanks')
  void here.send()
  await clock.advance(100)
  window.kill()
  await clock.advance(1000)
  expect(there.localQueue.snapshot().entries).toMatchObject([{ id, text: 'buy it' }])
})

test.each(['waits here', 'is on its way'])(
  'what is written in place of a message that %s stays there, though another window knows nothing of it',
  async (where) => {
    const phone = new TestPhoneInUse()
    const { computer, clock } = phone
    computer.write(said('m0', 'Hello', 'assistant'))
    const [here, there] = [await phone.start().show(), await phone.start().show()]
    const message = { id: 'a', text: 'buy it' }
    if (where === 'waits here') here.localQueue.setAside('a', message)
    else await Promise.all([here.pending.keep({ ...message, state: 'queued' }), clock.advance(1000)])
    here.edits.keep('a', { text: 'leave it' })
    await clock.advance(10_000)
    expect([here.edits.get('a')?.text, there.draft.snapshot().text]).toEqual(['leave it', ''])
  },
)

type Window = ReturnType<TestPhoneInUse['start']>

/** What befalls a message that was just sent anew; the answer is the window that shows it afterwards. */
const befalls: Record<
  string,
  (phone: TestPhoneInUse, window: Window, chat: ConversationCoordinator) => unknown
> = {
  'the user stops it': (_, __, chat) => void chat.stop(),
  'the user stops it while the computer can’t say what it does': async ({ computer, clock }, _, chat) => {
    const { 'agent.status': status } = computer.answers
    computer.answers['agent.status'] = () => Promise.reject(new Error('busy'))
    void chat.stop()
    await clock.advance(12_000)
    if (status) computer.answers['agent.status'] = status
    else delete computer.answers['agent.status']
  },
  'the line breaks': async ({ computer, clock }) => {
    computer.cutLink()
    await clock.advance(3000)
    computer.restoreLink()
  },
  'the user leaves': (_, window) => {
    window.leave()
    return window
  },
  'the app ends': (phone, window) => {
    window.kill()
    return phone.start()
  },
}

test.each(
  Object.keys(befalls).flatMap((event) =>
    [100, 1500, 5100].flatMap((ms) => [
      [event, ms, 'tells what it does', kind] as const,
      [event, ms, 'promises nothing', plain] as const,
    ]),
  ),
)(
  '%s %i ms after a message was sent anew to a computer that %s: it is in one place',
  async (event, ms, _, manners) => {
    const phone = new TestPhoneInUse(manners)
    const { computer, clock } = phone
    computer.write(said('m1', 'three tickets'), said('m2', 'done', 'assistant'), said('m3', 'thanks'))
    const window = phone.start()
    const chat = await window.show()
    chat.edits.keep('m1', { text: 'four tickets', state: 'sent' })
    void chat.editAndResend('m1', 'four tickets')
    await clock.advance(ms)
    const next = (await befalls[event]!(phone, window, chat)) as Window | undefined
    const { edits, pending, transcript } = next ? await next.show() : chat
    await clock.advance(30_000)
    const written = [...edits.all()]
    const places = [...(next ?? window).placesOf('four tickets')!, ...written.map(([, { text }]) => text)]
    expect(places).toHaveLength(1)
    expect(written.filter(([id]) => !transcript.has(id))).toEqual([])
    expect(pending.snapshot().items).toEqual([])
  },
)

test.each([
  ['stays with it under the computer’s id', kind, ['five tickets'], ''],
  ['comes back in its place if the computer lost it', plain, [], 'five tickets'],
])(
  'what is written in place of a message right after it was stopped %s',
  async (_, manners, written, composer) => {
    const phone = new TestPhoneInUse(manners)
    const { computer, clock } = phone
    computer.write(said('m0', 'four tickets'), said('m1', 'three tickets'))
    const chat = await phone.start().show()
    void chat.editAndResend('m1', 'four tickets')
    await clock.advance(100)
    computer.delayMs = 500
    void chat.stop()
    await clock.advance(10)
    const { id } = chat.transcript.snapshot().messages.at(-1)!
    chat.edits.keep(id, { text: 'five tickets' })
    await clock.advance(10_000)
    const { messages } = chat.transcript.snapshot()
    expect(messages.slice(1).flatMap(({ id }) => chat.edits.get(id)?.text ?? [])).toEqual(written)
    expect([chat.draft.snapshot().text, chat.edits.all().size]).toEqual([composer, written.length])
  },
)

test('who has written on since the app ended finds that in the composer, once the computer tells of the first words', async () => {
  const phone = new TestPhoneInUse(kind)
  const { computer, clock } = phone
  computer.write(said('m1', 'three tickets'))
  const window = phone.start()
  const chat = await window.show()
  chat.edits.keep('m1', { text: 'four tickets', state: 'sent' })
  void chat.editAndResend('m1', 'four tickets')
  await clock.advance(100)
  computer.cutLink()
  window.kill()
  const next = await phone.start().show()
  next.edits.keep('m1', { text: 'four tickets, no, five' })
  computer.restoreLink()
  await clock.advance(30_000)
  expect([next.draft.snapshot().text, next.edits.all().size]).toEqual(['four tickets, no, five', 0])
})

test('a message that is sent anew before the computer has told of it stays open and says why', async () => {
  const phone = new TestPhoneInUse(kind)
  const { computer, clock } = phone
  computer.write(said('m1', 'three tickets'))
  const chat = await phone.start().show()
  void chat.editAndResend('m1', 'four tickets')
  await clock.advance(100)
  computer.delayMs = 500
  void chat.stop()
  const { id } = chat.transcript.snapshot().messages[0]!
  chat.edits.keep(id, { text: 'five tickets', state: 'sent' })
  await chat.editAndResend(id, 'five tickets')
  await clock.advance(10_000)
  const [message] = chat.transcript.snapshot().messages
  const open = { text: 'five tickets', state: 'new', error: '电脑未接收，请重新发送' }
  expect(chat.edits.get(message!.id)).toEqual(open)
})

const photo = { type: 'image', mediaType: 'image/png', dataBase64: 'YQ==' } as const

/** Another device's turn may begin before this phone hears of it, and so take what was to begin one of its own. */
type Busy = 'with this phone' | 'with another' | 'unnoticed'

/** "as a PDF" and two others wait on the computer for the end of a turn, in the order in which they were written. */
async function threeWaiting(isBusy: Busy = 'with this phone', manners = busy) {
  const phone = new TestPhoneInUse(manners)
  const { computer, clock, assistant } = phone
  computer.write(said('m0', 'Hello', 'assistant'))
  const window = phone.start()
  const chat = await window.show()
  if (isBusy === 'unnoticed') computer.delayMs = 500
  if (isBusy !== 'with this phone') assistant.beBusy()
  const say = async (text: string) => {
    chat.draft.write(text)
    void chat.send()
    await clock.advance(300)
  }
  if (isBusy === 'with this phone') await say('write the report')
  if (isBusy !== 'unnoticed') await clock.advance(100)
  await say('as a PDF')
  chat.draft.attach(photo)
  await say('send it to Lin')
  await say('and book a table')
  computer.delayMs = 0
  await clock.advance(3000)
  const { items } = chat.hostQueue.snapshot()
  expect(items).toHaveLength(3)
  const heard = () => assistant.heard.filter((text) => text !== 'write the report')
  return { phone, window, chat, id: items[0]!.id, heard, say }
}

const corrected = ['as a table', 'send it to Lin+', 'and book a table']

test.each([
  ['corrected', 'as a table'],
  ['opened and left as it was', undefined],
])('a message that is %s after a stop leaves before those that were written behind it', async (_, text) => {
  const { phone, chat, id, heard } = await threeWaiting()
  const { clock } = phone
  void chat.stop()
  await clock.advance(500)
  chat.edits.keep(id, { text: text ?? 'as a PDF' })
  void chat.keepQueuedHere(id)
  await clock.advance(2000)
  if (text) void chat.saveQueuedEdit(id)
  else chat.cancelQueuedEdit(id)
  await clock.advance(1000)
  expect(heard()).toEqual([])
  void chat.resumeQueue()
  await clock.advance(30_000)
  expect(heard()).toEqual([text ?? 'as a PDF', ...corrected.slice(1)])
})

test('what comes back for a correction is there once, however late the computer tells, and can be cancelled', async () => {
  const { phone, window, chat, id, heard } = await threeWaiting()
  const { computer, clock } = phone
  const [, second] = chat.hostQueue.snapshot().items
  computer.answers['queue.list'] = () => new Promise(() => {})
  computer.delayMs = 100
  chat.edits.keep(id, { text: 'as a table' })
  void chat.keepQueuedHere(id)
  await clock.advance(150)
  void chat.cancelHostQueued(second!.id)
  await clock.advance(1000)
  const places = ['as a PDF', 'send it to Lin', 'and book a table'].map(window.placesOf)
  expect(places).toEqual([['waiting'], [], ['waiting']])
  void chat.saveQueuedEdit(id)
  await clock.advance(45_000)
  expect(heard()).toEqual(['as a table', 'and book a table'])
})

test.each([
  ['is still uploaded', false, [...corrected, 'and tell Wu+']],
  ['begins a turn after a stop', true, ['and tell Wu+', ...corrected]],
])(
  'a photo that %s as an earlier message is opened arrives once, and in its order',
  async (_, isStopped, order) => {
    const { phone, chat, id, heard, say } = await threeWaiting('with this phone', { ...busy, renames: true })
    const { computer, clock } = phone
    computer.answers['image.upload'] = () => sleep(2000, clock)
    if (isStopped) await Promise.all([chat.stop(), clock.advance(1000)])
    chat.draft.attach(photo)
    await say('and tell Wu')
    chat.edits.keep(id, { text: 'as a table' })
    void chat.keepQueuedHere(id)
    await clock.advance(2000)
    void chat.saveQueuedEdit(id)
    await clock.advance(20_000)
    if (isStopped) void chat.resumeQueue()
    await clock.advance(60_000)
    expect(heard()).toEqual(order)
  },
)

test('what never left can still be taken back without a line, though a message before it is opened', async () => {
  const { phone, chat, id, say } = await threeWaiting()
  phone.computer.cutLink()
  await say('and tell Wu')
  chat.edits.keep(id, { text: 'as a table' })
  void chat.keepQueuedHere(id)
  await phone.clock.advance(1000)
  expect(chat.pending.snapshot().items.at(-1)).not.toHaveProperty('wasTried')
})

test('what was stopped waits for the user, though a message before it is corrected', async () => {
  const { phone, chat, id, heard } = await threeWaiting()
  const stopped = { state: 'unknown', wasTried: true, isStopped: true } as const
  void chat.pending.keep({ id: 'stopped', text: 'delete it', ...stopped }, { optimistic: true })
  chat.edits.keep(id, { text: 'as a table' })
  void chat.keepQueuedHere(id)
  void chat.saveQueuedEdit(id)
  await phone.clock.advance(60_000)
  expect(heard()).toEqual(corrected)
  expect(chat.localQueue.snapshot().entries).toMatchObject([{ id: 'stopped', isAside: true }])
})

type Scene = Awaited<ReturnType<typeof threeWaiting>>

test.each<[string, (scene: Scene) => unknown]>([
  ['it takes a while', () => {}],
  ['the conversation was left at once', ({ window }) => window.leave()],
  [
    'it was left without a line',
    async ({ phone, window }) => {
      phone.computer.cutLink()
      window.leave()
      await phone.clock.advance(3000)
      phone.computer.restoreLink()
    },
  ],
  [
    'the app was ended at once',
    ({ phone, window }) => {
      window.kill()
      phone.start()
    },
  ],
  [
    'its window was closed beside another',
    async ({ phone, window }) => {
      await phone.start().show()
      window.kill()
    },
  ],
])('a correction is sent though %s, and in its order', async (_, leave) => {
  for (const ms of [0, 150, 300, 700])
    for (const isBusy of ['with this phone', 'with another', 'unnoticed'] as const) {
      const scene = await threeWaiting(isBusy)
      const { phone, chat, id, heard } = scene
      phone.computer.delayMs = 100
      chat.edits.keep(id, { text: 'as a table' })
      void chat.keepQueuedHere(id)
      await phone.clock.advance(100)
      void chat.saveQueuedEdit(id)
      await phone.clock.advance(ms)
      await leave(scene)
      await phone.clock.advance(45_000)
      expect(heard(), `${ms} ms, ${isBusy}`).toEqual(corrected)
    }
})

test('messages that come back from the computer keep their order, however it answers', async () => {
  const { phone, chat, id } = await threeWaiting()
  const { computer, clock } = phone
  const [, second, last] = chat.hostQueue.snapshot().items
  const answer = computer.answers['agent.deliveryStatus']!
  computer.answers['agent.deliveryStatus'] = (params) =>
    params.id === last!.id ? sleep(1000, clock).then(() => answer(params)) : answer(params)
  void chat.keepQueuedHere(second!.id)
  void chat.keepQueuedHere(id)
  await clock.advance(2000)
  const texts = chat.localQueue.snapshot().entries.map(({ text }) => text)
  expect(texts).toEqual(['as a PDF', 'send it to Lin', 'and book a table'])
})

test('no other window says that a message has arrived that was taken back from the computer', async () => {
  const { phone, chat, id } = await threeWaiting()
  const other = phone.start()
  await other.show()
  expect(other.placesOf('as a PDF')).toEqual(['on the computer'])
  void chat.keepQueuedHere(id)
  await phone.clock.advance(1000)
  expect(['as a PDF', 'and book a table'].flatMap(other.placesOf)).toEqual([])
})

test('a correction isn’t undone by another window that also went on with it', async () => {
  const { phone, window, chat, id, heard } = await threeWaiting('unnoticed')
  chat.edits.keep(id, { text: 'as a table' })
  void chat.keepQueuedHere(id)
  void chat.saveQueuedEdit(id)
  await phone.start().show()
  window.leave()
  await phone.clock.advance(1000)
  await window.show()
  await phone.clock.advance(45_000)
  expect(heard().toSorted()).toEqual(corrected.toSorted())
})
