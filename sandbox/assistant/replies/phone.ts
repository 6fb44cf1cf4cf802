/*
 * Carries a phone call from the proposal to the report. A plan holds one or more briefs; unless it
 * comes with consent, the user is asked, and may change it, while the tool call is still open.
 * Each agreed brief is then placed with the phone service, and what that reports is delivered into
 * the same conversation as a message. Such messages are recognised by their opening and get a
 * short answer of their own.
 */
import { randomUUID } from 'node:crypto'
import { deliver } from '../../services/delegations/handOver.ts'
import { type Brief, lineRate } from '../../services/dials/PhoneCall.ts'
import { phoneServiceOf } from '../../services/dials/PhoneService.ts'
import type { Turn } from '../turn.ts'
import type { Demo } from './demo.ts'

const florist: Brief = {
  calleeName: '海棠花店',
  number: '057187654321',
  opening: '想订两束花，周六早上送到城西咖啡店。',
  task: '订两束花，周六 9:30 前送到',
  facts: '文三路 218 号；预算 300 元内',
  constraints: '不留我的手机号，不办会员',
  report: '总价、几点能到',
}
const electrician: Brief = {
  calleeName: '陈师傅 · 灯具安装',
  number: '13855120746',
  relationship: '去年装过吧台的灯',
  opening: '想约周六上午换两盏灯。',
  task: '约周六 9 点前上门',
}
const caretaker: Brief = {
  calleeName: '北站物业',
  number: '057185550162',
  opening: '想问周六能不能走货梯。',
  task: '问货梯使用时间',
}

/**
 * Shown to the user in the proposal and used for the call itself, where 10 minutes become 600
 * seconds.
 */
const retry = { afterMinutes: 10, times: 2 }
const laterMs = 2 * 3_600_000

/**
 * There has to be at least one call, as the first one supplies the brief for the tool call and its
 * details.
 */
interface Plan {
  calls: readonly Brief[]
  scheduledAt?: number
  /** Why nobody has to be asked. */
  consent?: { kind: 'own_number' | 'owner_instruction' | 'preference' | 'full_auto'; quote?: string }
}

const options = ['call', 'cancel'].map((value) => ({ value, label: value }))

/** Asks until the user has agreed or refused; a wish for a change brings the proposal back, changed. */
async function settle(turn: Turn, plan: Plan): Promise<Plan | undefined> {
  // Each proposal gets a confirmId of its own, so an answer to an earlier version can be told from
  // one to the changed version.
  const { selected, freeText } = await turn.ask({
    question: turn.text('要替你打电话吗？', 'Shall I make the call?'),
    options,
    allowFreeText: true,
    outboundCall: { ...plan, retry, lineRate, confirmId: randomUUID() },
  })
  if (selected[0] === 'call') return plan
  // Neither agreement nor a wish means refusal, whether 'cancel' was chosen or nothing at all.
  if (!freeText) return undefined
  // The wish is added to every call of the plan, and the user is asked again. For the florist,
  // "要发票" gives "不留我的手机号，不办会员；要发票"; a brief without constraints gets the wish alone, with no
  // separator in front.
  return settle(turn, {
    ...plan,
    calls: plan.calls.map((brief) => ({
      ...brief,
      constraints: [brief.constraints, freeText].filter(Boolean).join('；'),
    })),
  })
}

/**
 * Renames the two fields that the tool spells differently and passes the others on as they are.
 */
const inputOf = ({ calleeName, number, ...brief }: Brief) => ({
  callee_name: calleeName,
  phone_number: number,
  ...brief,
})

async function phone(turn: Turn, { consent, ...plan }: Plan) {
  const { computer } = turn.assistant
  const { id: sessionId, world } = turn.session
  const [first] = plan.calls
  await turn.say(
    turn.text(
      '好，我先把要说的整理一下，你确认后再拨。',
      'I put together what to say. I call once you agree.',
    ),
  )
  const [result] = await turn.use({
    name: 'outbound_call',
    input: plan.calls.length > 1 ? { calls: plan.calls.map(inputOf) } : inputOf(first!),
    takesMs: 200,
    result: async () => {
      // Given consent skips the question altogether. Otherwise the plan that comes back may differ
      // from the proposed one, so everything below has to use the agreed one.
      const agreed = consent ? plan : await settle(turn, plan)
      const common = { kind: 'outbound-call', brief: first } as const
      if (!agreed) return { content: 'declined', details: { ...common, stage: 'declined' } }
      const batchId = `batch-${randomUUID().slice(0, 8)}`
      const batchSize = agreed.calls.length
      // All calls are placed at once, without waiting for one another. Only several calls get
      // batch fields: with three, the indexes run from 1 to 3 and share one batchId.
      const calls = agreed.calls.map((brief, index) => {
        const call = phoneServiceOf(computer.account).place({
          brief,
          origin: { hostId: computer.device, sessionId, world },
          // The text arrives as a new message in this conversation, after this turn has gone on.
          report: (text) => void deliver(turn.assistant, turn.session, text),
          retryPlan: { afterSec: retry.afterMinutes * 60, times: retry.times },
          ...(agreed.scheduledAt && { scheduledAt: agreed.scheduledAt }),
          ...(batchSize > 1 && { batch: { batchId, batchIndex: index + 1, batchSize } }),
        })
        // A copy of the state at this moment; later changes to the call's view don't reach into
        // the stored result.
        return { brief, stage: 'dialing', dial: structuredClone(call.view) }
      })
      const confirm = { ...agreed, retry, lineRate }
      // The fields of the first call come after the common ones, so its brief, with any wish
      // added, replaces the one first proposed.
      const details = {
        ...common,
        ...calls[0],
        confirm,
        ...(batchSize > 1 && { calls }),
        ...(consent && { consent }),
      }
      return { content: 'dialing', details }
    },
  })
  await turn.say(
    result === 'declined'
      ? turn.text('好，那就不打了。', 'All right, no call then.')
      : turn.text('电话的事我来办，打完告诉你结果。', 'I take care of it and tell you what comes of it.'),
  )
}

/**
 * The captured word, result or question, decides the answer: a question means that the other side
 * is still on the line.
 */
const isReport = /^\[Phone call (result|question) — /

/** The assistant reads what its computer has written about a call; nothing for any other message. */
export const phoneReportOf = (text: string) => isReport.exec(text)?.[1]

export const answerPhoneReport = (turn: Turn, kind: string) =>
  kind === 'question'
    ? turn.say('对方在电话里等着，你直接在上面回答就行。')
    : turn.say('电话打完了，结果在上面。')

/**
 * The general pattern comes last. "晚点打电话" fits it too, and would start an ordinary call if the
 * scheduled one weren't tested first.
 */
export const phoneDemos: readonly Demo[] = [
  {
    words: /直接打|call right away/i,
    zh: ['直接打给花店', '不再问你'],
    en: ['call right away', 'a call without asking'],
    // The user's own message is quoted as the reason why nobody is asked.
    play: (turn, text) =>
      phone(turn, { calls: [florist], consent: { kind: 'owner_instruction', quote: text } }),
  },
  {
    words: /打三通|three calls/i,
    zh: ['打三通电话', '同时打给三个人'],
    en: ['three calls', 'three people at once'],
    play: (turn) => phone(turn, { calls: [florist, electrician, caretaker] }),
  },
  {
    words: /晚点打电话|call later/i,
    zh: ['晚点打电话', '约好时间自动拨'],
    en: ['call later', 'a call at a given time'],
    // The time is worked out when the demo is played, two hours ahead on the computer's clock.
    play: (turn) =>
      phone(turn, { calls: [florist], scheduledAt: turn.assistant.computer.clock.now() + laterMs }),
  },
  {
    words: /打(个|一个)?电话|\bphone\b/i,
    zh: ['打电话', '替你给花店打电话，先问你'],
    en: ['phone', 'a call to the florist, if you agree'],
    play: (turn) => phone(turn, { calls: [florist] }),
  },
]
