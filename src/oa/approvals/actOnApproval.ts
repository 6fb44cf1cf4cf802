import { tr } from '#i18n/locale.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import type { Organisation } from '../Organisation.ts'
import type { OaApproval } from './approval.ts'
import {
  isAllowed,
  isKnownAdmin,
  type OaApprovalAction,
  refusalText,
  requestFor,
  wasDone,
} from './approvalActions.ts'
import { fetchApproval } from './fetchApproval.ts'

type Acting = Pick<Organisation, 'ask' | 'id' | 'signIn' | 'snapshot'>

/**
 * Sent, and nobody knows whether it arrived: the approvals as they were before, by what was to be done. Whoever asks has
 * it as long as they look at the approval: later the same thing is meant anew.
 */
export type LostActions = Map<string, OaApproval>

/** Done with what the relay said, or refused with the reason; nothing once nobody wants it any more. */
export type Outcome = { ok: Record<string, unknown>; error?: undefined } | { ok?: undefined; error: string }

interface Given {
  /** Aborted when whoever asked for it has gone: then nothing is sent any more. */
  wanted: AbortSignal
  lost: LostActions
  /** Adds to the fresh copy what the phone knows besides. */
  complete?: (approval: OaApproval) => OaApproval
}

/** Whether this copy shows something as done whose answer got lost. That is certain then: the next time it is meant anew. */
export function hasArrived(lost: LostActions, action: OaApprovalAction, approval: OaApproval, me: string) {
  const name = JSON.stringify(action)
  const before = lost.get(name)
  const isDone = before !== undefined && wasDone(action, before, approval, me)
  if (isDone) lost.delete(name)
  return isDone
}

/**
 * Does something about an approval if a fresh copy of it still allows that. After a lost answer the same thing is only
 * sent again where the copy shows that it hasn't been done.
 */
export async function actOnApproval(
  organisation: Acting,
  id: string,
  action: OaApprovalAction,
  { wanted, lost, complete = (approval) => approval }: Given,
): Promise<Outcome | undefined> {
  const fresh = await fetchApproval(organisation, id)
  if (!fresh || wanted.aborted) return
  if (fresh.error !== undefined) return fresh
  const { me } = organisation.signIn
  const view = organisation.snapshot()
  const approval = complete(fresh.approval)
  if (hasArrived(lost, action, approval, me)) return { ok: {} }
  const name = JSON.stringify(action)
  const before = lost.get(name) ?? approval
  lost.delete(name)
  if (!isAllowed(action, approval, { me, members: view.members, isAdmin: isKnownAdmin(view) }))
    return { error: tr(refusalText(action)) }

  const { body, method, path } = requestFor(action, id)
  const reply = await organisation.ask(method, path, { body })
  if (!reply) return
  if (reply.ok) return { ok: reply.ok }
  // A refusal may be about the second request with which browsers follow one whose line broke.
  lost.set(name, before)
  const later = await fetchApproval(organisation, id)
  if (later?.approval && hasArrived(lost, action, later.approval, me)) return { ok: {} }
  if (!isUncertain(reply)) lost.delete(name)
  return { error: reply.error || tr('操作未成功，请重试') }
}
