import { definedFields } from '#shared/definedFields.ts'
import { countOf, filledText, finiteNumber, isRecord, readRows, textOf } from '#shared/records.ts'
import { givenName, withoutDirectionMarks } from '#shared/text/directionMarks.ts'
import { cursorOf, revisionOf, type SaverKey, timeOf } from './fields.ts'

export const resultKinds = ['text', 'link', 'file', 'image', 'video'] as const
export type ResultKind = (typeof resultKinds)[number]

export interface ResultAttachment {
  fileId: string
  name: string
  size: number
  /** File id of a picture of a video. */
  thumb?: string
  durationMs?: number
}

/** Something that a group has made and keeps. */
export interface WorkbenchResult {
  id: string
  conv: string
  /** Grows with each edit. Whoever changes a result says which one they have seen. */
  revision: number
  kind: ResultKind
  title: string
  /** Markdown, the address of a link, or the words that go with a file. */
  text: string
  url?: string
  attachment?: ResultAttachment
  createdBy: SaverKey
  createdName: string
  createdAt: number
  updatedAt: number
  /** The chat message that it was made from. */
  sourceSeq?: number
  /** The task that it came of. */
  sourceTaskId?: string
  /** The space that it lies in; empty for the default one. */
  workbenchId: string
}

/** What the relay offers for results. */
export interface ResultCapabilities {
  sharedDiscussion: boolean
  commentAttachments: boolean
}

export const readCapabilities = ({
  commentAttachments,
  sharedDiscussion,
}: Record<string, unknown>): ResultCapabilities => ({
  sharedDiscussion: sharedDiscussion === true,
  commentAttachments: commentAttachments === true,
})

/** How results are made and changed. A `revision` that isn't the newest any more is refused. */
export type ResultOrder =
  | { op: 'create'; text: string; title?: string; workbenchId?: string }
  | { op: 'create'; sourceSeq: number; selectedText?: string }
  | { op: 'edit'; id: string; revision: number; text: string; title: string }
  | { op: 'delete'; id: string; revision: number }

export type WorkbenchResultOp = ResultOrder & { requestId: string }

/** A result as it once was. */
export interface ResultVersion extends WorkbenchResult {
  /** Who made this version, unless it is the first. */
  editedName?: string
}

function readAttachment(value: unknown): ResultAttachment | undefined {
  const fileId = isRecord(value) && filledText(value.fileId)
  if (!fileId) return undefined
  const { name, size, thumb, durationMs } = value
  return definedFields({
    fileId,
    name: givenName(name) ?? fileId,
    size: countOf(size),
    thumb: filledText(thumb),
    durationMs: finiteNumber(durationMs),
  })
}

export function readResult(value: unknown): WorkbenchResult | undefined {
  const id = isRecord(value) && filledText(value.id)
  if (!id) return undefined
  const createdBy = textOf(value.createdBy)
  const createdName = givenName(value.createdName) ?? ''
  return definedFields({
    id,
    conv: textOf(value.conv),
    revision: revisionOf(value.revision),
    kind: resultKinds.find((kind) => kind === value.kind) ?? 'text',
    title: withoutDirectionMarks(textOf(value.title)),
    text: textOf(value.text),
    url: filledText(value.url),
    attachment: readAttachment(value.attachment),
    createdBy,
    createdName: createdName === createdBy ? '' : createdName,
    createdAt: timeOf(value.createdAt),
    updatedAt: timeOf(value.updatedAt),
    sourceSeq: countOf(value.sourceSeq) || undefined,
    sourceTaskId: filledText(value.sourceTaskId),
    workbenchId: textOf(value.workbenchId),
  })
}

export function readResultVersion(value: unknown): ResultVersion | undefined {
  const result = readResult(value)
  const editedName = isRecord(value) && givenName(value.editedName)
  return result && { ...result, ...(editedName && { editedName }) }
}

/** Some consecutive rows of the list, by what their tags add up to. */
interface ResultDigestBlock {
  length: number
  digest: string
  /** A list that is asked for from here goes on after the block. */
  end: string
}

export interface ResultListPrefix {
  digest: string
  /** There are rows after those that were asked about. */
  hasMore: boolean
  blocks?: readonly ResultDigestBlock[]
}

export interface ResultListPage {
  results: readonly WorkbenchResult[]
  nextCursor?: string
  /** One for each row; another one when the row has changed. */
  tags?: readonly string[]
  prefix?: ResultListPrefix
}

function readBlock(value: unknown): ResultDigestBlock | undefined {
  if (!isRecord(value)) return undefined
  const [length, digest, end] = [countOf(value.length), filledText(value.digest), filledText(value.end)]
  return length > 0 && digest && end ? { length, digest, end } : undefined
}

function readPrefix(value: unknown): ResultListPrefix | undefined {
  const digest = isRecord(value) && filledText(value.digest)
  if (!digest) return undefined
  const { blocks, hasMore } = value
  const read = readRows(blocks, readBlock)
  // One that can't be read would shift all that come after it.
  const isWhole = Array.isArray(blocks) && read.length === blocks.length
  return { digest, hasMore: hasMore === true, ...(isWhole && { blocks: read }) }
}

export function readResultPage(value: Record<string, unknown>): ResultListPage {
  const rows = Array.isArray(value.results) ? value.results : []
  const tags = Array.isArray(value.tags) ? value.tags : []
  const isTagged = tags.length === rows.length && tags.every((tag) => typeof tag === 'string')
  const results = readRows(rows, readResult)
  return definedFields({
    results,
    nextCursor: cursorOf(value.nextCursor),
    // A row that can't be read would leave its tag to the next one.
    tags: isTagged && results.length === rows.length ? (tags as string[]) : undefined,
    prefix: readPrefix(value.prefix),
  })
}
