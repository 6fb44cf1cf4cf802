const number = /^([+-]?)(\d*)(?:\.(\d*))?$/
const power = /^([+-]?(?:\d+(?:\.\d*)?|\.\d+)e[+-]?\d+)$/i
/** As between the cells of a spreadsheet. */
const twoNumbers = /[\d.,]\s+[\d.]/

/**
 * The plain digits of what somebody means who writes a number, be it "1,200", "¥12" or "１２"; nothing for "260 箱", nor
 * for "120 35".
 */
export function writtenDigits(text: string): string | undefined {
  const given = text.normalize('NFKC').replace(/[\p{Sc}\p{Cf}]/gu, ' ')
  if (twoNumbers.test(given)) return undefined
  const plain = given.replace(/\s|,(?=\d{3})/g, '').replace(/^[−–]/, '-')
  if (power.test(plain)) return String(Number(plain))
  const [, sign, whole = '', fraction = ''] = number.exec(plain) ?? []
  if (!whole && !fraction) return undefined
  return `${sign === '-' ? '-' : ''}${whole || '0'}${fraction && `.${fraction}`}`
}

/** A number that was computed, without what binary fractions add to it: 0.1 + 0.2 is 0.3. */
export const computedNumberText = (value: number) =>
  String(Number.isInteger(value) ? value : Number(value.toPrecision(15)))
