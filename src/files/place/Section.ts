const latin = new TextDecoder('latin1')

/** What a file has otherwise from there on. */
export interface Change {
  at: number
  bytes: Uint8Array<ArrayBuffer>
}

/** Bytes of a file, of which some are written over. */
export class Section {
  readonly view: DataView
  /** From the first change to the last. */
  #from = Number.POSITIVE_INFINITY
  #to = 0

  constructor(
    readonly bytes: Uint8Array<ArrayBuffer>,
    /** Where in the file they begin. */
    private readonly start = 0,
  ) {
    this.view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  }

  /** One character for each byte. */
  text = (from: number, to: number) => latin.decode(this.bytes.subarray(from, to))

  write(at: number, bytes: Uint8Array) {
    this.bytes.set(bytes, at)
    this.#from = Math.min(this.#from, at)
    this.#to = Math.max(this.#to, at + bytes.length)
  }

  fill(from: number, to: number, byte = 0) {
    const length = Math.min(to, this.bytes.length) - from
    if (length > 0) this.write(from, new Uint8Array(length).fill(byte))
  }

  isChangedWithin = (from: number, to: number) => this.#from < to && this.#to > from

  /** Nothing if the file stays as it is. */
  get change(): Change | undefined {
    if (this.#to === 0) return undefined
    return { at: this.start + this.#from, bytes: this.bytes.slice(this.#from, this.#to) }
  }
}
