import { randomUUID } from 'node:crypto'
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import {
  anyText,
  count,
  listOf,
  object,
  oneOf,
  optional,
  orNull,
  record,
  ShapeError,
  text,
} from '../../core/shape.ts'
import { choice, choose } from './choices.ts'
import {
  attachmentsOf,
  checkParticipants,
  commentBy,
  type GroupChat,
  groupOf,
  type Leg,
  once,
  ownerOf,
  type Participant,
  page,
  pageOf,
  participant,
  type Task,
  tellOf,
  ticketFor,
  type Work,
  workbenchOf,
} from './state.ts'

const largestBatch = 20

const where = { conv: text }
const one = { ...where, id: text }
const pages = { cursor: optional(page.cursor), limit: optional(page.limit) }
const write = { ...where, requestId: text }
const change = { ...write, id: text, revision: count }

export const taskEndpoints: Endpoints = {
  'GET /app/im/workbench-tasks': signedIn({ query: record }, (visit) =>
    choose(visit, visit.query, 'view', visit.query.id === undefined ? lists : views),
  ),
  'POST /app/im/workbench-tasks': signedIn({ body: record }, (visit) =>
    choose(visit, visit.body, 'op', orders),
  ),
}

const lists = {
  '': choice(
    object({
      ...where,
      ...pages,
      state: optional(oneOf('done', 'open')),
      q: optional(anyText),
      workbenchId: optional(anyText),
    }),
    (visit, { conv, cursor, limit, q = '', state, workbenchId }) => {
      const chat = groupOf(visit, conv)
      const found = workbenchOf(chat).tasks.filter((task) => {
        const isInState = state === undefined || task.done === (state === 'done')
        const isInSpace = workbenchId === undefined || task.workbenchId === workbenchId
        return isInState && isInSpace && task.text.includes(q)
      })
      const { nextCursor, rows } = pageOf(found, cursor, limit)
      return { tasks: rows.map((task) => taskRow(visit, chat, task)), nextCursor }
    },
  ),
}

const views = {
  '': choice(object(one), (visit, { conv, id }) => {
    const chat = groupOf(visit, conv)
    const task = workbenchOf(chat).tasks.find((candidate) => candidate.id === id)
    return task ? { task: taskRow(visit, chat, task) } : {}
  }),

  replies: choice(
    object({ ...one, ...pages, targetId: optional(text), q: optional(text) }),
    (visit, { conv, cursor, id, limit, q = '', targetId }) => {
      const { replies } = taskOf(visit, groupOf(visit, conv), id)
      const found = replies.filter((reply) => {
        return reply.text.includes(q) && (targetId === undefined || reply.targetId === targetId)
      })
      const { nextCursor, rows } = pageOf(found.reverse(), cursor, limit)
      return { comments: rows, nextCursor }
    },
  ),

  image: choice(object({ ...one, fileId: text }), (visit, { conv, fileId, id }) =>
    ticketFor(visit, taskOf(visit, groupOf(visit, conv), id).attachments, fileId),
  ),

  commentFile: choice(
    object({ ...one, commentId: text, fileId: text }),
    (visit, { commentId, conv, fileId, id }) => {
      const { replies } = taskOf(visit, groupOf(visit, conv), id)
      return ticketFor(visit, replies.find((reply) => reply.id === commentId)?.attachments, fileId)
    },
  ),
}

interface NewTask {
  conv: string
  requestId: string
  text: string
  workbenchId?: string
  fileIds?: string[]
  expectedDeliverable?: 'result'
}

function create(visit: SignedInVisit, { conv, requestId, workbenchId = '', fileIds, ...given }: NewTask) {
  const chat = groupOf(visit, conv)
  if (!given.text && !fileIds?.length) throw new ShapeError('a task needs words or files')
  return once(chat, requestId, () => {
    const task: Task = {
      ...given,
      id: `wb-${randomUUID()}`,
      revision: 1,
      createdAt: visit.world.clock.now(),
      done: false,
      completionId: null,
      legs: [],
      attachments: attachmentsOf(visit, fileIds),
      workbenchId,
      replies: [],
    }
    workbenchOf(chat).tasks.unshift(task)
    tellOf(visit, chat, 'workbench-tasks')
    return { task: taskRow(visit, chat, task) }
  })
}

const newTask = { ...write, text: anyText, workbenchId: optional(anyText) }
const files = { fileIds: filled(text) }
const deliverable = { expectedDeliverable: oneOf('result') }

const orders = {
  // No files are sent as an empty list or not at all.
  create: choice(object({ ...newTask, fileIds: optional(none) }), create),
  createWithImages: choice(object({ ...newTask, ...files }), create),
  createWithDeliverable: choice(object({ ...newTask, ...deliverable, fileIds: optional(none) }), create),
  createWithImagesAndDeliverable: choice(object({ ...newTask, ...files, ...deliverable }), create),

  assign: choice(
    object({ ...change, assignee: orNull(participant), assignees: optional(listOf(participant)) }),
    (visit, given) =>
      changeTask(visit, given, (task, chat) => {
        const { assignee, assignees = assignee ? [assignee] : [] } = given
        if ((assignees[0]?.id ?? null) !== (assignee?.id ?? null))
          throw new ShapeError('body.assignee is the first of body.assignees')
        checkParticipants(visit, chat, assignees)
        task.legs = assignees.map((one) => legFor(visit, chat, task, one))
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
      checkParticipants(visit, chat, [assignee])
      return once(chat, requestId, () => {
        const batch = { id: randomUUID(), total: named.length, ...(note && { note }) }
        const tasks = named.map((which) => currentTask(visit, chat, which))
        for (const [at, task] of tasks.entries()) {
          const leg = legFor(visit, chat, task, assignee)
          leg.work!.batch = { ...batch, index: at + 1 }
          task.legs = [leg]
          task.revision++
        }
        tellOf(visit, chat, 'workbench-tasks')
        return {}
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
        checkParticipants(visit, chat, mentions)
        task.replies.push(commentBy(visit, { text, mentions, fileIds, targetId }))
      }),
  ),

  cancel_work: choice(object({ ...change, workId: text }), (visit, given) =>
    changeTask(visit, given, (task) => {
      const leg = task.legs.find(({ work }) => work?.id === given.workId)
      if (!leg) throw new Decline(404, visit.say('任务已结束', 'This work has ended'))
      delete leg.work
    }),
  ),

  complete: choice(object({ ...change, text: optional(text) }), (visit, given) =>
    changeTask(visit, given, (task) => {
      const reply = given.text && commentBy(visit, { text: given.text, mentions: [] })
      if (reply) task.replies.push(reply)
      task.completionId = reply ? reply.id : null
      task.done = true
      for (const leg of task.legs) Object.assign(leg, { done: true, completionId: task.completionId })
    }),
  ),

  delete: choice(object(change), (visit, given) =>
    changeTask(visit, given, (task, chat) => {
      const bench = workbenchOf(chat)
      bench.tasks = bench.tasks.filter((other) => other !== task)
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

function taskOf({ say }: SignedInVisit, chat: GroupChat, id: string) {
  const task = workbenchOf(chat).tasks.find((candidate) => candidate.id === id)
  if (!task) throw new Decline(404, say('任务不存在', 'No such task'))
  return task
}

/** The task, unless somebody has changed it since. */
function currentTask(visit: SignedInVisit, chat: GroupChat, which: { id: string; revision: number }) {
  const task = taskOf(visit, chat, which.id)
  if (task.revision === which.revision) return task
  throw new Decline(409, visit.say('任务已被其他人修改', 'Somebody else has changed this task'), 'revision')
}

interface Change {
  conv: string
  id: string
  requestId: string
  revision: number
}

function changeTask(visit: SignedInVisit, given: Change, apply: (task: Task, chat: GroupChat) => void) {
  const chat = groupOf(visit, given.conv)
  return once(chat, given.requestId, () => {
    const task = currentTask(visit, chat, given)
    apply(task, chat)
    task.revision++
    tellOf(visit, chat, 'workbench-tasks')
    return { task: taskRow(visit, chat, task) }
  })
}

/** An AI colleague begins at once for its owner; for anybody else it waits for the owner's word. */
function legFor(visit: SignedInVisit, chat: GroupChat, task: Task, assignee: Participant): Leg {
  const note = commentBy(visit, { text: task.text, mentions: [assignee] })
  task.replies.push(note)
  const leg: Leg = { assignee, assignmentId: note.id, completionId: null, done: false }
  const isOwn = ownerOf(chat, assignee.id) === visit.account.name
  const work: Work = {
    id: `work-${randomUUID()}`,
    state: isOwn ? 'running' : 'awaiting',
    waitingForReply: false,
  }
  return assignee.kind === 'ai' ? { ...leg, work } : leg
}

interface Decision {
  id: string
  workId: string
  op: 'approve' | 'deny'
  scope?: 'batch'
}

export function decideWork(visit: SignedInVisit, chat: GroupChat, { id, op, scope, workId }: Decision) {
  const { tasks } = workbenchOf(chat)
  const legs = tasks.flatMap((task) => task.legs)
  const named = tasks.find((task) => task.id === id)?.legs.find(({ work }) => work?.id === workId)
  if (named?.work?.state !== 'awaiting') return { unavailable: true }
  if (ownerOf(chat, named.assignee.id) !== visit.account.name)
    throw new Decline(403, visit.say('只有同事的主人可以决定', 'Only the owner of this colleague can decide'))
  const batch = named.work.batch?.id
  for (const { work } of legs) {
    const isMeant = work === named.work || (scope === 'batch' && batch && work?.batch?.id === batch)
    if (isMeant && work?.state === 'awaiting') work.state = op === 'approve' ? 'running' : 'denied'
  }
  tellOf(visit, chat, 'workbench-tasks')
  return {}
}

function legRow({ account }: SignedInVisit, chat: GroupChat, { work, ...leg }: Leg) {
  if (!work) return leg
  const isOwner = ownerOf(chat, leg.assignee.id) === account.name
  const legs = workbenchOf(chat).tasks.flatMap((task) => task.legs)
  const awaitingCount = legs.filter((other) => {
    return other.work?.state === 'awaiting' && other.work.batch?.id === work.batch?.id
  }).length
  const canDecide = work.state === 'awaiting' && isOwner
  const batch = work.batch && { ...work.batch, awaitingCount }
  return { ...leg, work: { ...work, canDecide, canAnswer: isOwner, ...(batch && { batch }) } }
}

function taskRow(visit: SignedInVisit, chat: GroupChat, task: Task) {
  const { attachments, legs, replies: _, ...fields } = task
  const assignments = legs.map((leg) => legRow(visit, chat, leg))
  const [first] = assignments
  return {
    ...first,
    ...fields,
    ...(attachments.length > 0 && { attachments }),
    ...(assignments.length > 1 && { assignments }),
  }
}
