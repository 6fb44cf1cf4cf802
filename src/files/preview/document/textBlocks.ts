import { isHighSurrogate } from '#shared/text/graphemes.ts'

const blockLength = 8000
const longestLine = 4 * blockLength

/** Cuts a text between lines; only an endless line is cut within. Text that is added later changes the last block only. */
export function textBlocks(text: string): string[] {
  const blocks: string[] = []
  for (let start = 0; start < text.length; ) {
    const end = blockEnd(text, start)
    blocks.push(text.slice(start, end))
    start = text[end] === '\n' ? end + 1 : end
  }
  return blocks
}

function blockEnd(text: string, start: number) {
  let line = start
  while (line < start + blockLength) {
    const length = text.slice(line, line + longestLine + 1).indexOf('\n')
    if (length < 0) {
      const end = line + longestLine
      return isHighSurrogate(text, end - 1) ? end - 1 : end
    }
    line += length + 1
  }
  return line - 1
}
