import type { Translate } from '../text/translate.ts'

const wholeUpTo = 20_000
const head = 14_000
const tail = 6_000

const esc = String.fromCharCode(27)
/** How programs colour their words, move the cursor and name the window. */
const terminalCodes = new RegExp(`${esc}(?:\\[[0-?]*[ -/]*[@-~]|\\][^${esc}\\u0007]*\\u0007?|[^[\\]])?`, 'g')

/** What stands on a terminal in the end: a progress bar has written its line over many times. */
function asPrinted(output: string) {
  const text = output.includes(esc) ? output.replace(terminalCodes, '') : output
  if (!text.includes('\r')) return text
  return text
    .split('\n')
    .map((line) => line.split('\r').findLast((state) => state !== '') ?? '')
    .join('\n')
}

/** An output as people read it; only the beginning and the end of a very long one. */
export function shownOutput(printed: string, tr: Translate): string {
  const output = asPrinted(printed)
  if (output.length <= wholeUpTo) return output
  const note = `…${tr('（中间省略')} ${output.length - wholeUpTo} ${tr('字符）')}…`
  return [output.slice(0, head), note, output.slice(-tail)].join('\n\n')
}
