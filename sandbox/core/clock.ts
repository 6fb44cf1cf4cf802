/** The sandbox's own time: waits get shorter as `speed` grows, so that tests needn't sit through them. */
export class Clock {
  constructor(public speed = 1) {}

  /** By how much it is ahead of the machine's, in milliseconds. */
  ahead = 0

  now = () => Date.now() + this.ahead

  wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms / this.speed))
}
