import type { ImEvent } from '#relay/socket/frames.ts'
import { Listeners } from '#shared/Listeners.ts'

/** A controller as pictures need it, whose news a test tells. */
export function testFaceSource() {
  const events = new Listeners<[ImEvent]>()
  const links = new Listeners()
  return {
    httpAuth: () => ({ base: 'https://relay.example.org', token: 'token' }),
    onIm: events.add,
    onLinkRestored: links.add,
    tell: (event: ImEvent) => events.tell(event),
    restoreLink: () => links.tell(),
  }
}

/** A picture in one colour. */
export async function testPicture(color: string, width = 4, height = 4): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height)
  const pen = canvas.getContext('2d')!
  pen.fillStyle = color
  pen.fillRect(0, 0, width, height)
  return canvas.convertToBlob({ type: 'image/png' })
}

/** Which colour a picture has at a place, given as parts of its sides. */
export async function colorAt(picture: Blob, x = 0.5, y = 0.5) {
  const bitmap = await createImageBitmap(picture)
  const pen = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')!
  pen.drawImage(bitmap, 0, 0)
  const [red = 0, green = 0, blue = 0] = pen.getImageData(x * bitmap.width, y * bitmap.height, 1, 1).data
  const names = { red, green, blue }
  return Object.entries(names).sort(([, one], [, other]) => other - one)[0]![0]
}
