/*
 * Answers calls about background tasks. Each handler checks its parameters with params, finds the
 * assistant that belongs to the calling computer and lets its tasks object do the work, so nothing
 * is kept here.
 */
import { assistantOf } from '../../assistant/assistantOf.ts'
import { taskRow } from '../../assistant/backgroundTasks.ts'
import { type Methods, world } from '../../computer/method.ts'
import { count, object, oneOf, optional, params, text } from '../../core/shape.ts'

/** What the assistant does behind the conversations. */
export const taskMethods: Methods = {
  'tasks.list': (call) => {
    const { delta } = params(call, { delta: optional(object({ etag: optional(text) })), world })
    const { list } = assistantOf(call.computer).tasks
    // An empty delta counts as given and asks for changes since an undefined etag. Without delta,
    // or on an old computer, the answer is the full list of rows.
    return delta && !call.computer.old ? list.changesSince(delta.etag, taskRow) : list.rows.map(taskRow)
  },

  'tasks.get': (call) => {
    const { id } = params(call, { id: text, world })
    return assistantOf(call.computer).tasks.list.get(id) ?? null
  },

  'tasks.error': (call) => {
    const { id, offset } = params(call, { id: text, audience: oneOf('user'), offset: count, world })
    return assistantOf(call.computer).tasks.errorPage(id, offset)
  },

  'tasks.cancel': (call) => {
    assistantOf(call.computer).tasks.cancel(params(call, { id: text, world }).id)
  },

  'tasks.clearFinished': (call) => {
    assistantOf(call.computer).tasks.clearFinished(params(call, { sessionId: optional(text), world }))
  },
}
