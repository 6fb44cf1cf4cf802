/*
 * Carries out what people order about tasks, from making one to deleting it. Orders on one
 * existing task go through changeTask, which looks the request up, compares revisions, applies the
 * change, raises the revision, tells the group and answers with the task's new row. create and
 * batch_assign call `once` themselves, the first because there is no revision yet to compare, the
 * second because it changes several tasks under one request.
 */
import { randomUUID } from 'node:crypto'
import { Decline, type SignedInVisit } from '../../core/endpoint.ts'
import {
  anyText,
  count,
  listOf,
  object,
  oneOf,
  optional,
  orNull,
  ShapeError,
  text,
} from '../../core/shape.ts'
import { assign } from './assign.ts'
import { attachmentsOf } from './attachments.ts'
import { choice } from './choices.ts'
import { commentBy } from './commentBy.ts'
import { closeWhenDone } from './completion.ts'
import { discuss } from './discussion.ts'
import { checkParticipants, memberCalled, participant } from './participants.ts'
import type { GroupChat, Task } from './records.ts'
import { groupOf, newId, once, taskOf, tell, workbenchOf } from './state.ts'
import { taskRow } from './taskRows.ts'
import { end, isActive } from './work.ts'

const largestBatch = 20

const write = { conv: text, requestId: text }
/**
 * The revision is the one that the sender last read. It must equal the task's own: of two orders
 * written against revision 3 the first leaves 4 and the second is declined.
 */
const change = { ...write, id: text, revision: count }

interface NewTask {
  conv: string
  requestId: string
  text: string
  workbenchId?: string
  fileIds?: string[]
  expectedDeliverable?: 'result'
}

/**
 * The four ways to create end here and differ only in the shape they accept. If making the task
 * throws, `once` stores nothing, so the same requestId can be tried again.
 */
function create(visit: SignedInVisit, { conv, requestId, workbenchId = '', fileIds, ...given }: NewTask) {
  const chat = groupOf(visit, conv)
  if (!given.text && !fileIds?.length) throw new ShapeError('a task needs words or files')
  return once(chat, requestId, () => {
    const task: Task = {
      ...given,
      id: newId('wb'),
      revision: 0,
      createdAt: visit.world.clock.now(),
      done: false,
      completionId: null,
      legs: [],
      attachments: attachmentsOf(visit.world, fileIds),
      deliverables: [],
      workbenchId,
      comments: [],
    }
    // Newest first, which is the order in which the task list is paged.
    workbenchOf(chat).tasks.unshift(task)
    tell(visit.world, chat, 'workbench-tasks')
    return { task: taskRow(visit.world, chat, visit.account.name, task) }
  })
}

const newTask = { ...write, text: anyText, workbenchId: optional(anyText) }
const files = { fileIds: filled(text) }
const deliverable = { expectedDeliverable: oneOf('result') }

export const taskOrders = {
  // No files are sent as an empty list or not at all.
  create: choice(object({ ...newTask, fileIds: optional(none) }), create),
  createWithImages: choice(object({ ...newTask, ...files }), create),
  createWithDeliverable: choice(object({ ...newTask, ...deliverable, fileIds: optional(none) }), create),
  createWithImagesAndDeliverable: choice(object({ ...newTask, ...files, ...deliverable }), create),

  assign: choice(
    object({ ...change, assignee: orNull(participant), assignees: optional(listOf(participant)) }),
    (visit, given) =>
      changeTask(visit, given, (task, chat) => {
        // The default counts only where assignees is left out: a null assignee gives [], and mia
        // alone gives [mia]. An empty list sent along with an assignee fails the check below, null
        // against an id.
        const { assignee, assignees = assignee ? [assignee] : [] } = given
        if ((assignees[0]?.id ?? null) !== (assignee?.id ?? null))
          throw new ShapeError('body.assignee is the first of body.assignees')
        checkParticipants(visit.world, chat, assignees)
        assign(visit.world, chat, task, visit.account.name, assignees)
      }),
  ),

  batch_assign: choice(
    object({
      ...write,
      tasks: listOf(object({ id: text, revision: count })),
      assignee: object({ kind: oneOf('ai'), id: text }),
      note: optional(text),
    }),
    (visit, { assignee, conv, note, requestId, tasks: named }) => {
      const chat = groupOf(visit, conv)
      if (named.length === 0 || named.length > largestBatch)
        throw new ShapeError(`a batch has 1 to ${largestBatch} tasks`)
      checkParticipants(visit.world, chat, [assignee])
      return once(chat, requestId, () => {
        // The tasks of a batch share this id and total; three of them get index 1, 2 and 3 of 3.
        const batch = { id: randomUUID(), total: named.length, ...(note && { note }) }
        // Each task is looked up and its revision compared before the first is assigned, so one
        // stale revision declines the whole batch with nothing changed.
        const tasks = named.map((which) => currentTask(visit, chat, which))
        for (const [at, task] of tasks.entries()) {
          assign(visit.world, chat, task, visit.account.name, [assignee], { ...batch, index: at + 1 })
          task.revision++
        }
        // The run returns nothing, yet `once` asks whether the requestId is there and not what it
        // holds, so a repeat isn't carried out again.
        tell(visit.world, chat, 'workbench-tasks')
      })
    },
  ),

  annotate: choice(
    object({
      ...change,
      text: anyText,
      mentions: listOf(participant),
      fileIds: optional(filled(text)),
      targetId: optional(text),
    }),
    (visit, given) =>
      changeTask(visit, given, (task, chat) => {
        const { fileIds, mentions, targetId, text } = given
        const { account, world } = visit
        if (!text.trim() && !fileIds) throw new ShapeError('a note needs words or files')
        if (targetId && !task.comments.some(({ id }) => id === targetId))
          throw new ShapeError(`there is no reply ${targetId}`)
        checkParticipants(world, chat, mentions)
        const author = memberCalled(world, account.name)
        discuss(world, chat, task, commentBy(world, author, { text, mentions, fileIds, targetId }))
      }),
  ),

  cancel_work: choice(object({ ...change, workId: text }), (visit, given) =>
    changeTask(visit, given, (task, chat) => {
      // Matching the card as well keeps an order on one task from ending the work of another.
      const work = workbenchOf(chat).works.find(({ cardId, id }) => cardId === task.id && id === given.workId)
      if (!work || !isActive(work)) throw new Decline(404, visit.say('任务已结束', 'This work has ended'))
      end(visit.world, chat, work, 'cancelled')
    }),
  ),

  /** One's own part, or the whole where one has none. */
  complete: choice(object({ ...change, text: optional(text) }), (visit, given) =>
    changeTask(visit, given, (task, chat) => {
      const { account, world } = visit
      const author = memberCalled(world, account.name)
      const reply = given.text && commentBy(world, author, { text: given.text, mentions: [] })
      if (reply) task.comments.push(reply)
      const completionId = reply ? reply.id : null
      const own = task.legs.filter(({ assignee, done }) => assignee.id === author.id && !done)
      // Whoever has open legs closes just those, and anybody else closes all that are open. With
      // one leg of mia's and one of mine, my order leaves hers open.
      const closed = own.length > 0 ? own : task.legs.filter(({ done }) => !done)
      for (const leg of closed) {
        // The leg is closed by hand here. Ending its work as 'cancelled' stops the steps without a
        // deliverable or a reply.
        if (leg.work && isActive(leg.work)) end(world, chat, leg.work, 'cancelled')
        Object.assign(leg, { done: true, completionId })
      }
      task.completionId = completionId
      closeWhenDone(task)
    }),
  ),

  delete: choice(object(change), (visit, given) =>
    changeTask(visit, given, (task, chat) => {
      const bench = workbenchOf(chat)
      // The task leaves the list before its works end, but changeTask still holds the object and
      // can raise its revision and answer with its row.
      bench.tasks = bench.tasks.filter((other) => other !== task)
      for (const work of bench.works)
        if (work.cardId === task.id && isActive(work)) end(visit.world, chat, work, 'cancelled')
    }),
  ),
}

function none(value: unknown, name: string): string[] {
  if (Array.isArray(value) && value.length === 0) return []
  throw new ShapeError(`${name} belongs to an operation with files`)
}

function filled<Value>(reader: (value: unknown, name: string) => Value) {
  return (value: unknown, name: string) => {
    const list = listOf(reader)(value, name)
    if (list.length === 0) throw new ShapeError(`${name} must not be empty`)
    return list
  }
}

/** The task, unless somebody has changed it since. */
function currentTask(visit: SignedInVisit, chat: GroupChat, which: { id: string; revision: number }) {
  const task = taskOf(visit, chat, which.id)
  if (task.revision === which.revision) return task
  throw new Decline(
    409,
    visit.say(
      '任务已被其他人修改 (revision conflict)',
      'Somebody else has changed this task (revision conflict)',
    ),
    'revision',
  )
}

interface Change {
  conv: string
  id: string
  requestId: string
  revision: number
}

function changeTask(visit: SignedInVisit, given: Change, apply: (task: Task, chat: GroupChat) => void) {
  const chat = groupOf(visit, given.conv)
  // The revision is compared inside `once`, because a repeated request still carries the old one
  // and should get the stored answer, not a conflict. When apply throws, the revision stays and
  // nobody is told, so apply has to check everything before it changes anything.
  return once(chat, given.requestId, () => {
    const task = currentTask(visit, chat, given)
    apply(task, chat)
    task.revision++
    tell(visit.world, chat, 'workbench-tasks')
    return { task: taskRow(visit.world, chat, visit.account.name, task) }
  })
}
