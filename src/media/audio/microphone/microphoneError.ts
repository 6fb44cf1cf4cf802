import { tr } from '#i18n/locale.ts'

const nameOf = (error: unknown) => (error instanceof Error ? error.name : '')

/** Why the microphone didn't open, for the user; what has no words here keeps those of the platform. */
export function microphoneError(error: unknown): Error {
  if (nameOf(error) === 'NotAllowedError') return new Error(tr('拿不到麦克风权限'), { cause: error })
  // Another app has it, or there is none; without a secure connection the page has none at all.
  if (['NotFoundError', 'NotReadableError'].includes(nameOf(error)) || error instanceof TypeError)
    return new Error(tr('无法访问麦克风'), { cause: error })
  return error instanceof Error ? error : new Error(String(error))
}
