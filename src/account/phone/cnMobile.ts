/** Room for a number with its country code and whatever people put between the digits. */
export const phoneInputMaxLength = 24

/** The 11 digits of a mainland mobile number typed in any usual form. */
export function normalizeCnMobile(text: string): string | undefined {
  const digits = text.replace(/[\s\p{Cf}\p{Pd}]/gu, '').replace(/^(?:\+86|0086|86)(?=1\d{10}$)/, '')
  return /^1\d{10}$/.test(digits) ? digits : undefined
}

/** "138 0000 2468", as people read it; anything else stays as it was typed. */
export const groupedCnMobile = (text: string) =>
  normalizeCnMobile(text)?.replace(/^(...)(....)(....)$/, '$1 $2 $3') ?? text

export const maskedCnMobile = (digits: string) => `${digits.slice(0, 3)}****${digits.slice(-4)}`
