import { releasePicture } from '#ui/releasePicture.ts'

export interface PixelSize {
  width: number
  height: number
}

/** Loads a picture that must have this size, and hands it over while it is there. */
export async function decodePetImage<Result = void>(
  url: string,
  size: PixelSize,
  signal: AbortSignal,
  use?: (image: HTMLImageElement) => Promise<Result>,
): Promise<Result> {
  signal.throwIfAborted()
  const image = new Image()
  try {
    await new Promise<void>((resolve, reject) => {
      image.onload = () => resolve()
      image.onerror = () => reject(new Error('pet_atlas_decode'))
      signal.addEventListener('abort', () => reject(signal.reason), { once: true })
      image.src = url
    })
    if (image.naturalWidth !== size.width || image.naturalHeight !== size.height)
      throw new Error('pet_atlas_dimensions')
    await image.decode().catch(() => {
      throw new Error('pet_atlas_decode')
    })
    signal.throwIfAborted()
    return (await use?.(image)) as Result
  } finally {
    image.onload = null
    image.onerror = null
    releasePicture(image)
  }
}

/** Gives the bytes an address for as long as the action takes. */
export async function withPetBlob<Result>(blob: Blob, action: (url: string) => Promise<Result>) {
  const url = URL.createObjectURL(blob)
  try {
    return await action(url)
  } finally {
    URL.revokeObjectURL(url)
  }
}
