/** Whether stars are no mark: those of "60*40", "5cm*3cm" and "138****8000". */
export const areOrdinaryStars = (before: string, stars: number, after: string) =>
  /^\d/.test(after) && (/\d$/.test(before) || (stars === 1 && /\d ?[^\s\d]{1,2}$/.test(before)))

/** Whether two backslashes are a name's own, as in "\\192.168.1.10\报价". */
export const beginsShare = (before: string, after: string) =>
  !/[\w\\]$/.test(before) && /^[\p{L}\p{N}]/u.test(after)

const signs = '*_.)\\'
const guard = (written: string) =>
  written.replace(/[*_.)\\]/g, (sign) => String.fromCharCode(0xfdd0 + signs.indexOf(sign)))
/** Characters that no text may hold. */
const guards = /[\ufdd0-\ufdd4]/g

const listNumber = /^([ \t>]*)(\d+[.)])(?=[ \t])/gm

/** Takes the marks of Markdown off a text, but no sign that only looks like one, nor numbers that nobody has counted. */
export function withoutMarks(text: string, strip: (text: string) => string): string {
  const guarded = text.replace(guards, '').replace(/\*+|_+|\\\\/g, (run, at: number, whole: string) => {
    const before = whole.slice(Math.max(0, at - 4), at)
    const after = whole.slice(at + run.length, at + run.length + 2)
    if (run.startsWith('_')) return /\w$/.test(before) && /^\w/.test(after) ? guard(run) : run
    const isBetweenWords = /[\p{L}\p{N})] $/u.test(before) && after.startsWith(' ')
    const isOrdinary = run.startsWith('*')
      ? areOrdinaryStars(before, run.length, after) || isBetweenWords
      : beginsShare(before, after)
    return isOrdinary ? guard(run) : run
  })
  const numbers = [...guarded.matchAll(listNumber)].map(({ 2: number }) => Number.parseInt(number!, 10))
  const areCounted = numbers.every(
    (number, at) => number === 1 || (at > 0 && number === numbers[at - 1]! + 1),
  )
  const numbered = areCounted
    ? guarded
    : guarded.replace(listNumber, (_, indent: string, number: string) => indent + guard(number))
  return strip(numbered).replace(guards, (sign) => signs[sign.charCodeAt(0) - 0xfdd0]!)
}
