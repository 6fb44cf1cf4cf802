const resetEvent = 'remote-ime-reset'
const finishEvent = 'remote-ime-finish'

/** Spread over a text field whose typing goes to the controlled computer. */
export const remoteFieldMark = { 'data-remote-ime': 'true' } as const

const selector = '[data-remote-ime="true"]'

const isRemoteField = (target: EventTarget | null): target is HTMLElement =>
  target instanceof HTMLElement && target.matches(selector)

export const focusedRemoteField = () =>
  isRemoteField(document.activeElement) ? document.activeElement : undefined

/** Drops what is half typed in it. */
export const resetRemoteField = (field: HTMLElement) => field.dispatchEvent(new Event(resetEvent))

export const onRemoteFieldReset = (field: HTMLElement, reset: () => void, signal: AbortSignal) =>
  field.addEventListener(resetEvent, reset, { signal })

/** Sends what is half typed in it, as it stands, before it drops that. */
export const finishRemoteField = (field: HTMLElement) => field.dispatchEvent(new Event(finishEvent))

export const onRemoteFieldFinish = (field: HTMLElement, finish: () => void, signal: AbortSignal) =>
  field.addEventListener(finishEvent, finish, { signal })

/**
 * Brings up the phone's keyboard, which phones allow only within a tap: whatever shows the field has to be drawn by
 * then.
 */
export const focusRemoteField = (within: ParentNode) =>
  within.querySelector<HTMLElement>(selector)?.focus({ preventScroll: true })
