/*
 * Goes through the archive twice: first for the relations that name the main part, then for that
 * part, whose pieces run through an XML event stream. Its handlers fill one open paragraph at a
 * time and keep it at its end unless it is blank.
 */
import { firstCodePoints } from '#shared/text/codePoints.ts'
import { bytesSource } from '../archive/RangedSource.ts'
import { readZipEntries } from '../archive/readZipEntries.ts'
import { xmlEventStream } from '../archive/xmlEventStream.ts'
import { mainPartIn, relationsName } from '../word/wordRelations.ts'
import type { WordParagraph } from './messages.ts'

const mostParagraphs = 12
const longestParagraph = 240
/**
 * "标题" counts without a digit, "heading" doesn't.
 */
const headingStyle = /^(?:title|heading\s*[1-9]|标题\s*[1-9]?)$/i

/** The first paragraphs of a .docx file that say something. */
export async function wordParagraphs(bytes: Uint8Array, cap: number): Promise<WordParagraph[]> {
  const paragraphs: WordParagraph[] = []
  let open: WordParagraph | undefined
  let isText = false
  // The texts of formulas have the same name as all others.
  let formulas = 0
  // Cutting at each addition keeps a paragraph small however much text arrives.
  const add = (text: string) => {
    if (open) open.text = firstCodePoints(open.text + text, longestParagraph)
  }
  // Formulas are counted even where no paragraph is open, so that their ends match. An empty
  // outline level is ruled out first, since Number('') is 0 and would pass as a heading.
  const take = xmlEventStream({
    open(name, { val = '' }) {
      if (name === 'p' && paragraphs.length < mostParagraphs) open = { heading: false, text: '' }
      else if (name === 'oMath') formulas++
      else if (!open) return
      else if (name === 'pStyle') open.heading ||= headingStyle.test(val)
      else if (name === 'outlineLvl') open.heading ||= val !== '' && Number(val) < 9
      else if (name === 't') isText = formulas === 0
      else if (name === 'tab' || name === 'br') add(' ')
    },
    text: (text) => isText && add(text),
    close(name) {
      if (name === 't') isText = false
      else if (name === 'oMath') formulas--
      else if (name === 'p') {
        if (open?.text.trim()) paragraphs.push(open)
        open = undefined
      }
    },
  })
  const source = bytesSource(bytes)
  let relations = ''
  // One decoder serves all pieces, as a character may be split between two.
  const decoder = new TextDecoder()
  const collect = (_: string, piece: Uint8Array) => {
    relations += decoder.decode(piece, { stream: true })
  }
  await readZipEntries(source, new Set([relationsName('')]), collect, cap)
  const part = new Set([mainPartIn(relations)])
  await readZipEntries(source, part, (_, piece, last) => take(piece, last), cap)
  return paragraphs
}
