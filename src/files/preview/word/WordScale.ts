import { SaxesParser } from 'saxes'
import { PreviewError, tooLargeText } from '../PreviewError.ts'

export const isNamed = (name: string, wanted: string) => name === wanted || name.endsWith(`:${wanted}`)

/** So many letters take as long to draw as an element. */
const lettersPerElement = 5
/** Each may double what is drawn of those within. Word itself puts none into another. */
const deepestBoxes = 3

/** Tells how much there is to draw in what a parser reads, counted in elements. */
export class WordScale {
  weight = 0
  #boxes = 0

  open(name: string) {
    this.weight++
    if (isNamed(name, 'txbxContent') && ++this.#boxes > deepestBoxes) throw new PreviewError(tooLargeText)
  }

  text(text: string) {
    this.weight += text.length / lettersPerElement
  }

  close(name: string) {
    if (isNamed(name, 'txbxContent')) this.#boxes--
  }
}

export function weightOf(xml: string) {
  const scale = new WordScale()
  const parser = new SaxesParser()
  parser.on('opentag', ({ name }) => scale.open(name))
  parser.on('text', (text) => scale.text(text))
  parser.on('closetag', ({ name }) => scale.close(name))
  if (xml) parser.write(xml).close()
  return scale.weight
}
