/*
 * Derives the short texts and figures of a note from its markdown: title, excerpt, word count and
 * first picture. Title and excerpt read the same stream of plain lines, so that the excerpt can
 * leave out the line that serves as title. The word count and the picture search work on the
 * markdown itself.
 */
import { clipCodePoints } from '#shared/text/codePoints.ts'
import { parseInline } from '../editor/markdown/readInline.ts'
import { quoteMark } from '../editor/markdown/readMarkdown.ts'
import { isFence, linesOf, linesWithCode } from './lines.ts'
import { image, link, replaceMarks, wikiLink } from './marks.ts'
import type { NotebookPage } from './note.ts'

const longestTitle = 60
const longestExcerpt = 160

const aliasOrTarget = (target: string, alias = '') => alias || target
const label = (text: string) => text

/** One line of markdown as people read it, with the number that it may have. */
export function markdownLinePlainText(line: string) {
  // "- [x] Milk" becomes "Milk", but "+ 86" keeps its plus, since a digit follows.
  const unmarked = line
    .replace(/^ {0,3}#{1,6}[ \t]+/, '')
    .replace(quoteMark, '')
    .replace(/^ {0,3}(?:[-*]|\+(?![ \t]+\d))[ \t]+(?:\[[ xX]\][ \t]+)?/, '')
  const withoutImages = replaceMarks(unmarked, [image, (alt) => alt && `[${alt}]`])
  return parseInline(withoutImages)
    .map(({ attrs, text }) => text ?? aliasOrTarget(String(attrs?.target), String(attrs?.alias)))
    .join('')
    .trim()
}

/** What there is to read, line by line: neither the fences of code nor rules. */
function* readableLines(markdown: string) {
  let isCode = false
  for (const line of linesOf(markdown)) {
    if (isFence(line)) isCode = !isCode
    else if (!/^ {0,3}(?:-{3,}|\*{3,}|_{3,}) *$/.test(line)) {
      // Code is only trimmed, so that a "# x" in it keeps its sign.
      const text = isCode ? line.trim() : markdownLinePlainText(line)
      if (text) yield text
    }
  }
}

/** The title that is shown: the user's, else how the text begins. */
export function noteTitle({ title, markdown }: Pick<NotebookPage, 'title' | 'markdown'>, fallback: string) {
  if (title.trim()) return title.trim()
  // Takes one line from the generator, so the rest of a long note isn't parsed.
  const [first] = readableLines(markdown)
  return first === undefined ? fallback : clipCodePoints(first, longestTitle)
}

export function noteExcerpt(markdown: string, title = '') {
  let excerpt = ''
  // With a blank title the first readable line is already shown by noteTitle.
  let isShownAsTitle = !title.trim()
  for (const text of readableLines(markdown)) {
    if (isShownAsTitle) isShownAsTitle = false
    else excerpt += excerpt ? ` ${text}` : text
    if (excerpt.length >= longestExcerpt) break
  }
  return clipCodePoints(excerpt, longestExcerpt)
}

const ideographs = /[\u3040-\u30ff\u3400-\u4dbf\u4e00-\u9fff\uac00-\ud7af]+/g

/** Each ideograph is a word, and so is whatever else stands between blanks. */
export function noteWordCount(markdown: string) {
  const pieces = markdown.split('```')
  // Odd pieces lie behind an opening fence; an odd last one was never closed and counts as
  // ordinary text, first line included.
  const isClosed = (index: number) => index % 2 === 1 && index < pieces.length - 1
  const text = pieces.map((piece, at) => (isClosed(at) ? piece.replace(/^.*\n/, '\n') : piece)).join(' ')
  const withoutImages = replaceMarks(text, [image, () => ''])
  const read = replaceMarks(withoutImages, [wikiLink, aliasOrTarget], [link, label])
  const plain = read.replace(/[#>*_~`-]+/g, ' ')
  // A blank in place of ideographs keeps "a你b" two other words.
  const others = plain.replace(ideographs, ' ').match(/\S+/g)?.length ?? 0
  // "你好 world": 8 - 6 = 2 ideographs, plus 1 other word, makes 3.
  return plain.length - plain.replace(ideographs, '').length + others
}

/** The source of the first picture. */
export function firstNoteImage(markdown: string): string | undefined {
  if (!markdown.includes('![')) return undefined
  let first: string | undefined
  for (const { line, isCode } of linesWithCode(markdown)) {
    if (isCode || !line.includes('![')) continue
    replaceMarks(line, [
      image,
      (_, source = '') => {
        // Called for its matches alone; the replaced text is dropped. An empty source, or one with
        // blanks, is passed over.
        if (/^\S+$/.test(source)) first ??= source
        return ''
      },
    ])
    if (first) return first
  }
  return undefined
}
