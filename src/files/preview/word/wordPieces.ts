import { strToU8, zipSync } from 'fflate'
import { isHugePicture } from '#shared/media/pixelCount.ts'
import { unpackArchive } from '../archive/unpackArchive.ts'
import { damagedFileText, PreviewError } from '../PreviewError.ts'
import { cutBody } from './wordCuts.ts'

export interface WordPieces {
  /** Word files that are each drawn within a moment; one after the other they are the whole. */
  pieces: Blob[]
  /** The end is left out. */
  truncated: boolean
}

const cap = 128 * 1024 * 1024
/** Some thousand pages: more than that isn't read on a phone, but takes it down. */
const mostPieces = 240

const mainPart = 'word/document.xml'
const isMedia = (name: string) => name.startsWith('word/media/')
const isXml = (name: string) => /\.(?:xml|rels)$/i.test(name)
const relationsOf = (part: string) => {
  const name = part.lastIndexOf('/') + 1
  return `${part.slice(0, name)}_rels/${part.slice(name)}.rels`
}

/** What every piece needs to look right. Fonts, embedded files and notes of reviewers are never drawn. */
const general =
  /^(?:\[Content_Types\]\.xml|_rels\/\.rels|word\/(?:_rels\/)?(?:document|styles|numbering|settings|theme\/theme)\d*\.xml(?:\.rels)?)$/
const extra = /^word\/(header|footer|footnotes|endnotes)\d*\.xml$/

/** Cuts a Word file: it can only be drawn on the page itself, and a long one would hold that up. */
export function wordPieces(bytes: Uint8Array): WordPieces {
  const files = unpackArchive(bytes, cap)
  const names = Object.keys(files)
  const read = (name: string) => new TextDecoder().decode(files[name])
  // Only a document type can define entities that grow without end.
  if (names.some((name) => isXml(name) && read(name).includes('<!DOCTYPE')))
    throw new PreviewError(damagedFileText)

  const body = cutBody(read(mainPart))
  const relations = (read(relationsOf(mainPart)).match(/<Relationship\b[^<>]*>/g) ?? []).map((relation) => ({
    relation,
    id: /\bId="([^"]*)"/.exec(relation)?.[1] ?? '',
  }))
  const pictures = names.filter((name) => isMedia(name) && !isHugePicture(files[name]!))
  const extras = names.filter((name) => extra.test(name))
  const always = names.filter((name) => general.test(name))
  const relationsIn = new Map(
    names.filter((name) => name.endsWith('.rels')).map((name) => [name, read(name)]),
  )
  const signsOfLists = relationsIn.get('word/_rels/numbering.xml.rels') ?? ''

  const namesFor = (content: string, index: number) => {
    const isUsed = (name: string) => {
      const [, kind = ''] = extra.exec(name)!
      if (kind === 'header') return index === 0
      if (kind === 'footer') return index === body.count - 1
      return content.includes(`${kind.slice(0, -1)}Reference`)
    }
    const used = extras.filter(isUsed)
    const usedRelations = used.map(relationsOf).filter((name) => relationsIn.has(name))
    const quoted = new Set(content.split('"'))
    const shown = [
      signsOfLists,
      ...relations.flatMap(({ id, relation }) => (quoted.has(id) ? relation : [])),
      ...usedRelations.map((name) => relationsIn.get(name)),
    ].join()
    const shownMedia = new Set(shown.match(/media\/[^"]+/g))
    return [
      ...always,
      ...used,
      ...usedRelations,
      ...pictures.filter((name) => shownMedia.has(name.slice('word/'.length))),
    ]
  }

  const pieces: Blob[] = []
  let size = 0
  while (pieces.length < Math.min(body.count, mostPieces) && size <= cap) {
    const content = body.pieceAt(pieces.length)
    const parts = Object.fromEntries(namesFor(content, pieces.length).map((name) => [name, files[name]!]))
    const piece = zipSync({ ...parts, [mainPart]: strToU8(body.documentOf(content)) }, { level: 0 })
    size += piece.length
    pieces.push(new Blob([piece]))
  }
  return { pieces, truncated: pieces.length < body.count }
}
