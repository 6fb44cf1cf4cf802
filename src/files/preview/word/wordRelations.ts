import { SaxesParser } from 'saxes'

/** Another part of the archive that a part of a Word file uses. */
export interface Relation {
  id: string
  /** What it is: "styles", "image". */
  kind: string
  /** Its name in the archive. */
  part: string
}

const types = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/'

const folderOf = (part: string) => part.slice(0, part.lastIndexOf('/') + 1)

/** Where the relations of a part stand; those of the archive itself have no part before them. */
export const relationsName = (part: string) =>
  `${folderOf(part)}_rels/${part.slice(folderOf(part).length)}.rels`

function partAt(target: string, from: string) {
  const segments: string[] = []
  for (const segment of (target.startsWith('/') ? target : folderOf(from) + target).split('/')) {
    if (segment === '..') segments.pop()
    else if (segment && segment !== '.') segments.push(segment)
  }
  return segments.join('/')
}

/** What lies outside the archive is never fetched. */
export function readRelations(xml: string, from: string): Relation[] {
  const relations: Relation[] = []
  const parser = new SaxesParser()
  parser.on('opentag', ({ attributes: { Id, Target, TargetMode, Type } }) => {
    if (!Id || !Target || !Type || TargetMode === 'External') return
    relations.push({ id: Id, kind: Type.slice(Type.lastIndexOf('/') + 1), part: partAt(Target, from) })
  })
  if (xml) parser.write(xml).close()
  return relations
}

/** The part with the text of a Word file, by the relations of the archive itself. */
export const mainPartIn = (relations: string) =>
  readRelations(relations, '').find(({ kind }) => kind === 'officeDocument')?.part ?? 'word/document.xml'

const quoted = (text: string) =>
  `"${text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('"', '&quot;')}"`

/** Writes relations as a file, with the types of today: there are two names for each. */
export const writeRelations = (relations: readonly Relation[], root = '/') =>
  `<Relationships>${relations
    .map(
      ({ id, kind, part }) =>
        `<Relationship Id=${quoted(id)} Type=${quoted(types + kind)} Target=${quoted(root + part)}/>`,
    )
    .join('')}</Relationships>`
