import { strToU8 } from 'fflate'
import { isHugePicture } from '#shared/media/pixelCount.ts'
import { unpackArchive } from '../archive/unpackArchive.ts'
import { damagedFileText, foreignFormatText, PreviewError } from '../PreviewError.ts'
import { weightOf } from './WordScale.ts'
import { withOpenBoxes } from './wordBoxes.ts'
import { mainPartIn, type Relation, readRelations, relationsName, writeRelations } from './wordRelations.ts'
import { withKnownWords } from './wordWords.ts'

type Files = Record<string, Uint8Array>

/** A part that goes along with a text, such as a header, and the pictures in it. */
interface Companion {
  relation: Relation
  files: Files
  weight: number
}

export const unpackedCap = 128 * 1024 * 1024
const contentTypes = '[Content_Types].xml'
const isXml = (name: string) => /\.(?:xml|rels)$/i.test(name)
/** These may show pictures of their own. */
const illustrated = new Set(['numbering', 'header', 'footer'])
const hasWords = /<(?:\w+:)?t(?:\s[^<>]*)?>\s*[^\s<]/
const worded = new Set(['numbering', 'header', 'footer', 'footnotes', 'endnotes'])

/** The parts of a Word file that are ever drawn. Fonts, embedded files and notes of reviewers aren't. */
export class WordFile {
  readonly #files: Files
  readonly #mainPart: string
  readonly #parts: readonly Relation[]
  /** What the text shows, by the ids that it has there. */
  readonly #pictures: ReadonlyMap<string, Relation>

  constructor(bytes: Uint8Array) {
    this.#files = unpackArchive(bytes, unpackedCap)
    // Only a document type can define entities that grow without end.
    if (Object.keys(this.#files).some((name) => isXml(name) && this.#read(name).includes('<!DOCTYPE')))
      throw new PreviewError(damagedFileText)
    this.#mainPart = mainPartIn(this.#read(relationsName('')))
    this.#parts = this.#relationsOf(this.#mainPart)
    const texts = this.#parts.filter(({ kind }) => worded.has(kind)).map(({ part }) => part)
    for (const part of new Set([this.#mainPart, ...texts]))
      this.#files[part] = strToU8(withKnownWords(withOpenBoxes(this.#read(part))))
    // Web systems write their page beside an empty text, and leave it to Word to read it.
    if (this.#parts.some(({ kind }) => kind === 'aFChunk') && !hasWords.test(this.text))
      throw new PreviewError(foreignFormatText)
    this.#pictures = new Map(this.#parts.filter(this.#isPicture).map((picture) => [picture.id, picture]))
  }

  get text() {
    return this.#read(this.#mainPart)
  }

  /** The part of this kind; empty where there is none. */
  textOf = (wanted: string) => this.#read(this.#parts.find(({ kind }) => kind === wanted)?.part ?? '')

  companions = (...kinds: readonly string[]) =>
    this.#parts.filter(({ kind }) => kinds.includes(kind)).map(this.#companion)

  /** The same file with another text and only what that needs. One picture that shows twice is read twice. */
  fileOf(text: string, companions: readonly Companion[]) {
    const shown = text.split('"').flatMap((id) => this.#pictures.get(id) ?? [])
    const relations = new Set([...companions.map(({ relation }) => relation), ...shown])
    const files: Files = Object.assign({}, ...companions.map(({ files }) => files), this.#filesOf(shown), {
      [contentTypes]: this.#files[contentTypes] ?? strToU8('<Types/>'),
      [relationsName('')]: strToU8(
        writeRelations([{ id: 'm', kind: 'officeDocument', part: this.#mainPart }], ''),
      ),
      [relationsName(this.#mainPart)]: strToU8(writeRelations([...relations])),
      [this.#mainPart]: strToU8(text),
    })
    return { files, pictureBytes: shown.reduce((sum, { part }) => sum + this.#files[part]!.length, 0) }
  }

  get contentTypesWeight() {
    return weightOf(this.#read(contentTypes))
  }

  #read = (name: string) => new TextDecoder().decode(this.#files[name])

  #relationsOf = (part: string) =>
    readRelations(this.#read(relationsName(part)), part).filter((relation) => this.#files[relation.part])

  #isPicture = ({ kind, part }: Relation) => kind === 'image' && !isHugePicture(this.#files[part]!)

  #filesOf = (relations: readonly Relation[]): Files =>
    Object.fromEntries(relations.map(({ part }) => [part, this.#files[part]!]))

  #companion = (relation: Relation): Companion => {
    const { kind, part } = relation
    const shown = illustrated.has(kind) ? this.#relationsOf(part).filter(this.#isPicture) : []
    const own = shown.length > 0 && { [relationsName(part)]: strToU8(writeRelations(shown)) }
    return {
      relation,
      files: { ...own, ...this.#filesOf([relation, ...shown]) },
      weight: weightOf(this.#read(part)),
    }
  }
}
