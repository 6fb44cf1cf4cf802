import type { Translate } from '../text/translate.ts'

const wholeUpTo = 20_000
const head = 14_000
const tail = 6_000

/** Only the beginning and the end of a very long output. */
export function shownOutput(output: string, tr: Translate): string {
  if (output.length <= wholeUpTo) return output
  const note = `…${tr('（中间省略')} ${output.length - wholeUpTo} ${tr('字符）')}…`
  return [output.slice(0, head), note, output.slice(-tail)].join('\n\n')
}
