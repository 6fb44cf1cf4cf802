import { isHighSurrogate } from './graphemes.ts'

const longestPiece = 1000

/**
 * A text in pieces, each for a text node of its own: browsers take up to minutes to break the lines of a long node that
 * goes from script to script, and look the same and quick with short ones.
 */
export function textPieces(text: string): string[] {
  const pieces: string[] = []
  for (let start = 0; start < text.length; ) {
    const most = start + longestPiece
    const end = isHighSurrogate(text, most - 1) ? most - 1 : most
    pieces.push(text.slice(start, end))
    start = end
  }
  return pieces
}
