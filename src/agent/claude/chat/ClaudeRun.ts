import type { Clock } from '#platform/clock.ts'
import { errorMessage } from '#relay/errors.ts'
import { Store } from '#shared/Store.ts'
import type { ClaudeMessage } from '../claudeSession.ts'
import type { ClaudeComputer } from './ClaudeComputer.ts'
import { type ClaudePermissionRequest, readClaudeEvent } from './claudeEvents.ts'

export interface ClaudeRequest extends ClaudePermissionRequest {
  /** The answer is on its way. */
  isBusy?: boolean
  /** Why the last answer didn't arrive. */
  error?: string
}

interface ClaudeRunView {
  running: boolean
  /** The user's message that began it, until the transcript has it. */
  sent?: ClaudeMessage
  /** What it has said and done so far. */
  entries: readonly string[]
  /** The text that it is writing. */
  text: string
  request?: ClaudeRequest
}

/** Pieces of text that come this close together are shown at once. */
const gatherMs = 40
const nothing: readonly string[] = []

/** The turn that runs in a session. What it said stays in sight until the transcript takes its place. */
export class ClaudeRun extends Store<ClaudeRunView> {
  /** As the computer calls it, once it has spoken. */
  #runId: string | undefined
  #isStopped = false
  #text = ''
  #stopGathering: (() => void) | undefined

  constructor(
    private readonly computer: Pick<ClaudeComputer, 'answer' | 'stop'>,
    private readonly clock: Clock,
  ) {
    super({ running: false, entries: nothing, text: '' })
  }

  /** Whether the user wants it to end. */
  get isStopped() {
    return this.#isStopped
  }

  /** The user's message leaves. */
  begin(runId: string, sent: ClaudeMessage) {
    this.#runId = runId
    this.#isStopped = false
    this.clear()
    this.change({ running: true, sent })
  }

  /** One goes on that the phone didn't begin, or had lost. */
  resume() {
    this.change({ running: true })
  }

  take(event: unknown) {
    const { runId, piece, entries, request, answered } = readClaudeEvent(event)
    const { entries: earlier, request: open } = this.snapshot()
    if (runId && runId !== this.#runId) {
      this.#runId = runId
      // The order to stop may have been lost with the line.
      if (this.#isStopped) this.stop()
    }
    if (piece) {
      this.#text += piece
      this.#stopGathering ??= this.clock.after(gatherMs, () => this.#showText(this.#text))
    }
    if (entries?.length) {
      this.#showText('')
      this.change({ entries: [...earlier, ...entries] })
    }
    if (request && request.requestId !== open?.requestId)
      this.change({ request: { ...request, runId: this.#runId ?? '' } })
    if (answered && answered === open?.requestId) this.change({ request: undefined })
  }

  stop = () => {
    this.#isStopped = true
    if (this.#runId) this.computer.stop(this.#runId)
  }

  /** Allows or refuses what the agent waits for; answers to its questions travel in the words of a refusal. */
  answer = async (allow: boolean, denyMessage?: string) => {
    const { request } = this.snapshot()
    if (!request || request.isBusy) return
    const isOpen = () => this.snapshot().request?.requestId === request.requestId
    this.change({ request: { ...request, isBusy: true, error: undefined } })
    try {
      await this.computer.answer(request.runId, request.requestId, allow, denyMessage)
      if (isOpen()) this.change({ request: undefined })
    } catch (error) {
      if (isOpen()) this.change({ request: { ...request, isBusy: false, error: errorMessage(error) } })
    }
  }

  /** The computer can be asked again: whatever kept an answer away is over. */
  passed() {
    const { request } = this.snapshot()
    if (request?.error) this.change({ request: { ...request, error: undefined } })
  }

  /** The computer says that nothing runs any more. */
  end() {
    this.#runId = undefined
    this.#isStopped = false
    this.change({ running: false, request: undefined })
  }

  /** The transcript has what was told, and the message unless it is to stay. */
  clear(sent?: ClaudeMessage) {
    this.#showText('')
    this.change({ entries: nothing, sent })
  }

  #showText(text: string) {
    this.#stopGathering?.()
    this.#stopGathering = undefined
    this.#text = text
    this.change({ text })
  }
}
