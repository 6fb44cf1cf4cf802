import type { Clock } from '#platform/clock.ts'

/** Runs a request that is given up when its time is over; it then fails with the platform's "TimeoutError". */
export async function timedRequest<T>(
  clock: Clock,
  limitMs: number,
  request: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  const timeout = new AbortController()
  const { signal } = timeout
  const disarm = clock.after(limitMs, () =>
    timeout.abort(new DOMException('The operation timed out.', 'TimeoutError')),
  )
  try {
    return await request(signal)
  } catch (error) {
    throw signal.aborted ? signal.reason : error
  } finally {
    disarm()
  }
}

export const isTimeout = (error: unknown) => error instanceof DOMException && error.name === 'TimeoutError'
