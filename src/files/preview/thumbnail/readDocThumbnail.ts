/*
 * Starts a worker for one file, chosen by its name, and settles with whatever comes first: its
 * answer, an error, an abort or the end of 5 seconds. Each of them goes through end, which stops
 * the worker and takes the timer and the abort listener away.
 */
import { type Clock, systemClock } from '#platform/clock.ts'
import { isHtmlName } from '#shared/files/filePreview.ts'
import type { DocThumbnail, DocThumbnailRequest } from './messages.ts'

type Helper = Pick<Worker, 'postMessage' | 'terminate' | 'onmessage' | 'onmessageerror' | 'onerror'>

const startWorker = (name: string): Helper =>
  isHtmlName(name)
    ? new Worker(new URL('./staticPageWorker.ts', import.meta.url), { type: 'module' })
    : new Worker(new URL('./docThumbnailWorker.ts', import.meta.url), { type: 'module' })

const patienceMs = 5000

/** Has a worker of its own look at a file, which it hands over; nothing when that fails or takes too long. */
export function readDocThumbnail(
  request: DocThumbnailRequest,
  signal: AbortSignal,
  clock: Clock = systemClock,
  start = startWorker,
): Promise<DocThumbnail | undefined> {
  const worker = start(request.name)
  return new Promise((resolve) => {
    const end = (thumbnail?: DocThumbnail) => {
      stopWaiting()
      signal.removeEventListener('abort', giveUp)
      worker.terminate()
      resolve(thumbnail)
    }
    const giveUp = () => end()
    const stopWaiting = clock.after(patienceMs, giveUp)
    signal.addEventListener('abort', giveUp)
    worker.onerror = worker.onmessageerror = giveUp
    worker.onmessage = ({ data }: MessageEvent<DocThumbnail | undefined>) => end(data)
    // The buffer is moved, not copied, so the caller's bytes are empty from here on.
    worker.postMessage(request, [request.bytes.buffer])
  })
}
