import { withoutDirectionMarks } from './directionMarks.ts'

const narrow = /[iljtfI.,:;'|!()[\]\-\s]/
const broad = /[A-Z0-9@#%&_]/
const fullWidthRanges = [
  [0x1100, 0x115f],
  [0x2e80, 0xa4cf],
  [0xac00, 0xd7a3],
  [0xf900, 0xfaff],
  [0xfe30, 0xfe4f],
  [0xff00, 0xff60],
  [0xffe0, 0xffe6],
  [0x1f000, 0x10ffff],
] as const

/** Roughly how wide one character is drawn, a small letter being 1. */
export function charDisplayWidth(char: string): number {
  const code = char.codePointAt(0) ?? 0
  if (fullWidthRanges.some(([first, last]) => code >= first && code <= last)) return 2
  if (narrow.test(char)) return 0.6
  return broad.test(char) ? 1.25 : 1
}

/** In twentieths, so that the sum stays exact. */
const widthOf = (chars: readonly string[]) =>
  chars.reduce((width, char) => width + charDisplayWidth(char) * 20, 0)

/** Shortens a file name in its middle, so that its beginning, its last letters and its extension stay. */
export function ellipsizeFileName(given: string, budget = 40): string {
  const name = withoutDirectionMarks(given)
  const chars = [...name]
  if (widthOf(chars) <= budget * 20) return name
  const extension = /\.[A-Za-z0-9]{1,8}$/.exec(name)?.[0] ?? ''
  const stemLength = chars.length - extension.length
  const tailLength = Math.min(extension ? 4 : 6, Math.max(0, stemLength - 1))
  const headLength = stemLength - tailLength
  const tail = chars.slice(headLength)
  let room = (budget - 2) * 20 - widthOf(tail)
  let taken = 0
  while (taken < headLength) {
    room -= charDisplayWidth(chars[taken]!) * 20
    if (room < 0) break
    taken++
  }
  return taken ? `${chars.slice(0, taken).join('').trimEnd()}…${tail.join('')}` : name
}
