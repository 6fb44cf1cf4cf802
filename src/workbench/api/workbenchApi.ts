import { resultsApi, tasksPath } from './resultsApi.ts'
import {
  type Fields,
  type Parameters,
  type RequestOptions,
  type WorkbenchRequest,
  withQuery,
} from './workbenchRequest.ts'

const spacesPath = '/app/im/workbenches'

/** What the relay calls the making of a task depends on what comes along. */
function creationOf({ expectedDeliverable, fileIds }: Fields) {
  const hasFiles = Array.isArray(fileIds) && fileIds.length > 0
  if (expectedDeliverable) return hasFiles ? 'createWithImagesAndDeliverable' : 'createWithDeliverable'
  return hasFiles ? 'createWithImages' : 'create'
}

/** The spaces and tasks of a group, and who is at work there. */
export function workbenchApi(request: WorkbenchRequest, conv: string) {
  const tasks = (parameters: Parameters) => request('GET', withQuery(tasksPath, parameters))
  return {
    spaces: () => request('GET', withQuery(spacesPath, { conv })),
    writeSpace: (op: Fields) => request('POST', spacesPath, { ...op, conv }),
    activity: (colleagueId?: string, workbenchId?: string) =>
      request(
        'GET',
        withQuery('/app/im/workbench-activity', { conv, colleagueId: colleagueId || undefined, workbenchId }),
      ),
    list: ({ conv: _, ...parameters }: Parameters) => tasks({ conv, ...parameters }),
    get: (id: string) => tasks({ conv, id }),
    replies: (id: string, { conv: _, ...parameters }: Parameters) =>
      tasks({ conv, ...parameters, id, view: 'replies' }),
    write: (op: Fields) =>
      request('POST', tasksPath, { ...op, conv, op: op.op === 'create' ? creationOf(op) : op.op }),
    askAssistant: (body: Fields, options?: RequestOptions) =>
      request('POST', '/app/im/workbench-assistant', { ...body, conv }, options),
    decide: resultsApi(request, { conv }).decide,
  }
}

export type WorkbenchApi = ReturnType<typeof workbenchApi>
