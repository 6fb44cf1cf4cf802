import { applyLiveRunEvent } from '#agent/render/foldEvent.ts'
import type { OpenAsks } from '#attention/answer/asks.ts'
import { tr } from '#i18n/locale.ts'
import { RecentIds } from '#shared/RecentIds.ts'
import { Store } from '#shared/Store.ts'
import { isRetryExhaustedNotice } from '#shared/transcript/emptyOutput.ts'
import type { AgentStreamEvent, LiveRun, LiveRunBlock } from '#shared/transcript/liveRun.ts'
import type { RetainedRun } from '../model.ts'

export interface RunView {
  /** The assistant works, as far as the phone knows. */
  running: boolean
  /** Empty while nothing runs, and for a run that the computer doesn't name. */
  runId: string
  live?: LiveRun
  retained: readonly RetainedRun[]
  asks: OpenAsks
  /** Questions that stood here until they were answered elsewhere, or nobody waited for an answer any more. */
  overtaken: readonly string[]
}

/**
 * "followed": its events come. "ending": they came to their end, and the history is being read. "lost": the link
 * went away, and nobody knows whether it goes on.
 */
export type RunPhase = 'none' | 'followed' | 'ending' | 'lost'

/** The right to change what is shown of a run. It is lost as soon as somebody else takes over. */
export interface RunOwner {
  readonly runId: string
  /** Its events still come. */
  isStreaming: boolean
  /** The computer has said something of it. */
  isHeard: boolean
}

/** The run that is shown, be it begun here or followed, and what became of those before it. */
export class RunStore extends Store<RunView> {
  /** Runs that the user stopped here: they are not followed again. */
  readonly stoppedRunIds = new RecentIds()
  readonly #localRunIds = new RecentIds()
  readonly #editRunIds = new RecentIds()
  readonly #supersededRunIds = new RecentIds()
  readonly #answeredAsks = new RecentIds()
  /** What the assistant waits for, in the order in which it asked. */
  #asks: readonly OpenAsks[] = []
  /** Questions that stood here, and of whose answer this phone has heard nothing. */
  readonly #unanswered = new Set<string>()
  #owner: RunOwner | undefined
  /** What a run had produced when it broke off. */
  #interrupted: { runId: string; live: LiveRun } | undefined
  /** Counts the changes of the live run. */
  eventSeq = 0

  constructor() {
    super({ running: false, runId: '', retained: [], asks: {}, overtaken: [] })
  }

  get running() {
    return this.snapshot().running
  }

  get runId() {
    return this.snapshot().runId
  }

  get phase(): RunPhase {
    if (!this.running) return 'none'
    if (!this.#owner) return 'lost'
    return this.#owner.isStreaming ? 'followed' : 'ending'
  }

  owns = (owner: RunOwner) => this.#owner === owner

  /** The computer has said something of the run that is followed. */
  get isHeard() {
    return this.#owner?.isHeard === true
  }

  /** Shows a run that begins now, from this phone. */
  begin(runId: string, { isEdit = false } = {}) {
    if (this.runId) this.#supersededRunIds.add(this.runId)
    this.#localRunIds.add(runId)
    if (isEdit) this.#editRunIds.add(runId)
    return this.#attach({ runId, isStreaming: true, isHeard: false })
  }

  /** The computer works on a run that began here: from now on there is something to show. */
  hear(owner: RunOwner) {
    if (owner.isHeard) return
    owner.isHeard = true
    if (this.owns(owner)) this.#publish({ blocks: [] })
  }

  /** Shows a run that is under way, with what is known of it. */
  follow(runId: string, live: LiveRun) {
    const owner = this.#attach({ runId, isStreaming: true, isHeard: true })
    this.#publish(live)
    return owner
  }

  #attach(owner: RunOwner) {
    const { runId } = owner
    this.#owner = owner
    this.#interrupted = undefined
    const retained = this.snapshot().retained.filter((run) => run.runId !== runId)
    this.change({ running: true, runId, live: undefined, asks: this.#oldestOf([]), retained })
    return owner
  }

  /** Takes what the phone had kept of the run, before its events come. */
  restore(live: LiveRun, eventSeq: number) {
    this.eventSeq = eventSeq
    this.#publish(live)
  }

  /** Folds events in their order and shows the result once. */
  take(events: readonly AgentStreamEvent[]) {
    const { live } = this.snapshot()
    if (!live || events.length === 0) return
    let changed = false
    const update = (change: (run: LiveRun) => void) => {
      change(live)
      changed = true
    }
    for (const event of events) applyLiveRunEvent(event, update)
    if (changed) this.#publish(live)
  }

  /** Writes under the output why the run broke off. */
  fail(reason: string) {
    const { live } = this.snapshot()
    if (!live) return
    this.#interrupted = { runId: this.runId, live: structuredClone(live) }
    if (isRetryExhaustedNotice(live.pausedMessage, reason)) return
    const text = `\n\n⚠️ ${tr(reason)}`
    const last = live.blocks.at(-1)
    if (last?.kind === 'text') last.text += text
    else live.blocks.push({ kind: 'text', text })
    this.#publish(live)
  }

  /** The output of the run as the phone saw it last, without the reason why it broke off. */
  lastSeen(runId: string) {
    if (this.#interrupted?.runId === runId) return this.#interrupted.live
    const { live, retained } = this.snapshot()
    return this.runId === runId ? live : retained.find((run) => run.runId === runId)?.live
  }

  /** The link went away under the run: it stays in sight, and whoever finds it again takes it over. */
  release() {
    this.#owner = undefined
  }

  /** Keeps the output in sight until the history shows it. */
  retainLiveRun(afterMessageId: string | undefined, at: number) {
    const { live } = this.snapshot()
    if (!live || (live.blocks.length === 0 && !live.pausedMessage)) return
    const runId = this.runId
    const kept: LiveRun = { ...structuredClone(live), phase: null }
    kept.blocks = kept.blocks.map(aborted)
    const others = this.snapshot().retained.filter((run) => run.runId !== runId)
    this.change({
      retained: [...others, { runId, ...(afterMessageId && { afterMessageId }), at, live: kept }],
    })
  }

  /** Lets go of kept output that the history shows by now. */
  dropRecorded(messages: readonly { id: string }[]) {
    const ids = new Set(messages.map(({ id }) => id))
    const isRecorded = ({ live: { messageIds = [] } }: RetainedRun) =>
      messageIds.length > 0 && messageIds.every((id) => ids.has(id))
    const { retained } = this.snapshot()
    if (retained.some(isRecorded)) this.change({ retained: retained.filter((run) => !isRecorded(run)) })
  }

  /** The history shows everything that was produced. */
  clearOutput() {
    this.change({ live: undefined, retained: [] })
  }

  /** Nothing runs any more. */
  end() {
    this.#owner = undefined
    const overtaken = [...this.snapshot().overtaken, ...this.#unanswered]
    this.#unanswered.clear()
    this.change({ running: false, runId: '', live: undefined, asks: this.#oldestOf([]), overtaken })
  }

  /** The user stopped the run, or a cut of the transcript made it void. */
  supersede() {
    if (this.runId) this.#supersededRunIds.add(this.runId)
    this.end()
  }

  /** A newer turn of this phone has taken the place of that run. */
  isSuperseded = (runId: string) =>
    this.#supersededRunIds.has(runId) ||
    (this.running && this.runId !== runId && this.#localRunIds.has(this.runId))

  /** That run began here with a message that the user wrote anew. */
  isOwnEdit = (runId: string) => this.runId === runId && this.#editRunIds.has(runId)

  /** The assistant asks for something; what it asked for earlier is answered first. */
  ask(ask: OpenAsks) {
    const isSame = isAsk(idOf(ask))
    const asks = this.#asks
    const isKnown = asks.some(isSame)
    const next = isKnown ? asks.map((other) => (isSame(other) ? ask : other)) : [...asks, ask]
    // After an error it was most likely the answer from here that arrived late.
    if (ask.question && !ask.question.error) this.#unanswered.add(idOf(ask))
    const overtaken = this.snapshot().overtaken.filter((id) => id !== idOf(ask))
    this.change({ asks: this.#oldestOf(next), overtaken })
  }

  /** Takes the request off the screen; the answer is what was there. */
  closeAsk(id: string): OpenAsks {
    const closed = this.#asks.find(isAsk(id)) ?? {}
    this.#unanswered.delete(id)
    this.change({ asks: this.#oldestOf(this.#asks.filter((ask) => ask !== closed)) })
    return closed
  }

  /** Somebody answered, here or elsewhere. */
  askAnswered(id: string) {
    this.#answeredAsks.add(id)
    const isOvertaken = this.#unanswered.has(id)
    this.closeAsk(id)
    if (isOvertaken) this.change({ overtaken: [...this.snapshot().overtaken, id] })
  }

  /** Brings a request back whose answer got lost, behind the one that is in sight by now; unless it is settled. */
  askAgain(ask: OpenAsks) {
    if (!this.#answeredAsks.has(idOf(ask)) && this.running) this.ask(ask)
  }

  /** Takes these for what the assistant waits for; the answer is what is in sight of it, one of each kind. */
  #oldestOf(asks: readonly OpenAsks[]): OpenAsks {
    this.#asks = asks
    const { permission } = asks.find((ask) => ask.permission) ?? {}
    const { question } = asks.find((ask) => ask.question) ?? {}
    const shown = this.snapshot().asks
    if (permission === shown.permission && question === shown.question) return shown
    return { ...(permission && { permission }), ...(question && { question }) }
  }

  #publish(live: LiveRun) {
    this.eventSeq++
    this.change({ live: { ...live, blocks: [...live.blocks] } })
  }
}

export const idOf = ({ permission, question }: OpenAsks) =>
  permission?.permissionId ?? question?.questionId ?? ''

const isAsk = (id: string) => (ask: OpenAsks) => idOf(ask) === id

const aborted = (block: LiveRunBlock): LiveRunBlock =>
  block.kind === 'fusion' && block.fusion.status === 'running'
    ? { ...block, fusion: { ...block.fusion, status: 'aborted' } }
    : block
