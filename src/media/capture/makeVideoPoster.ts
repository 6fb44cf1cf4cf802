import { inTime, systemClock } from '#platform/clock.ts'
import { fitMediaBox } from '../cards/mediaBox.ts'
import { drawPicture } from './drawPicture.ts'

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

const posterJpegQuality = 0.72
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
  const { width, height } = sizeOf(video)
  const seconds = Number.isFinite(video.duration) && video.duration > 0 ? video.duration : 0
  if (!width || !height) return undefined
  const first = await frameAt(Math.min(1, seconds / 10) || 0.3)
  const isBlank = seconds > 0 && first.bytes.size < blankBytesPerPixel * first.side
  const { bytes } = isBlank ? await frameAt(Math.min(seconds * 0.35, seconds - 0.1)) : first
  return { bytes, durationMs: Math.round(seconds * 1000), width, height }
}

async function drawFrame(video: HTMLVideoElement) {
  const { width, height } = fitMediaBox(sizeOf(video), posterSide, posterSide)!
  const size = { width: Math.max(1, width), height: Math.max(1, height) }
  return { bytes: await drawPicture(video, size, posterJpegQuality), side: Math.max(size.width, size.height) }
}

const sizeOf = ({ videoWidth: width, videoHeight: height }: HTMLVideoElement) => ({ width, height })
