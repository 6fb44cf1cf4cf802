import { releasePicture } from '#ui/releasePicture.ts'

const jpegQuality = 0.86

/** The picture at the address as a JPEG within so many pixels; a smaller one stays as it is. */
export async function scaledPicture(url: string, longestSide: number): Promise<Blob> {
  const picture = new Image()
  picture.src = url
  const canvas = document.createElement('canvas')
  try {
    await picture.decode()
    const { naturalWidth, naturalHeight } = picture
    const scale = longestSide / Math.max(naturalWidth, naturalHeight)
    if (!Number.isFinite(scale)) throw new Error('a picture without a size')
    if (scale >= 1) return await (await fetch(url)).blob()
    canvas.width = Math.max(1, Math.round(naturalWidth * scale))
    canvas.height = Math.max(1, Math.round(naturalHeight * scale))
    const paint = canvas.getContext('2d')
    if (!paint) throw new Error('no canvas')
    // A JPEG shows black where nothing was drawn.
    paint.fillStyle = 'white'
    paint.fillRect(0, 0, canvas.width, canvas.height)
    paint.drawImage(picture, 0, 0, canvas.width, canvas.height)
    return await new Promise<Blob>((resolve, reject) =>
      canvas.toBlob(
        (blob) => (blob ? resolve(blob) : reject(new Error('no JPEG'))),
        'image/jpeg',
        jpegQuality,
      ),
    )
  } finally {
    releasePicture(picture)
    canvas.width = canvas.height = 0
  }
}
