import { definedFields } from '#shared/definedFields.ts'
import { countOf, filledText, isRecord, readRows, textOf } from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import {
  cursorOf,
  type ParticipantRef,
  participantKinds,
  readParticipantRef,
  revisionOf,
  timeOf,
} from './fields.ts'

/** A file that a comment, a task or a result carries. */
export interface CommentFile {
  fileId: string
  name: string
  size: number
  kind: 'image' | 'video' | 'audio' | 'file'
  expired?: boolean
}

/** Work that a comment has started and that somebody has to allow first. */
export interface WorkApproval {
  colleagueId: string
  /** Names the work when it is decided. */
  taskId: string
  status: 'awaiting' | 'approved' | 'denied'
  /** The signed-in person may allow it. */
  canDecide: boolean
  /** "pending" and "running" mean that there is work. */
  workState: string
  /** The work has a question. */
  waitingForReply: boolean
}

/** What somebody has said about a result or a task. */
export interface ResultComment {
  id: string
  author: ParticipantRef & { name: string }
  /** Markdown; it may begin with a quote. */
  text: string
  createdAt: number
  /** The comment that it answers. */
  targetId?: string
  mentions: readonly ParticipantRef[]
  /** The version of the result that its writer saw. */
  viewedRevision: number
  attachments: readonly CommentFile[]
  approvals: readonly WorkApproval[]
}

/** What somebody is about to say about a result. */
export interface NewComment {
  /** The result. */
  id: string
  viewedRevision: number
  text: string
  targetId?: string
  mentions: readonly ParticipantRef[]
  fileIds?: readonly string[]
  requestId: string
}

/** Opens a file for a while, for whoever has the address. */
export interface FileTicket {
  /** Below the relay's address. */
  url: string
  name?: string
}

const fileKinds = ['image', 'video', 'audio', 'file'] as const
const statuses = ['awaiting', 'approved', 'denied'] as const

export function readCommentFile(value: unknown): CommentFile | undefined {
  const fileId = isRecord(value) && filledText(value.fileId)
  if (!fileId) return undefined
  const { name, size, kind, expired } = value
  return {
    fileId,
    name: givenName(name) ?? fileId,
    size: countOf(size),
    kind: fileKinds.find((known) => known === kind) ?? 'file',
    ...(expired === true && { expired }),
  }
}

export const readFileTicket = ({ name, url }: Record<string, unknown>): FileTicket =>
  definedFields({ url: textOf(url), name: givenName(name) })

function readWorkApproval(value: unknown): WorkApproval | undefined {
  if (!isRecord(value)) return undefined
  const [colleagueId, taskId] = [filledText(value.colleagueId), filledText(value.taskId)]
  const status = statuses.find((known) => known === value.status)
  if (!colleagueId || !taskId || !status) return undefined
  return {
    colleagueId,
    taskId,
    status,
    canDecide: value.canDecide === true,
    workState: textOf(value.workState),
    waitingForReply: value.waitingForReply === true,
  }
}

export function readResultComment(value: unknown): ResultComment | undefined {
  const id = isRecord(value) && filledText(value.id)
  if (!id || !isRecord(value.author)) return undefined
  const { author } = value
  return definedFields({
    id,
    author: {
      kind: participantKinds.find((kind) => kind === author.kind) ?? 'human',
      id: textOf(author.id),
      name: givenName(author.name) ?? '',
    },
    text: textOf(value.text),
    createdAt: timeOf(value.createdAt),
    targetId: filledText(value.targetId),
    mentions: readRows(value.mentions, readParticipantRef),
    viewedRevision: revisionOf(value.viewedRevision),
    attachments: readRows(value.attachments, readCommentFile),
    approvals: readRows(value.approvals, readWorkApproval),
  })
}

/** Newest comments first. */
interface CommentsPage {
  comments: readonly ResultComment[]
  /** Leads to older ones. */
  nextCursor?: string
  /** What this answer covers; the next one tells only what came after it. */
  watermark?: string | number
  /** The approvals of watched comments that have changed. */
  approvalUpdates: ReadonlyMap<string, readonly WorkApproval[]>
  /** The result's newest version. */
  revision?: number
}

export function readCommentsPage(value: Record<string, unknown>): CommentsPage {
  const { approvalUpdates, revision, watermark } = value
  const updates = isRecord(approvalUpdates) ? Object.entries(approvalUpdates) : []
  const isMark = typeof watermark === 'string' || typeof watermark === 'number'
  return definedFields({
    comments: readRows(value.comments, readResultComment),
    nextCursor: cursorOf(value.nextCursor),
    watermark: isMark ? watermark : undefined,
    approvalUpdates: new Map(updates.map(([id, rows]) => [id, readRows(rows, readWorkApproval)])),
    revision: countOf(revision) || undefined,
  })
}
