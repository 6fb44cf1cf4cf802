import { isImageComplete } from '#shared/media/imageComplete.ts'
import type { PickedMedia } from '../picker/handles/PickedMedia.ts'

/** Whether the phone keeps a copy until the file is sent: a larger one would take as much room once more. */
export const isKept = ({ size = 0 }: { size?: number }) => size <= 64 * 1024 * 1024

/**
 * The copy that the phone keeps of a photo or video until it is sent; nothing if that can't be read. `readFile` would
 * hold the bytes of all that was picked in memory.
 */
export async function copyToKeep(media: PickedMedia): Promise<File | undefined> {
  if (!isKept(media)) return undefined
  if (media.file) return media.file
  const opened = await media.chunkSource()
  // Only now it is known how large the phone makes it.
  if (!opened.ok || !isKept(opened.source)) return undefined
  const { name, size, slice, type } = opened.source
  const bytes = await slice(0, size).catch(() => undefined)
  const isWhole = bytes && isImageComplete(bytes, name) !== false
  return isWhole ? new File([bytes], name, { type }) : undefined
}
