/*
 * Reads and answers what a phone signals about a live picture. The action picks the shape that the
 * signal must have, and answerVideo keeps one current video on the shower: a start replaces it,
 * while heartbeat and stop have to name its stream.
 */
import { object, oneOf, type Reader, record, text } from '../../../core/shape.ts'
import { BrowserVideo, type Look } from './BrowserVideo.ts'

const signals = {
  ice: object({ action: oneOf('ice') }),
  start: object({ action: oneOf('start'), offer: object({ type: oneOf('offer'), sdp: text }) }),
  heartbeat: object({ action: oneOf('heartbeat'), streamId: text }),
  stop: object({ action: oneOf('stop'), streamId: text }),
}

type VideoSignal = ReturnType<(typeof signals)[keyof typeof signals]>

export const videoSignal: Reader<VideoSignal> = (value, name) =>
  signals[oneOf('ice', 'start', 'heartbeat', 'stop')(record(value, name).action, `${name}.action`)](
    value,
    name,
  )

/** Whoever has a browser to show. */
interface Shower {
  video?: BrowserVideo | undefined
  look: () => Look
}

/** Answers what a phone says about the live picture of a browser. */
export async function answerVideo(shower: Shower, signal: VideoSignal, fault: (what: string) => void) {
  if (signal.action === 'ice') return { ok: true, video: { iceServers: [] } }
  if (signal.action === 'start') {
    shower.video?.end()
    const video = new BrowserVideo(shower.look, fault)
    // Stored before the wait below, so that another start in the meantime finds this video and
    // ends it.
    shower.video = video
    const answer = await video.answer(signal.offer.sdp)
    return { ok: true, video: { answer, streamId: video.id } }
  }
  // An id from before the latest start no longer matches. Without a video the left side is
  // undefined, which equals no text.
  if (shower.video?.id !== signal.streamId) return { ok: false, code: 'stream_closed' }
  if (signal.action === 'stop') {
    shower.video.end()
    shower.video = undefined
  }
  return { ok: true }
}
