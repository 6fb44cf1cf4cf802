import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { nativeCachedMediaUrl } from '../phone/nativeMedia.ts'
import { FileUrls } from './FileUrls.ts'
import { scaledPicture } from './scaledPicture.ts'

const thumbnailMaxEdge = 720

const thumbnails = new FileUrls(500)
const inTurn = oneAfterAnother()
let generation = 0

/** A small copy of a picture, made one at a time; the picture's own address when that fails. */
export async function thumbnailFor(imageUrl: string, fileId: string): Promise<string> {
  const begun = generation
  const make = () =>
    inTurn(() => {
      if (begun !== generation) throw new Error('thumbnail cache cleared')
      return scaledPicture(imageUrl, thumbnailMaxEdge)
    })
  return thumbnails.load(fileId, () => nativeCachedMediaUrl(`thumb:${fileId}`, make)).catch(() => imageUrl)
}

export const cachedThumbnail = (fileId: string) => thumbnails.known(fileId)

export function clearThumbnailCache() {
  generation++
  thumbnails.clear()
}
