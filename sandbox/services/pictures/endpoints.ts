/*
 * Checks an uploaded picture for its encoding, then its size, then its wrapping, and answers with
 * a PNG in base64. The first check that fails decides the error.
 */
import { Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import { type Color, png } from '../../core/png.ts'
import { object, ShapeError, text } from '../../core/shape.ts'

const mostBytes = 12 * 1024 * 1024
const [sky, ground]: Color[] = [
  [150, 196, 224],
  [96, 134, 92],
]

/** Converts what browsers can't read. The sandbox knows the wrapping of such pictures only, so it paints another one. */
export const pictureEndpoints: Endpoints = {
  'POST /app/image/transcode': signedIn(
    { body: object({ mediaType: text, dataBase64: text }) },
    ({ body, say }) => {
      const bytes = Buffer.from(body.dataBase64, 'base64')
      // Buffer.from skips characters that aren't base64 instead of failing, so encoding the bytes
      // again is what reveals bad input. Text without its padding is refused too.
      if (bytes.toString('base64') !== body.dataBase64) throw new ShapeError('body.dataBase64 must be base64')
      if (bytes.length > mostBytes) throw new ShapeError(`a picture of ${bytes.length} bytes is too large`)
      // In HEIC and related formats, bytes 4 to 7 name the type of the first box.
      if (bytes.toString('latin1', 4, 8) !== 'ftyp')
        throw new Decline(422, say('转换不了这张图片', 'This picture can’t be converted'))
      const picture = png(640, 480, (_, y) => (y < 0.6 ? sky! : ground!))
      return { dataBase64: picture.toString('base64') }
    },
  ),
}
