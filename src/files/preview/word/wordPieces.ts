import { zipSync } from 'fflate'
import { PreviewError, tooLargeText } from '../PreviewError.ts'
import { unpackedCap, WordFile } from './WordFile.ts'
import { cutBody } from './wordCuts.ts'
import { numberNotes } from './wordNotes.ts'

export interface WordPieces {
  /** Word files that are each drawn within a moment; one after the other they are the whole. */
  pieces: Blob[]
  /** The end is left out. */
  truncated: boolean
}

/** Some thousand pages: more than that isn't read on a phone, but takes it down. */
const mostPieces = 240
/** In elements: a phone draws so many within seconds. */
const heaviestPiece = 100_000
const heaviestFile = 3_000_000
const bytesPerElement = 1000

/** Cuts a Word file: it can only be drawn on the page itself, and a long one would hold that up. */
export function wordPieces(bytes: Uint8Array): WordPieces {
  const file = new WordFile(bytes)
  const { xml, notes } = numberNotes(file.text, {
    footnote: file.textOf('footnotes'),
    endnote: file.textOf('endnotes'),
  })
  const body = cutBody(xml)
  const all = [...body.pieces, ...(notes ? cutBody(body.around(notes)).pieces : [])]
  const always = file.companions('styles', 'numbering', 'settings', 'theme')
  const [headers, footers] = [file.companions('header'), file.companions('footer')]
  const { contentTypesWeight } = file

  const pieces: Blob[] = []
  let [size, weight] = [0, 0]
  for (const [index, piece] of all.entries()) {
    const isLast = index === all.length - 1
    const companions = [...always, ...(index === 0 ? headers : []), ...(isLast ? footers : [])]
    const { files, pictureBytes } = file.fileOf(piece.xml(), companions)
    const own = piece.weight + contentTypesWeight + pictureBytes / bytesPerElement
    const pieceWeight = companions.reduce((sum, { weight }) => sum + weight, own)
    weight += pieceWeight
    const isTooMuch = pieceWeight > heaviestPiece || weight > heaviestFile || size > unpackedCap
    if (isTooMuch || index === mostPieces) break
    const packed = zipSync(files, { level: 0 })
    size += packed.length
    pieces.push(new Blob([packed]))
  }
  if (!pieces.length) throw new PreviewError(tooLargeText)
  return { pieces, truncated: pieces.length < all.length }
}
