import { normalizeVerificationCode, verificationCodeLength } from '#shared/account/verificationCode.ts'

const lonelyCode = new RegExp(`(?:^|\\D)(\\d{${verificationCodeLength}})(?!\\d)`)

/** What the code field shows after an edit. Of a whole message pasted into it, the code stays. */
export function codeAfterEdit(input: string, previous: string): string {
  const message = /[^\d\s]/.test(input) ? lonelyCode.exec(input)?.[1] : undefined
  return message ?? normalizeVerificationCode(input, previous)
}
