import { hiddenVideo } from './pictures.ts'

/** One picture of the camera, there until the listener returns. */
export interface CameraFrame {
  image: VideoFrame | HTMLVideoElement
  width: number
  height: number
  /** In µs, from any beginning. */
  timestamp: number
}

type Listener = (frame: CameraFrame) => void

interface TrackProcessor {
  readable: ReadableStream<VideoFrame>
}

declare global {
  var MediaStreamTrackProcessor:
    | (new (options: {
        track: MediaStreamTrack
        maxBufferSize: number
      }) => TrackProcessor)
    | undefined
}

/** Hands over the camera's pictures as they come; the answer ends that. */
export function watchFrames(track: MediaStreamTrack, fps: number, onFrame: Listener, onEnd: () => void) {
  return globalThis.MediaStreamTrackProcessor
    ? processedFrames(track, onFrame, onEnd)
    : playedFrames(track, fps, onFrame)
}

function processedFrames(track: MediaStreamTrack, onFrame: Listener, onEnd: () => void) {
  const { readable } = new MediaStreamTrackProcessor!({ track, maxBufferSize: 1 })
  const reader = readable.getReader()
  let isOver = false
  const read = async () => {
    while (!isOver) {
      const { done, value: frame } = await reader.read()
      if (!frame) return done && !isOver && onEnd()
      // The camera has few of them and stands still when one isn't given back.
      try {
        const { displayWidth: width, displayHeight: height, timestamp } = frame
        if (!isOver) onFrame({ image: frame, width, height, timestamp })
      } finally {
        frame.close()
      }
    }
  }
  read().catch(() => !isOver && onEnd())
  return () => {
    isOver = true
    reader.cancel().catch(() => {})
  }
}

/** For platforms that only show a camera: looks at each picture that is drawn. */
function playedFrames(track: MediaStreamTrack, fps: number, onFrame: Listener) {
  const { video, remove } = hiddenVideo(new MediaStream([track]))
  const look = () => {
    const { videoWidth: width, videoHeight: height } = video
    onFrame({ image: video, width, height, timestamp: performance.now() * 1000 })
  }
  let stop: () => void
  if ('requestVideoFrameCallback' in video) {
    const next = () => {
      const id = video.requestVideoFrameCallback(() => {
        next()
        look()
      })
      stop = () => video.cancelVideoFrameCallback(id)
    }
    next()
  } else {
    const timer = setInterval(look, 1000 / fps)
    stop = () => clearInterval(timer)
  }
  video.play().catch(() => {})
  return () => {
    stop()
    remove()
  }
}
