import { tr } from '#i18n/locale.ts'

const refused = '没给麦克风权限 —— 到系统设置里允许 Pemberlo 用麦克风,再打一次'
const missing = '这台设备上找不到麦克风'
const taken = '麦克风被别的应用占着,先关掉它再打'

const reasons: Record<string, string> = {
  NotAllowedError: refused,
  SecurityError: refused,
  NotFoundError: missing,
  OverconstrainedError: missing,
  // Without a secure connection the page has no microphone at all.
  TypeError: missing,
  NotReadableError: taken,
  AbortError: taken,
}

/** Says for the user why the browser opens no microphone; the same errors mean something else in any other place. */
export function microphoneRefusal(error: unknown): unknown {
  const reason = error instanceof Error && reasons[error.name]
  return reason ? new Error(tr(reason), { cause: error }) : error
}

/** Why a call can't hear the user. */
export function callMicrophoneError(error: unknown, otherwise: string): Error {
  const message = error instanceof Error ? error.message : ''
  const reason = /permission denied/i.test(message) ? refused : message || otherwise
  return new Error(tr(reason), { cause: error })
}
