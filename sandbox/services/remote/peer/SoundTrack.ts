import type { Rtc } from './rtc.ts'

const rate = 48_000
/** The library takes sound in pieces of 10 ms and in no others. */
const pieceLength = rate / 100

/** A sound for a connection; `sampleAt` tells how loud it is, from -1 to 1, at each of its seconds. */
export class SoundTrack {
  readonly track: MediaStreamTrack
  readonly #source: InstanceType<Rtc['nonstandard']['RTCAudioSource']>
  #timer: NodeJS.Timeout | undefined

  constructor(
    rtc: Rtc,
    private readonly sampleAt: (second: number) => number,
  ) {
    this.#source = new rtc.nonstandard.RTCAudioSource()
    this.track = this.#source.createTrack()
  }

  play() {
    this.silence()
    const start = performance.now()
    let pieces = 0
    this.#timer = setInterval(() => {
      for (const due = (performance.now() - start) / 10; pieces < due; pieces++) this.#send(pieces)
    }, 10)
  }

  silence() {
    clearInterval(this.#timer)
  }

  stop() {
    this.silence()
    this.track.stop()
  }

  #send(piece: number) {
    const samples = Int16Array.from(
      { length: pieceLength },
      (_, index) => this.sampleAt((piece * pieceLength + index) / rate) * 32_767,
    )
    this.#source.onData({ samples, sampleRate: rate })
  }
}
