import { expect, test, vi } from 'vitest'
import { showToast } from '#ui/layers/toast.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { said, TestPhone } from '../testComputer.ts'
import { slashCommandsCode, slashMenu } from './slashCommands.ts'

vi.mock('#ui/layers/toast.ts', () => ({ showToast: vi.fn() }))

const refuse = (text: string) => () => {
  throw new Error(text)
}

type Answers = Record<string, () => unknown>

test.each<[string, Answers, RegExp]>([
  ['/stop', {}, /^现在没有正在执行的对话。$/],
  ['/help', {}, /^\/help — 查看可用命令\n\/stop — .+\n\/new — /],
  ['/balance', {}, /^✨ 官方积分余额：10$/],
  ['/compact', { 'agent.compact': () => null }, /^历史太短，无需压缩。$/],
  [
    '/compact',
    { 'agent.compact': () => ({ tokensBefore: 90_400, tokensAfter: 12_600 }) },
    /^♻️ 已压缩：约 90k → 13k tokens$/,
  ],
  ['/compact', { 'agent.compact': refuse('busy') }, /^压缩失败：busy$/],
])('%s tells what came of it', async (command, answers, notice) => {
  const phone = new TestPhone()
  Object.assign(phone.computer.answers, answers)
  const chat = await phone.open()
  chat.draft.write(command)
  await chat.send()
  expect(chat.notices.snapshot().screen).toMatch(notice)
  expect(chat.draft.snapshot().text).toBe('')
  expect(phone.computer.runs).toEqual([])
})

test('what only the screen can do is handed to it', async () => {
  const chat = await new TestPhone().open()
  const requests: string[] = []
  chat.onScreenRequest((request) => requests.push(request))
  for (const command of ['/model', '/new']) await chat.runSlashCommand(command)
  expect(requests).toEqual(['choose-model', 'new-chat'])
})

test('a colleague has no new chat, and says so', async () => {
  const phone = new TestPhone()
  phone.computer.answers['sessions.get'] = () => ({ id: 's1', revision: 2, messages: [], colleagueId: 'c1' })
  const chat = await phone.open()
  expect(chat.commands.map(({ cmd }) => cmd)).not.toContain('/new')
  chat.draft.write('/new')
  await chat.send()
  expect(chat.notices.snapshot().screen).toBe('同事对话没有「新对话」。')
})

test.each<[string, () => unknown, RegExp]>([
  ['begins', () => ({ ok: true }), /已开始新话题/],
  ['is refused', () => ({ ok: false, error: 'busy' }), /^新话题失败：busy$/],
  ['meets an old computer', refuse('Unknown method: sessions.newTopic'), /版本旧/],
])('a new topic that %s', async (_, answer, notice) => {
  const phone = new TestPhone()
  phone.computer.answers['sessions.newTopic'] = answer
  const chat = await phone.open()
  await chat.actions.startNewTopic()
  expect(chat.notices.snapshot().screen).toMatch(notice)
})

test.each<['startNewTopic' | 'compact', string, (computer: TestPhone['computer']) => void, RegExp]>([
  [
    'startNewTopic',
    'is said to be done',
    (computer) => {
      computer.messages = [{ ...said('m1', 'hello'), carried: true }]
      computer.write()
    },
    /已开始新话题/,
  ],
  ['startNewTopic', 'is said to have failed when it has', () => {}, /^新话题失败：/],
  [
    'compact',
    'is said to be done',
    (computer) =>
      computer.write({ ...said('m2', 'so far'), compaction: { tokensBefore: 90_000, tokensAfter: 12_000 } }),
    /已压缩：约 90k → 12k tokens/,
  ],
  ['compact', 'is said to have failed when it has', () => {}, /^压缩失败：/],
])('%s, whose answer got lost, %s', async (order, _, carryOut, notice) => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.write(said('m1', 'hello'))
  const chat = await phone.open()
  const answer = () => {
    carryOut(computer)
    computer.cutLink()
  }
  Object.assign(computer.answers, { 'sessions.newTopic': answer, 'agent.compact': answer })
  void chat.actions[order]()
  await clock.advance(10_000)
  expect(chat.notices.snapshot().screen).toMatch(/正在/)
  computer.restoreLink()
  await clock.advance(1000)
  expect(chat.notices.snapshot().screen).toMatch(notice)
})

test.each([
  ['/', false, 8, 3],
  ['/', true, 8, 0],
  [' /st', true, 1, 0],
  ['/h', true, undefined, undefined],
  ['/dra', false, 0, 3],
  ['/help me', false, undefined, undefined],
])('"%s" while a run goes on (%s) offers %s commands and %s of skills', (text, running, commands, skills) => {
  const skill = (cmd: string, name: string) => ({ cmd, desc: '', skill: name })
  const menu = slashMenu(text, {
    running,
    commands: slashCommandsCode,
    skills: [skill('/draw', 'a'), skill('/Draft', 'a'), skill('/drag', 'a'), skill('/sum', 'b')],
  })
  expect(menu?.commands.length).toBe(commands)
  expect(menu?.skills.length).toBe(skills)
})

test('the models that deliberate are saved when the settings close', async () => {
  const phone = new TestPhone()
  const { computer } = phone
  computer.answers['fusion.get'] = () => ({ supported: true, fusion: null, localOptions: [{ model: 'x' }] })
  computer.answers['fusion.set'] = () => undefined
  const { fusion } = await phone.open()
  const pick = async (...models: string[]) => {
    fusion.openFusionSettings()
    fusion.setEnabled(true)
    for (const model of models) fusion.toggle({ model })
    await fusion.close()
    return computer.asked('fusion.set').at(-1)?.fusion
  }
  expect(await pick('a')).toBeNull()
  expect(await pick('a', 'b', 'c', 'd')).toEqual({
    models: [{ model: 'a' }, { model: 'b' }, { model: 'c' }],
    maxRounds: 3,
  })
  expect(await pick('b', 'b')).toBeNull()
})

test('what only newer computers know of a deliberation outlives another choice of models', async () => {
  const phone = new TestPhone()
  const [a, b, c] = [{ model: 'a', effort: 'high' }, { model: 'b' }, { model: 'c' }]
  const fusion = { models: [a, b], maxRounds: 2, judge: { model: 'x' } }
  phone.computer.answers['fusion.get'] = () => ({ supported: true, fusion, localOptions: [] })
  const chat = await phone.open()
  chat.fusion.openFusionSettings()
  await phone.clock.advance(10)
  chat.fusion.toggle(c)
  await chat.fusion.close()
  expect(phone.computer.asked('fusion.set').at(-1)?.fusion).toEqual({ ...fusion, models: [a, b, c] })
})

test('models that couldn’t be saved stay chosen, and go again when the settings close, also over a breaking line', async () => {
  const phone = new TestPhone()
  const { computer } = phone
  let kept: unknown = { models: [{ model: 'a' }, { model: 'b' }], maxRounds: 2 }
  computer.answers['fusion.get'] = () => ({ supported: true, fusion: kept })
  computer.answers['fusion.set'] = () => Promise.reject(new Error('timeout'))
  const { fusion, notices } = await phone.open()
  fusion.openFusionSettings()
  fusion.toggle({ model: 'c' })
  await fusion.close()
  const chosen = [{ model: 'a' }, { model: 'b' }, { model: 'c' }]
  expect(fusion.snapshot().saved).toEqual(kept)
  expect(notices.snapshot().screen).toContain('商议设置保存失败')

  let isBreaking = true
  computer.answers['fusion.set'] = ({ fusion }) => {
    kept = fusion
    if (isBreaking) {
      isBreaking = false
      computer.cutLink()
      computer.restoreLink()
    }
    return { fusion }
  }
  notices.screen(undefined)
  fusion.openFusionSettings()
  await phone.clock.advance(10)
  expect(fusion.snapshot().draft?.models).toEqual(chosen)
  await fusion.close()
  expect(kept).toEqual({ models: chosen, maxRounds: 2 })
  expect(notices.snapshot().screen).toBeUndefined()
  fusion.openFusionSettings()
  await fusion.close()
  expect(computer.asked('fusion.set')).toHaveLength(3)
})

test.each<[string, string, (chat: ConversationCoordinator) => Promise<void>]>([
  [
    'models that deliberate',
    'fusion.set',
    async ({ fusion }) => {
      fusion.openFusionSettings()
      fusion.toggle({ model: 'c' })
      await fusion.close()
    },
  ],
  ['a new topic', 'sessions.newTopic', ({ actions }) => actions.startNewTopic()],
  ['a summary', 'agent.compact', ({ actions }) => actions.compact()],
])('whoever has left the conversation hears that %s came to nothing', async (_, method, order) => {
  const phone = new TestPhone()
  const { answers } = phone.computer
  answers['fusion.get'] = () => ({ supported: true })
  answers[method] = () => Promise.reject(new Error('disk full'))
  const chat = await phone.open()
  const ordered = order(chat)
  chat.close()
  await ordered
  expect(showToast).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('失败'), expect.anything())
  vi.mocked(showToast).mockClear()
  expect(chat.notices.snapshot().screen).toBeUndefined()
})

test('another model is shown as chosen, and a failed choice is told', async () => {
  const phone = new TestPhone()
  const { ctl } = phone.computer
  const hostedModels = [
    { id: 'one', label: 'One' },
    { id: 'two', label: 'Two' },
  ]
  const chosen: unknown[] = []
  Object.assign(ctl, {
    hostedModels,
    getSessionModel: () => ({ providerId: 'pemberlo-official', model: 'one', label: 'One', official: true }),
    sessionModelPending: () => false,
    selectSessionModel: async (_: unknown, pick: { model: string }) => {
      chosen.push(pick.model)
      if (pick.model === 'two') throw new Error('offline')
    },
  })
  const { models, notices } = await phone.open()
  expect(models.describe('Studio')).toMatchObject({ currentKey: 'one', title: '官方', scope: '只改这条对话' })
  expect(await models.chooseModel('one')).toBe(true)
  expect(await models.chooseModel('three')).toBe(false)
  expect(await models.chooseModel('two')).toBe(false)
  expect(chosen).toEqual(['two'])
  expect(notices.snapshot().screen).toBe('offline')
})

test('a conversation stays with its computer, whatever is selected elsewhere', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const chat = await phone.open()
  computer.ctl.host = 'other'
  computer.subscriptions[0]?.emit({ type: 'permission-ask', permissionId: 'p1' })
  computer.subscriptions[0]?.emit({ type: 'question-ask', questionId: 'q1' })
  await chat.answers.answerPermission('p1', { behavior: 'allow', scope: 'once' })
  await chat.answerQuestion({ selected: ['yes'] })
  chat.draft.write('into the run')
  await chat.send()
  await chat.stop()
  computer.cutLink()
  chat.draft.write('on its own')
  void chat.send()
  await clock.advance(10)
  computer.restoreLink()
  await clock.advance(10)
  chat.draft.write('the next')
  void chat.send()
  await chat.actions.startNewTopic()
  await chat.actions.compact()
  chat.fusion.openFusionSettings()
  chat.fusion.setMaxRounds(2)
  await chat.fusion.close()
  expect(computer.calls.length).toBeGreaterThan(12)
  expect([...computer.addressees]).toEqual(['pc'])
})

test('a run without a name can be stopped, and what it still says counts no more', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.answers['agent.status'] = () => ({ inProgress: true })
  const chat = await phone.open()
  const [stream] = computer.subscriptions
  void chat.stop()
  expect(chat.run.running).toBe(false)
  await clock.advance(10)
  expect(computer.asked('agent.abort')).toEqual([{ sessionId: 's1', world: 'code', holdQueue: true }])

  expect(chat.run.running).toBe(true)
  stream?.emit({ type: 'text-delta', text: 'too late' })
  await clock.advance(20)
  expect(chat.run.snapshot().live?.blocks).toEqual([])
})
