import { SSF } from '@e965/xlsx'
import { computedNumberText } from '#shared/text/numbers.ts'
import { type FormatPiece, type FormatSection, readFormat } from './readFormat.ts'
import { writeDigits } from './writeDigits.ts'

/** No program writes a longer one. */
const longestFormat = 255

/** A number or a day as its format shows it, or the plain number if that can't be followed. */
export function formatNumber(value: number, format: string, date1904 = false): string {
  const plain = computedNumberText(value)
  // Nothing is counted as far as that: it is the number of something.
  if (format.length > longestFormat || Math.abs(value) > Number.MAX_SAFE_INTEGER) return plain
  try {
    // Workbooks leave this one to the reader's own habits.
    const all = readFormat(format.replace(/^m\/d\/yy\b/i, 'yyyy/m/d'))
    // What is for texts comes last.
    const sections = all.slice(0, 3).filter(({ pieces }) => !pieces.some(isTextMark))
    if (!sections.length) return generalText(value)
    const at = sectionFor(value, sections)
    if (at < 0) return plain
    return isDate(sections[at]!)
      ? writeDate(sections[at]!, value, date1904) || plain
      : writeSigned(value, at, sections)
  } catch {
    return plain
  }
}

const isTextMark = ({ isMark, text }: FormatPiece) => isMark && text === '@'

const marksOf = ({ pieces }: FormatSection) =>
  pieces.map(({ isMark, text }) => (isMark ? text : '"')).join('')

/** Which part of a format is for this number; -1 for none. */
function sectionFor(value: number, sections: readonly FormatSection[]) {
  const usual = [
    sections.length === 1 || value > 0 || (value === 0 && sections.length === 2),
    sections.length === 2 || value < 0,
    true,
  ]
  return sections.findIndex(({ condition }, at) => {
    if (!condition) return usual[at]
    const { limit, sign } = condition
    return sign.includes(value === limit ? '=' : value < limit ? '<' : '>')
  })
}

const general = /^(General|G\/通用格式)$/i

function isDate(section: FormatSection) {
  const marks = marksOf(section).replace(/s\]?\.0+/gi, 's')
  return /[ymdhse]|a{3}/i.test(marks) && !/[#?0]|General/i.test(marks)
}

const dateMark = /^(?:[ymdhseb0/:, -]|\[.*|[^/]+\/.+)$/i
const quoted = (text: string) => (text === '"' ? '\\"' : `"${text}"`)

function writeDate({ pieces }: FormatSection, value: number, date1904: boolean) {
  const weekday = '日一二三四五六'[SSF.parse_date_code(value, { date1904 })?.q ?? 0]!
  const words = pieces.map(({ isMark, text }, at) => {
    if (isMark && /^a{3}/i.test(text)) return quoted((text.length === 4 ? '星期' : '周') + weekday)
    // The name of an era; the year is that of everybody.
    if (isMark && /^g$/i.test(text)) return ''
    const isPoint = text === '.' && pieces[at + 1]?.text === '0'
    return isMark && (isPoint || dateMark.test(text)) ? text : quoted(text)
  })
  return SSF.format(words.join(''), value, { date1904 })
}

/** Numbers with many digits stay whole: nobody can read an order's number from "2.02603E+11". */
function generalText(value: number) {
  const text: string = SSF.format('General', value)
  return text.includes('E') ? computedNumberText(value) : text
}

function writeNumber(section: FormatSection, size: number) {
  const { pieces } = section
  if (pieces.some(({ isMark, text }) => isMark && general.test(text)))
    return pieces
      .map(({ isMark, text }) => (isMark && general.test(text) ? generalText(size) : text))
      .join('')
  const marks = marksOf(section)
  // Powers of ten and fractions.
  if (/[#?0]E[+-]0|[#?0] ?\/ ?[#?\d]/i.test(marks))
    return SSF.format(pieces.map(({ isMark, text }) => (isMark ? text : quoted(text))).join(''), size)
  return writeDigits(pieces, size)
}

function writeSigned(value: number, at: number, sections: readonly FormatSection[]) {
  const section = sections[at]!
  const text = writeNumber(section, Math.abs(value)).trim()
  if (value >= 0) return text
  const { condition, isColoured } = section
  const isForLosses = condition
    ? condition.sign.startsWith('<') && condition.limit <= 0
    : at === 1 && (sections.length === 3 || !sections[0]!.condition)
  if (!isForLosses) return /[1-9]/.test(text) ? `-${text}` : text
  // Where only its red marks a loss, there are no colours here.
  const gain = sections[sectionFor(-value, sections)]
  const words = (shown: string) => shown.replace(/[\d\s.,]/g, '')
  const readsAsGain = isColoured && gain && words(writeNumber(gain, -value)) === words(text)
  return readsAsGain ? `-${text}` : text
}
