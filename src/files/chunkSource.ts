/** A file of which only the part that is needed gets read. */
export interface ChunkSource {
  name: string
  type: string
  size: number
  /** The bytes from `start` up to, without, `end`. */
  slice(start: number, end: number): Promise<Uint8Array<ArrayBuffer>>
}

export const readPart = async (source: Blob | ChunkSource, start: number, end: number): Promise<Blob> =>
  source instanceof Blob ? source.slice(start, end) : new Blob([await source.slice(start, end)])

export const chunkSourceToBlob = async (source: Blob | ChunkSource): Promise<Blob> =>
  source instanceof Blob ? source : new Blob([await source.slice(0, source.size)], { type: source.type })
