import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { petAspect, petAtlasLayout } from '../pets.ts'
import { decodePetImage, type PixelSize, withPetBlob } from './decodePetImage.ts'
import { petImageCache } from './PetAtlasCache.ts'

type Kind = 'atlas' | 'preview'

const { cellHeight, cellWidth, columns, rows } = petAtlasLayout
const atlasSize: PixelSize = { width: columns * cellWidth, height: rows * cellHeight }

/** How wide the cells are of the sheet that is drawn: fine screens get the larger one. */
export const petRenderWidth = (devicePixelRatio = 1) => (devicePixelRatio > 120 / 56 ? 168 : 120)

export const petImageSize = (kind: Kind, width: number): PixelSize =>
  kind === 'preview'
    ? { width, height: width * petAspect }
    : { width: width * columns, height: width * petAspect * rows }

function petImageKey(atlasKey: string, kind: Kind, size: number) {
  const end = atlasKey.lastIndexOf('/')
  return `${atlasKey.slice(0, end)}/${kind}-${size}-v1${atlasKey.slice(end)}`
}

/** A sheet has millions of pixels: two at a time would be too much for a phone. */
const petImageQueue = oneAfterAnother()

/** A pet's sheet or its first frame, scaled to what the screen shows. */
export const scaledPetImage = (
  atlasKey: string,
  kind: Kind,
  loadAtlas: () => Promise<Blob>,
  signal: AbortSignal,
  width = petRenderWidth(globalThis.devicePixelRatio),
): Promise<Blob> =>
  petImageQueue(async () => {
    signal.throwIfAborted()
    const key = petImageKey(atlasKey, kind, width)
    const size = petImageSize(kind, width)
    const kept = await petImageCache.get(key)
    signal.throwIfAborted()
    if (kept && (await isPicture(kept, size, signal))) return kept
    if (kept) await petImageCache.delete(key)
    signal.throwIfAborted()
    const atlas = await loadAtlas()
    signal.throwIfAborted()
    const picture = await withPetBlob(atlas, (url) =>
      decodePetImage(url, atlasSize, signal, (image) => scaled(image, kind, width, size)),
    )
    signal.throwIfAborted()
    await petImageCache.put(key, picture)
    signal.throwIfAborted()
    return picture
  })

async function isPicture(blob: Blob, size: PixelSize, signal: AbortSignal) {
  try {
    await withPetBlob(blob, (url) => decodePetImage(url, size, signal))
    return true
  } catch (error) {
    signal.throwIfAborted()
    if (error instanceof Error) return false
    throw error
  }
}

async function scaled(image: HTMLImageElement, kind: Kind, width: number, size: PixelSize): Promise<Blob> {
  const canvas = document.createElement('canvas')
  Object.assign(canvas, size)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('pet_canvas_unavailable')
  context.imageSmoothingQuality = 'high'
  const height = width * petAspect
  // Cell by cell, or the edges of neighbours would run into one another.
  const [across, down] = kind === 'preview' ? [1, 1] : [columns, rows]
  for (let row = 0; row < down; row++)
    for (let column = 0; column < across; column++)
      context.drawImage(
        image,
        column * cellWidth,
        row * cellHeight,
        cellWidth,
        cellHeight,
        column * width,
        row * height,
        width,
        height,
      )
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'))
  // Some phones free a canvas late; an empty one takes no room.
  canvas.width = 0
  if (!picture?.size) throw new Error('pet_image_encode')
  return picture
}
