import type { Clock } from '#platform/clock.ts'
import { type CallTaskProgress, foldRunEvent } from './callTaskProgress.ts'
import type { RunEvent } from './runEvents.ts'

interface ProgressListener {
  /** The speech service is to hear of the task's progress now. */
  onSend(task: number): void
  onUpdate(task: number, progress: CallTaskProgress): void
}

interface Followed {
  progress: CallTaskProgress
  /** What the speech service knows. */
  sent: CallTaskProgress
  /** When it last heard of a new step. */
  stepSentAt?: number
  cancel?: () => void
}

const untouched: CallTaskProgress = { steps: 0 }

const sameStep = (a: CallTaskProgress, b: CallTaskProgress) => a.step === b.step && a.steps === b.steps

/** Whether everything is the same that can't wait: all but the steps. */
const sameState = (a: CallTaskProgress, b: CallTaskProgress) =>
  a.phase === b.phase && a.started === b.started && a.note === b.note && a.noteStep === b.noteStep

/**
 * Follows the runs of a call's tasks and says when the speech service should hear of them: at once when the state
 * of a task changes, now and then when it only gets on.
 */
export class ProgressThrottle {
  readonly #tasks = new Map<number, Followed>()
  readonly #ended = new Set<number>()
  #isClosed = false

  constructor(
    private readonly listener: ProgressListener,
    private readonly clock: Clock,
    private readonly intervalMs = 10_000,
  ) {}

  progress = (task: number): CallTaskProgress | undefined => this.#tasks.get(task)?.progress

  push(task: number, event: RunEvent) {
    if (this.#isClosed || this.#ended.has(task)) return
    const followed = this.#tasks.get(task) ?? { progress: untouched, sent: untouched }
    const progress = foldRunEvent(followed.progress, event)
    if (progress === followed.progress) return
    followed.progress = progress
    this.#tasks.set(task, followed)
    this.listener.onUpdate(task, progress)
    this.#schedule(task, followed)
  }

  /** Nothing more is told of the task. */
  end(task: number) {
    this.#ended.add(task)
    this.#tasks.get(task)?.cancel?.()
  }

  close() {
    this.#isClosed = true
    for (const { cancel } of this.#tasks.values()) cancel?.()
  }

  #schedule(task: number, followed: Followed) {
    const { progress, sent, stepSentAt } = followed
    if (!sameState(progress, sent)) return this.#send(task, followed)
    if (sameStep(progress, sent)) return
    const wait = stepSentAt === undefined ? 0 : stepSentAt + this.intervalMs - this.clock.now()
    if (wait <= 0) return this.#send(task, followed)
    followed.cancel ??= this.clock.after(wait, () => this.#send(task, followed))
  }

  #send(task: number, followed: Followed) {
    followed.cancel?.()
    followed.cancel = undefined
    const { progress, sent } = followed
    if (sameState(progress, sent) && sameStep(progress, sent)) return
    followed.sent = progress
    if (!sameStep(progress, sent) && progress.steps > 0) followed.stepSentAt = this.clock.now()
    this.listener.onSend(task)
  }
}
