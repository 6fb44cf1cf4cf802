import type { Clock } from '#platform/clock.ts'
import { speechError } from '#relay/http/Speech.ts'

/** A reply may last for a quarter of an hour: only silence in between ends it. */
const silenceLimitMs = 120_000

export interface SpeechRequest {
  base: string
  token: string
  text: string
  /** Undefined stands for the relay's default voice. */
  voice: string | undefined
  /** Ends with the read that wants it. */
  signal: AbortSignal
}

export interface SpeechSurroundings {
  clock: Clock
  fetch: typeof fetch
}

/** Has a text spoken by the relay; nothing when that relay can't stream. */
export async function requestSpeech(
  { base, token, text, voice, signal }: SpeechRequest,
  { clock, fetch }: SpeechSurroundings,
): Promise<SpeechStream | undefined> {
  const patience = new Patience(clock, signal)
  try {
    const reply = await fetch(`${base}/v1/audio/speech/stream`, {
      method: 'POST',
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: JSON.stringify({ text, ...(voice && { voice }) }),
      signal: patience.signal,
    })
    if (reply.status === 404 || reply.status === 501) {
      patience.end()
      return undefined
    }
    if (!reply.ok) throw await speechError(reply)
    return new SpeechStream(reply, patience)
  } catch (error) {
    patience.end()
    throw patience.reasonOf(error)
  }
}

/** Ends a request with its read, or when nothing has come for too long. */
class Patience {
  readonly #request = new AbortController()
  readonly signal = this.#request.signal
  #isOver = false
  #disarm = () => {}

  constructor(
    private readonly clock: Clock,
    private readonly read: AbortSignal,
  ) {
    read.addEventListener('abort', this.end)
    if (read.aborted) this.end()
    else this.renew()
  }

  renew() {
    this.#disarm()
    this.#disarm = this.clock.after(silenceLimitMs, () => {
      this.#isOver = true
      this.end()
    })
  }

  end = () => {
    this.#disarm()
    this.read.removeEventListener('abort', this.end)
    this.#request.abort()
  }

  reasonOf(error: unknown) {
    if (this.#isOver) return new Error('语音合成超时')
    // A browser's own words for a dead network are for nobody.
    return error instanceof TypeError ? new Error('网络错误', { cause: error }) : error
  }
}

/** Speech as it comes in. All of it is kept, so that it can be heard again. */
export class SpeechStream {
  readonly pieces: Uint8Array<ArrayBuffer>[] = []
  /** Settles with the last piece; what broke off isn't whole. */
  readonly whole: Promise<Blob>
  #isOver = false
  #error: unknown
  #wake = () => {}

  constructor(reply: Response, patience: Patience) {
    this.whole = this.#read(reply, patience)
    this.whole.catch(() => {})
  }

  /** Settles when that piece is there, or with false when there is none. */
  async has(place: number): Promise<boolean> {
    while (place >= this.pieces.length && !this.#isOver) {
      await new Promise<void>((resolve) => {
        const others = this.#wake
        this.#wake = () => {
          others()
          resolve()
        }
      })
    }
    return place < this.pieces.length
  }

  /** What broke it off. */
  get error() {
    return this.#error
  }

  async #read(reply: Response, patience: Patience) {
    try {
      const reader = reply.body?.getReader()
      for (let next = await reader?.read(); next && !next.done; next = await reader!.read()) {
        patience.renew()
        if (next.value.length === 0) continue
        this.pieces.push(next.value)
        this.#tell()
      }
    } catch (error) {
      this.#error = patience.reasonOf(error)
      throw this.#error
    } finally {
      patience.end()
      this.#isOver = true
      this.#tell()
    }
    return new Blob(this.pieces, { type: 'audio/mpeg' })
  }

  #tell() {
    const wake = this.#wake
    this.#wake = () => {}
    wake()
  }
}
