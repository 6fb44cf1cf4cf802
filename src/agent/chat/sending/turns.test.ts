/*
 * Drives whole turns of a chat through a test phone and its test computer, from a written draft to
 * the run the computer receives and to what remains in the draft, the notices and the transcript.
 * A test overwrites parts of ctl or puts functions into answers, under the name of a command, to
 * decide how the computer behaves. Where a run has to stay open, send is not awaited; the clock is
 * advanced by hand until the run exists, and only then does the test emit events, fail it or end
 * it.
 */
import { expect, test } from 'vitest'
import { HostReplyError, RelayLinkError } from '#relay/errors.ts'
import { visibleText } from '#shared/transcript/sessionMessages.ts'
import { plain } from '../testAssistant.ts'
import { said, TestPhone } from '../testComputer.ts'
import { TestPhoneInUse } from '../testPhoneInUse.ts'

/**
 * The const assertion keeps type as the literal 'image' instead of string, so that it can be
 * spread into the content of a message.
 */
const image = { type: 'image', mediaType: 'image/png', dataBase64: 'AAAA' } as const
/**
 * Has the same id as the model in official, so listing it among the hosted models gives the
 * session's chosen model a price.
 */
const priced = { id: 'm1', label: 'One', creditsPerToken: 2 }
const official = { providerId: 'pemberlo-official', model: 'm1', label: 'One', official: true }

type Ctl = TestPhone['computer']['ctl']

// Each case gives a way to spoil the conditions and what is expected then. A missing run means
// that no notice may appear, and warns means that the transcript shows the message with a warning
// below it.
test.each<[string, (ctl: Ctl, phone: TestPhone) => unknown, { run?: string; warns?: true }]>([
  ['the user declines the use of AI', (_, phone) => Object.assign(phone, { consent: false }), {}],
  [
    'nobody knows which folders the session has',
    (ctl) => Object.assign(ctl, { projectWorkspaceState: () => ({ phase: 'unknown' }) }),
    { run: '项目目录保存尚未确认，请先核对保存结果' },
  ],
  [
    'the account has no credits',
    (ctl) => Object.assign(ctl, { balance: 0, hostedModels: [priced], getSessionModel: () => official }),
    { warns: true },
  ],
])('nothing leaves when %s, and the text stays', async (_, prepare, { run, warns }) => {
  const phone = new TestPhone()
  // Runs before the chat opens, so the chat meets these conditions from the start. The phone is
  // passed too, because consent is set on it and not on ctl.
  prepare(phone.computer.ctl, phone)
  const chat = await phone.open()
  chat.draft.write('hello')
  // Can be awaited here, since no run begins that would have to be ended first.
  await chat.send()
  expect(phone.computer.runs).toEqual([])
  expect(chat.draft.snapshot().text).toBe('hello')
  expect(chat.notices.snapshot().run).toBe(run)
  const { messages } = chat.transcript.snapshot()
  // The message and its warning appear in the snapshot only. The window stays empty in all three
  // cases, so the pair must not be looked for there.
  expect(messages.map(({ role }) => role)).toEqual(warns ? ['user', 'assistant'] : [])
  expect(chat.transcript.window.messages).toEqual([])
})

// The balance and the model are the same in both cases; only the account name differs, and it
// decides whether the user is told to buy credits or to ask the administrator.
test.each([
  ['who has the main account buys some', 'demo', /「我的」页点「充值」/],
  ['a member asks its administrator', 'demo:anna', /请联系管理员充值/],
])('without credits %s', async (_, account, words) => {
  const phone = new TestPhone()
  const withoutCredits = { balance: 0, hostedModels: [priced], getSessionModel: () => official }
  Object.assign(phone.computer.ctl, { account }, withoutCredits)
  const chat = await phone.open()
  chat.draft.write('hello')
  await chat.send()
  const [sent, warning] = chat.transcript.snapshot().messages
  expect(sent?.isUnsent).toBe(true)
  expect(visibleText(warning!)).toMatch(words)
})

// Each case takes away one reason to block the turn: the price is 0, the model isn't listed, or
// the balance of 0 is marked as not known. A block needs a known balance and a known price above
// zero.
test.each([
  ['costs nothing', { balance: 0, hostedModels: [{ ...priced, creditsPerToken: 0 }] }],
  ['is not known yet, nor is the account', { balance: 0, hostedModels: [] }],
  [
    'has a price, when only the balance is unknown',
    { balance: 0, isBalanceKnown: false, hostedModels: [priced] },
  ],
])('without credits a turn runs with a model that %s', async (_, account) => {
  const phone = new TestPhone()
  Object.assign(phone.computer.ctl, account, { getSessionModel: () => official })
  const chat = await phone.open()
  chat.draft.write('hello')
  // Not awaited, because the run is examined while nothing has ended it. Advancing the clock by 0
  // lets the waiting steps go on without any time passing.
  void chat.send()
  await phone.clock.advance(0)
  expect(phone.computer.runs[0]?.params).toMatchObject({ providerId: 'pemberlo-official', model: 'm1' })
})

test('an error is told once, though both the stream and the call bring it', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  // Set only after the chat has opened. From here on the history can't be read, so the run stays
  // in retained, where its text can be examined.
  computer.answers['sessions.get'] = () => {
    throw new Error('off')
  }
  chat.draft.write('hello')
  void chat.send()
  await clock.advance(0)
  computer.runs[0]?.emit({ type: 'error', message: 'too long' })
  computer.runs[0]?.fail(new Error('too long'))
  await clock.advance(20)
  const [kept] = chat.run.snapshot().retained
  // An array in toMatchObject must also agree in length, so a second block with the same error
  // would fail the test.
  expect(kept?.live.blocks).toMatchObject([{ kind: 'text', text: '\n\n⚠️ too long' }])
  expect(chat.notices.snapshot().run).toBe('too long')
})

test('an edit keeps the pictures of the message, or does not begin', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const stored = { ...image, dataBase64: '', source: '/tmp/a.png' }
  // The stored picture names a source, and its data has to be fetched with media.read before the
  // edited message can be sent.
  computer.write({ ...said('m1', 'look'), content: [{ type: 'text', text: 'look' }, stored] })
  const chat = await phone.open()
  chat.edits.keep('m1', { text: 'look closer' })
  await chat.editAndResend('m1', 'look closer')
  // No answer is set for media.read yet, so the edit fails before a run begins. The edited text is
  // kept together with the error, and the transcript still shows the old wording.
  expect(computer.runs).toEqual([])
  expect(chat.edits.get('m1')).toMatchObject({ text: 'look closer', error: '图片读取失败' })
  expect(chat.transcript.snapshot().messages.map(visibleText)).toEqual(['look'])

  computer.answers['media.read'] = () => ({ mediaType: 'image/png', dataBase64: 'BBBB' })
  void chat.editAndResend('m1', 'look closer')
  await clock.advance(0)
  // BBBB comes from the answer to media.read, which shows that the picture was read again and sent
  // along.
  expect(computer.runs[0]?.params).toMatchObject({ prompt: 'look closer', images: [{ dataBase64: 'BBBB' }] })
})

test('a run that somebody else took over ends in silence', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  chat.draft.write('hello')
  void chat.send()
  await clock.advance(0)
  const [run] = computer.runs
  run?.emit({ type: 'message-start', messageId: 'a1' })
  // From here the run no longer belongs to the screen. The text and the failure that follow must
  // change neither the live view nor the notices.
  void chat.stop()
  await clock.advance(10)
  run?.emit({ type: 'text-delta', text: 'too late' })
  run?.fail(new Error('aborted'))
  await clock.advance(20)
  expect(chat.run.snapshot()).toMatchObject({ running: false, live: undefined })
  expect(chat.notices.snapshot()).toEqual({ composer: undefined, run: undefined })
  expect(chat.draft.snapshot().text).toBe('')
})

// The events are emitted in order before the run ends. In the second case there are none, so the
// text returns without any reason to show.
test.each<[string, object[], string | undefined]>([
  ['an error', [{ type: 'error', message: 'no such model' }, { type: 'done' }], 'no such model'],
  ['nothing', [], undefined],
])('a turn that ends with %s and leaves no trace gives the text back', async (_, events, reason) => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.write(said('m1', 'earlier'))
  const chat = await phone.open()
  chat.draft.write('hello')
  void chat.send()
  await clock.advance(0)
  computer.runs[0]?.emit(...events)
  computer.runs[0]?.end()
  await clock.advance(20)
  expect(chat.draft.snapshot().text).toBe('hello')
  expect(chat.notices.snapshot().run).toBe(reason)
  // The history holds only the earlier message, so hello was not stored and must stand in the
  // draft alone, not in both places.
  expect(chat.transcript.snapshot().messages.map(visibleText)).toEqual(['earlier'])
})

test('what another process keeps the computer from storing comes back with the reason', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  chat.draft.write('hello')
  void chat.send()
  await clock.advance(0)
  // The error arrives as an event and the run then ends normally, so the reason has to be taken
  // from the stream and not from a failed call.
  computer.runs[0]?.emit({ type: 'lease-wait' }, { type: 'error', message: 'in use' }, { type: 'done' })
  computer.runs[0]?.end()
  await clock.advance(20)
  expect([chat.draft.snapshot().text, chat.notices.snapshot().run]).toEqual(['hello', 'in use'])
})

test.each([
  ['', 'earlier', false],
  [', and after a return', 'earlier', true],
  [', and after a return to a conversation that began with them', undefined, true],
])('words that are stopped while the assistant still thinks come back%s', async (_, earlier, returns) => {
  // Thinking takes 20 seconds, and the stop comes after 8, or after 8 + 1 + 1 = 10 with a return,
  // so it falls before any answer in each case.
  const phone = new TestPhoneInUse({ ...plain, thinksMs: 20_000 })
  const { computer, clock, assistant } = phone
  if (earlier) computer.write(said('m1', earlier))
  const window = phone.start()
  let chat = await window.show()
  chat.draft.write('hello')
  void chat.send()
  await clock.advance(8000)
  if (returns) {
    window.leave()
    await clock.advance(1000)
    // Showing the window again yields the chat to go on with; the stop and the check of the draft
    // must use this one.
    chat = await window.show()
    await clock.advance(1000)
  }
  void chat.stop()
  await clock.advance(5000)
  // The assistant's list may hold the earlier message but not hello, so the stopped words exist
  // only in the draft.
  expect([chat.draft.snapshot().text, ...assistant.heard]).toEqual(['hello', ...(earlier ? [earlier] : [])])
})

test('what was said before the history was read is not taken for the new message', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.write(said('m1', 'go on'))
  // Holds the history back until the run has failed. It contains the same words as the new
  // message, and if they were compared by text alone, the old message would pass for the new one
  // and the draft would be lost.
  const release = computer.hold()
  const chat = await phone.open()
  chat.draft.write('go on')
  void chat.send()
  await clock.advance(0)
  computer.runs[0]?.fail(new HostReplyError('busy'))
  await release()
  await clock.advance(20)
  expect(chat.draft.snapshot().text).toBe('go on')
})

test('a turn that leaves the phone after it was stopped is stopped again', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  chat.draft.write('hello')
  void chat.send()
  await clock.advance(0)
  const runId = computer.runs[0]?.params.runId
  void chat.stop()
  await clock.advance(10)
  // Makes the computer work on the run that was already stopped, as if the turn had reached it
  // after the first order.
  computer.runId = String(runId)
  computer.runs[0]?.emit({ type: 'message-start', messageId: 'a1' }, { type: 'text-delta', text: 'Hi' })
  await clock.advance(10)
  // Both orders name the same run: the first comes from the user's stop, the second from the
  // events that show the run going on.
  expect(computer.asked('agent.abort').map((abort) => abort.runId)).toEqual([runId, runId])
  expect(computer.runId).toBeUndefined()
})

test('the folder of a new session goes along with the choice of its model', async () => {
  const phone = new TestPhone()
  const chosen: unknown[] = []
  Object.assign(phone.computer.ctl, {
    hostedModels: [{ id: 'one', label: 'One' }],
    // Keeps only the last argument, which holds the options, since the folder travels there.
    selectSessionModel: async (...choice: unknown[]) => chosen.push(choice.at(-1)),
  })
  phone.computer.answers['sessions.get'] = () => null
  const chat = await phone.open({ isNew: true, initialCwd: '/home/ann/site' })
  await chat.models.chooseModel('one')
  expect(chosen).toEqual([{ createIfMissing: true, updateDefault: true, cwd: '/home/ann/site' }])
})

test('a new session begins with a turn whatever becomes of the link, for only a turn knows its folder', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.answers['sessions.get'] = () => null
  const chat = await phone.open({ isNew: true, initialCwd: '/home/ann/site' })
  chat.draft.write('hello')
  void chat.send()
  await clock.advance(0)
  // The first turn is out but has shown no sign of life, so the computer may not have the session
  // yet when the second message is written.
  computer.cutLink()
  await clock.advance(10)
  chat.draft.write('and more')
  void chat.send()
  await clock.advance(10)
  computer.restoreLink()
  await clock.advance(3000)
  // Three seconds after the link is back the second message still waits. Delivering it now, or
  // starting a run with it, could reach a session that doesn't exist.
  expect(computer.delivered).toEqual([])
  expect(computer.runs.map(({ params }) => [params.prompt, params.cwd])).toEqual([
    ['hello', '/home/ann/site'],
  ])
  // The first sign of an answer proves that the session exists, and the waiting message is then
  // delivered without a second run.
  computer.runs[0]!.emit({ type: 'message-start', messageId: 'a1' })
  await clock.advance(100)
  expect(computer.delivered).toMatchObject([{ text: 'and more' }])
})

test.each([
  ['has', true, ''],
  ['never got', false, 'hello'],
])('a message that was stopped at once, and that the computer %s', async (_, hasIt, left) => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  chat.draft.write('hello')
  void chat.send()
  await clock.advance(0)
  const [run] = computer.runs
  // Stores the message under the id that the phone gave it, which lets the phone recognise it in
  // the history.
  if (hasIt) computer.write(said(String(run?.params.clientMessageId), 'hello'))
  void chat.stop()
  // A broken link doesn't tell whether the message arrived, so the history decides: if it is there
  // the draft stays empty, otherwise the text comes back.
  run?.fail(new RelayLinkError('连接已断开'))
  await clock.advance(1000)
  expect(chat.draft.snapshot().text).toBe(left)
  expect(chat.transcript.snapshot().messages.map(visibleText)).toEqual(hasIt ? ['hello'] : [])
  expect(chat.pending.snapshot().items).toEqual([])
})
