import type { Chat, Group } from '../messaging/Chats.ts'

export type GroupChat = Chat & { group: Group }

export interface Participant {
  kind: 'ai' | 'bot' | 'human'
  /** A colleague's id. People and bots have one here that isn't their account. */
  id: string
}

export interface Attachment {
  fileId: string
  name: string
  size: number
  kind: 'audio' | 'file' | 'image' | 'video'
}

/** What somebody says about a result or a task. */
export interface Comment {
  id: string
  author: Participant & { name: string }
  text: string
  createdAt: number
  targetId?: string
  mentions: Participant[]
  viewedRevision?: number
  attachments?: Attachment[]
}

export interface Version {
  revision: number
  kind: 'file' | 'image' | 'link' | 'text' | 'video'
  title: string
  text: string
  url?: string
  attachment?: Omit<Attachment, 'kind'> & { thumb?: string; durationMs?: number }
  editedName?: string
  updatedAt: number
}

export interface Result {
  id: string
  /** "agent:" and a colleague's id, or the one that people and bots have in the group. */
  createdBy: string
  createdName: string
  createdAt: number
  sourceSeq?: number
  sourceTaskId?: string
  /** Empty for the first space. */
  workbenchId: string
  /** Newest first. */
  versions: Version[]
  /** Oldest first. */
  comments: Comment[]
}

/** What a colleague or a bot does for a result or a task. */
export interface Work {
  id: string
  /** An AI colleague's id, or "bot:" and a bot's. */
  worker: string
  cardId: string
  /** What asked for it. */
  commentId: string
  requester: string
  request: string
  /** It came of what was said about the card, not of an assignment. */
  isFollowup: boolean
  state: 'awaiting' | 'cancelled' | 'denied' | 'done' | 'failed' | 'pending' | 'running'
  /** The comment with its question, while that has no answer. */
  questionId?: string
  batch?: { id: string; total: number; index: number; note?: string }
  /** How far it has got, from 0. */
  step: number
  startedAt: number
  /** Stops half way, until an order lets it go on. */
  isHeld: boolean
  /** It was taken back, which shows only to whoever decides about it. */
  isGone: boolean
}

/** The part of one of those who do a task. */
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
  deliverables: { resultId: string; title: string; kind: Version['kind'] }[]
  workbenchId: string
  /** Oldest first. */
  comments: Comment[]
}

export interface Space {
  id: string
  name: string
  icon: string
  createdAt: number
  updatedAt: number
}
