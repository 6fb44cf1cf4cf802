import type { Clock } from '#platform/clock.ts'

/** The pause without any input after which a drawing plays again. */
const emptyArtIdleMs = 8000
const firstPlayMs = 180

/** Says when the drawing of an empty pane plays: once when it is shown, then whenever the user rests. */
export class SceneRhythm {
  #played = false
  #lastInput = 0
  #cancel = () => {}

  constructor(
    private readonly clock: Clock,
    private readonly mayPlay: () => boolean,
    private readonly show: (playing: boolean) => void,
  ) {}

  /** The scene came into view, or something changed that decides whether it may play. */
  restart() {
    this.stop()
    if (this.mayPlay()) this.#wait(this.#played ? emptyArtIdleMs : firstPlayMs)
  }

  stop() {
    this.#cancel()
    this.show(false)
    this.moved()
  }

  /** The pointer moved: the user is there, but does nothing that a drawing would disturb. */
  moved() {
    this.#lastInput = this.clock.now()
  }

  input() {
    this.stop()
    if (this.mayPlay()) this.#wait(emptyArtIdleMs)
  }

  #wait(ms: number) {
    this.#cancel = this.clock.after(ms, () => this.#due())
  }

  #due() {
    const rested = this.clock.now() - this.#lastInput
    if (!this.mayPlay()) this.stop()
    else if (this.#played && rested < emptyArtIdleMs) this.#wait(emptyArtIdleMs - rested)
    else this.#play()
  }

  #play() {
    this.#played = true
    this.show(true)
    this.moved()
    this.#wait(emptyArtIdleMs)
  }
}
