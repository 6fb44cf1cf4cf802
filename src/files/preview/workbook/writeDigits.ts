/*
 * Fills the digits of a number into the places of a format, while its other pieces keep their
 * text. `marks` has one letter for each piece, so one index serves `marks`, `pieces` and `shown`
 * alike. Scale, decimals and grouping are read from the marks first; then whole digits are set
 * from right to left, and decimals from left to right.
 */
import { withoutEnding } from '#shared/text/withoutEnding.ts'
import type { FormatPiece } from './readFormat.ts'

/** Half a cent counts as one, though 1.005 is a little less than that in binary. */
function rounded(value: number, decimals: number) {
  // Shifting by the exponent avoids the error of a product: 1.005 becomes 100.5 and rounds to 101,
  // where 1.005 * 100 falls just short.
  const shifted = Number(`${Number(value.toPrecision(15))}e${decimals}`)
  return shifted <= Number.MAX_SAFE_INTEGER ? Number(`${Math.round(shifted)}e-${decimals}`) : value
}

const endingCommas = (places: string) => places.length - withoutEnding(places, ',').length

/** Puts a number that isn't below zero into the places of a format; `0\.0,"万"` has some on both sides of a word. */
export function writeDigits(pieces: readonly FormatPiece[], size: number): string {
  /** One letter for each piece. */
  const marks = pieces.map(({ isMark, text }) => (isMark && '0#?.,%'.includes(text) ? text : ' ')).join('')
  const [whole = '', ...rest] = marks.replace(/[ %]/g, '').split('.')
  const fraction = rest.join('')
  if (!/[0#?]/.test(whole + fraction)) return pieces.map(({ text }) => text).join('')

  const percents = marks.split('%').length - 1
  // Each comma at an end divides by 1000: with `0\.0,"万"`, 123456 becomes 123 and is written as
  // 12.3万.
  const thousands = endingCommas(whole) + endingCommas(fraction)
  const isGrouped = /[0#?],+[0#?]/.test(whole)
  const decimals = fraction.replaceAll(',', '').length
  const value = rounded((size * 100 ** percents) / 1000 ** thousands, decimals)
  const [digits = '', decimalDigits = ''] = value.toFixed(decimals).split('.')

  const isPlace = (at: number) => '0#?'.includes(marks[at]!)
  const shown = pieces.map(({ text }, at) => (isPlace(at) || marks[at] === ',' ? '' : text))
  const point = marks.includes('.') ? marks.indexOf('.') : marks.length
  const places = pieces.map((_, at) => at).filter(isPlace)

  // A lone 0 counts as no digit, so `#` stays empty and `0` writes it.
  let left = digits === '0' ? '' : digits
  let count = 0
  const nextDigit = (place: string) => {
    const digit = left.slice(-1) || (place === '0' ? '0' : '')
    left = left.slice(0, -1)
    const comma = isGrouped && digit && count > 0 && count % 3 === 0 ? ',' : ''
    count++
    return digit + comma
  }
  const wholePlaces = places.filter((at) => at < point)
  for (const at of [...wholePlaces].reverse()) shown[at] = nextDigit(marks[at]!)
  const first = wholePlaces[0] ?? point
  // Digits left over go before the first place, or before the point if there is none.
  while (left) shown[first] = nextDigit('#') + shown[first]

  const needed = withoutEnding(decimalDigits, '0').length
  for (const [place, at] of places.filter((at) => at > point).entries())
    if (place < needed || marks[at] === '0') shown[at] = decimalDigits[place]!
  return shown.join('')
}
