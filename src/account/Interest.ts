/** Tells work that takes its time whether somebody still waits for it. */
export class Interest {
  #ended = 0

  /** The user has turned to something else, or left. */
  end() {
    this.#ended++
  }

  /** Taken before a wait; the answer tells afterwards whether the same thing is still wanted. */
  take() {
    const ended = this.#ended
    return () => ended === this.#ended
  }
}
