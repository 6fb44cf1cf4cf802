import { tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'

const shownMs = 20_000

/** Tells for a while that a task has its result, until that is spoken. */
export class ResultCueTimer {
  #task: number | undefined
  #disarm = () => {}

  constructor(
    private readonly clock: Clock,
    private readonly show: (cue: string | undefined) => void,
  ) {}

  /** A newer result takes the place of the one before. */
  tell(task: number) {
    this.#disarm()
    this.#task = task
    this.show(`#${task} ${tr('有结果了,找空档告诉你')}`)
    this.#disarm = this.clock.after(shownMs, this.clear)
  }

  /** Whether that was the task of which it told. */
  isSpeaking(task: number) {
    if (this.#task !== task) return false
    this.clear()
    return true
  }

  clear = () => {
    this.#disarm()
    this.#task = undefined
    this.show(undefined)
  }
}
