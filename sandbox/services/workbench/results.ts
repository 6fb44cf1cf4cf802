import { createHash, randomUUID } from 'node:crypto'
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import {
  anyText,
  count,
  digits,
  listOf,
  object,
  oneOf,
  optional,
  record,
  ShapeError,
  text,
} from '../../core/shape.ts'
import { relayFilesOf } from '../files/relayFiles.ts'
import { choice, choose } from './choices.ts'
import {
  type Approval,
  attachmentsOf,
  type Comment,
  checkParticipants,
  commentBy,
  type GroupChat,
  groupOf,
  once,
  ownerOf,
  page,
  pageOf,
  participant,
  participantsOf,
  type Result,
  tellOf,
  ticketFor,
  type Version,
  workbenchOf,
} from './state.ts'
import { decideWork } from './tasks.ts'

const longestTitle = 160
const longestText = 20_000

const where = { conv: text }
const one = { ...where, id: text }
const pages = { cursor: optional(page.cursor), limit: optional(page.limit) }
const write = { ...where, requestId: text }

export const resultEndpoints: Endpoints = {
  'GET /app/im/results': signedIn({ query: record }, (visit) => choose(visit, visit.query, 'view', views)),
  'POST /app/im/results': signedIn({ body: record }, (visit) => choose(visit, visit.body, 'op', orders)),

  'POST /app/im/result-work': signedIn(
    {
      body: object({
        ...one,
        taskId: text,
        op: oneOf('approve', 'deny'),
        scope: optional(oneOf('batch')),
      }),
    },
    (visit) => {
      const { conv, id, op, scope, taskId } = visit.body
      const chat = groupOf(visit, conv)
      if (id.startsWith('wb-')) return decideWork(visit, chat, { id, workId: taskId, op, scope })
      const approvals = resultOf(visit, chat, id).comments.flatMap((comment) => comment.approvals)
      const approval = approvals.find((candidate) => candidate.taskId === taskId)
      if (approval?.status !== 'awaiting') return { unavailable: true }
      demandOwner(visit, chat, approval)
      approval.status = op === 'approve' ? 'approved' : 'denied'
      return {}
    },
  ),
}

const views = {
  capabilities: choice(object(where), (visit, { conv }) => {
    groupOf(visit, conv)
    return { sharedDiscussion: true, commentAttachments: true }
  }),

  participants: choice(object(where), (visit, { conv }) => ({
    participants: participantsOf(visit, groupOf(visit, conv)),
  })),

  '': choice(
    object({
      ...where,
      ...pages,
      q: optional(anyText),
      withTags: optional(oneOf('true')),
      verifyCount: optional(digits),
      workbenchId: optional(anyText),
    }),
    (visit, { conv, cursor, limit, q = '', verifyCount, withTags, workbenchId }) => {
      const chat = groupOf(visit, conv)
      const wanted = q.trim().toLowerCase()
      const all = workbenchOf(chat).results.filter(({ versions: [newest], workbenchId: space }) => {
        const words = `${newest!.title}\n${newest!.text}`.toLowerCase()
        return words.includes(wanted) && (workbenchId === undefined || workbenchId === space)
      })
      const { nextCursor, rows } = pageOf(all, cursor, limit)
      return {
        results: rows.map((result) => resultRow(chat, result)),
        nextCursor,
        ...(withTags && { tags: rows.map(tagOf) }),
        ...(verifyCount !== undefined && { prefix: prefixOf(all, verifyCount) }),
      }
    },
  ),

  versions: choice(object({ ...one, ...pages }), (visit, { conv, cursor, id, limit }) => {
    const chat = groupOf(visit, conv)
    const result = resultOf(visit, chat, id)
    const { nextCursor, rows } = pageOf(result.versions, cursor, limit)
    return { versions: rows.map((version) => resultRow(chat, result, version)), nextCursor }
  }),

  version: choice(object({ ...one, revision: digits }), (visit, { conv, id, revision }) => {
    const chat = groupOf(visit, conv)
    const result = resultOf(visit, chat, id)
    const version = result.versions.find((candidate) => candidate.revision === revision)
    if (!version) throw new Decline(404, visit.say('没有这个版本', 'No such version'))
    return { version: resultRow(chat, result, version) }
  }),

  comments: choice(
    object({
      ...one,
      ...pages,
      sync: optional(oneOf('1')),
      q: optional(text),
      after: optional(digits),
      watch: optional(text),
    }),
    (visit, { after = 0, conv, cursor, id, limit, q = '', watch }) => {
      const chat = groupOf(visit, conv)
      const { comments, versions } = resultOf(visit, chat, id)
      const watched = watch?.split(',') ?? []
      if (watched.length > 100) throw new ShapeError('query.watch names more than 100 comments')
      const found = comments.slice(after).filter((comment) => comment.text.includes(q))
      const { nextCursor, rows } = pageOf(found.reverse(), cursor, limit)
      const updates = comments.filter((comment) => watched.includes(comment.id))
      return {
        comments: rows.map((comment) => commentRow(visit, chat, comment)),
        nextCursor,
        watermark: String(comments.length),
        revision: versions[0]!.revision,
        ...(watch && {
          approvalUpdates: Object.fromEntries(
            updates.map((comment) => [comment.id, commentRow(visit, chat, comment).approvals]),
          ),
        }),
      }
    },
  ),

  commentFile: choice(
    object({ ...one, commentId: text, fileId: text }),
    (visit, { commentId, conv, fileId, id }) => {
      const comment = resultOf(visit, groupOf(visit, conv), id).comments.find((each) => each.id === commentId)
      return ticketFor(visit, comment?.attachments, fileId)
    },
  ),
}

const orders = {
  create: choice(
    object({
      ...write,
      text: optional(text),
      title: optional(text),
      workbenchId: optional(anyText),
      sourceSeq: optional(count),
      selectedText: optional(text),
    }),
    (visit, { conv, requestId, selectedText, sourceSeq, workbenchId = '', ...typed }) => {
      const chat = groupOf(visit, conv)
      if ((typed.text === undefined) === (sourceSeq === undefined))
        throw new ShapeError('body needs either a text or the seq of a message')
      return once(chat, requestId, () => {
        const content =
          sourceSeq === undefined
            ? contentOf(typed.text!, typed.title)
            : fromMessage(visit, chat, sourceSeq, selectedText)
        const { name } = visit.account
        const now = visit.world.clock.now()
        const result: Result = {
          id: `r-${randomUUID()}`,
          createdBy: name,
          createdName: name,
          createdAt: now,
          workbenchId,
          versions: [{ ...content, revision: 1, updatedAt: now }],
          comments: [],
          ...(sourceSeq !== undefined && { sourceSeq }),
        }
        workbenchOf(chat).results.unshift(result)
        tellOf(visit, chat, 'workbenches')
        return { result: resultRow(chat, result) }
      })
    },
  ),

  edit: choice(
    object({ ...write, id: text, revision: count, text, title: anyText }),
    (visit, { conv, requestId, ...edit }) => {
      const chat = groupOf(visit, conv)
      return once(chat, requestId, () => {
        const result = currentResult(visit, chat, edit)
        const editedName = visit.account.name
        const updatedAt = visit.world.clock.now()
        const version = { ...contentOf(edit.text, edit.title), editedName, updatedAt }
        result.versions.unshift({ ...version, revision: edit.revision + 1 })
        tellOf(visit, chat, 'workbenches')
        return { result: resultRow(chat, result) }
      })
    },
  ),

  delete: choice(object({ ...write, id: text, revision: count }), (visit, { conv, requestId, ...which }) => {
    const chat = groupOf(visit, conv)
    return once(chat, requestId, () => {
      const result = currentResult(visit, chat, which)
      const bench = workbenchOf(chat)
      bench.results = bench.results.filter((other) => other !== result)
      tellOf(visit, chat, 'workbenches')
      return {}
    })
  }),

  comment: choice(
    object({
      ...write,
      id: text,
      viewedRevision: count,
      text: anyText,
      targetId: optional(text),
      mentions: listOf(participant),
      fileIds: optional(listOf(text)),
    }),
    (visit, { conv, id, requestId, ...draft }) => {
      const chat = groupOf(visit, conv)
      const { comments } = resultOf(visit, chat, id)
      checkParticipants(visit, chat, draft.mentions)
      if (!draft.text.trim() && !draft.fileIds?.length) throw new ShapeError('a comment needs words or files')
      if (draft.targetId && !comments.some((comment) => comment.id === draft.targetId))
        throw new ShapeError(`there is no comment ${draft.targetId}`)
      return once(chat, requestId, () => {
        const comment = commentBy(visit, draft)
        // Somebody else's colleague works only when that one allows it.
        comment.approvals = draft.mentions
          .filter((one) => one.kind === 'ai' && ownerOf(chat, one.id) !== visit.account.name)
          .map((one) => ({ colleagueId: one.id, taskId: `work-${randomUUID()}`, status: 'awaiting' }))
        comments.push(comment)
        return { comment: commentRow(visit, chat, comment) }
      })
    },
  ),
}

function resultOf({ say }: SignedInVisit, chat: GroupChat, id: string) {
  const result = workbenchOf(chat).results.find((candidate) => candidate.id === id)
  if (!result) throw new Decline(404, say('成果不存在', 'No such result'))
  return result
}

/** The result, unless somebody has changed it since. */
function currentResult(visit: SignedInVisit, chat: GroupChat, which: { id: string; revision: number }) {
  const result = resultOf(visit, chat, which.id)
  if (result.versions[0]!.revision === which.revision) return result
  throw new Decline(409, visit.say('内容已被其他人修改', 'Somebody else has changed this'), 'revision')
}

type Content = Pick<Version, 'attachment' | 'kind' | 'text' | 'title' | 'url'>

function contentOf(words: string, title = ''): Content {
  if ([...title].length > longestTitle || [...words].length > longestText)
    throw new ShapeError('title or text is too long')
  const isLink = /^https?:\/\/\S+$/.test(words.trim())
  return { kind: isLink ? 'link' : 'text', title, text: words, ...(isLink && { url: words.trim() }) }
}

function fromMessage(visit: SignedInVisit, { messages }: GroupChat, seq: number, selected?: string): Content {
  const message = messages.find((candidate) => candidate.seq === seq)
  if (!message) throw new Decline(404, visit.say('消息不存在', 'No such message'))
  if (message.type !== 'file') return contentOf(selected ?? message.body)
  const { fileId, name = '' } = JSON.parse(message.body)
  if (!relayFilesOf(visit.world).find(fileId))
    throw new Decline(410, visit.say('文件已过期', 'This file has expired'), 'FILE_EXPIRED')
  const [{ kind, ...attachment }] = attachmentsOf(visit, [fileId]) as [ReturnType<typeof attachmentsOf>[0]]
  return { kind: kind === 'audio' ? 'file' : kind, title: name, text: '', attachment }
}

function resultRow(chat: GroupChat, { comments: _, versions, ...result }: Result, version = versions[0]!) {
  return { ...result, conv: chat.id, ...version }
}

function demandOwner({ account, say }: SignedInVisit, chat: GroupChat, { colleagueId }: Approval) {
  if (ownerOf(chat, colleagueId) !== account.name)
    throw new Decline(403, say('只有同事的主人可以决定', 'Only the owner of this colleague can decide'))
}

/** A comment as the one who asks may deal with it. */
export function commentRow({ account }: SignedInVisit, chat: GroupChat, comment: Comment) {
  const approvals = comment.approvals.map((approval) => ({
    ...approval,
    canDecide: approval.status === 'awaiting' && ownerOf(chat, approval.colleagueId) === account.name,
    workState: approval.status === 'approved' ? 'running' : approval.status,
    waitingForReply: false,
  }))
  return { ...comment, approvals }
}

const tagOf = ({ id, versions }: Result) => `${id}:${versions[0]!.revision}`

/** Lets a phone see whether the first rows are still those that it has. */
function prefixOf(all: readonly Result[], length: number) {
  const rows = all.slice(0, length)
  const digest = createHash('sha256').update(rows.map(tagOf).join(',')).digest('hex')
  const end = String(rows.length)
  return {
    digest,
    hasMore: all.length > rows.length,
    blocks: rows.length > 0 ? [{ length: rows.length, digest, end }] : [],
  }
}
