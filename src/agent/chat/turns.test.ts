/*
 * Follows a turn from the draft to its end against a fake computer. Each test sets up the account,
 * the answers or the stream, sends or edits, and then looks at what the computer was asked to run
 * and what the chat shows. The clock is moved by hand, so nothing that waits for it goes on until
 * a test advances it. A call that starts a run is left unawaited, because the test itself decides
 * how that run goes on.
 */
import { expect, test } from 'vitest'
import { visibleText } from '#agent/render/messages.ts'
import { said, TestPhone } from './testComputer.ts'

const image = { type: 'image', mediaType: 'image/png', dataBase64: 'AAAA' } as const
/**
 * Both carry the id m1, so that the price in one belongs to the model chosen in the other. With
 * different ids the test about credits would no longer be about a priced model.
 */
const priced = { id: 'm1', label: 'One', creditsPerToken: 2 }
const official = { providerId: 'pemberlo-official', model: 'm1', label: 'One', official: true }

type Ctl = TestPhone['computer']['ctl']

// The last entry tells how the refusal shows itself: run is the notice expected, and none is
// expected without it; warns means that a question and an answer appear in the transcript instead.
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
  prepare(phone.computer.ctl, phone)
  const chat = await phone.open()
  chat.draft.write('hello')
  await chat.send()
  expect(phone.computer.runs).toEqual([])
  expect(chat.draft.snapshot().text).toBe('hello')
  expect(chat.notices.snapshot().run).toBe(run)
  const { messages } = chat.transcript.snapshot()
  expect(messages.map(({ role }) => role)).toEqual(warns ? ['user', 'assistant'] : [])
  // The loaded window stays empty even where the warning is shown, so the two messages of the
  // warning are not part of what was read from the computer.
  expect(chat.transcript.window.messages).toEqual([])
})

test.each([
  ['costs nothing', { balance: 0, hostedModels: [{ ...priced, creditsPerToken: 0 }] }],
  ['is not known yet, nor is the account', { balance: 0, hostedModels: [] }],
])('without credits a turn runs with a model that %s', async (_, account) => {
  const phone = new TestPhone()
  Object.assign(phone.computer.ctl, account, { getSessionModel: () => official })
  const chat = await phone.open()
  chat.draft.write('hello')
  void chat.send()
  await phone.clock.advance(0)
  expect(phone.computer.runs[0]?.params).toMatchObject({ providerId: 'pemberlo-official', model: 'm1' })
})

test('an error is told once, though both the stream and the call bring it', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const chat = await phone.open()
  // Set after opening, so that the chat opens normally but can't read the transcript again once
  // the run has failed. The failed turn is then looked for among the retained ones.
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
  // An array given to toMatchObject has to match in length too, so a second block with the same
  // error would fail here.
  expect(kept?.live.blocks).toMatchObject([{ kind: 'text', text: '\n\n⚠️ too long' }])
  expect(chat.notices.snapshot().run).toBe('too long')
})

test('an edit keeps the pictures of the message, or does not begin', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  const stored = { ...image, dataBase64: '', source: '/tmp/a.png' }
  computer.write({ ...said('m1', 'look'), content: [{ type: 'text', text: 'look' }, stored] })
  const chat = await phone.open()
  // The computer has no answer for media.read yet, so the picture can't be had. The edit must then
  // leave both the runs and the old text alone.
  await chat.editAndResend('m1', 'look closer')
  expect(computer.runs).toEqual([])
  expect(chat.notices.snapshot().screen).toBe('图片读取失败')
  expect(chat.transcript.snapshot().messages.map(visibleText)).toEqual(['look'])

  computer.answers['media.read'] = () => ({ mediaType: 'image/png', dataBase64: 'BBBB' })
  void chat.editAndResend('m1', 'look closer')
  await clock.advance(0)
  // The bytes are those that media.read returned, which shows that the picture was read anew for
  // the edited prompt.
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
  // The chat stops first, and the fake computer goes on with the run afterwards. The late text and
  // the failure must bring back neither a live answer nor an error notice.
  void chat.stop()
  await clock.advance(10)
  run?.emit({ type: 'text-delta', text: 'too late' })
  run?.fail(new Error('aborted'))
  await clock.advance(20)
  expect(chat.run.snapshot()).toMatchObject({ running: false, live: undefined })
  expect(chat.notices.snapshot()).toEqual({ composer: undefined, run: undefined })
  // Unlike a message that never left, this one doesn't come back into the draft.
  expect(chat.draft.snapshot().text).toBe('')
})
