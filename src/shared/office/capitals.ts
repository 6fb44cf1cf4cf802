export const capitalDigits = '零壹贰叁肆伍陆柒捌玖'
const places = ['仟', '佰', '拾', '']

/** Four digits of an amount in the characters that financial papers use. */
export function capitalsGroup(value: number): string {
  const digits = String(value).padStart(4, '0')
  let text = ''
  let hasGap = false
  for (const [at, place] of places.entries()) {
    const digit = Number(digits[at])
    if (digit === 0) {
      hasGap = text !== ''
      continue
    }
    text += (hasGap ? '零' : '') + capitalDigits[digit] + place
    hasGap = false
  }
  return text
}
