/*
 * Makes an upload out of each picture of a message, with its bytes, media type, name and client
 * id. The original that was kept for a picture is preferred as long as its size is in range and
 * its first bytes show a known type. Otherwise the encoded data that the message itself carries is
 * used.
 */
import { pictureTypeOf } from '#media/capture/imagePayload.ts'
import type { ImageToUpload } from '#relay/transfer/imageUpload.ts'
import { extensionOf } from '#shared/files/paths.ts'
import { isHeif } from '#shared/media/imageComplete.ts'
import { imageRefMaxBytes, imageUploadMaxTotalBytes } from '#shared/media/imageRef.ts'
import { base64ToBytes } from '#shared/text/base64.ts'
import type { ImagePart } from '#shared/transcript/sessionMessages.ts'
import { imageDraftOriginals } from './ImageDraftStore.ts'

const headBytes = 16
const extensions: Partial<Record<string, string>> = { 'image/png': '.png', 'image/webp': '.webp' }

interface Upload extends ImageToUpload {
  name: string
  /** It was taken in a format that computers don't read. */
  heicFallback?: boolean
}

/** The pictures of a message as they were taken; those that computers don't take so, as the message shows them. */
export async function prepareOriginalImages(images: readonly ImagePart[]): Promise<Upload[]> {
  const originals = await Promise.all(images.map(prepareOriginalImage))
  const total = originals.reduce((sum, { blob }) => sum + blob.size, 0)
  // The limit counts for the message as a whole: when the sum is too large, every picture goes out
  // encoded, also those that would fit alone.
  return total <= imageUploadMaxTotalBytes ? originals : images.map(encodedImage)
}

async function prepareOriginalImage(image: ImagePart, index: number): Promise<Upload> {
  const original = imageDraftOriginals.get(image)
  const fits = original && original.size > 0 && original.size <= imageRefMaxBytes
  const head =
    fits &&
    (await original
      .slice(0, headBytes)
      .arrayBuffer()
      .catch(() => undefined))
  // An original that is absent, out of range or unreadable becomes an empty array, so the checks
  // below have bytes to look at in either case.
  const bytes = new Uint8Array(head || new ArrayBuffer(0))
  const mediaType = pictureTypeOf(bytes)
  if (!fits || !mediaType) return { ...encodedImage(image, index), heicFallback: isHeif(bytes) }
  return { blob: original, mediaType, name: nameOf(image, index), clientId: `image-${index + 1}` }
}

function encodedImage(image: ImagePart, index: number): Upload {
  const { mediaType, dataBase64 } = image
  const name = nameOf(image, index)
  const ending = extensionOf(name)
  // A name "a.heic" with image/png becomes "a.png", and with a type that isn't in the table
  // "a.jpg". A name without an ending keeps none.
  const stem = ending ? name.slice(0, -ending.length) : name
  return {
    blob: new Blob([base64ToBytes(dataBase64)], { type: mediaType }),
    mediaType,
    name: stem + (ending && (extensions[mediaType] ?? '.jpg')),
    clientId: `image-${index + 1}`,
  }
}

function nameOf(image: ImagePart, index: number) {
  const original = imageDraftOriginals.get(image)
  return (original instanceof File && original.name) || `image-${index + 1}`
}
