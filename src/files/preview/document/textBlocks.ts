const blockLength = 8000
const longestLine = 4 * blockLength

/** Cuts a text between lines; only an endless line is cut within. Text that is added later changes the last block only. */
export function textBlocks(text: string): string[] {
  const blocks: string[] = []
  for (let start = 0; start < text.length; ) {
    const lineEnd = text.indexOf('\n', start + blockLength)
    const isEndless = (lineEnd < 0 ? text.length : lineEnd) - start > longestLine
    const end = isEndless ? start + longestLine : lineEnd < 0 ? text.length : lineEnd
    blocks.push(text.slice(start, end))
    start = isEndless ? end : end + 1
  }
  return blocks
}
