/** Something large that is read piece by piece. */
export interface RangedSource {
  size: number
  /** The bytes from `start` up to `end`. */
  read: (start: number, end: number) => Promise<Uint8Array>
}

export const blobSource = (blob: Blob): RangedSource => ({
  size: blob.size,
  read: async (start, end) => new Uint8Array(await blob.slice(start, end).arrayBuffer()),
})

export const bytesSource = (bytes: Uint8Array): RangedSource => ({
  size: bytes.length,
  read: async (start, end) => bytes.subarray(start, end),
})
