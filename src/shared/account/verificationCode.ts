/** Digits of a code sent by SMS. */
export const verificationCodeLength = 6

const digitsOf = (text: string) =>
  text.replace(/[０-９]/g, (digit) => String(digit.charCodeAt(0) - 0xff10)).replace(/\D/g, '')

/** What a code field shows after an edit. A code that was pasted beside the previous one replaces it. */
export function normalizeVerificationCode(
  input: string,
  previous = '',
  length = verificationCodeLength,
): string {
  const n = Math.max(1, Math.trunc(length))
  const digits = digitsOf(input)
  if (digits.length <= n) return digits

  const before = digitsOf(previous).slice(0, n)
  if (before.length === n) {
    const pasted = digits.startsWith(before)
      ? digits.slice(n)
      : digits.endsWith(before) && digits.slice(0, -n)
    if (pasted !== false) return pasted.length === n ? pasted : before
  } else if (before && digits.startsWith(before)) {
    const pasted = digits.slice(before.length)
    const code = pasted.slice(0, n)
    const isRepeated = pasted.length > n && code.startsWith(pasted.slice(n, 2 * n))
    if (pasted.length === n || isRepeated) return code
  }
  return digits.slice(0, n)
}
