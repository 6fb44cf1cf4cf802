import type { HttpAuth } from '#relay/link.ts'
import { blobToBase64 } from '#shared/text/base64.ts'
import type { PickedMedia } from '../picker/handles/PickedMedia.ts'
import { openMediaPicker } from '../picker/openMediaPicker.ts'
import { pickerPreset } from '../picker/options/pickerOptions.ts'
import { imageByteCap } from '../picker/options/sizeChecks.ts'
import type { ComposerPlace } from './camera/InterruptedPhotos.ts'
import { openCamera } from './camera/openCamera.ts'
import { encodeImage } from './encodeImage.ts'
import { type ImagePayload, pictureTypeOf } from './imagePayload.ts'

interface CaptureOptions {
  /** Of a JPEG, up to 100. */
  quality?: number
  /** The picture fits into these sides. */
  width?: number
  height?: number
  /** Where a photo is awaited during which the phone ends the app. */
  composer?: ComposerPlace
  /** Lets the relay convert what this device can't read. */
  auth?: HttpAuth | null
}

const mostUnencodedBytes = 3 * 1024 * 1024
const largestSide = 4096

/** One picture for an AI; nothing when the user leaves without one or it can't be had. */
export const captureImage = (source: 'camera' | 'photos', options: CaptureOptions = {}) =>
  source === 'photos' ? pickSingleImage(options) : fromCamera(options).catch(() => undefined)

const sideOf = ({ width, height }: CaptureOptions) =>
  width || height ? Math.max(width ?? 0, height ?? 0) : undefined

async function fromCamera(options: CaptureOptions) {
  const { quality = 85, width, height, auth, composer } = options
  const photo = await openCamera({ quality, ...(width && { width }), ...(height && { height }) }, composer)
  if (!photo) return undefined
  return (
    (await unchanged(photo, imageByteCap)) ?? encodeImage(photo, { maxSide: sideOf(options), quality, auth })
  )
}

export async function pickSingleImage(options: CaptureOptions = {}): Promise<ImagePayload | undefined> {
  const { items } = await openMediaPicker(pickerPreset('claudeSingle'))
  try {
    return items[0] && (await readSingle(items[0], options))
  } finally {
    for (const item of items) item.release()
  }
}

async function readSingle(item: PickedMedia, options: CaptureOptions) {
  const read = await item.readFile()
  if (!read.ok) return undefined
  const { file } = read
  const { quality, auth } = options
  const side = sideOf(options)
  if (side) return encodeImage(file, { maxSide: side, quality, auth })
  return (
    (await unchanged(file, mostUnencodedBytes)) ??
    (await encodeImage(file, { maxSide: largestSide, quality, auth })) ??
    unchanged(file)
  )
}

/** The picture as it is, if an AI can read its kind. */
async function unchanged(
  blob: Blob,
  mostBytes = Number.POSITIVE_INFINITY,
): Promise<ImagePayload | undefined> {
  const mediaType = pictureTypeOf(new Uint8Array(await blob.slice(0, 12).arrayBuffer()))
  if (!mediaType || blob.size > mostBytes) return undefined
  return { mediaType, dataBase64: await blobToBase64(blob) }
}
