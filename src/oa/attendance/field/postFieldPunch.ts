import { tr } from '#i18n/locale.ts'
import type { Refusal } from '#relay/http/askRelay.ts'
import { filledText } from '#shared/records.ts'
import type { Organisation } from '../../Organisation.ts'
import { readPunchReceipt } from '../rules/receipt.ts'
import type { FieldPunchRequest } from './pendingFieldPunch.ts'

const punchMs = 30_000
/** Where somebody is goes to no other address. */
export const toRelayOnly = { as: 'account', redirect: 'error' } as const

/** The relay has refused the request and won't ever carry it out. */
export class FieldPunchRejected extends Error {}

/** Answers with the receipt, or nothing when somebody has signed out meanwhile. */
export async function postFieldPunch(
  { ask, path }: Organisation,
  request: FieldPunchRequest,
  signal: AbortSignal,
) {
  const question = { ...toRelayOnly, body: request, timeoutMs: punchMs, signal }
  const answer = await ask('POST', `${path}/attendance/punch`, question)
  if (!answer) return undefined
  if (!answer.ok) throw refusalOf(answer, request)
  const receipt = readPunchReceipt(answer.ok)
  const isMeant = receipt?.kind === request.kind || receipt?.mappedFrom === request.kind
  if (!receipt || !isMeant || receipt.at === undefined || receipt.status === undefined)
    throw new Error(tr('打卡回执不完整，请安全重试'))
  return receipt
}

const finalStatuses = [400, 409, 413, 422]

function refusalOf({ body = {}, error, status = 0 }: Refusal, { requestId }: FieldPunchRequest) {
  const isFinal =
    finalStatuses.includes(status) &&
    body.outcome === 'rejected' &&
    body.safeToAbandon === true &&
    body.requestId === requestId
  const text = filledText(body.error)
  return isFinal && text ? new FieldPunchRejected(text) : new Error(error)
}
