import { isUnknownMethodError } from '#relay/errors.ts'
import { filledText, isRecord } from '#shared/records.ts'
import type { BrowserViewerScope, BrowserViewerState } from './viewerRecords.ts'

export type Command = (method: string, params: object) => Promise<unknown>

/** The computer understood a command and says no; the message is its code. */
export class BrowserViewerError extends Error {
  override readonly name = 'BrowserViewerError'
}

/** The browser is no longer this phone's to look at. */
export const isEndCode = (code: string | undefined) => code === 'lease_expired' || code === 'viewer_closed'

/** The browser did nothing with an input. */
export const refusals: ReadonlySet<string> = new Set([
  'stale_frame',
  'stale_gesture',
  'gesture_active',
  'focus_changed',
  'document_changed',
  'invalid_input',
  'unsupported_input',
  'invalid_tab',
  'tab_limit',
  'watching',
  'already_claimed',
  'browser_unavailable',
  'capture_failed',
  'completion_pending',
  'stop_failed',
])

export const isAnswered = (error: unknown, code: string) =>
  error instanceof BrowserViewerError && error.message === code

/** What went wrong, as a code of the computer's or "connection". */
export const codeOf = (error: unknown) => {
  if (error instanceof BrowserViewerError) return error.message
  return isUnknownMethodError(error) ? 'unsupported_method' : 'connection'
}

/** The names under which the computer knows who looks at what. */
export const namedIn = (scope: BrowserViewerScope, state: BrowserViewerState | undefined) => {
  if (!state) return scope
  const { viewerId, leaseId, generation } = state
  return { ...scope, viewerId, leaseId, generation }
}

/** Fails with a `BrowserViewerError` when the computer says no. */
export async function ask(command: Command, name: string, params: object) {
  const reply = await command(`browser.viewer.${name}`, params)
  if (!isRecord(reply)) throw new Error('no answer of this kind is known')
  if (reply.ok !== true) throw new BrowserViewerError(filledText(reply.code) ?? 'connection')
  return reply
}
