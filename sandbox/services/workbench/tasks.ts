/*
 * Answers questions about a group's tasks and passes orders about them to taskOrders. A GET
 * without an id is looked up in `lists`, one with an id in `views`, both by its `view`; a POST
 * goes by its `op`. The handlers here find the group through groupOf first, so a conversation that
 * is no group is refused before its tasks are read.
 */
import { type Endpoints, signedIn } from '../../core/endpoint.ts'
import { anyText, object, oneOf, optional, record, text } from '../../core/shape.ts'
import { ticketFor } from './attachments.ts'
import { choice, choose } from './choices.ts'
import { commentRow } from './discussion.ts'
import { groupOf, page, pageOf, taskOf, workbenchOf } from './state.ts'
import { taskOrders } from './taskOrders.ts'
import { taskRow } from './taskRows.ts'

const where = { conv: text }
const one = { ...where, id: text }
const pages = { cursor: optional(page.cursor), limit: optional(page.limit) }

/**
 * `lists` and `views` are constants declared further down. The arrows read them only when a
 * question comes, after the module has loaded.
 */
export const taskEndpoints: Endpoints = {
  'GET /app/im/workbench-tasks': signedIn({ query: record }, (visit) =>
    choose(visit, visit.query, 'view', visit.query.id === undefined ? lists : views),
  ),
  'POST /app/im/workbench-tasks': signedIn({ body: record }, (visit) =>
    choose(visit, visit.body, 'op', taskOrders),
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
      // Without a limit a page has 30 rows: of 45 tasks the first page gives nextCursor '30' and
      // the second null.
      const { nextCursor, rows } = pageOf(found, cursor, limit)
      return { tasks: rows.map((task) => taskRow(visit.world, chat, visit.account.name, task)), nextCursor }
    },
  ),
}

const views = {
  '': choice(object(one), (visit, { conv, id }) => {
    const chat = groupOf(visit, conv)
    // An unknown id, such as that of a deleted task, gives {} here, where the other views decline
    // with 404.
    const task = workbenchOf(chat).tasks.find((candidate) => candidate.id === id)
    return task ? { task: taskRow(visit.world, chat, visit.account.name, task) } : {}
  }),

  replies: choice(
    object({ ...one, ...pages, targetId: optional(text), q: optional(text) }),
    (visit, { conv, cursor, id, limit, q = '', targetId }) => {
      const chat = groupOf(visit, conv)
      const found = taskOf(visit, chat, id).comments.filter((reply) => {
        return reply.text.includes(q) && (targetId === undefined || reply.targetId === targetId)
      })
      // filter has made a new array, so reversing it puts the newest first without turning round
      // the task's own comments.
      const { nextCursor, rows } = pageOf(found.reverse(), cursor, limit)
      return {
        comments: rows.map((reply) => commentRow(visit.world, chat, visit.account.name, reply)),
        nextCursor,
      }
    },
  ),

  image: choice(object({ ...one, fileId: text }), (visit, { conv, fileId, id }) =>
    ticketFor(visit, taskOf(visit, groupOf(visit, conv), id).attachments, fileId),
  ),

  commentFile: choice(
    object({ ...one, commentId: text, fileId: text }),
    (visit, { commentId, conv, fileId, id }) => {
      const { comments } = taskOf(visit, groupOf(visit, conv), id)
      return ticketFor(visit, comments.find((reply) => reply.id === commentId)?.attachments, fileId)
    },
  ),
}
