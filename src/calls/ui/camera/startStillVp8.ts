/*
 * Sends VP8 without a video encoder: a timer draws the hidden video onto a canvas, has a WebP made
 * of it and sends the key frame inside. A picture that fails ends the whole run through `onStop`,
 * whereas a video that won't play rejects the start.
 */
import { callVp8 } from '#platform/plugins/callVp8.ts'
import { errorMessage } from '#relay/errors.ts'
import type { CallVideoCapability, StartEncoder } from './callCamera.ts'
import { hiddenVideo, PictureCanvas } from './pictures.ts'
import { vp8KeyframeFromWebp } from './vp8Keyframe.ts'

type Fallback = NonNullable<CallVideoCapability['fallback']>

const fastestFps = 2
const jpegQuality = 0.72
const webpQuality = 0.46

/** Each picture as a WebP: an iPhone's app makes it of a JPEG, other platforms' canvases do it themselves. */
async function webpOf(canvas: PictureCanvas, fallback: Fallback) {
  if (fallback === 'canvas') return canvas.export('image/webp', webpQuality)
  const jpeg = canvas.export('image/jpeg', jpegQuality)
  return jpeg && (await callVp8()?.encode({ jpeg }))?.webp
}

/** VP8 for platforms without an encoder: a key frame, made of a still picture, twice a second at most. */
export const startStillVp8 =
  (fallback: Fallback): StartEncoder =>
  async (stream, config, { send, onStop }) => {
    const canvas = new PictureCanvas(config)
    const { video, remove } = hiddenVideo(stream)
    let timer: ReturnType<typeof setInterval> | undefined
    let isOver = false
    const stop = () => {
      isOver = true
      clearInterval(timer)
      remove()
    }
    let isBusy = false
    const take = async () => {
      const { videoWidth: width, videoHeight: height, readyState } = video
      const isLive = stream.getVideoTracks()[0]?.readyState === 'live'
      // Making a WebP can outlast the interval; a tick that meets one in progress is skipped, not
      // queued.
      if (isBusy || !isLive || !width || !height || readyState < video.HAVE_CURRENT_DATA) return
      isBusy = true
      try {
        if (!canvas.draw(video, { width, height })) throw new Error('Canvas unavailable')
        const keyframe = vp8KeyframeFromWebp((await webpOf(canvas, fallback)) ?? '')
        // The call may have been stopped while the WebP was being made.
        if (!isOver) send(true, keyframe)
      } catch (error) {
        if (isOver) return
        stop()
        onStop(errorMessage(error))
      } finally {
        isBusy = false
      }
    }
    try {
      await video.play()
    } catch (error) {
      stop()
      throw error
    }
    // A config of 10 fps is held to 2, one picture every 500 ms; at 1 fps it is every 1000 ms.
    timer = setInterval(() => void take(), 1000 / Math.min(fastestFps, config.fps))
    return stop
  }
