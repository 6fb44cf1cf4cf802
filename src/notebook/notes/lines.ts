/** The lines of a text, each read when it is asked for. */
export function* linesOf(text: string) {
  let start = 0
  for (let end = text.indexOf('\n'); end >= 0; end = text.indexOf('\n', start)) {
    yield text.slice(start, end)
    start = end + 1
  }
  yield text.slice(start)
}

const fence = /^ {0,3}(`{3,}|~{3,})/

/** The lines, and whether each belongs to a block of code, its fences included. */
export function* linesWithCode(markdown: string) {
  let opened = ''
  for (const line of linesOf(markdown)) {
    const marks = fence.exec(line)?.[1]
    const isCode = opened !== '' || marks !== undefined
    if (!opened) opened = marks ?? ''
    else if (marks?.startsWith(opened) && line.trim() === marks) opened = ''
    yield { line, isCode }
  }
}

export const isFence = (line: string) => fence.test(line)
