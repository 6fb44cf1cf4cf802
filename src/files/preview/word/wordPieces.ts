import { strToU8, zipSync } from 'fflate'
import { SaxesParser } from 'saxes'
import { unpackArchive } from '../archive/unpackArchive.ts'
import { damagedFileText, PreviewError } from '../PreviewError.ts'

export interface WordPieces {
  /** Word files that are each drawn within a moment; one after the other they are the whole. */
  pieces: Blob[]
  /** The end is left out. */
  truncated: boolean
}

const cap = 128 * 1024 * 1024
const pieceLength = 50_000
/** Some thousand pages: more than that isn't read on a phone, but takes it down. */
const mostPieces = 240

const mainPart = 'word/document.xml'
const relationsPart = 'word/_rels/document.xml.rels'
const isMedia = (name: string) => name.startsWith('word/media/')
const isXml = (name: string) => /\.(?:xml|rels)$/i.test(name)

/** Cuts a Word file: it can only be drawn on the page itself, and a long one would hold that up. */
export function wordPieces(bytes: Uint8Array): WordPieces {
  const files = unpackArchive(bytes, cap)
  const read = (name: string) => new TextDecoder().decode(files[name])
  // Only a document type can define entities that grow without end.
  if (Object.keys(files).some((name) => isXml(name) && read(name).includes('<!DOCTYPE')))
    throw new PreviewError(damagedFileText)

  const xml = read(mainPart)
  const { start, ends, measures, closing } = outlineOf(xml)
  const cuts = cutsAmong(ends, start)
  const relations = read(relationsPart).match(/<Relationship\b[^>]*>/g) ?? []
  const names = Object.keys(files)
  const pieces = cuts.slice(0, mostPieces).map((end, index) => {
    const content = xml.slice(cuts[index - 1] ?? start, end)
    const needed = names.filter((name) => !isMedia(name) || isShownIn(content, name, relations))
    const parts = Object.fromEntries(needed.map((name) => [name, files[name]!]))
    const piece = { ...parts, [mainPart]: strToU8(xml.slice(0, start) + content + measures + closing) }
    return new Blob([zipSync(piece, { level: 0 })])
  })
  return { pieces, truncated: cuts.length > mostPieces }
}

/** Where the text begins, where each of its blocks ends, and what stands behind them. */
function outlineOf(xml: string) {
  const parser = new SaxesParser()
  const ends: number[] = []
  let depth = 0
  let start = 0
  let last = ''
  parser.on('opentag', () => {
    if (++depth === 2) start = parser.position
  })
  parser.on('closetag', ({ name }) => {
    if (--depth !== 2) return
    ends.push(parser.position)
    last = name
  })
  parser.write(xml).close()
  const end = ends.at(-1) ?? start
  // The measures of the page come last, and hold for every piece.
  if (last.endsWith('sectPr')) ends.pop()
  return { start, ends, measures: xml.slice(ends.at(-1) ?? start, end), closing: xml.slice(end) }
}

function cutsAmong(ends: readonly number[], start: number) {
  const cuts: number[] = []
  for (const end of ends) if (end - (cuts.at(-1) ?? start) >= pieceLength) cuts.push(end)
  const last = ends.at(-1) ?? start
  return cuts.at(-1) === last ? cuts : [...cuts, last]
}

/** Pictures that the text itself doesn't name belong to headers and notes: they go with every piece. */
function isShownIn(content: string, name: string, relations: readonly string[]) {
  const leading = relations.filter((relation) => relation.includes(name.slice('word/'.length)))
  const ids = leading.map((relation) => /\bId="([^"]*)"/.exec(relation)?.[1])
  return !ids.length || ids.some((id) => content.includes(`"${id}"`))
}
