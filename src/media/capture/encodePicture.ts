import { bytesToBase64 } from '#shared/text/base64.ts'
import { type ImagePayload, pictureTypeOf } from './imagePayload.ts'

export interface PictureJob {
  /** A file, or a picture that only the page could read. */
  source: Blob | ImageBitmap
  maxSide: number
  /** Of a JPEG, up to 100. */
  quality: number
  maxBytes: number
}

/** Nothing when no form of the picture is small enough. */
export type EncodedPicture = ImagePayload | 'undecodable' | undefined

/** Makes a picture small enough for a message; one that is already stays as it is. */
export async function encodePicture(job: PictureJob): Promise<EncodedPicture> {
  const { source, maxSide, maxBytes } = job
  const picture = source instanceof Blob ? await createImageBitmap(source).catch(() => undefined) : source
  if (!picture) return 'undecodable'
  try {
    const longest = Math.max(1, picture.width, picture.height)
    if (source instanceof Blob) {
      const mediaType = pictureTypeOf(new Uint8Array(await source.slice(0, 12).arrayBuffer()))
      if (mediaType && longest <= maxSide && source.size <= maxBytes) return payload(mediaType, source)
      // It may move, and would stop.
      if (mediaType === 'image/gif') return undefined
    }
    return await redraw(picture, Math.min(1, maxSide / longest), job)
  } finally {
    picture.close()
  }
}

/** Without loss if that fits, else as a JPEG, worse and worse. */
async function redraw(picture: ImageBitmap, scale: number, { quality, maxBytes }: PictureJob) {
  const width = Math.max(1, Math.round(picture.width * scale))
  const height = Math.max(1, Math.round(picture.height * scale))
  const canvas = newCanvas(width, height)
  const pen = canvas.getContext('2d') as CanvasRenderingContext2D
  pen.imageSmoothingQuality = 'high'
  pen.drawImage(picture, 0, 0, width, height)
  const png = await blobOf(canvas, 'image/png')
  if (png.size <= maxBytes) return payload('image/png', png)
  // A JPEG has no transparent parts.
  pen.globalCompositeOperation = 'destination-over'
  pen.fillStyle = 'white'
  pen.fillRect(0, 0, width, height)
  for (const step of [Math.min(quality, 85), 70, 55]) {
    const jpeg = await blobOf(canvas, 'image/jpeg', step / 100)
    if (jpeg.size <= maxBytes) return payload('image/jpeg', jpeg)
  }
  return undefined
}

const payload = async (mediaType: ImagePayload['mediaType'], blob: Blob): Promise<ImagePayload> => ({
  mediaType,
  dataBase64: bytesToBase64(new Uint8Array(await blob.arrayBuffer())),
})

type AnyCanvas = OffscreenCanvas | HTMLCanvasElement

const newCanvas = (width: number, height: number): AnyCanvas =>
  globalThis.OffscreenCanvas
    ? new OffscreenCanvas(width, height)
    : Object.assign(document.createElement('canvas'), { width, height })

async function blobOf(canvas: AnyCanvas, type: string, quality?: number): Promise<Blob> {
  if ('convertToBlob' in canvas) return canvas.convertToBlob({ type, quality })
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, quality))
  if (!blob) throw new Error('no picture')
  return blob
}
