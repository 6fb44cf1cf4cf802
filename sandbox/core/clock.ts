/** The sandbox's own time: waits get shorter as `speed` grows, so that tests needn't sit through them. */
export class Clock {
  constructor(public speed = 1) {}

  /** By how much it is ahead of the machine's, in milliseconds. */
  ahead = 0

  now = () => Date.now() + this.ahead

  #held: Promise<void> | undefined

  wait = async (ms: number) => {
    await new Promise((resolve) => setTimeout(resolve, ms / this.speed))
    await this.#held
  }

  /** Whatever waits goes on only once the answer is called: what is under way stays so, however slow the machine is. */
  hold() {
    let release = () => {}
    this.#held = new Promise((resolve) => {
      release = resolve
    })
    return release
  }
}
