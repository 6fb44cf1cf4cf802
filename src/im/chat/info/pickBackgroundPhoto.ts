import { captureImage } from '#media/capture/captureImage.ts'
import type { ImagePayload } from '#media/capture/imagePayload.ts'
import { PictureEncoder } from '#media/capture/PictureEncoder.ts'
import { base64ByteLength } from '#media/picker/options/sizeChecks.ts'
import type { HttpAuth } from '#relay/link.ts'
import { base64ToBytes } from '#shared/text/base64.ts'
import type { ChatBackground } from './chatBackground.ts'

/** It shares a few megabytes with drafts and the list of chats. */
const chatBackgroundMaxBytes = 300 * 1024
const largestSide = 1080
const sides = [largestSide, 800, 560]
const quality = 80

const encoder = new PictureEncoder()

/** A photo for behind a thread: nothing when the user leaves without one, "large" when it can't be made small enough. */
export async function pickBackgroundPhoto(
  auth: HttpAuth | null,
): Promise<ChatBackground | 'large' | undefined> {
  const photo = await captureImage('photos', { quality, width: largestSide, height: largestSide, auth })
  if (!photo) return undefined
  const small = await madeSmall(photo)
  return small ? { kind: 'image', url: `data:${small.mediaType};base64,${small.dataBase64}` } : 'large'
}

async function madeSmall(photo: ImagePayload): Promise<ImagePayload | undefined> {
  if (base64ByteLength(photo.dataBase64) <= chatBackgroundMaxBytes) return photo
  const blob = new Blob([base64ToBytes(photo.dataBase64)], { type: photo.mediaType })
  for (const maxSide of sides) {
    const source = await createImageBitmap(blob)
    const smaller = await encoder.encode({ source, maxSide, quality, maxBytes: chatBackgroundMaxBytes })
    if (typeof smaller === 'object') return smaller
  }
  return undefined
}
