import type { Account } from '../../core/account.ts'
import { Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { anyText, object, oneOf, optional, record, ShapeError, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import { botsOf } from '../people/bots.ts'

const minute = 60_000

/** What the coding agents behind an account's bots are doing. */
export const botRuntimesOf = stateOf((account: Account) =>
  botsOf(account).map(({ id, name }) => ({
    botId: id,
    botName: name,
    engine: 'claude',
    enabled: true,
    state: 'online',
    lastError: '',
    hostName: account.computers[0]?.name ?? '',
    model: 'swift',
    effort: 'medium',
    models: [
      { id: '', label: '默认 (Swift)', isDefault: true },
      { id: 'swift', label: 'Swift', efforts: ['low', 'medium', 'high'] },
      { id: 'deep', label: 'Deep', efforts: ['medium', 'high'] },
    ],
    efforts: ['low', 'medium', 'high'],
    activity: null as { label: string; subagents: number; startedAt: number } | null,
    activeConv: '',
    queuedItems: [] as { conv: string }[],
    backgroundCount: 0,
    backgroundLabel: '',
    jobs: [] as { id: string; name: string; status: string; startedAt: number; conv: string }[],
    subscription: {
      status: 'subscribed',
      planLabel: 'Team',
      windows: [{ label: '5h', remainingPercent: 62, resetsAt: Date.now() + 130 * minute }],
    },
  })),
)

export const botRuntimeEndpoints: Endpoints = {
  'GET /app/im/bot/runtime': signedIn({}, ({ account }) => ({ runtimes: botRuntimesOf(account) })),

  /** Asks the computer behind a bot to do something. */
  'POST /app/im/bot/control': signedIn(
    { body: record },
    ({ account, body: { botId, op, ...more }, say, world }) => {
      const runtime = botRuntimesOf(account).find((candidate) => candidate.botId === botId)
      const control = Object.hasOwn(controls, String(op)) ? controls[String(op)] : undefined
      if (!control) throw new ShapeError(`body.op must be one of ${Object.keys(controls).join(', ')}`)
      if (!runtime) throw new Decline(404, say('没有这个机器人', 'No such bot'), 'bot_unknown')
      if (runtime.state === 'offline') throw new Decline(503, say('电脑不在线', 'The computer is offline'))
      const result = control(runtime, more)
      world.relay.push(account, { t: 'im', event: 'bot-runtime' })
      return { ok: true, ...(result && { result }) }
    },
  ),
}

type Runtime = ReturnType<typeof botRuntimesOf>[number]

const controls: Record<string, (runtime: Runtime, more: object) => object | undefined> = {
  setModel(runtime, more) {
    runtime.model = object({ model: anyText })(more, 'body').model
    return undefined
  },
  setEffort(runtime, more) {
    runtime.effort = object({ effort: anyText })(more, 'body').effort
    return undefined
  },
  refreshUsage({ subscription }, more) {
    object({})(more, 'body')
    return { subscription }
  },
  stop(runtime, more) {
    if (object({ conv: text })(more, 'body').conv === runtime.activeConv)
      Object.assign(runtime, { state: 'online', activity: null, activeConv: '' })
    return undefined
  },
  killJob(runtime, more) {
    const { jobId } = object({ jobId: text })(more, 'body')
    for (const job of runtime.jobs) if (job.id === jobId) job.status = 'stopped'
    return undefined
  },
  jobLogs(runtime, more) {
    const { jobId } = object({ jobId: text })(more, 'body')
    return { text: runtime.jobs.some(({ id }) => id === jobId) ? 'Serving on port 5173\nGET / 200' : '' }
  },
}

export const botRuntimeOrders: Orders = {
  /** Sets what the account's bots are doing, in a conversation where one is named. */
  botRuntime: order(
    object({ ...whose, state: oneOf('offline', 'connecting', 'online', 'working'), conv: optional(text) }),
    ({ account: name, conv = '', state }, world) => {
      const account = accountOf(world, name)
      const startedAt = world.clock.now() - minute
      const activity = state === 'working' ? { label: '正在查资料', subagents: 0, startedAt } : null
      const job = { id: 'job-1', name: 'dev server', status: 'running', startedAt, conv }
      for (const runtime of botRuntimesOf(account))
        Object.assign(runtime, {
          state,
          activity,
          activeConv: activity ? conv : '',
          jobs: activity ? [job] : runtime.jobs,
        })
      world.relay.push(account, { t: 'im', event: 'bot-runtime' })
    },
    { 'Bots at work': { state: 'working' }, 'Bots at rest': { state: 'online' } },
  ),
}
