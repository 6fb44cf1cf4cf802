import { isRecord, readRows } from '#shared/records.ts'
import {
  type NewComment,
  type ResultComment,
  readCommentsPage,
  readFileTicket,
  readResultComment,
} from '../records/comment.ts'
import { cursorOf } from '../records/fields.ts'
import {
  readCapabilities,
  readResult,
  readResultPage,
  readResultVersion,
  type WorkbenchResult,
  type WorkbenchResultOp,
} from '../records/result.ts'
import { isTaskId } from '../records/task.ts'
import { type Parameters, type WorkbenchRequest, withQuery } from './workbenchRequest.ts'

const resultsPath = '/app/im/results'
const workPath = '/app/im/result-work'
export const tasksPath = '/app/im/workbench-tasks'

export interface ListQuestion {
  q?: string
  cursor?: string
  limit?: number
  withTags?: true
  /** Asks what the first rows of the list add up to. */
  verifyCount?: number
  /** Empty for the default space; absent where the relay knows no spaces. */
  workbenchId?: string
}

export interface CommentsQuestion {
  sync?: 1
  q?: string
  /** The watermark of an earlier answer. */
  after?: string | number
  /** Ids of comments whose approvals may change, with commas between them; 100 at most. */
  watch?: string
  cursor?: string
  limit?: number
}

/** What a group has made together: its results, their versions and what was said about them. */
export function resultsApi(request: WorkbenchRequest, { conv }: { conv: string }) {
  const read = (parameters: Parameters) => request('GET', withQuery(resultsPath, { ...parameters, conv }))
  const write = (fields: object) => request('POST', resultsPath, { ...fields, conv })
  return {
    capabilities: async () => readCapabilities(await read({ view: 'capabilities' })),
    /** As the relay writes them; whoever they are stands in the roster. */
    participants: () => read({ view: 'participants' }),
    /** The newest version comes first. */
    async versions(id: string, parameters: { limit?: number; cursor?: string } = {}) {
      const { nextCursor, versions } = await read({ ...parameters, view: 'versions', id })
      return { versions: readRows(versions, readResultVersion), nextCursor: cursorOf(nextCursor) }
    },
    version: async (id: string, revision: number) =>
      readResultVersion((await read({ view: 'version', id, revision })).version),
    comments: async (id: string, parameters: CommentsQuestion) =>
      readCommentsPage(await read({ ...parameters, view: 'comments', id })),
    /** Files of tasks are asked for elsewhere than those of results. */
    async commentFile(id: string, commentId: string, fileId: string) {
      if (!isTaskId(id)) return readFileTicket(await read({ view: 'commentFile', id, commentId, fileId }))
      const which = commentId === id ? { view: 'image', id } : { view: 'commentFile', id, commentId }
      return readFileTicket(await request('GET', withQuery(tasksPath, { ...which, fileId, conv })))
    },
    list: async (question: ListQuestion) => readResultPage(await read({ ...question })),
    postComment: async (comment: NewComment): Promise<ResultComment | undefined> =>
      readResultComment((await write({ ...comment, op: 'comment' })).comment),
    /** The result as it is now; nothing after a deletion. */
    write: async (op: WorkbenchResultOp): Promise<WorkbenchResult | undefined> =>
      readResult((await write(op)).result),
    /**
     * Lets a colleague go on, or not; `batch` decides all that was handed over at once. An approval may be
     * `unavailable`: then it was decided elsewhere, or its work has ended.
     */
    async decide(id: string, taskId: string, approve: boolean, { batch }: { batch?: boolean } = {}) {
      const op = approve ? 'approve' : 'deny'
      const scope = batch === true && { scope: 'batch' }
      const reply = await request('POST', workPath, { conv, id, taskId, op, ...scope })
      return { unavailable: isRecord(reply) && reply.unavailable === true }
    },
  }
}

export type ResultsApi = ReturnType<typeof resultsApi>
