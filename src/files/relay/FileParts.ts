import { blobToBase64 } from '#shared/text/base64.ts'
import { type ChunkSource, readPart } from '../chunkSource.ts'

const partBytes = 4 * 1024 * 1024

/**
 * A file cut into the parts in which it travels, in base64. As blobs they needn't stay in the page's memory, and reach
 * the network in half the time that a text takes.
 */
export class FileParts {
  readonly size: number
  readonly count: number
  #ahead: { seq: number; part: Promise<Blob> } | undefined

  constructor(private readonly file: Blob | ChunkSource) {
    this.size = file.size
    this.count = Math.ceil(file.size / partBytes)
  }

  startOf = (seq: number) => Math.min(this.size, seq * partBytes)

  /** The next part is read while this one is on its way. */
  async read(seq: number): Promise<Blob> {
    const part = await (this.#ahead?.seq === seq ? this.#ahead.part : this.#encoded(seq))
    if (seq + 1 < this.count) {
      this.#ahead = { seq: seq + 1, part: this.#encoded(seq + 1) }
      this.#ahead.part.catch(() => {})
    }
    return part
  }

  async #encoded(seq: number) {
    const part = await readPart(this.file, this.startOf(seq), this.startOf(seq + 1))
    return new Blob([await blobToBase64(part)])
  }
}
