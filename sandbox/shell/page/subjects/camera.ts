/*
 * Plays the system's camera with a painted scene and a dialog. `getPhoto` paints the picture, asks
 * what to do with it, and returns it or refuses. On Android there is a third way: the photo goes
 * to session storage and the page reloads. The plug-in then finds it when it is set up again, and
 * emits it as a restored result.
 */
import { count, flag, object, oneOf, optional } from '../../../core/shape.ts'
import { toBase64 } from '../bytes.ts'
import type { Subject } from '../Phone.ts'
import { method, Refusal } from '../plugin.ts'

const endsApp = 'Take it, while the phone ends the app'
const shelf = 'played-phone-restored-photo'

/**
 * The system's camera: it shows what it sees and takes one photo. With "camera=denied" the app may not use it. Android may
 * end the app meanwhile, and hands the photo to the next start.
 */
export const camera: Subject = (phone) => {
  const restored = sessionStorage.getItem(shelf)
  // Taken off the shelf at once, so that another reload doesn't deliver the same photo again.
  sessionStorage.removeItem(shelf)
  // Has the form of a late answer to `getPhoto`, held by its name until the app listens for it.
  if (restored)
    phone.emitOnceHeard('App', 'appRestoredResult', {
      pluginId: 'Camera',
      methodName: 'getPhoto',
      success: true,
      data: JSON.parse(restored),
    })
  const buttons = ['Use this photo', ...(phone.platform === 'android' ? [endsApp] : []), 'Cancel']
  return {
    Camera: {
      getPhoto: method(
        object({
          quality: count,
          width: optional(count),
          height: optional(count),
          correctOrientation: optional(flag),
          resultType: oneOf('base64'),
          source: oneOf('CAMERA'),
        }),
        async ({ quality, width = 4000, height = 3000 }) => {
          if (phone.option('camera') === 'denied') throw new Refusal('User denied access to camera')
          // The request gives quality in percent, the canvas wants a fraction: 80 becomes 0.8.
          const picture = await scene(width, height, quality / 100)
          const answer = await phone.ask({ title: 'Camera', picture, buttons })
          const photo = { base64String: await toBase64(picture), format: 'jpeg' }
          if (answer === endsApp) {
            // Must be stored before the reload, which discards everything else the page holds.
            sessionStorage.setItem(shelf, JSON.stringify(photo))
            location.reload()
            // Never settles, so the app sees neither a photo nor an error in the moment before the
            // page goes.
            return new Promise(() => {})
          }
          // Whatever else comes back from the dialog counts as cancelled.
          if (answer !== 'Use this photo') throw new Refusal('User cancelled photos app')
          return photo
        },
      ),
    },
  }
}

async function scene(width: number, height: number, quality: number) {
  const canvas = new OffscreenCanvas(width, height)
  const paint = canvas.getContext('2d')!
  const sky = paint.createLinearGradient(0, 0, 0, height)
  sky.addColorStop(0, '#8ec5ff')
  sky.addColorStop(1, '#ffe3c2')
  paint.fillStyle = sky
  paint.fillRect(0, 0, width, height)
  paint.fillStyle = '#3f6d4e'
  paint.beginPath()
  // The centre lies on the lower edge, so only the upper half shows, as a hill of 40% of the
  // height.
  paint.ellipse(width * 0.35, height, width * 0.6, height * 0.4, 0, 0, 2 * Math.PI)
  paint.fill()
  paint.fillStyle = '#1d2a33'
  paint.font = `${height / 12}px system-ui`
  paint.fillText(new Date().toLocaleTimeString('en-GB'), width * 0.06, height * 0.14)
  return canvas.convertToBlob({ type: 'image/jpeg', quality })
}
