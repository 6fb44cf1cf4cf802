/*
 * Turns the untyped replies of a computer into records for libraries, question pairs, search hits
 * and the state of embedding. Values go through the shared field helpers, and a list row that
 * lacks its id, or a hit its text, is dropped alone while the others stay.
 */
import { normalizeRelativePath } from '#shared/files/paths.ts'
import { countOf, fieldsOf, filledText, listOf, textOf } from '#shared/records.ts'

export interface KnowledgeLibrary {
  id: string
  name: string
  docCount: number
  qaCount: number
  /** Finds meanings, not only words. */
  semantic: boolean
}

export interface KnowledgeQa {
  id: string
  question: string
  answer: string
  /** Sent back as it came. */
  tags: unknown
}

export interface KnowledgeHit {
  question?: string
  text: string
  /** Where it stands in which document. */
  source?: string
}

export interface EmbedStatus {
  configured: boolean
  error?: string
  running: boolean
  done: number
  total: number
}

export function readLibraries(reply: unknown) {
  const { libraries, inboxDir } = fieldsOf(reply)
  return {
    inboxDir: textOf(inboxDir),
    libraries: listOf(libraries).flatMap((library): KnowledgeLibrary[] => {
      const { id, name, docCount, qaCount, semantic } = fieldsOf(library)
      const key = filledText(id)
      // An empty array makes flatMap leave the row out; without an id it could not be opened or
      // named in a command.
      if (!key) return []
      return [
        {
          id: key,
          name: textOf(name),
          docCount: countOf(docCount),
          qaCount: countOf(qaCount),
          semantic: semantic === true,
        },
      ]
    }),
  }
}

export const readQa = (reply: unknown): readonly KnowledgeQa[] =>
  listOf(fieldsOf(reply).qa).flatMap((pair) => {
    const { id, question, answer, tags } = fieldsOf(pair)
    const key = filledText(id)
    return key ? [{ id: key, question: textOf(question), answer: textOf(answer), tags }] : []
  })

export const readHits = (reply: unknown): readonly KnowledgeHit[] =>
  listOf(fieldsOf(reply).hits).flatMap((hit): KnowledgeHit[] => {
    const { kind, question, text, relativePath, filename, loc } = fieldsOf(hit)
    if (typeof text !== 'string') return []
    // A question pair has no source; a hit of another kind is read as part of a document.
    if (kind === 'qa') return [{ question: textOf(question), text }]
    const name = normalizeRelativePath(relativePath) ?? textOf(filename)
    // Empty parts are left out, so x.md with place 2 gives "x.md · 2" and without a place just
    // "x.md".
    return [{ text, source: [name, textOf(loc)].filter(Boolean).join(' · ') }]
  })

/**
 * A flag counts only when it is exactly true. The error is omitted when it holds no text, so its
 * presence alone tells of a failure.
 */
export function readEmbedStatus(reply: unknown): EmbedStatus {
  const { configured, error, running, done, total } = fieldsOf(reply)
  return {
    configured: configured === true,
    ...(filledText(error) && { error: String(error) }),
    running: running === true,
    done: countOf(done),
    total: countOf(total),
  }
}
