/** A part of a picture as a JPEG of the given width. */
export async function cutPicture(
  picture: CanvasImageSource,
  part: { x: number; y: number; width: number; height: number },
  width: number,
): Promise<Blob | undefined> {
  const height = Math.round((width * part.height) / part.width)
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const pen = canvas.getContext('2d')
  if (!pen) return undefined
  pen.imageSmoothingQuality = 'high'
  // A JPEG has no transparent parts.
  pen.fillStyle = 'white'
  pen.fillRect(0, 0, width, height)
  pen.drawImage(picture, part.x, part.y, part.width, part.height, 0, 0, width, height)
  return new Promise((resolve) => canvas.toBlob((blob) => resolve(blob ?? undefined), 'image/jpeg', 0.85))
}
