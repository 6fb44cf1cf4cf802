import { expect, test, vi } from 'vitest'
import { answerDrafts } from '#attention/answer/answerDrafts.ts'
import type { PermissionDecision } from '#attention/answer/asks.ts'
import { settled } from '#platform/manualClock.ts'
import { UnconfirmedError } from '#relay/errors.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { idOf } from '../run/RunStore.ts'
import { recording } from '../sending/testRecording.ts'
import { TestPhone } from '../testComputer.ts'

const minute = 60_000
const permission = {
  type: 'permission-ask',
  permissionId: 'p1',
  request: { title: '删除文件夹', command: 'rm -r a' },
}
const question = {
  type: 'question-ask',
  questionId: 'q1',
  request: { question: '哪个？', options: [{ label: '甲' }] },
}
const call = {
  type: 'question-ask',
  questionId: 'q1',
  request: {
    options: [{ label: 'call' }, { label: 'cancel' }],
    outboundCall: {
      calls: [{ calleeName: '陈师傅', number: '13800138000', opening: '想约周六', task: '约修空调' }],
    },
  },
}

const decide = (behavior: PermissionDecision['behavior']) => (chat: ConversationCoordinator) =>
  chat.answers.answerPermission('p1', { behavior, scope: 'once' })
const choose = (value: string) => (chat: ConversationCoordinator) =>
  chat.answerQuestion({ selected: [value] })

/** Somebody answers without a line, and it comes back after a while. */
async function answered(
  ask: object,
  answer: (chat: ConversationCoordinator) => Promise<unknown>,
  away: number,
  meanwhile: (chat: ConversationCoordinator, phone: TestPhone) => unknown = () => {},
  askedThen = ask,
) {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.answers['agent.permission'] = () => undefined
  computer.answers['agent.answer'] = () => undefined
  computer.runId = 'r1'
  const chat = await phone.open()
  computer.subscriptions[0]?.emit(ask)
  computer.cutLink()
  await answer(chat)
  const { asks } = chat.run.snapshot()
  const said = asks.permission?.error ?? asks.question?.error
  await meanwhile(chat, phone)
  await clock.advance(away)
  computer.calls.length = 0
  computer.restoreLink()
  await clock.advance(3000)
  computer.subscriptions[0]?.emit(askedThen)
  await clock.advance(10)
  const sent = [...computer.asked('agent.permission'), ...computer.asked('agent.answer')]
  return { sent, said, asks: chat.run.snapshot().asks }
}

test.each([
  ['a yes', permission, decide('allow'), 1.5 * minute, /两分钟内连上会自动再送/],
  ['a no', permission, decide('deny'), 5 * minute, /连上后自动再送/],
  ['a choice', question, choose('甲'), 9 * minute, /连上后自动再送/],
  ['the leave to call', call, choose('call'), minute, /两分钟内连上会自动再送/],
])('%s that was given without a line leaves once it is back', async (_, ask, answer, away, text) => {
  const { sent, said, asks } = await answered(ask, answer, away)
  expect(said).toMatch(text)
  expect(sent).toHaveLength(1)
  expect(asks).toEqual({})
})

test.each<[string, Parameters<typeof answered>]>([
  ['a yes comes too late', [permission, decide('allow'), 3 * minute]],
  ['the leave to call comes too late', [call, choose('call'), 3 * minute]],
  [
    'the assistant wants something else by then',
    [permission, decide('allow'), minute, undefined, { ...permission, request: { command: 'rm -r /' } }],
  ],
  [
    'the user has written something else since',
    [question, choose('甲'), minute, () => answerDrafts.keep('q1', { selected: [], typed: '都不要' })],
  ],
])('the request is open again and says why when %s', async (_, story) => {
  const { sent, asks } = await answered(...story)
  expect(sent).toEqual([])
  expect(asks.permission?.error ?? asks.question?.error).toMatch(/没能及时送到电脑/)
  answerDrafts.drop('q1')
})

test.each([
  ['permission', permission, { ...permission, permissionId: 'p2' }, decide('allow'), ['p1', 'p2']],
  ['question', question, { ...question, questionId: 'q2' }, choose('甲'), ['q1', 'q2']],
])('a second %s comes into sight only once the first is answered', async (_, first, second, answer, ids) => {
  const phone = new TestPhone()
  const { computer } = phone
  Object.assign(computer.answers, { 'agent.permission': () => {}, 'agent.answer': () => {} })
  computer.runId = 'r1'
  const chat = await phone.open()
  const inSight = () => idOf(chat.run.snapshot().asks)
  computer.subscriptions[0]?.emit(first, second)
  const seen = [inSight()]
  await answer(chat)
  expect([...seen, inSight()]).toEqual(ids)
})

test.each<[string, (chat: ConversationCoordinator) => unknown, 'send' | 'sendVoiceDraft']>([
  ['words', ({ draft }) => draft.write('周六'), 'send'],
  ['a recording', ({ voice }) => voice.take(recording), 'sendVoiceDraft'],
])('a call that nobody has seen yet is refused by %s only once it was opened', async (_, write, send) => {
  const phone = new TestPhone()
  const { computer } = phone
  computer.runId = 'r1'
  const chat = await phone.open()
  computer.subscriptions[0]?.emit(call)
  const open = vi.fn(() => seen())
  const seen = chat.whileUnseen(open)
  await write(chat)
  await chat[send]()
  expect(open).toHaveBeenCalledOnce()
  expect(computer.asked('agent.answer')).toEqual([])
  await chat[send]()
  expect(computer.asked('agent.answer')).toMatchObject([{ questionId: 'q1', selected: [] }])
})

test('whoever stops the assistant by a word needn’t look first at what it asks for', async () => {
  const phone = new TestPhone()
  phone.computer.runId = 'r1'
  const chat = await phone.open()
  phone.computer.subscriptions[0]?.emit(call)
  chat.whileUnseen(() => {})
  chat.draft.write('/stop')
  await chat.send()
  expect(chat.run.running).toBe(false)
})

test('only the last answer leaves, and none after a stop', async () => {
  const { sent } = await answered(permission, decide('allow'), minute, decide('deny'))
  expect(sent).toMatchObject([{ decision: { behavior: 'deny' } }])

  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const stopped = await answered(permission, decide('allow'), minute, (chat, { computer }) => {
    computer.answers['agent.abort'] = () => {
      throw new Error('busy')
    }
    void chat.stop()
  })
  expect(stopped.sent).toEqual([])
})

test('without a line nothing is handed over that a stop could no longer hold back', async () => {
  const phone = new TestPhone()
  const { computer } = phone
  computer.runId = 'r1'
  const chat = await phone.open()
  computer.subscriptions[0]?.emit(permission)
  computer.cutLink()
  await decide('allow')(chat)
  expect(computer.asked('agent.permission')).toEqual([])
  expect(chat.run.snapshot().asks.permission).toBeDefined()
})

test('an older answer that fails says nothing about the newer one', async () => {
  const phone = new TestPhone()
  const { computer } = phone
  const fails: (() => void)[] = []
  computer.answers['agent.permission'] = () =>
    new Promise((_, reject) => fails.push(() => reject(new UnconfirmedError('电脑端无响应（可能离线）'))))
  computer.runId = 'r1'
  const chat = await phone.open()
  computer.subscriptions[0]?.emit(permission)
  void decide('allow')(chat)
  computer.subscriptions[0]?.emit(permission)
  void decide('deny')(chat)
  fails[0]?.()
  await settled()
  expect(chat.run.snapshot().asks).toEqual({})
  fails[1]?.()
  await settled()
  expect(chat.run.snapshot().asks.permission?.error).toBe('电脑端无响应（可能离线）')

  // It leaves once more, and nobody is asked meanwhile.
  computer.subscriptions[0]?.emit(permission)
  expect(computer.asked('agent.permission').at(-1)).toMatchObject({ decision: { behavior: 'deny' } })
  expect(fails).toHaveLength(3)
  expect(chat.run.snapshot().asks).toEqual({})
})

test.each([
  ['leaves when they are back soon', 60_000, 1, undefined],
  ['is asked for again, with the reason, when they are late', 180_000, 0, '没能及时送到电脑，请再确认一次'],
])('what somebody allowed before they left the conversation %s', async (_, away, sent, error) => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.answers['agent.permission'] = () => undefined
  computer.runId = 'r1'
  const chat = await phone.open()
  computer.subscriptions[0]?.emit(permission)
  computer.cutLink()
  await decide('allow')(chat)
  chat.close()
  await clock.advance(away)
  computer.restoreLink()
  const again = await phone.open()
  computer.subscriptions[0]?.emit(permission)
  await clock.advance(10)
  expect(computer.asked('agent.permission')).toHaveLength(sent)
  expect(again.run.snapshot().asks.permission?.error).toBe(error)
})
