/**
 * Cuts a tall picture into horizontal bands, each with a blob URL of its own, and keeps the latest
 * results. A request gets a promise from the cache, which starts the cutter only for a picture it
 * doesn't hold. The cutter fetches and decodes the picture, then draws and encodes one band after
 * another. The URLs belong to the cache: once an entry is dropped or everything is cleared they
 * are revoked and no longer load.
 */
export const longImageSliceThreshold = 4096
const longImageSlicePixels = 2_097_152
const fewestRows = 256
const mostRows = 2048

export interface LongImageSlices {
  w: number
  h: number
  parts: { y: number; h: number; url: string }[]
}

/** The bands into which a picture is cut; each but the last has one row more, so that no seam shows. */
export function longImageSliceRows(width: number, height: number) {
  // Wider pictures get lower bands: a width of 4096 gives 512 rows, within the limits of 256 and
  // 2048.
  const rows = Math.min(mostRows, Math.max(fewestRows, Math.floor(longImageSlicePixels / width)))
  return Array.from({ length: Math.ceil(height / rows) }, (_, band) => {
    const y = band * rows
    return { y, h: Math.min(rows + 1, height - y) }
  })
}

/** Cuts a picture that is too long to be drawn as one. Where that fails there is nothing to release. */
export async function sliceLongImage(
  url: string,
  mediaType: string,
  width: number,
  height: number,
): Promise<LongImageSlices | undefined> {
  const parts: LongImageSlices['parts'] = []
  let bitmap: ImageBitmap | undefined
  try {
    const blob = await (await fetch(url)).blob()
    bitmap = await createImageBitmap(blob)
    // The bands are computed from the caller's size, so they fit only a bitmap of just that size.
    if (bitmap.width !== width || bitmap.height !== height) return undefined
    const type = /jpe?g/i.test(mediaType || blob.type) ? 'image/jpeg' : 'image/png'
    for (const { y, h } of longImageSliceRows(width, height)) {
      parts.push({ y, h, url: URL.createObjectURL(await cutBand(bitmap, y, h, type)) })
    }
    return { w: width, h: height, parts }
  } catch {
    // The bands finished before the failure already have URLs, which nobody else knows of.
    revokeSlices(parts)
    return undefined
  } finally {
    bitmap?.close()
  }
}

async function cutBand(bitmap: ImageBitmap, y: number, height: number, type: string) {
  const canvas = document.createElement('canvas')
  canvas.width = bitmap.width
  canvas.height = height
  // Moved up by y, the picture has row y at the top of the canvas; what lies outside is cut off.
  canvas.getContext('2d')!.drawImage(bitmap, 0, -y)
  const band = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, 0.95))
  canvas.width = 0
  if (!band) throw new Error('toBlob returned null')
  return band
}

const revokeSlices = (parts: LongImageSlices['parts']) => {
  for (const { url } of parts) URL.revokeObjectURL(url)
}

const mostSliced = 3

/** Keeps the cut pictures that were shown last. */
export class SlicedImages {
  readonly #images = new Map<string, Promise<LongImageSlices | undefined>>()

  constructor(private readonly slice = sliceLongImage) {}

  get(url: string, mediaType: string, width: number, height: number) {
    const key = `${width}x${height}|${url}`
    const known = this.#images.get(key)
    const slices = known ?? this.slice(url, mediaType, width, height)
    // A Map keeps the order of insertion, so taking the entry out and putting it back makes it the
    // newest.
    this.#images.delete(key)
    this.#images.set(key, slices)
    if (known) return known
    void slices.then((result) => {
      // The key may have been dropped and asked for again meanwhile; a newer promise under it must
      // stay.
      if (!result && this.#images.get(key) === slices) this.#images.delete(key)
    })
    while (this.#images.size > mostSliced) this.#dropOldest()
    return slices
  }

  /** Releases all of them. */
  clear() {
    while (this.#images.size) this.#dropOldest()
  }

  #dropOldest() {
    const [key, slices] = this.#images.entries().next().value!
    this.#images.delete(key)
    // An entry can be dropped while it is still being cut; its bands are then released as soon as
    // they exist.
    void slices.then((result) => result && revokeSlices(result.parts))
  }
}

export const slicedImages = new SlicedImages()

export const cachedLongImageSlices = (url: string, mediaType: string, width: number, height: number) =>
  slicedImages.get(url, mediaType, width, height)
