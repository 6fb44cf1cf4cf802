/*
 * Checks the wording functions with tables of cases, the view that one conversation has of a bot,
 * and `OwnBots` against scripted askers. The text cases mostly lay a few changes over `idle`, and
 * `tr` returns its key, so the expected strings are the untranslated ones. The askers for
 * `OwnBots` either hand out queued answers, where the number and order of requests matter, or keep
 * a small list of bots that changes as the test goes on.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import type { BotRuntime } from '../data/live/BotRuntimes.ts'
import { botConversationStatus } from './botConversationStatus.ts'
import {
  botActivityText,
  botModelLabel,
  botStateText,
  effortChoices,
  elapsedText,
  jobStatusText,
  modelChoices,
  quotaResetText,
} from './botTexts.ts'
import { OwnBots } from './OwnBots.ts'

const tr = (text: string) => text
/**
 * The id is the conversation too, which is enough to tell the jobs of one test apart.
 */
const job = (conv: string, status = 'running') => ({ id: conv, name: 'build', status, startedAt: 0, conv })
const idle: BotRuntime = {
  botId: 'b1',
  botName: 'Wiki',
  engine: 'claude',
  enabled: true,
  state: 'online',
  lastError: '',
  hostName: 'Mac',
  model: '',
  effort: '',
  models: [],
  efforts: [],
  activeConv: '',
  queuedItems: [],
  queuedCount: 0,
  backgroundCount: 0,
  backgroundLabel: '',
  jobs: [],
}
const atWork = {
  state: 'working',
  activeConv: 'g:a',
  activity: { label: '查资料', subagents: 2, startedAt: 0 },
}

// The columns are the case, the changes to `idle`, then the expected `botStateText` and
// `botActivityText`. An exited job isn't counted, so two jobs give one background task.
test.each<[string, Partial<BotRuntime>, string, string]>([
  ['switched off', { enabled: false, queuedCount: 2 }, '离线', '离线'],
  ['at rest', { queuedCount: 2 }, '在线 · 排队中 2', '在线 · 排队中 2'],
  ['at work', atWork, '查资料', '查资料 (子代理 2)'],
  ['with jobs behind it', { jobs: [job('a'), job('b', 'exited')] }, '在线', '后台任务 1'],
  ['with a fault', { state: 'crashed', lastError: '磁盘满了' }, '磁盘满了', '磁盘满了'],
])('a bot %s says so', (_, changes, state, activity) => {
  const runtime = { ...idle, ...changes }
  expect(botStateText(runtime, tr)).toBe(state)
  expect(botActivityText(runtime, tr)).toBe(activity)
})

test('a conversation sees of a bot what concerns it', () => {
  const queuedItems = [{ conv: 'g:a' }, { conv: 'g:b' }, { conv: 'g:b' }]
  const runtime = { ...idle, ...atWork, jobs: [job('g:b'), job('g:c')], queuedItems }
  expect(botConversationStatus(runtime, 'g:a')).toMatchObject({ state: 'working', queuedCount: 1 })
  // The bot works for g:a, so g:b sees it merely online, with its own two queued items and its one
  // running job.
  const other = botConversationStatus(runtime, 'g:b')
  expect(other).toMatchObject({
    state: 'online',
    queuedCount: 2,
    backgroundCount: 1,
    jobs: [{ conv: 'g:b' }],
  })
  // The label tells of work in another conversation, so it mustn't come along.
  expect(other).not.toHaveProperty('activity')
  expect(botConversationStatus(runtime, 'g:d')).toBeUndefined()
})

/**
 * One label has full-width brackets with a name in them, the other ASCII brackets with the default
 * mark.
 */
const models = [
  { id: '', label: '默认（Swift）' },
  { id: 'deep', label: 'Deep (默认)', efforts: ['high'] },
]

test.each([
  ['deep', 'Deep'],
  ['other', 'other'],
  ['', '默认 (Swift)'],
])('the model "%s" is called %s', (model, label) => expect(botModelLabel(model, models, tr)).toBe(label))

test('what can be chosen has what is in use, and what its engine usually has', () => {
  expect(modelChoices({ ...idle, models }, 'gone', tr).map(({ id }) => id)).toEqual(['', 'deep', 'gone'])
  expect(modelChoices({ ...idle, engine: 'agy' }, '', tr)).toEqual([{ id: '', label: '跟随 Agy 默认' }])
  expect(effortChoices({ ...idle, models }, 'deep')).toEqual(['high'])
  expect(effortChoices({ ...idle, engine: 'agy' }, '')).not.toContain('max')
  expect(effortChoices(idle, '')).toContain('max')
})

const minute = 60_000

// Half a minute is shown as one, and 1510 minutes lose their last ten because days are shown with
// hours only.
test.each([
  [0, '即将重置'],
  [minute / 2, '1分后重置'],
  [134 * minute, '2时14分后重置'],
  [120 * minute, '2小时后重置'],
  [1440 * minute, '1天后重置'],
  [1510 * minute, '1天1时后重置'],
])('a quota that is whole in %i ms says so', (ahead, text) =>
  expect(quotaResetText(1e12 + ahead, 1e12, tr)).toBe(text),
)

test.each([
  [42_400, '42s'],
  [120_000, '2m'],
  [185_000, '3m5s'],
  [7_800_000, '2h10m'],
])('%i ms are %s', (ms, text) => expect(elapsedText(0, ms, 0)).toBe(text))

test('a job that failed says how', () =>
  expect(jobStatusText({ status: 'failed', exitCode: 2 }, tr)).toBe('失败 (2)'))

test('a token is shown once, of each bot the newest, and a refusal keeps what there is', async () => {
  // Each request takes the next answer, so these have to be queued in the order in which `OwnBots`
  // asks.
  const answers: Awaited<ReturnType<Asker['ask']>>[] = []
  const asked: unknown[] = []
  const own = new OwnBots({
    me: 'demo',
    isCurrent: () => true,
    async ask(...call) {
      asked.push(call)
      return answers.shift()
    },
  })
  const bots = { ok: { bots: [{ id: 'b1', name: 'Wiki', createdAt: 5 }, null] } }
  answers.push(bots)
  await own.load()
  const [bot] = own.snapshot().bots!
  // Nothing is queued at this point: a blank name is turned down without needing an answer.
  expect(await own.create('  ')).toBe(false)
  // The list is read, the bot is posted, and the list is read again. The answer names Wiki
  // although Orders was asked for, so the card with t1 belongs to Wiki.
  answers.push(bots, { ok: { name: 'Wiki', token: 't1' } }, bots)
  expect(await own.create(' Orders ')).toBe(true)
  expect(asked).toContainEqual(['POST', '/app/im/bots', { body: { name: 'Orders' } }])
  // A 403 is a clear refusal: the old token still counts, so its card stays.
  answers.push({ error: 'no', status: 403 }, bots)
  expect(await own.rotateToken(bot!)).toBe(false)
  expect(own.snapshot()).toMatchObject({ cards: [{ token: 't1' }], error: 'no', isBusy: false })
  answers.push(bots)
  await own.load()
  // Reading the list successfully doesn't wipe the error of an earlier action.
  expect(own.snapshot().error).toBe('no')
  // Nobody knows which token counts now.
  answers.push({ error: 'offline' }, bots)
  expect(await own.rotateToken(bot!)).toBe(false)
  expect(own.snapshot()).toMatchObject({
    cards: [],
    error: expect.stringMatching(/^offline.*旧的 Token 可能已失效/),
  })

  const another = { ok: { token: 't2' } }
  answers.push(another, bots)
  // Both calls start before either is answered; the second gives up because the first is still
  // under way, so one token answer is enough.
  expect(await Promise.all([own.rotateToken(bot!), own.rotateToken(bot!)])).toEqual([true, false])
  expect(own.snapshot()).toMatchObject({ cards: [{ name: 'Wiki', token: 't2' }], error: '' })
  answers.push(bots, { ok: { name: 'Orders', token: 't3' } }, bots)
  await own.create('Orders')
  // The newest card comes first.
  expect(own.snapshot().cards.map(({ token }) => token)).toEqual(['t3', 't2'])
  // The deletion succeeds and the list that follows has no bots in it. Only the card of the
  // deleted bot goes; t3 belongs to Orders.
  answers.push({ ok: {} }, { ok: {} })
  await own.remove(bot!)
  expect(own.snapshot()).toMatchObject({ bots: [], cards: [{ token: 't3' }] })

  // A token that comes after the sheet was closed waits for the next one.
  answers.push(bots)
  const close = own.start({ on: () => () => {} })
  answers.push({ ok: { token: 't4' } }, bots)
  const rotated = own.rotateToken(bot!)
  expect(own.snapshot().rotating).toBe('b1')
  // Closed while the rotation still waits for its answer. The card of t3, which had already been
  // there, is gone afterwards, but t4 is kept.
  close()
  await rotated
  expect(own.snapshot()).toMatchObject({ cards: [{ name: 'Wiki', token: 't4' }], rotating: undefined })
})

test('a bot that was made without an answer gets another token, one that was there before keeps its own', async () => {
  const bots = [{ id: 'b1', name: 'Wiki' }]
  const rotated: string[] = []
  const own = new OwnBots({
    me: 'demo',
    isCurrent: () => true,
    async ask(method, path, { body } = {}) {
      // A copy, so that bots pushed later don't slip into a list that was already handed out.
      if (method === 'GET') return { ok: { bots: [...bots] } }
      // `push` returns the new length, so the first token is "1", and `rotated` records which bots
      // got one.
      if (path.endsWith('/token')) return { ok: { token: String(rotated.push(path)) } }
      // The bot is made although the answer below says 409. It is stored in lower case, so finding
      // it again has to ignore case.
      if (!bots[1] && JSON.stringify(body).includes('Orders')) bots.push({ id: 'b2', name: 'orders' })
      return { error: '这个名字已被使用', status: 409 }
    },
  })
  await own.load()
  // Wiki was listed before the attempt, so it isn't taken for a new bot. Orders turns up only
  // after the first attempt and gets a token; at the second attempt it is an old one.
  expect([await own.create('Wiki'), await own.create('Orders'), await own.create('Orders')]).toEqual([
    false,
    true,
    false,
  ])
  // Made elsewhere: after the list was read, and after a refusal here.
  bots.push({ id: 'b3', name: 'Alerts' })
  // Alerts isn't in the list that was read last, so the list has to be read afresh before posting.
  // Otherwise Alerts would look new and lose its token.
  expect([await own.create('Alerts'), await own.create('News')]).toEqual([false, false])
  bots.push({ id: 'b4', name: 'News' })
  expect(await own.create('News')).toBe(false)
  // Of all these attempts just one rotated a token.
  expect(rotated).toEqual(['/app/im/bots/b2/token'])
})

test.each([
  ['has it already', 'orders', undefined],
  ['can’t have it', 'Wiki', '这个名字已被使用'],
])('a bot whose new name is taken, and that %s, says so', async (_, name, error) => {
  // Renaming is refused each time, and the list decides what that means: if b1 already bears the
  // name, apart from case, there is no error to report.
  const own = new OwnBots({
    me: 'demo',
    isCurrent: () => true,
    ask: async (method) =>
      method === 'GET' ? { ok: { bots: [{ id: 'b1', name }] } } : { error: '这个名字已被使用', status: 409 },
  })
  expect(await own.rename('b1', 'Orders')).toBe(error)
})

test.each([
  ['is there still', [{ id: 'b1', name: 'Wiki' }], '无权操作'],
  ['has gone all the same', [], ''],
])('a bot whose deletion was refused and that %s says so', async (_, left, error) => {
  let bots = [{ id: 'b1', name: 'Wiki' }]
  const own = new OwnBots({
    me: 'demo',
    isCurrent: () => true,
    async ask(method) {
      if (method === 'GET') return { ok: { bots } }
      // From here on the list shows what the case prescribes, though the deletion itself is
      // refused. A bot that is gone from it leaves no error.
      bots = left
      return { error: '无权操作', status: 403 }
    },
  })
  await own.load()
  await own.remove(own.snapshot().bots![0]!)
  expect(own.snapshot()).toMatchObject({ bots: left, error })
})

test('a list that lags shows a new bot after a while, and none that was just deleted', async () => {
  const clock = new ManualClock()
  const [wiki, orders] = [
    { id: 'b1', name: 'Wiki' },
    { id: 'b2', name: 'Orders' },
  ]
  // Still without Orders when it is created, which is how a lagging list looks.
  let bots = [wiki]
  const own = new OwnBots(
    {
      me: 'demo',
      isCurrent: () => true,
      ask: async (method) => ({ ok: method === 'GET' ? { bots } : { token: 't' } }),
    },
    clock,
  )
  const names = () => own.snapshot().bots?.map(({ name }) => name)
  await own.load()
  await own.create('Orders')
  bots = [wiki, orders]
  // Moves the manual clock so that the list can be read again without real waiting.
  await clock.advance(5000)
  expect(names()).toEqual(['Wiki', 'Orders'])
  // The relay's list goes on containing Wiki, so the bot has to be hidden on this side.
  await own.remove(own.snapshot().bots![0]!)
  expect(names()).toEqual(['Orders'])
})
