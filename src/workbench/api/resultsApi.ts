import { type Fields, type Parameters, type WorkbenchRequest, withQuery } from './workbenchRequest.ts'

const resultsPath = '/app/im/results'
const workPath = '/app/im/result-work'
export const tasksPath = '/app/im/workbench-tasks'

/** Files of tasks are asked for elsewhere than those of results. */
const isTask = (id: string) => id.startsWith('wb-')

/** What a group has made together: its results, their versions and what was said about them. */
export function resultsApi(request: WorkbenchRequest, { conv }: { conv: string }) {
  const read = (parameters: Parameters) => request('GET', withQuery(resultsPath, { ...parameters, conv }))
  const write = (fields: Fields) => request('POST', resultsPath, { ...fields, conv })
  return {
    capabilities: () => read({ view: 'capabilities' }),
    participants: () => read({ view: 'participants' }),
    versions: (id: string, parameters: Parameters) => read({ ...parameters, view: 'versions', id }),
    version: (id: string, revision: number) => read({ view: 'version', id, revision }),
    comments: (id: string, parameters: Parameters) => read({ ...parameters, view: 'comments', id }),
    commentFile(id: string, commentId: string, fileId: string) {
      if (!isTask(id)) return read({ view: 'commentFile', id, commentId, fileId })
      const which = commentId === id ? { view: 'image', id } : { view: 'commentFile', id, commentId }
      return request('GET', withQuery(tasksPath, { ...which, fileId, conv }))
    },
    list: (parameters: Parameters) => read(parameters),
    postComment: (fields: Fields) => write({ ...fields, op: 'comment' }),
    write,
    /** Lets a colleague go on, or not; `batch` decides all that was handed over at once. */
    decide: (id: string, taskId: string, approve: boolean, { batch }: { batch?: boolean } = {}) =>
      request('POST', workPath, {
        conv,
        id,
        taskId,
        op: approve ? 'approve' : 'deny',
        ...(batch === true && { scope: 'batch' }),
      }),
  }
}

export type ResultsApi = ReturnType<typeof resultsApi>
