/*
 * Holds the host's end of one session with a friend's phone. The constructor derives a shared key;
 * take then decrypts a command, checks its place in the sequence, runs it on the remote desktop
 * and sends back the sealed result. Commands and answers are counted separately, each from 1.
 */
import { createECDH, hkdfSync } from 'node:crypto'
import type { Computer } from '../../../computer/computer.ts'
import { seal, unseal } from '../../../core/cipher.ts'
import { count, object, record, ShapeError, text } from '../../../core/shape.ts'
import type { Phone } from '../../../relay/phone.ts'
import { remoteDesktopOf } from '../desktop/RemoteDesktop.ts'

/**
 * Part of the key derivation, so the phone must use the same string to arrive at the same key.
 */
const purpose = 'pemberlo-friend-remote-v1'
const keyBytes = 32

const readCommand = object({ id: text, method: text, params: record, sessionId: text, seq: count })

/** The computer's end of the encrypted way between it and a friend's phone. */
export class FriendLink {
  readonly publicKey: string
  readonly #key: Buffer
  /** Those that the friend has opened. */
  readonly #desktops = new Set<string>()
  #sent = 0
  #received = 0

  constructor(
    private readonly sessionId: string,
    private readonly computer: Computer,
    private readonly phone: Phone,
    peerKey: Buffer,
  ) {
    const own = createECDH('prime256v1')
    // Must run before computeSecret, which needs the private key made here.
    this.publicKey = own.generateKeys('base64')
    // Throws when the peer's key isn't a point on the curve, and then there is no link.
    const secret = own.computeSecret(peerKey)
    // The session id serves as the salt, which ties the key to this session.
    this.#key = Buffer.from(hkdfSync('sha256', secret, sessionId, purpose, keyBytes))
  }

  isFor = (phone: Phone) => phone === this.phone

  /** Carries out one command of the phone's, unless the computer is away; the answer tells which it was. */
  async take(payload: string, fault: (what: string) => void) {
    const { id, method, params, seq, sessionId } = readCommand(unseal(this.#key, payload).message, 'command')
    if (sessionId !== this.sessionId) throw new ShapeError('command is for another session')
    // A repeated, skipped or reordered command is refused without moving the counter, so the same
    // number is still expected afterwards.
    if (seq !== this.#received + 1)
      throw new ShapeError(`command ${this.#received + 1} comes next, not ${seq}`)
    this.#received = seq
    // The phone gets no answer in this case, yet the number is used up, so its next command must
    // be one higher.
    if (!this.computer.online) return { method, isDone: false }
    const result = await remoteDesktopOf(this.computer).answer(method, params, fault)
    // Remembered so that end() closes the desktops opened over this link and leaves others alone.
    if (method === 'remote.desktop.open' && 'sessionId' in result)
      this.#desktops.add(String(result.sessionId))
    this.#say({ id, result })
    return { method, isDone: 'ok' in result && result.ok === true }
  }

  #say(fields: object) {
    const message = { ...fields, sessionId: this.sessionId, seq: ++this.#sent }
    const payload = seal(this.#key, { message })
    this.phone.send({ t: 'friend-remote-from-host', sessionId: this.sessionId, payload })
  }

  /** Nobody sees the computer any longer. */
  end() {
    const desktop = remoteDesktopOf(this.computer)
    // A session may be gone already, so ids that aren't found are skipped.
    for (const id of this.#desktops) {
      const session = desktop.sessions.get(id)
      if (session) desktop.end(session)
    }
  }
}
