/*
 * Turns a live camera track into encoded pictures handed to `send`. Each frame from `watchFrames`
 * goes through `take`, which drops those that come too early or find the encoder busy, and then to
 * a JPEG canvas or the platform's `VideoEncoder`. The `ended` controller ties the lifetimes
 * together: a stop or a failure aborts it, which closes the encoder and ends the watching.
 */
import { fillPlaceholders, tr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'
import type { CallVideoConfig, EncoderEvents, StartEncoder } from './callCamera.ts'
import { type CameraFrame, watchFrames } from './cameraFrames.ts'
import { encoderConfigFor, fastestFps, isSide } from './encoderConfig.ts'
import { hasShapeOf, PictureCanvas } from './pictures.ts'

const trackEnded = '所选视频来源已结束'
const jpegQuality = 0.76
const keyframeEveryUs = 2_000_000
const longestQueue = 2

const cannotEncode = (codec: string) =>
  new Error(fillPlaceholders(tr('此设备无法按通话参数编码 {codec} 视频'), { codec }))

interface Encoder {
  /** Whether it takes one more picture now. */
  isReady(): boolean
  encode(frame: CameraFrame): void
  close(): void
}

/** Sends a camera's pictures as the service wants to get them, and rather none than a late one. */
export const startFrameEncoder: StartEncoder = async (stream, config, events) => {
  const [track] = stream.getVideoTracks()
  const isLive = () => track?.readyState === 'live'
  if (!track || !isLive()) throw new Error(trackEnded)

  const ended = new AbortController()
  const fail = (message: string) => {
    // Several sources can report the same end, such as the track's event and the frame reader. The
    // first one wins, and after the caller's own stop `onStop` stays silent.
    if (ended.signal.aborted) return
    ended.abort()
    events.onStop(message)
  }
  const encoder =
    config.codec === 'jpeg' ? jpegEncoder(config, events) : await videoEncoder(config, events, fail)
  ended.signal.addEventListener('abort', () => encoder.close())
  // The camera may have gone while the encoder was being set up. Aborting first closes that
  // encoder; the caller learns of it by the rejection, not by `onStop`.
  if (!isLive()) {
    ended.abort()
    throw new Error(trackEnded)
  }

  let nextAt = 0
  const take = (frame: CameraFrame) => {
    if (ended.signal.aborted || !frame.width || !frame.height || frame.timestamp < nextAt) return
    // `nextAt` isn't moved here, so the very next frame gets a try once the encoder is free.
    if (!encoder.isReady()) return
    // In µs, with 1 to spare for rounded timestamps: at 30 fps the step is 33,332.3, so a frame at
    // 33,333 still counts after one at 0.
    nextAt = frame.timestamp + 1_000_000 / config.fps - 1
    try {
      encoder.encode(frame)
    } catch (error) {
      fail(errorMessage(error))
    }
  }
  const onEnd = () => fail(trackEnded)
  track.addEventListener('ended', onEnd, { signal: ended.signal })
  const unwatch = watchFrames(track, config.fps, take, onEnd)
  ended.signal.addEventListener('abort', unwatch)
  return () => ended.abort()
}

/** Draws a picture in the size of the call. */
function fitted(frame: CameraFrame, canvas: PictureCanvas) {
  if (!canvas.draw(frame.image, frame)) throw new Error('此设备无法调整视频画幅')
  return canvas
}

function jpegEncoder(config: CallVideoConfig, { send }: EncoderEvents): Encoder {
  const { codec, width, height, fps } = config
  if (!isSide(width) || !isSide(height) || !(fps > 0 && fps <= fastestFps.jpeg)) throw cannotEncode(codec)
  const canvas = new PictureCanvas(config)
  let sentAt = Number.NEGATIVE_INFINITY
  return {
    isReady: () => performance.now() - sentAt >= 1000 / fps,
    encode(frame) {
      const picture = fitted(frame, canvas).export('image/jpeg', jpegQuality)
      if (!picture) throw cannotEncode(codec)
      sentAt = performance.now()
      send(true, picture)
    },
    close: () => {},
  }
}

async function videoEncoder(
  config: CallVideoConfig,
  { send }: EncoderEvents,
  fail: (message: string) => void,
): Promise<Encoder> {
  const settings = await encoderConfigFor(config)
  if (!settings) throw cannotEncode(config.codec)
  const encoder = new VideoEncoder({
    output: (chunk) => {
      const bytes = new Uint8Array(chunk.byteLength)
      chunk.copyTo(bytes)
      send(chunk.type === 'key', bytesToBase64(bytes))
    },
    error: ({ message }) => fail(message),
  })
  encoder.configure(settings)
  let canvas: PictureCanvas | undefined
  let keyAt = Number.NEGATIVE_INFINITY
  return {
    isReady() {
      const isFree = encoder.encodeQueueSize < longestQueue
      // The picture after one that was left out stands for itself.
      if (!isFree) keyAt = Number.NEGATIVE_INFINITY
      return isFree
    },
    encode(frame) {
      const { timestamp } = frame
      // The first frame is a key frame because `keyAt` starts at minus infinity; after a key at 0,
      // the next is due from 2,000,000 µs on.
      const keyFrame = timestamp - keyAt >= keyframeEveryUs
      if (keyFrame) keyAt = timestamp
      let image: CanvasImageSource = frame.image
      // 640×480 for a call of 320×240 has the same shape (640 × 240 = 480 × 320) and skips the
      // canvas; 640×360 gets black bars.
      if (!hasShapeOf(frame, config)) {
        canvas ??= new PictureCanvas(config)
        image = fitted(frame, canvas).canvas
      }
      const picture = new VideoFrame(image, { timestamp })
      try {
        encoder.encode(picture, { keyFrame })
      } finally {
        // `encode` keeps its own reference to the picture, so this one can be released at once,
        // also when encoding throws.
        picture.close()
      }
    },
    // After an error the platform has already closed the encoder, and closing it again would
    // throw.
    close: () => encoder.state !== 'closed' && encoder.close(),
  }
}
