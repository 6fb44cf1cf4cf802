/*
 * Passes a reply on while a timer watches for silence. The timer starts with the request and again
 * with each part; when it fires, or the caller aborts, `end` stops both the request and the body.
 */
import { type Clock, systemClock } from '#platform/clock.ts'

/** Fetches a file of any size: only a line that stands still for so long runs out of time. */
export async function fetchPatiently(
  url: string,
  { signal, ...init }: RequestInit,
  stillMs: number,
  clock: Pick<Clock, 'after'> = systemClock,
): Promise<Response> {
  const ending = new AbortController()
  let disarm = () => {}
  let rest: TransformStreamDefaultController<Uint8Array> | undefined
  const end = (reason: unknown) => {
    disarm()
    // Once the reply is here, this makes whoever reads the body fail with the same reason.
    rest?.error(reason)
    ending.abort(reason)
  }
  const heard = () => {
    disarm()
    disarm = clock.after(stillMs, () => end(new DOMException('The operation timed out.', 'TimeoutError')))
  }
  signal?.throwIfAborted()
  signal?.addEventListener('abort', () => end(signal.reason), { once: true })
  heard()
  const reply = await fetch(url, { ...init, signal: ending.signal }).catch((error: unknown) => {
    disarm()
    throw error
  })
  const parts = new TransformStream<Uint8Array, Uint8Array>({
    start: (controller) => {
      rest = controller
    },
    transform(part, controller) {
      heard()
      controller.enqueue(part)
    },
    flush: () => disarm(),
  })
  // Without a body `flush` never runs, so the timer is stopped here.
  if (!reply.body) disarm()
  return new Response(reply.body?.pipeThrough(parts), reply)
}
