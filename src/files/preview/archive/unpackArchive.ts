import { unzipSync } from 'fflate'
import { damagedFileText, PreviewError, tooLargeText } from '../PreviewError.ts'

/** All files of an archive, for readers that need them at once. Whatever it says of itself, they aren't larger than `cap`. */
export function unpackArchive(bytes: Uint8Array, cap: number): Record<string, Uint8Array> {
  let total = 0
  let packed = 0
  return unzipSync(bytes, {
    filter({ originalSize, size }) {
      packed += size
      // Files that share their bytes make much of little.
      if (packed > bytes.length) throw new PreviewError(damagedFileText)
      // One that isn't compressed comes out as it is, whatever size it tells.
      total += Math.max(size, originalSize)
      if (total > cap) throw new PreviewError(tooLargeText)
      return true
    },
  })
}
