import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'

/** The SHA-256 of bytes that come piece by piece. */
export class Sha256Stream {
  readonly #state = sha256.create()

  update(bytes: Uint8Array) {
    this.#state.update(bytes)
    return this
  }

  /** 64 lower-case digits; nothing can be added afterwards. */
  hex = () => bytesToHex(this.#state.digest())
}
