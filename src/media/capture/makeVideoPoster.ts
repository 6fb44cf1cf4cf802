import { inTime, systemClock } from '#platform/clock.ts'
import { fitMediaBox } from '../cards/mediaBox.ts'

/** A picture out of a video. */
export interface VideoPoster {
  /** A JPEG. */
  bytes: Blob
  /** 0 when nobody knows. */
  durationMs: number
  /** Of the video itself. */
  width: number
  height: number
}

export const posterJpegQuality = 0.72
const posterSide = 720
/** A frame this small, for each px of its longer side, shows nothing: many videos begin black. */
const blankBytesPerPixel = 4096 / 320
const timeoutMs = 6000

/** Takes a frame out of a video, out of its middle if it begins black. It never fails, nor takes long. */
export async function makeVideoPoster(source: Blob | string): Promise<VideoPoster | undefined> {
  const video = document.createElement('video')
  const url = typeof source === 'string' ? source : URL.createObjectURL(source)
  Object.assign(video, { muted: true, playsInline: true, preload: 'auto' })
  if (/^https?:/i.test(url)) video.crossOrigin = 'anonymous'
  const ended = new AbortController()
  try {
    return await inTime(systemClock, timeoutMs, takePoster(video, url, ended.signal), undefined)
  } catch {
    return undefined
  } finally {
    ended.abort()
    video.removeAttribute('src')
    video.load()
    if (source instanceof Blob) URL.revokeObjectURL(url)
  }
}

async function takePoster(video: HTMLVideoElement, url: string, signal: AbortSignal) {
  const happens = (event: string) =>
    new Promise<void>((resolve, reject) => {
      video.addEventListener(event, () => resolve(), { once: true, signal })
      video.addEventListener('error', reject, { once: true, signal })
    })
  const frameAt = async (seconds: number) => {
    const found = happens('seeked')
    video.currentTime = seconds
    await found
    return drawFrame(video)
  }

  const ready = happens('loadedmetadata')
  video.src = url
  await ready
  const { videoWidth: width, videoHeight: height } = video
  const seconds = Number.isFinite(video.duration) && video.duration > 0 ? video.duration : 0
  if (!width || !height) return undefined
  const first = await frameAt(Math.min(1, seconds / 10) || 0.3)
  const isBlank = seconds > 0 && first.bytes.size < blankBytesPerPixel * first.side
  const { bytes } = isBlank ? await frameAt(Math.min(seconds * 0.35, seconds - 0.1)) : first
  return { bytes, durationMs: seconds * 1000, width, height }
}

async function drawFrame(video: HTMLVideoElement) {
  const size = fitMediaBox({ width: video.videoWidth, height: video.videoHeight }, posterSide, posterSide)!
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, size.width)
  canvas.height = Math.max(1, size.height)
  canvas.getContext('2d')!.drawImage(video, 0, 0, canvas.width, canvas.height)
  const side = Math.max(canvas.width, canvas.height)
  const bytes = await new Promise<Blob>((resolve, reject) =>
    canvas.toBlob(
      (blob) => (blob ? resolve(blob) : reject(new Error('no picture'))),
      'image/jpeg',
      posterJpegQuality,
    ),
  )
  return { bytes, side }
}
