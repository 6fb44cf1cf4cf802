import { answerDrafts } from '#attention/answer/answerDrafts.ts'
import type { OpenAsks, PermissionDecision, QuestionAnswer } from '#attention/answer/asks.ts'
import type { Clock } from '#platform/clock.ts'
import { errorMessage, isLinkDownError, isUnconfirmed, RelayLinkError } from '#relay/errors.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import { sameJson } from '#shared/sameJson.ts'
import type { ChatController, ConversationBinding } from '../ConversationBinding.ts'
import { idOf, type RunStore } from '../run/RunStore.ts'

/** Whoever allows something means it now. */
const yesMs = 120_000

const unsent = '电脑还没回应，连上后自动再送'
const unsentYes = '电脑还没回应，两分钟内连上会自动再送'
const tooLate = '没能及时送到电脑，请再确认一次'

interface Given {
  ask: OpenAsks
  runId: string
  method: string
  params: object
  /** It allows something, or has somebody called. */
  isYes: boolean
  at: number
  /** What stood in the form. */
  draft: unknown
  /** It may not have arrived. */
  isLate?: boolean
}

interface Parts {
  binding: Pick<ConversationBinding, 'hostCommand' | 'reach' | 'worldParams'>
  run: RunStore
  clock: Clock
}

const conversationsOf = perSignIn((_: ChatController) => new Map<string, Map<string, Given>>())

/** What was said in a conversation and hasn't arrived: whoever leaves it finds that there again. */
export function givenIn({ ctl, cacheKey }: ConversationBinding) {
  const conversations = conversationsOf(ctl)
  const given = conversations.get(cacheKey) ?? new Map<string, Given>()
  conversations.set(cacheKey, given)
  return given
}

/**
 * Brings the user's answers to the computer that waits for them. One that a missing line held back leaves as soon as
 * the assistant asks the same thing again. None is stored: some are passwords.
 */
export class RequestAnswers {
  constructor(
    private readonly parts: Parts,
    /** Those that nobody has confirmed, by the id of their request. */
    private readonly given = new Map<string, Given>(),
  ) {}

  async answerPermission(permissionId: string, decision: PermissionDecision) {
    const isYes = () => decision.behavior === 'allow'
    await this.#give(permissionId, 'agent.permission', { permissionId, decision }, isYes)
  }

  /** Answers whether the computer has heard it. */
  answerQuestion(questionId: string, answer: QuestionAnswer) {
    const isYes = ({ question }: OpenAsks) =>
      question?.request.outboundCall !== undefined && answer.selected.includes('call')
    return this.#give(questionId, 'agent.answer', { questionId, ...answer }, isYes)
  }

  /** The assistant asks, for the first time or again since the line is back. */
  asked(ask: OpenAsks) {
    const { run, clock } = this.parts
    const id = idOf(ask)
    const given = this.given.get(id)
    if (!given?.isLate) return run.ask(ask)
    const isSame = given.runId === run.runId && sameJson(requestOf(given.ask), requestOf(ask))
    const isMeant = isSame && sameJson(given.draft, answerDrafts.get(id)) && clock.now() < lastMoment(given)
    if (!isMeant) {
      this.given.delete(id)
      return run.ask(withError(ask, tooLate))
    }
    // Whoever saw it open could refuse what is being allowed.
    run.closeAsk(id)
    void this.#bring(given).then((isHeard) => isHeard && answerDrafts.drop(id))
  }

  /** The user thinks about it again. */
  takeBack(id: string) {
    this.given.delete(id)
  }

  /** The user has stopped the run. */
  forget() {
    this.given.clear()
  }

  async #give(id: string, method: string, params: object, isYes: (ask: OpenAsks) => boolean) {
    const { run, clock } = this.parts
    const ask = run.closeAsk(id)
    if (idOf(ask) !== id) return false
    const draft = answerDrafts.get(id)
    return this.#bring({ ask, runId: run.runId, method, params, isYes: isYes(ask), at: clock.now(), draft })
  }

  /** The request comes back when its answer can't be brought to the computer that waits for it. */
  async #bring(given: Given) {
    const { binding, run, clock } = this.parts
    const { ask, runId, method, params, isYes } = given
    const id = idOf(ask)
    given.isLate = false
    this.given.set(id, given)
    try {
      // What waits for the line elsewhere would leave even after a "停止".
      if (binding.reach === 'no link') throw new RelayLinkError('连接已断开')
      await binding.hostCommand(method, { ...params, ...binding.worldParams })
      if (this.given.get(id) === given) this.given.delete(id)
      return true
    } catch (error) {
      // The user has said something else since.
      if (this.given.get(id) !== given) return false
      const isCut = isLinkDownError(error) || binding.reach !== 'there'
      given.isLate = isCut || isUnconfirmed(error)
      if (!given.isLate) this.given.delete(id)
      const isOver = clock.now() >= lastMoment(given)
      const text = isOver ? tooLate : isYes ? unsentYes : unsent
      if (run.runId === runId) run.askAgain(withError(ask, isCut ? text : errorMessage(error)))
      return false
    }
  }
}

/** Until when it may leave. */
function lastMoment({ ask, isYes, at }: Given) {
  if (!isYes) return Number.POSITIVE_INFINITY
  // After its time a planned call would be placed at once.
  return Math.min(at + yesMs, ask.question?.request.outboundCall?.scheduledAt ?? Number.POSITIVE_INFINITY)
}

const requestOf = ({ permission, question }: OpenAsks) => permission?.request ?? question?.request

const withError = ({ permission, question }: OpenAsks, error: string): OpenAsks => ({
  ...(permission && { permission: { ...permission, error } }),
  ...(question && { question: { ...question, error } }),
})
