import { linesWithCode } from './lines.ts'
import { codeSpan, image, replaceMarks, wikiLink } from './marks.ts'
import { type NotebookNote, type NotebookPage, pageOf } from './note.ts'

export interface Heading {
  readonly level: number
  readonly text: string
}

interface NoteOutline {
  /** The text with its links to notes as plain links. */
  readonly markdown: string
  readonly headings: readonly string[]
  readonly headingItems: readonly Heading[]
  /** Titles that the text links to, each once. */
  readonly targets: readonly string[]
}

export function noteOutline(markdown: string): NoteOutline {
  const headingItems: Heading[] = []
  const targets = new Set<string>()
  const lines: string[] = []
  for (const { line, isCode } of linesWithCode(markdown)) {
    const isText = !isCode && !/^(?: {4}|\t)/.test(line)
    const heading = isText && headingOf(line)
    if (heading) headingItems.push(heading)
    lines.push(isText ? withPlainLinks(line, targets) : line)
  }
  return {
    markdown: lines.join('\n'),
    headings: headingItems.map(({ text }) => text),
    headingItems,
    targets: [...targets],
  }
}

function headingOf(line: string): Heading | undefined {
  const [opening, marks] = /^ {0,3}(#{1,6})[ \t]+(?=[^ \t])/.exec(line) ?? []
  if (!opening || !marks) return undefined
  let end = line.length
  while (end > opening.length && /[\s#]/.test(line[end - 1]!)) end--
  return { level: marks.length, text: line.slice(opening.length, end) }
}

const asWritten = (whole: string) => whole

function withPlainLinks(line: string, targets: Set<string>) {
  if (!line.includes('[[')) return line
  return replaceMarks(
    line,
    [codeSpan, asWritten],
    [
      unescapedWikiLink,
      (written, alias = '', whole = '') => {
        const target = written.trim()
        if (!target) return whole
        targets.add(target)
        return plainLink(target, alias)
      },
    ],
  )
}

/** A link to a note in the form that any title fits in. */
export function plainLink(target: string, alias: string) {
  const label = (alias || target).replace(/[\\[\]]/g, '\\$&')
  return `[${label}](#nb:${encodedTarget(target)})`
}

const unescapedWikiLink: typeof wikiLink = (text) => {
  const find = wikiLink(text)
  return (at) => (text[at - 1] === '\\' ? undefined : find(at))
}

const encodedTarget = (target: string) =>
  encodeURIComponent(target.replace(/\p{Surrogate}/gu, '\uFFFD'))
    .replaceAll('(', '%28')
    .replaceAll(')', '%29')

export const noteLinkTargets = (markdown: string) => noteOutline(markdown).targets

const knownTargets = new WeakMap<NotebookPage, readonly string[]>()

/** The titles that a page links to, read once. */
export function targetsOf(page: NotebookPage) {
  let targets = knownTargets.get(page)
  if (!targets) {
    targets = page.markdown.includes('[[') ? noteLinkTargets(page.markdown) : []
    knownTargets.set(page, targets)
  }
  return targets
}

const titleIndexes = new WeakMap<readonly NotebookNote[], Map<string, NotebookNote | undefined>>()

/** The one plain note with that title. */
export function findNoteByTitle(notes: readonly NotebookNote[], title: string): NotebookNote | undefined {
  let index = titleIndexes.get(notes)
  if (!index) {
    index = new Map()
    for (const note of notes) {
      const known = !note.deleted && pageOf(note)?.title.trim()
      if (known) index.set(known, index.has(known) ? undefined : note)
    }
    titleIndexes.set(notes, index)
  }
  return index.get(title.trim())
}

/** The notes that link to one, be it by the title it has now or by that under which it is stored. */
export function backlinksOf(notes: readonly NotebookNote[], id: string, title: string) {
  const ownTitle = title.trim()
  const leadsHere = (target: string) => target === ownTitle || findNoteByTitle(notes, target)?.id === id
  return notes.filter((note) => {
    const page = pageOf(note)
    return page && !note.deleted && note.id !== id && targetsOf(page).some(leadsHere)
  })
}

export const attachmentId = /^[\w-]{1,100}$/
const attachmentScheme = 'nb-att://'

/** The attachment that a picture's source names; nothing for a picture from elsewhere. */
export function parseAttachmentRef(source: string) {
  const id = source.startsWith(attachmentScheme) && source.slice(attachmentScheme.length).trim()
  return id && attachmentId.test(id) ? id : null
}

/** The attachments that a text shows, each once. */
export function noteAttachmentIds(markdown: string): string[] {
  const ids = new Set<string>()
  if (!markdown.includes(attachmentScheme)) return []
  for (const { line, isCode } of linesWithCode(markdown)) {
    if (isCode || !line.includes(attachmentScheme)) continue
    replaceMarks(
      line,
      [codeSpan, asWritten],
      [
        image,
        (_, source = '') => {
          const id = source.slice(attachmentScheme.length)
          if (source.startsWith(attachmentScheme) && attachmentId.test(id)) ids.add(id)
          return ''
        },
      ],
    )
  }
  return [...ids]
}
