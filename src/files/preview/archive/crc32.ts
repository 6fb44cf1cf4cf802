const polynomial = 0xedb88320

const table = Uint32Array.from({ length: 256 }, (_, index) => {
  let value = index
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? (value >>> 1) ^ polynomial : value >>> 1
  return value
})

/** The checksum of ZIP archives, of bytes that come in pieces. */
export class Crc32 {
  #state = 0xffffffff

  add(bytes: Uint8Array) {
    let state = this.#state
    for (const byte of bytes) state = table[(state ^ byte) & 0xff]! ^ (state >>> 8)
    this.#state = state
  }

  get value() {
    return (this.#state ^ 0xffffffff) >>> 0
  }
}
