import { Sha256Stream } from './Sha256Stream.ts'

const sliceBytes = 4 << 20

/** The SHA-256 of a file of any length, of which one slice at a time is in memory; a progress answered by false ends it. */
export async function hashFileSha256(file: Blob, onProgress?: (fraction: number) => unknown) {
  const stream = new Sha256Stream()
  for (let start = 0; start < file.size; start += sliceBytes) {
    const slice = new Uint8Array(await file.slice(start, start + sliceBytes).arrayBuffer())
    stream.update(slice)
    if (onProgress?.(Math.min(1, (start + slice.length) / file.size)) === false) return undefined
  }
  return stream.hex()
}
