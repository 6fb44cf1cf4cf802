import type { Clock } from '#platform/clock.ts'
import { pcmBytesPerMs } from './pcm.ts'

const sliceBytes = 200 * pcmBytesPerMs
const longestWaiting = 15_000 * pcmBytesPerMs
const headStartBytes = 500 * pcmBytesPerMs
const mostUnsent = 65_536
const retryMs = 20

type Line = Pick<WebSocket, 'send' | 'bufferedAmount'>

/** Sends sound no faster than it was spoken, also what was said before somebody listened. */
export class PacedSender {
  #slices: Uint8Array<ArrayBuffer>[] = []
  #waitingBytes = 0
  #sentBytes = 0
  #line: Line | undefined
  #openedAt = 0
  #onSent: (() => void) | undefined
  #cancelRetry: (() => void) | undefined

  constructor(private readonly clock: Clock) {}

  get isOpen() {
    return this.#line !== undefined
  }

  get hasSent() {
    return this.#sentBytes > 0
  }

  /** False when so much waits already that nobody would want to hear it. */
  push(pcm: Uint8Array<ArrayBuffer>): boolean {
    if (this.#waitingBytes + pcm.length > longestWaiting) return false
    this.#waitingBytes += pcm.length
    for (let at = 0; at < pcm.length; at += sliceBytes) this.#slices.push(pcm.slice(at, at + sliceBytes))
    this.#pump()
    return true
  }

  /** Somebody listens from now on. */
  open(line: Line) {
    this.#line = line
    this.#openedAt = this.clock.now()
    this.#pump()
  }

  /** Nothing more comes: calls back once everything is sent. */
  finish(onSent: () => void) {
    this.#onSent = onSent
    this.#pump()
  }

  close() {
    this.#cancelRetry?.()
    this.#line = undefined
    this.#slices = []
  }

  #pump() {
    const line = this.#line
    if (!line || this.#cancelRetry) return
    const allowed = pcmBytesPerMs * (this.clock.now() - this.#openedAt) + headStartBytes
    for (let slice = this.#slices[0]; slice; slice = this.#slices[0]) {
      if (this.#sentBytes + slice.length > allowed || line.bufferedAmount >= mostUnsent) {
        this.#cancelRetry = this.clock.after(retryMs, () => {
          this.#cancelRetry = undefined
          this.#pump()
        })
        return
      }
      line.send(slice)
      this.#slices.shift()
      this.#sentBytes += slice.length
      this.#waitingBytes -= slice.length
    }
    this.#onSent?.()
    this.#onSent = undefined
  }
}
