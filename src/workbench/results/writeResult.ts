import { isUncertain } from '#shared/isUncertain.ts'
import { type RequestKeys, requestKeys } from '#shared/RequestKeys.ts'
import { isGone, WorkbenchError } from '../api/workbenchRequest.ts'
import type { ResultOrder, WorkbenchResult } from '../records/result.ts'
import type { Workbench } from '../Workbench.ts'

/** What tells an order from others that may be open at the same time. */
const targetOf = (order: ResultOrder) =>
  order.op !== 'create' ? order.id : 'sourceSeq' in order ? order.sourceSeq : ''

/** The words of a new result are gone: whoever writes the same ones later wants another. */
export const forgetNewResult = (
  { conv, signIn }: Pick<Workbench, 'conv' | 'signIn'>,
  keys: RequestKeys = requestKeys,
) => keys.forget([signIn.me, 'result', conv, 'create', ''])

type Rows = readonly WorkbenchResult[]

/** What was made just now is younger than all that were known before. */
async function findNew(
  { results }: Workbench['api'],
  { text, workbenchId }: { text: string; workbenchId?: string },
  known: Rows,
) {
  const newest = Math.max(0, ...known.map(({ createdAt }) => createdAt))
  const listed = await results.list(workbenchId ? { workbenchId } : {})
  const result = listed.results.find((row) => row.createdAt > newest && row.text === text)
  return result && { result }
}

/** Whether a change was made though its answer got lost; the result as it is now comes along, if there is one. */
async function findWritten(
  { api }: Pick<Workbench, 'api'>,
  order: ResultOrder,
  known: Rows | undefined,
): Promise<{ result?: WorkbenchResult } | undefined> {
  try {
    if (order.op === 'create') return known && 'text' in order ? await findNew(api, order, known) : undefined
    const [result] = (await api.results.versions(order.id, { limit: 1 })).versions
    if (order.op === 'delete' || !result || result.revision <= order.revision) return undefined
    return result.text === order.text && result.title === order.title ? { result } : undefined
  } catch (error) {
    return order.op === 'delete' && isGone(error) ? {} : undefined
  }
}

/** Makes, changes or deletes a result once, however often that is tried, and gives it as it is then. */
export async function writeResult(
  workbench: Pick<Workbench, 'api' | 'conv' | 'signIn'>,
  order: ResultOrder,
  keys: RequestKeys = requestKeys,
  /** Those that were there before; nothing where nobody has read them. */
  known?: Rows,
): Promise<WorkbenchResult | undefined> {
  const { api, conv, signIn } = workbench
  const request = await keys.begin([signIn.me, 'result', conv, order.op, targetOf(order)], order)
  try {
    const written = await api.results.write({ ...order, requestId: request.key })
    request.settle()
    return written
  } catch (error) {
    const status = error instanceof WorkbenchError ? error.status : undefined
    const isLost = isUncertain({ status })
    const isGoneAnyway = order.op === 'delete' && (status === 404 || status === 410)
    const found = isLost ? await findWritten(workbench, order, known) : isGoneAnyway && {}
    if (found || !isLost) request.settle()
    if (!found) throw error
    return found.result
  }
}
