/**
 * Writes amounts of money in Chinese financial capitals. `rmbUppercase` checks the text and turns
 * it into whole fen, `capitalsWhole` cuts the yuan into groups of four digits from the right, and
 * `capitalsGroup` writes each group before its unit is added.
 */
const capitalDigits = '零壹贰叁肆伍陆柒捌玖'
const places = ['仟', '佰', '拾', '']

/** Four digits of an amount in the characters that financial papers use. */
export function capitalsGroup(value: number): string {
  const digits = String(value).padStart(4, '0')
  let text = ''
  let hasGap = false
  for (const [at, place] of places.entries()) {
    const digit = Number(digits[at])
    if (digit === 0) {
      // Zeros in a row leave one 零, and only if a digit follows: 1001 gives 壹仟零壹, 1100 gives 壹仟壹佰.
      hasGap = text !== ''
      continue
    }
    text += (hasGap ? '零' : '') + capitalDigits[digit] + place
    hasGap = false
  }
  return text
}

const groupUnits = ['', '万', '亿', '万亿']
const safeFen = BigInt(Number.MAX_SAFE_INTEGER)

/** Whole yuan, below ten quadrillions. */
function capitalsWhole(yuan: bigint): string {
  const digits = String(yuan)
  const groups = digits.padStart(Math.ceil(digits.length / 4) * 4, '0').match(/\d{4}/g) ?? []
  let text = ''
  let hasGap = false
  for (const [at, digits] of groups.entries()) {
    const group = Number(digits)
    if (group === 0) {
      hasGap = text !== ''
      continue
    }
    // A group below 1000 has lost its leading zeros, so 20005 needs the 零 in 贰万零伍.
    if (text && (hasGap || group < 1000)) text += '零'
    text += capitalsGroup(group) + groupUnits[groups.length - 1 - at]
    hasGap = false
  }
  return text
}

/** An amount in the characters of financial papers; empty for one that can't be written so. */
export function rmbUppercase(value: unknown): string {
  const text = typeof value === 'string' || typeof value === 'number' ? String(value).trim() : ''
  const [, sign, whole, fraction = ''] = /^(-?)(\d+)(?:\.(\d{1,2}))?$/.exec(text) ?? []
  if (whole === undefined || text.length > 32) return ''
  const total = BigInt(whole + fraction.padEnd(2, '0'))
  // The limit leaves at most 14 digits of yuan, thus four groups, as many as there are units.
  if (total > safeFen) return ''
  const [jiao, fen] = [Number((total / 10n) % 10n), Number(total % 10n)]
  const tail =
    jiao || fen ? (jiao ? `${capitalDigits[jiao]}角` : '零') + (fen ? `${capitalDigits[fen]}分` : '') : '整'
  return `人民币${sign && total ? '负' : ''}${capitalsWhole(total / 100n) || '零'}元${tail}`
}
