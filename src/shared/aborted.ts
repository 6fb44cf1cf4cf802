/** Tells that a transfer stopped because the user wanted it to; nobody is told of it. */
export const abortError = () => new DOMException('Aborted', 'AbortError')

export const isAbortError = (error: unknown) => error instanceof Error && error.name === 'AbortError'

export function stopIfAborted(shouldAbort?: () => boolean) {
  if (shouldAbort?.()) throw abortError()
}
