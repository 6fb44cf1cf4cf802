/*
 * Opens a WebSocket to the voice call endpoint and keeps the parsed messages in one inbox, which a
 * test reads by waiting for a condition. Incoming messages and the closing of the socket wake the
 * waiting conditions, so nothing has to poll. `open` must resolve before anything is sent, and
 * `next` takes messages out of the inbox, so the order of calls to it matters.
 */
import { WebSocket } from 'ws'

type Message = { t: string } & Record<string, unknown>

/** A phone's end of a call, as the sandbox's own tests need it. */
export class TestCall {
  readonly messages: Message[] = []
  readonly #waiting = new Set<() => void>()
  isClosed = false

  private constructor(private readonly socket: WebSocket) {
    socket.on('message', (data) => {
      this.messages.push(JSON.parse(String(data)))
      for (const wake of this.#waiting) wake()
    })
    socket.on('close', () => {
      this.isClosed = true
      for (const wake of this.#waiting) wake()
    })
  }

  static async open(url: string, token: string) {
    // Replaces the first "http" alone, so https becomes wss just as http becomes ws.
    const socket = new WebSocket(
      `${url.replace('http', 'ws')}/cn/v1/voice/call?token=${encodeURIComponent(token)}`,
    )
    const call = new TestCall(socket)
    await new Promise((resolve) => socket.on('open', resolve))
    return call
  }

  start(more: object = {}) {
    this.send({
      t: 'start',
      voice: 'ICL_zh_male_fengfashaonian_tob',
      instructions: '你是用户的同事。',
      progress: true,
      withdraw: true,
      ...more,
    })
  }

  send(message: Message) {
    this.socket.send(JSON.stringify(message))
  }

  async hangUp() {
    this.send({ t: 'stop' })
    this.socket.close()
    await this.until(() => this.isClosed)
  }

  /** So long a tone at the microphone, or silence. */
  speak(ms: number, pitch = 440) {
    // A frame is 20 ms: 320 samples of two bytes at 16,000 a second. 50 ms rounds up to three
    // frames, sent without a pause between them.
    for (let frame = 0; frame < ms / 20; frame++) {
      const bytes = Buffer.alloc(640)
      // Counting on from `frame * 320` keeps the wave unbroken across frames; a pitch of 0 writes
      // zeros.
      for (let i = 0; i < 320; i++)
        bytes.writeInt16LE(
          pitch && Math.round(9000 * Math.sin((2 * Math.PI * pitch * (frame * 320 + i)) / 16_000)),
          i * 2,
        )
      this.send({ t: 'audio', d: bytes.toString('base64') })
    }
  }

  async until(holds: () => boolean) {
    await new Promise<void>((resolve) => {
      const look = () => {
        if (!holds()) return
        this.#waiting.delete(look)
        resolve()
      }
      // Added before the first look, so that a condition that already holds can take itself out
      // again.
      this.#waiting.add(look)
      look()
    })
  }

  /** The first such message that nobody has taken yet; those before it are passed over. */
  async next(type: string, fits: (message: Message) => boolean = () => true) {
    const find = () => this.messages.findIndex((message) => message.t === type && fits(message))
    await this.until(() => find() >= 0)
    // With a, b and c in the inbox, asking for b drops a, returns b and leaves c.
    return this.messages.splice(0, find() + 1).at(-1)!
  }

  /** How loud a piece of s16 sound is, from 0 to 1. */
  loudness({ d }: Message) {
    const bytes = Buffer.from(String(d), 'base64')
    let most = 0
    for (let at = 0; at < bytes.length; at += 2) most = Math.max(most, Math.abs(bytes.readInt16LE(at)))
    return most / 32_768
  }
}
