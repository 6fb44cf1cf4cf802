import type { Clock } from '#platform/clock.ts'

/**
 * Runs a request that is given up when its time is over, or when nobody wants it any more. In time's name it fails with
 * the platform's "TimeoutError".
 */
export async function timedRequest<T>(
  clock: Clock,
  limitMs: number,
  request: (signal: AbortSignal) => Promise<T>,
  cancelled?: AbortSignal,
): Promise<T> {
  cancelled?.throwIfAborted()
  const ending = new AbortController()
  const { signal } = ending
  const cancel = () => ending.abort(cancelled?.reason)
  cancelled?.addEventListener('abort', cancel)
  const disarm = clock.after(limitMs, () =>
    ending.abort(new DOMException('The operation timed out.', 'TimeoutError')),
  )
  try {
    return await request(signal)
  } catch (error) {
    throw signal.aborted ? signal.reason : error
  } finally {
    disarm()
    cancelled?.removeEventListener('abort', cancel)
  }
}

export const isTimeout = (error: unknown) => error instanceof DOMException && error.name === 'TimeoutError'
