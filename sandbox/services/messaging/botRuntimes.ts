import type { Account } from '../../core/account.ts'
import { type Endpoints, signedIn } from '../../core/endpoint.ts'
import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { object, oneOf, optional, text } from '../../core/shape.ts'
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
    jobs: [] as object[],
    subscription: { status: 'subscribed', planLabel: 'Team', windows: [] as object[] },
  })),
)

export const botRuntimeEndpoints: Endpoints = {
  'GET /app/im/bot/runtime': signedIn({}, ({ account }) => ({ runtimes: botRuntimesOf(account) })),
}

export const botRuntimeOrders: Orders = {
  /** Sets what the account's bots are doing, in a conversation where one is named. */
  botRuntime: order(
    object({ ...whose, state: oneOf('offline', 'connecting', 'online', 'working'), conv: optional(text) }),
    ({ account: name, conv = '', state }, world) => {
      const account = accountOf(world, name)
      const startedAt = world.clock.now() - minute
      const activity = state === 'working' ? { label: '正在查资料', subagents: 0, startedAt } : null
      for (const runtime of botRuntimesOf(account))
        Object.assign(runtime, { state, activity, activeConv: activity ? conv : '' })
      world.relay.push(account, { t: 'im', event: 'bot-runtime' })
    },
    { 'Bots at work': { state: 'working' }, 'Bots at rest': { state: 'online' } },
  ),
}
