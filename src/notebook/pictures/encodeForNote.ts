import { encodeImage } from '#media/capture/encodeImage.ts'
import type { ImagePayload } from '#media/capture/imagePayload.ts'
import { imageQualityPreset } from '#media/picker/options/qualities.ts'
import type { HttpAuth } from '#relay/link.ts'

/** What every phone can draw. */
const mostPixels = 16_000_000
const greatestHeight = 16_384

/** A picture as a note keeps it. A tall one, such as a screenshot of a whole chat, stays broad enough to be read. */
export async function encodeForNote(
  file: File,
  auth: HttpAuth | null | undefined,
): Promise<ImagePayload | undefined> {
  const { maxSide } = imageQualityPreset()
  const height = await heightToKeep(file, maxSide)
  // One with many colours may still have too many bytes.
  for (const side of [height, height * 0.7, height * 0.5]) {
    const picture = side > maxSide && (await encodeImage(file, { auth, maxSide: Math.round(side) }))
    if (picture) return picture
  }
  return encodeImage(file, { auth })
}

async function heightToKeep(file: File, breadth: number) {
  const { naturalWidth: width, naturalHeight: height } = await opened(file)
  const scale = Math.min(
    1,
    breadth / width,
    greatestHeight / height,
    Math.sqrt(mostPixels / (width * height)),
  )
  return height > width ? height * scale : 0
}

/** As far as this phone can read it. */
async function opened(file: File) {
  const image = new Image()
  await new Promise((settle) => {
    image.onload = image.onerror = settle
    image.src = URL.createObjectURL(file)
  })
  URL.revokeObjectURL(image.src)
  return image
}
