import type { Pixels } from './Pixels.ts'
import type { Rtc } from './rtc.ts'

/** A video of what `draw` gives for each of its pictures; their size may change, and has to be even. */
export class PixelVideo {
  readonly track: MediaStreamTrack
  readonly #source: InstanceType<Rtc['nonstandard']['RTCVideoSource']>
  #timer: NodeJS.Timeout | undefined
  #frame = { width: 0, height: 0, data: new Uint8Array() }

  constructor(
    private readonly rtc: Rtc,
    private readonly draw: () => Pixels,
  ) {
    this.#source = new rtc.nonstandard.RTCVideoSource({ isScreencast: true })
    this.track = this.#source.createTrack()
  }

  /** Sends so many pictures a second from now on; none for 0. */
  play(frameRate: number) {
    clearInterval(this.#timer)
    if (!frameRate) return
    const start = performance.now()
    let sent = 0
    const look = () => {
      const due = Math.floor(((performance.now() - start) * frameRate) / 1000)
      if (due < sent) return
      sent = due + 1
      this.#send()
    }
    this.#timer = setInterval(look, 4)
  }

  stop() {
    this.play(0)
    this.track.stop()
  }

  #send() {
    const { width, height, data } = this.draw()
    if (this.#frame.width !== width || this.#frame.height !== height)
      this.#frame = { width, height, data: new Uint8Array(width * height * 1.5) }
    this.rtc.nonstandard.rgbaToI420({ width, height, data }, this.#frame)
    this.#source.onFrame(this.#frame)
  }
}
