import { isUncertain, type RequestKeys, requestKeys } from '#shared/RequestKeys.ts'
import { WorkbenchError } from '../api/workbenchRequest.ts'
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

/** Makes, changes or deletes a result once, however often that is tried, and gives it as it is then. */
export async function writeResult(
  { api, conv, signIn }: Pick<Workbench, 'api' | 'conv' | 'signIn'>,
  order: ResultOrder,
  keys: RequestKeys = requestKeys,
): Promise<WorkbenchResult | undefined> {
  const request = await keys.begin([signIn.me, 'result', conv, order.op, targetOf(order)], order)
  try {
    const written = await api.results.write({ ...order, requestId: request.key })
    request.settle()
    return written
  } catch (error) {
    const status = error instanceof WorkbenchError ? error.status : undefined
    if (!isUncertain({ ...(status !== undefined && { status }) })) request.settle()
    const isGoneAnyway = order.op === 'delete' && (status === 404 || status === 410)
    if (!isGoneAnyway) throw error
    return undefined
  }
}
