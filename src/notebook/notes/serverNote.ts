import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import { parseJson } from '#shared/json.ts'
import { finiteNumber, givenText, isCount, isRecord } from '#shared/records.ts'
import {
  boundId,
  type EarlierPage,
  type NotebookCipher,
  type NotebookNote,
  type NotebookPage,
  pageOf,
  type ServerContent,
} from './note.ts'
import { samePage } from './pages.ts'

const notebookMetaPrefix = '<!-- tovra-notebook-v1 '
const metaEnd = ' -->\n'
const lockedTitle = 'Locked note'

/** How many earlier pages a note keeps. */
export const longestHistory = 40
const snapshotIntervalMs = 45_000

/** A note as the relay has it. */
export interface ServerRow {
  id: string
  revision: number
  updatedAt: number
  /** Nothing for one that was deleted. */
  content: ServerContent | null
}

const textsOf = (value: unknown) =>
  Array.isArray(value) && value.every((item): item is string => typeof item === 'string') ? value : undefined

export function readServerRow(value: unknown): ServerRow | undefined {
  if (!isRecord(value)) return undefined
  const { id } = value
  const [revision, updatedAt] = [numberOf(value.revision), numberOf(value.updatedAt)]
  const content = value.content === null ? null : readContent(value.content)
  const isWhole = typeof id === 'string' && id && isCount(revision) && updatedAt !== undefined
  return isWhole && content !== undefined ? { id, revision, updatedAt, content } : undefined
}

/** Some servers write numbers as texts. */
const numberOf = (value: unknown) =>
  finiteNumber(typeof value === 'string' && value.trim() ? Number(value) : value)

function readContent(value: unknown): ServerContent | undefined {
  if (!isRecord(value)) return undefined
  const { title, body, attachments } = value
  const ids = textsOf(attachments ?? [])
  return typeof title === 'string' && typeof body === 'string' && ids
    ? { title, body, attachments: ids }
    : undefined
}

export function noteToServer(
  note: Pick<NotebookNote, 'id' | 'sourceId' | 'content' | 'attachments'>,
): ServerContent {
  const { document, cipher } = note.content
  const { title, markdown, folder, tags, pinned, ...later } = document?.page ?? {
    title: lockedTitle,
    markdown: '',
  }
  const { salt, iv, data } = cipher ?? {}
  const about = document
    ? { folder, tags, ...(pinned && { pinned: true }), ...later }
    : { cipher: { salt, iv, data }, sourceId: boundId(note) }
  const meta = encodeURIComponent(JSON.stringify(about)).replaceAll('-', '%2D')
  return {
    title,
    body: `${notebookMetaPrefix}${meta}${metaEnd}${markdown}`,
    attachments: note.attachments ?? [],
  }
}

/** Tells one content of a note from all others, and nothing of what it says. */
export const contentDigest = (content: ServerContent | null) =>
  bytesToHex(
    sha256(utf8ToBytes(JSON.stringify(content && [content.title, content.body, content.attachments]))),
  )

/** The relay's copy in place of the phone's, whose page stays in the history. */
export function noteFromServer(row: ServerRow, previous?: NotebookNote): NotebookNote | undefined {
  const { id, revision, updatedAt, content } = row
  if (!content) return undefined
  const { title, attachments } = content
  const note = { id, version: revision, updated: updatedAt, mutation: null, attachments }
  const { meta, markdown } = readBody(content.body)
  const cipher = readCipher(meta.cipher)
  if (cipher) return { ...note, sourceId: String(meta.sourceId ?? id), content: { cipher } }
  const folder = givenText(meta.folder ?? '')
  const tags = textsOf(meta.tags ?? [])
  const page: NotebookPage =
    folder !== undefined && tags
      ? { ...meta, folder, tags, title, markdown, pinned: meta.pinned === true }
      : { title, markdown: content.body, folder: '', tags: [], pinned: false }
  return { ...note, content: { document: { page, history: historyAfter(previous, page) } } }
}

function readBody(body: string): { meta: Record<string, unknown>; markdown: string } {
  const end = body.startsWith(notebookMetaPrefix) ? body.indexOf(metaEnd, notebookMetaPrefix.length) : -1
  const meta = end < 0 ? undefined : parseJson(decoded(body.slice(notebookMetaPrefix.length, end)))
  return isRecord(meta) ? { meta, markdown: body.slice(end + metaEnd.length) } : { meta: {}, markdown: body }
}

function decoded(text: string) {
  try {
    return decodeURIComponent(text)
  } catch {
    return ''
  }
}

function readCipher(value: unknown): NotebookCipher | undefined {
  const { salt, iv, data } = isRecord(value) ? value : {}
  return typeof salt === 'string' && typeof iv === 'string' && typeof data === 'string'
    ? { salt, iv, data }
    : undefined
}

function historyAfter(previous: NotebookNote | undefined, next: NotebookPage): readonly EarlierPage[] {
  const page = previous && pageOf(previous)
  if (!page) return []
  const { history } = previous.content.document!
  if (samePage(page, next)) return history
  const [last, ...older] = history
  const replaced = { at: previous.updated, page }
  if (!last) return [replaced]
  // While somebody types on another device, a new text comes every few seconds; one in 45 s is kept.
  const isCrowded = older[0] !== undefined && replaced.at - older[0].at < snapshotIntervalMs
  return [replaced, ...(isCrowded ? [] : [last]), ...older].slice(0, longestHistory)
}
