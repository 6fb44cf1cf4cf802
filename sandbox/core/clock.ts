/** The sandbox's own time: waits get shorter as `speed` grows, so that tests needn't sit through them. */
export class Clock {
  constructor(public speed = 1) {}

  now = () => Date.now()

  wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms / this.speed))
}
