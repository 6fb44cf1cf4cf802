/*
 * Carries encrypted calls to another computer through the relay. Encrypting and decrypting wait on
 * the one promise `#key`, which `meet` fulfils, so a command may be given before the other end's
 * key is there. A call goes through `command` and `#send` to `around.send`; what comes back goes
 * through `receive` to `#answer`, which finds the waiting call by its id. A changed peer key, an
 * unreadable payload, a missing answer and the expiry lead to `around.end`, while `close` settles
 * what still waits.
 */
import type { Clock } from '#platform/clock.ts'
import { randomId } from '#platform/randomId.ts'
import { decryptText, encryptText } from '#relay/socket/cipher.ts'
import type { OutgoingFrame } from '#relay/socket/frames.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { isRecord } from '#shared/records.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { deriveSessionKey, makeKeyPair } from './sessionKey.ts'

const bindingMs = 30_000
/**
 * Counted from the call of `command`, so the wait for the key and for a turn to send is part of
 * it.
 */
const answerMs = 35_000

const failure = (code: string, message: string) => ({ ok: false, code, message })
export const assistanceEnded = (message: string) => failure('ASSISTANCE_ENDED', message)

interface Surroundings {
  clock: Clock
  /** Fails when the relay can't be reached. */
  send(frame: OutgoingFrame): void
  /** Closes this session for good. */
  end(): void
}

interface Waiting {
  resolve(result: unknown): void
  disarm(): void
}

/** The way to one friend's computer, under a key that only the two ends know. All of it dies with the session. */
export class LinkedSession {
  /** The newest record of the session that was heeded. */
  revision = 0
  #expiresAt = 0
  #isOver = false
  #disarm = () => {}
  readonly #own = makeKeyPair()
  #peerKey: string | undefined
  #settleKey!: { resolve(key: CryptoKey): void; reject(error: Error): void }
  readonly #key: Promise<CryptoKey>
  #sendSeq = 0
  #receiveSeq = 0
  readonly #sendInTurn = oneAfterAnother()
  readonly #receiveInTurn = oneAfterAnother()
  readonly #waiting = new Map<string, Waiting>()

  constructor(
    private readonly id: string,
    private readonly around: Surroundings,
  ) {
    // The executor runs at once, so `#settleKey` is set before the constructor goes on.
    this.#key = new Promise((resolve, reject) => {
      this.#settleKey = { resolve, reject }
    })
    // A session that closes before anybody awaits the key would otherwise report an unhandled
    // rejection. Whoever does await `#key` still gets the error.
    this.#key.catch(() => {})
    this.refreshExpiry(around.clock.now() + bindingMs)
  }

  get isCurrent() {
    return !this.#isOver && this.#expiresAt > this.around.clock.now()
  }

  publicKey = async () => {
    const { publicKey } = await this.#own
    return bytesToBase64(new Uint8Array(await crypto.subtle.exportKey('raw', publicKey)))
  }

  refreshExpiry(expiresAt: number) {
    const { clock, end } = this.around
    this.#expiresAt = expiresAt
    this.#disarm()
    // The former timer has to go first, or the old deadline would still end the session. An expiry
    // that lies 4000 ms back gives -4000, which becomes 1, so the timer is armed even then.
    this.#disarm = clock.after(Math.max(1, expiresAt - clock.now()), end)
  }

  /** Takes the other end's key; another one than before means that somebody else speaks. */
  async meet(peerKey: string, revision: number, expiresAt: number) {
    try {
      // The same key may come again: it then moves the expiry, and resolving `#key` a second time
      // changes nothing.
      if (this.#peerKey !== undefined && this.#peerKey !== peerKey)
        throw new Error('The peer key has changed')
      this.#peerKey = peerKey
      const key = await deriveSessionKey((await this.#own).privateKey, peerKey, this.id)
      // `close` can run while the key is derived; going on would arm a new timer for a session
      // that is over.
      if (this.#isOver) return
      this.revision = Math.max(this.revision, revision)
      this.refreshExpiry(expiresAt)
      this.#settleKey.resolve(key)
    } catch {
      this.around.end()
    }
  }

  /** Settles with the computer's answer, or with a failure in the same form. */
  command = (method: string, params: object) =>
    new Promise<unknown>((resolve) => {
      const id = randomId()
      const disarm = this.around.clock.after(answerMs, () => {
        // Answered before `end`, so that the call reports the timeout and not the general ending
        // that `close` hands out.
        this.#answer(id, failure('ASSISTANCE_TIMEOUT', '远程协助响应超时，请重新发起邀请。'))
        this.around.end()
      })
      this.#waiting.set(id, { resolve, disarm })
      this.#send({ id, method, params }).catch(() => this.#answer(id, assistanceEnded('远程协助已断开')))
    })

  #answer(id: string, result: unknown) {
    const waiting = this.#waiting.get(id)
    // The entry goes with the first result, so a late answer, a timeout or a failed send finds
    // nothing and does nothing.
    this.#waiting.delete(id)
    waiting?.disarm()
    waiting?.resolve(result)
  }

  #send = (fields: { id: string; method: string; params: object }) =>
    this.#sendInTurn(async () => {
      const key = await this.#key
      // Numbered within the turn, so the numbers rise in the order of sending.
      const envelope = { ...fields, sessionId: this.id, seq: ++this.#sendSeq }
      const payload = await encryptText(key, JSON.stringify(envelope))
      // The session may have ended during the awaits above.
      if (!this.isCurrent) throw new Error('远程协助已结束')
      this.around.send({ t: 'friend-remote-to-host', sessionId: this.id, payload })
    })

  /** Takes what the computer says; a text that its key doesn't open ends the session. */
  receive = (payload: string) =>
    this.#receiveInTurn(async () => {
      const envelope: unknown = JSON.parse(await decryptText(await this.#key, payload))
      if (!this.isCurrent || !isRecord(envelope) || envelope.sessionId !== this.id) return
      const { id, result, seq } = envelope
      // Numbers must rise but may skip: after 5, another 5 or a 4 is dropped and 7 is taken.
      if (!Number.isSafeInteger(seq) || Number(seq) <= this.#receiveSeq) return
      this.#receiveSeq = Number(seq)
      this.#answer(String(id), result)
    }).catch(() => this.around.end())

  close() {
    this.#isOver = true
    this.#disarm()
    // This reaches waiting sends only in a later microtask, so the loop below answers their calls
    // first.
    this.#settleKey.reject(new Error('远程协助已结束'))
    for (const id of [...this.#waiting.keys()]) this.#answer(id, assistanceEnded('远程协助已结束'))
  }
}
