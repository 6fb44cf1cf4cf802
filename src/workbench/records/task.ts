import { definedFields } from '#shared/definedFields.ts'
import { countOf, filledText, isRecord, readRows, textOf } from '#shared/records.ts'
import { withoutDirectionMarks } from '#shared/text/directionMarks.ts'
import { type CommentFile, readCommentFile } from './comment.ts'
import { type ParticipantRef, readParticipantRef, timeOf } from './fields.ts'
import { type ResultKind, resultKinds } from './result.ts'

export const taskWorkStates = ['pending', 'running', 'awaiting', 'denied', 'failed', 'done'] as const
export type TaskWorkState = (typeof taskWorkStates)[number]

/** Tasks that were handed to one colleague together. */
export interface TaskBatch {
  id: string
  total: number
  /** The place of this task, from 1. */
  index: number
  note?: string
  /** How many of them wait for approval. */
  awaitingCount?: number
}

/** What somebody does for a task. */
interface TaskWork {
  /** By which it is approved and stopped. */
  id: string
  state: TaskWorkState
  /** It has a question. */
  waitingForReply: boolean
  canDecide: boolean
  canAnswer: boolean
  batch?: TaskBatch
}

/** The part of one of several people who do a task side by side. */
export interface TaskLeg {
  assignee: ParticipantRef
  assignmentId: string
  completionId?: string
  done: boolean
  work?: TaskWork
}

export interface TaskDeliverable {
  resultId: string
  title: string
  kind?: ResultKind
}

/** Something that a group wants done. */
export interface WorkbenchTask {
  /** Begins with "wb-", as no result's does. */
  id: string
  revision: number
  /** May be empty when there are attachments. */
  text: string
  /** 0 when nobody knows. */
  createdAt: number
  done: boolean
  assignee?: ParticipantRef
  /** The entry of the discussion that tells who does it; notes answer that. */
  assignmentId?: string
  completionId?: string
  work?: TaskWork
  assignments: readonly TaskLeg[]
  /** How much work that came of its discussion still goes on; absent when the relay doesn't say. */
  activeFollowups?: number
  attachments: readonly CommentFile[]
  expectedDeliverable?: 'result'
  deliverables: readonly TaskDeliverable[]
}

/** The most tasks that go to one colleague at once. */
export const batchAssignMax = 20

/** How tasks are made and changed. A `revision` that isn't the newest any more is refused. */
export type WorkbenchTaskOp = { requestId: string } & (
  | {
      op: 'create'
      text: string
      fileIds?: readonly string[]
      expectedDeliverable?: 'result'
      workbenchId?: string
    }
  | {
      op: 'assign'
      id: string
      revision: number
      /** The first of them. */
      assignee: ParticipantRef | null
      assignees?: readonly ParticipantRef[]
    }
  | {
      op: 'batch_assign'
      tasks: readonly Pick<WorkbenchTask, 'id' | 'revision'>[]
      assignee: { kind: 'ai'; id: string }
      note?: string
    }
  | {
      op: 'annotate'
      id: string
      revision: number
      text: string
      mentions: readonly ParticipantRef[]
      fileIds?: readonly string[]
      targetId?: string
    }
  | { op: 'cancel_work'; id: string; revision: number; workId: string }
  | { op: 'complete'; id: string; revision: number; text?: string }
  | { op: 'delete'; id: string; revision: number }
)

export const isTaskId = (id: string) => id.startsWith('wb-')

function readBatch(value: unknown): TaskBatch | undefined {
  const id = isRecord(value) && filledText(value.id)
  if (!id) return undefined
  const { awaitingCount, index, note, total } = value
  return definedFields({
    id,
    total: countOf(total),
    index: countOf(index),
    note: filledText(note),
    awaitingCount: awaitingCount === undefined ? undefined : countOf(awaitingCount),
  })
}

function readTaskWork(value: unknown): TaskWork | undefined {
  if (!isRecord(value)) return undefined
  const [id, state] = [filledText(value.id), taskWorkStates.find((known) => known === value.state)]
  if (!id || !state) return undefined
  const { batch, canAnswer, canDecide, waitingForReply } = value
  return definedFields({
    id,
    state,
    waitingForReply: waitingForReply === true,
    canDecide: canDecide === true,
    canAnswer: canAnswer === true,
    batch: readBatch(batch),
  })
}

function readLeg(value: unknown): TaskLeg | undefined {
  const assignee = isRecord(value) && readParticipantRef(value.assignee)
  if (!assignee) return undefined
  return definedFields({
    assignee,
    assignmentId: textOf(value.assignmentId),
    completionId: filledText(value.completionId),
    done: value.done === true,
    work: readTaskWork(value.work),
  })
}

function readDeliverable(value: unknown): TaskDeliverable | undefined {
  const resultId = isRecord(value) && filledText(value.resultId)
  if (!resultId) return undefined
  const kind = resultKinds.find((known) => known === value.kind)
  return { resultId, title: withoutDirectionMarks(textOf(value.title)), ...(kind && { kind }) }
}

export function readTask(value: unknown): WorkbenchTask | undefined {
  const id = isRecord(value) && filledText(value.id)
  if (!id || !isTaskId(id)) return undefined
  const createdAt = timeOf(value.createdAt)
  return definedFields({
    id,
    revision: countOf(value.revision),
    text: textOf(value.text),
    createdAt: createdAt > 1000 ? createdAt : 0,
    done: value.done === true,
    assignee: readParticipantRef(value.assignee),
    assignmentId: filledText(value.assignmentId),
    completionId: filledText(value.completionId),
    work: readTaskWork(value.work),
    assignments: readRows(value.assignments, readLeg),
    activeFollowups: typeof value.activeFollowups === 'number' ? countOf(value.activeFollowups) : undefined,
    attachments: readRows(value.attachments, readCommentFile),
    expectedDeliverable: value.expectedDeliverable === 'result' ? ('result' as const) : undefined,
    deliverables: readRows(value.deliverables, readDeliverable),
  })
}
