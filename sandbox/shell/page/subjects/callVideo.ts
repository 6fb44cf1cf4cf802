import { object, text } from '../../../core/shape.ts'
import { fromBase64, toBase64 } from '../bytes.ts'
import type { Subject } from '../Phone.ts'
import { method, Refusal } from '../plugin.ts'

/** Makes a lossy WebP, and with it a key frame of VP8, of a picture: an iPhone's page can't. */
export const callVideo: Subject = ({ platform }) => ({
  CallVp8:
    platform === 'ios'
      ? {
          encode: method(object({ jpeg: text }), async ({ jpeg }) => {
            const picture = await createImageBitmap(new Blob([fromBase64(jpeg)], { type: 'image/jpeg' }))
            const canvas = new OffscreenCanvas(picture.width, picture.height)
            const context = canvas.getContext('2d', { alpha: false })
            if (!context) throw new Refusal('No picture can be drawn')
            context.drawImage(picture, 0, 0)
            picture.close()
            return { webp: await toBase64(await canvas.convertToBlob({ type: 'image/webp', quality: 0.46 })) }
          }),
        }
      : undefined,
})
