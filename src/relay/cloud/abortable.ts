/** Resolves after the delay, or fails with the signal's reason as soon as it aborts. */
export function abortableDelay(signal: AbortSignal, ms = 400): Promise<void> {
  return new Promise((resolve, reject) => {
    if (signal.aborted) return reject(signal.reason)
    const stop = () => {
      clearTimeout(timer)
      reject(signal.reason)
    }
    const timer = setTimeout(() => {
      signal.removeEventListener('abort', stop)
      resolve()
    }, ms)
    signal.addEventListener('abort', stop, { once: true })
  })
}

/** A controller that aborts with the first of the signals and its reason; `release` lets go of them. */
export function followSignals(...signals: (AbortSignal | undefined)[]) {
  const controller = new AbortController()
  const released = new AbortController()
  for (const signal of signals) {
    if (!signal) continue
    if (signal.aborted) controller.abort(signal.reason)
    else signal.addEventListener('abort', () => controller.abort(signal.reason), { signal: released.signal })
  }
  return { signal: controller.signal, release: () => released.abort() }
}
