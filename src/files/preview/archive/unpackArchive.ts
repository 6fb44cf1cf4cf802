import { unzipSync } from 'fflate'
import { PreviewError, tooLargeText } from '../PreviewError.ts'

/** All files of an archive, for readers that need them at once. Whatever it says of itself, they aren't larger than `cap`. */
export function unpackArchive(bytes: Uint8Array, cap: number): Record<string, Uint8Array> {
  let total = 0
  return unzipSync(bytes, {
    filter({ originalSize }) {
      total += originalSize
      if (total > cap) throw new PreviewError(tooLargeText)
      return true
    },
  })
}
