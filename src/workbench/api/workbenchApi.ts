import { readRows } from '#shared/records.ts'
import { readActivity } from '../records/activity.ts'
import { type AssistantAsk, readAssistantReply } from '../records/assistant.ts'
import { readResultComment } from '../records/comment.ts'
import { cursorOf } from '../records/fields.ts'
import { readSpace, readSpaces, type SpaceOp } from '../records/space.ts'
import { readTask, type WorkbenchTaskOp } from '../records/task.ts'
import { resultsApi, tasksPath } from './resultsApi.ts'
import {
  type Fields,
  type Parameters,
  type RequestOptions,
  type WorkbenchRequest,
  withQuery,
} from './workbenchRequest.ts'

const spacesPath = '/app/im/workbenches'

export interface TasksQuestion {
  state?: 'open' | 'done'
  q?: string
  cursor?: string
  limit?: number
  /** Empty for the default space; absent where the relay knows no spaces. */
  workbenchId?: string
}

/** What the relay calls the making of a task depends on what comes along. */
function nameOf(op: WorkbenchTaskOp) {
  if (op.op !== 'create') return op.op
  const hasFiles = op.fileIds !== undefined && op.fileIds.length > 0
  if (op.expectedDeliverable) return hasFiles ? 'createWithImagesAndDeliverable' : 'createWithDeliverable'
  return hasFiles ? 'createWithImages' : 'create'
}

/** As the relay tells who is at work; with `binding` comes where a colleague's session runs. */
export type AskActivity = (colleagueId?: string, workbenchId?: string) => Promise<Fields>

/** The spaces and tasks of a group, its assistant, and who is at work there. */
export function workbenchApi(
  request: WorkbenchRequest,
  conv: string,
  /** Adds what the colleagues' own computers know. */
  enriched: (ask: AskActivity) => AskActivity = (ask) => ask,
) {
  const tasks = (parameters: Parameters) => request('GET', withQuery(tasksPath, { conv, ...parameters }))
  const activity = enriched((colleagueId, workbenchId) =>
    request(
      'GET',
      withQuery('/app/im/workbench-activity', { conv, colleagueId: colleagueId || undefined, workbenchId }),
    ),
  )
  return {
    /** Fails with the status 404 or 501 where the relay knows no spaces; an odd answer gives nothing. */
    spaces: async () => readSpaces(await request('GET', withQuery(spacesPath, { conv }))),
    /** The spaces as they are now, where the relay tells, and the one that was made. */
    async writeSpace(op: SpaceOp) {
      const reply = await request('POST', spacesPath, { ...op, conv })
      return { workbenches: readSpaces(reply), workbench: readSpace(reply.workbench) }
    },
    activity: async (colleagueId?: string, workbenchId?: string) =>
      readActivity(await activity(colleagueId, workbenchId)),
    async list(question: TasksQuestion) {
      const { nextCursor, tasks: rows } = await tasks({ ...question })
      return { tasks: readRows(rows, readTask), nextCursor: cursorOf(nextCursor) }
    },
    get: async (id: string) => readTask((await tasks({ id })).task),
    /** The newest comes first. */
    async replies(id: string, question: { cursor?: string; targetId?: string; q?: string } = {}) {
      const { comments, nextCursor } = await tasks({ ...question, id, view: 'replies' })
      return { comments: readRows(comments, readResultComment), nextCursor: cursorOf(nextCursor) }
    },
    /** The new task after a "create"; the other answers aren't to be relied on. */
    write: async (op: WorkbenchTaskOp) =>
      readTask((await request('POST', tasksPath, { ...op, conv, op: nameOf(op) })).task),
    askAssistant: async (ask: AssistantAsk, options?: RequestOptions) =>
      readAssistantReply(await request('POST', '/app/im/workbench-assistant', { ...ask, conv }, options)),
    decide: resultsApi(request, { conv }).decide,
  }
}

export type WorkbenchApi = ReturnType<typeof workbenchApi>
