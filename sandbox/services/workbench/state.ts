import { randomUUID } from 'node:crypto'
import { Decline, type SignedInVisit } from '../../core/endpoint.ts'
import { digits, object, oneOf, ShapeError, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import { relayFilesOf } from '../files/relayFiles.ts'
import { type Chat, chatsOf, type Group } from '../messaging/Chats.ts'
import { chatOf } from '../messaging/endpoints.ts'
import { botNamed } from '../people/bots.ts'

export interface Participant {
  kind: 'ai' | 'bot' | 'human'
  id: string
}

export const participant = object({ kind: oneOf('ai', 'bot', 'human'), id: text })

export interface Attachment {
  fileId: string
  name: string
  size: number
  kind: 'audio' | 'file' | 'image' | 'video'
}

/** Whether somebody else's colleague may take up what a comment asks of it. */
export interface Approval {
  colleagueId: string
  taskId: string
  status: 'approved' | 'awaiting' | 'denied'
}

export interface Comment {
  id: string
  author: Participant & { name: string }
  text: string
  createdAt: number
  targetId?: string
  mentions: Participant[]
  viewedRevision?: number
  attachments?: Attachment[]
  approvals: Approval[]
}

export interface Version {
  revision: number
  kind: 'file' | 'image' | 'link' | 'text' | 'video'
  title: string
  text: string
  url?: string
  attachment?: Pick<Attachment, 'fileId' | 'name' | 'size'>
  editedName?: string
  updatedAt: number
}

export interface Result {
  id: string
  createdBy: string
  createdName: string
  createdAt: number
  sourceSeq?: number
  /** Empty for the first space. */
  workbenchId: string
  /** Newest first. */
  versions: Version[]
  /** Oldest first. */
  comments: Comment[]
}

export interface Work {
  id: string
  state: 'awaiting' | 'denied' | 'done' | 'failed' | 'pending' | 'running'
  waitingForReply: boolean
  batch?: { id: string; total: number; index: number; note?: string }
}

export interface Leg {
  assignee: Participant
  assignmentId: string
  completionId: string | null
  done: boolean
  work?: Work
}

export interface Task {
  id: string
  revision: number
  text: string
  createdAt: number
  done: boolean
  completionId: string | null
  legs: Leg[]
  attachments: Attachment[]
  expectedDeliverable?: 'result'
  workbenchId: string
  replies: Comment[]
}

export interface Space {
  id: string
  name: string
  icon: string
  createdAt: number
  updatedAt: number
}

/** What a group works on together. */
export const workbenchOf = stateOf((_: Chat) => ({
  results: [] as Result[],
  tasks: [] as Task[],
  spaces: [{ id: '', name: '默认工作台', icon: 'briefcase', createdAt: 0, updatedAt: 0 }] as Space[],
  /** What was answered to each order: one that comes again is carried out once. */
  answered: new Map<string, unknown>(),
}))

export type GroupChat = Chat & { group: Group }

export function groupOf(visit: SignedInVisit, conv: string): GroupChat {
  const chat = chatOf(visit, conv)
  if (!chat.group) throw new ShapeError(`${conv} is no group`)
  return chat as GroupChat
}

/** Carries an order out, unless it was already: then the answer is the same as before. */
export function once(chat: Chat, requestId: string, run: () => unknown) {
  const { answered } = workbenchOf(chat)
  if (!answered.has(requestId)) answered.set(requestId, run())
  return answered.get(requestId)
}

/** People and bots have an id here that isn't their account. */
export const participantIdOf = (username: string) => `member-${username}`

export function participantsOf({ world }: SignedInVisit, { group, members }: GroupChat) {
  return [
    ...members.map(({ username }) => ({
      kind: botNamed(world, username) ? ('bot' as const) : ('human' as const),
      id: participantIdOf(username),
      name: username,
    })),
    ...group.agents.map(({ colleagueId, name }) => ({ kind: 'ai' as const, id: colleagueId, name })),
  ]
}

/** Refuses somebody who doesn't take part in the group. */
export function checkParticipants(visit: SignedInVisit, chat: GroupChat, named: readonly Participant[]) {
  const known = participantsOf(visit, chat)
  for (const { id, kind } of named)
    if (!known.some((one) => one.id === id && one.kind === kind))
      throw new ShapeError(`${kind} ${id} doesn't take part in this group`)
}

export function attachmentsOf({ world }: SignedInVisit, fileIds: readonly string[] = []): Attachment[] {
  return fileIds.map((fileId) => {
    const file = relayFilesOf(world).find(fileId)
    if (!file) throw new ShapeError(`the file ${fileId} was never sent`)
    const { bytes, mediaType, name } = file
    const kind = (['audio', 'image', 'video'] as const).find((one) => mediaType.startsWith(`${one}/`))
    return { fileId, name, size: bytes.length, kind: kind ?? 'file' }
  })
}

/** A file of something that carries it, with an address that opens it for a while. */
export function ticketFor(visit: SignedInVisit, attachments: readonly Attachment[] = [], fileId: string) {
  const file = attachments.find((one) => one.fileId === fileId)
  if (!file) throw new Decline(404, visit.say('文件不存在', 'No such file'), 'file_unknown')
  return { ...relayFilesOf(visit.world).issueTicket(fileId), name: file.name }
}

interface Draft extends Pick<Comment, 'mentions' | 'targetId' | 'text' | 'viewedRevision'> {
  fileIds?: readonly string[]
}

/** Somebody says something about a result or a task. */
export function commentBy(visit: SignedInVisit, { fileIds, ...draft }: Draft): Comment {
  const { name } = visit.account
  const attachments = attachmentsOf(visit, fileIds)
  return {
    ...draft,
    id: `c-${randomUUID()}`,
    author: { kind: 'human', id: participantIdOf(name), name },
    createdAt: visit.world.clock.now(),
    approvals: [],
    ...(attachments.length > 0 && { attachments }),
  }
}

export const ownerOf = ({ group }: GroupChat, colleagueId: string) =>
  group.agents.find((agent) => agent.colleagueId === colleagueId)?.owner

/** A part of a list, and where the next one begins. */
export function pageOf<Row>(rows: readonly Row[], cursor = 0, limit = 30) {
  const end = cursor + limit
  return { rows: rows.slice(cursor, end), nextCursor: end < rows.length ? String(end) : null }
}

export const page = { cursor: digits, limit: digits }

export const tellOf = (visit: SignedInVisit, chat: Chat, event: 'workbench-tasks' | 'workbenches') =>
  chatsOf(visit.world).tell(chat, event)
