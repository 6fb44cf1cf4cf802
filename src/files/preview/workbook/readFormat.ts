/** A mark is filled in by the value; anything else stands for itself. */
export interface FormatPiece {
  text: string
  isMark: boolean
}

/** What a number format says of some numbers. */
export interface FormatSection {
  pieces: FormatPiece[]
  /** The numbers that it is for, if it names them. */
  condition?: { sign: string; limit: number }
  isColoured: boolean
}

const parts =
  /"([^"]*)"?|\\(.)|!([^;])|([_*]).|\[([^[\]]*)\]|(General|G\/通用格式|AM\/PM|A\/P|上午\/下午|a{3,4}|.)/gisu

const longDate = /\[\$-F800\][^;]*/gi
const longTime = /\[\$-F400\][^;]*/gi

/** Takes the code of a number format apart, whichever program has written it. */
export function readFormat(code: string): FormatSection[] {
  const sections: FormatSection[] = [{ pieces: [], isColoured: false }]
  const plain = code.replace(longDate, 'yyyy年m月d日').replace(longTime, 'h:mm:ss')
  for (const [, quoted, escaped, escapedInChinese, space, inBrackets, mark] of plain.matchAll(parts)) {
    const section = sections.at(-1)!
    const literal = quoted ?? escaped ?? escapedInChinese
    if (literal !== undefined) section.pieces.push({ text: literal, isMark: false })
    else if (space === '_') section.pieces.push({ text: ' ', isMark: false })
    else if (inBrackets !== undefined) readBrackets(inBrackets, section)
    else if (mark === ';') sections.push({ pieces: [], isColoured: false })
    else if (mark) section.pieces.push({ text: mark, isMark: true })
  }
  return sections
}

function readBrackets(text: string, section: FormatSection) {
  const currency = /^\$([^-]*)/.exec(text)
  const [, sign, limit] = /^([<>=]+)(-?[\d.]+)$/.exec(text) ?? []
  if (currency) section.pieces.push({ text: currency[1]!, isMark: false })
  else if (sign) section.condition = { sign, limit: Number(limit) }
  else if (/^(?:h+|m+|s+)$/i.test(text)) section.pieces.push({ text: `[${text}]`, isMark: true })
  // "[DBNum1]" asks for Chinese digits.
  else section.isColoured ||= !/^DBNum/i.test(text)
}
