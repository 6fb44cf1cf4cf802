/*
 * Recognises a relay's demand for a bound phone number and spreads it as an app event. The
 * reporting side also returns the demand, so that its caller can show the message; the listening
 * side passes on events with the matching code. Without a window no event is sent or heard.
 */
import {
  type PhoneBindingRequired,
  parsePhoneBindingError,
  phoneBindingRequiredCode,
} from '#shared/account/refusals.ts'
import { type AppEvents, emit, listen } from '#shared/events.ts'
import { errorMessage } from '../errors.ts'

const eventName = 'tovra:identity-required'

type IdentityRequired = AppEvents[typeof eventName]

/** Recognises the relay's demand that a phone number be bound first, and tells the whole app. */
export function reportIdentityRequired(
  status: number,
  body: unknown,
  source: IdentityRequired['source'],
): PhoneBindingRequired | undefined {
  const required = parsePhoneBindingError(status, body)
  if (!required || !globalThis.window) return required
  const { code, message, action } = required
  try {
    emit(eventName, { code, message, action, source })
  } catch (error) {
    // A failed dispatch is just logged, so the caller still gets the demand.
    console.warn(`[identity] ${eventName} 派发失败:${errorMessage(error)}`)
  }
  return required
}

export function onIdentityRequired(handler: (detail: IdentityRequired) => void): () => void {
  if (!globalThis.window) return () => {}
  return listen(eventName, (detail) => {
    if (detail?.code === phoneBindingRequiredCode) handler(detail)
  })
}
