import { clipCodePoints } from '../text/codePoints.ts'
import { withoutMarks } from '../text/ordinarySigns.ts'
import { oneLine } from '../text/whitespace.ts'

/** An address may have brackets of its own. */
const target = String.raw`\((?:[^()\n]|\([^()\n]*\))*\)`

const steps: readonly [pattern: RegExp, replacement: string][] = [
  [/(```|~~~).*?(?:\1|$)/gs, ' [代码] '],
  [new RegExp(String.raw`!\[\]${target}`, 'g'), ' [图片] '],
  [new RegExp(String.raw`!?\[([^[\]]*)\]${target}`, 'g'), '$1'],
  // The rule under the head of a table, then one between paragraphs.
  [/^ ?\|? ?:?-{2,}:? ?(?:\| ?:?-{2,}:? ?)*\|? ?$/gm, ''],
  [/^ ?(?:-{3,}|\*{3,}|_{3,}) ?$/gm, ''],
  [/^ ?(?:>+ ?|#{1,6} |[-*+] |\d+[.)] )/gm, ''],
  [/\*{1,3}|_{1,3}|~~|`/g, ''],
  [/\|/g, ' '],
]

/** The words of a Markdown text in one line; what can't be read as words is named. */
export function markdownPreview(text: string, maxChars = 0): string {
  const shown = withoutMarks(text, (written) =>
    oneLine(
      steps.reduce(
        (left, [pattern, replacement]) => left.replace(pattern, replacement),
        written.replace(/[ \t]+/g, ' '),
      ),
    ),
  )
  return maxChars > 0 ? clipCodePoints(shown, maxChars) : shown
}
