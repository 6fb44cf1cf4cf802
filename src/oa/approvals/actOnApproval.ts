import { tr } from '#i18n/locale.ts'
import { isUncertain } from '#shared/RequestKeys.ts'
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

/** Done with what the relay said, or refused with the reason; nothing once nobody wants it any more. */
export type Outcome = { ok: Record<string, unknown>; error?: undefined } | { ok?: undefined; error: string }

interface Given {
  /** Aborted when whoever asked for it has gone: then nothing is sent any more. */
  wanted: AbortSignal
  /** Adds to the fresh copy what the phone knows besides. */
  complete?: (approval: OaApproval) => OaApproval
}

/** Sent, and nobody knows whether it arrived: the approvals as they were before, by what was to be done. */
const uncertain = new WeakMap<object, Map<string, OaApproval>>()

function uncertainIn(organisation: object) {
  const known = uncertain.get(organisation) ?? new Map<string, OaApproval>()
  uncertain.set(organisation, known)
  return known
}

/**
 * Does something about an approval if a fresh copy of it still allows that. After a lost answer the same thing is only
 * sent again where the copy shows that it hasn't been done.
 */
export async function actOnApproval(
  organisation: Acting,
  id: string,
  action: OaApprovalAction,
  { wanted, complete = (approval) => approval }: Given,
): Promise<Outcome | undefined> {
  const fresh = await fetchApproval(organisation, id)
  if (!fresh || wanted.aborted) return
  if (fresh.error !== undefined) return fresh
  const { me } = organisation.signIn
  const view = organisation.snapshot()
  const approval = complete(fresh.approval)
  const lost = uncertainIn(organisation)
  const name = JSON.stringify([id, action])
  const earlier = lost.get(name)
  lost.delete(name)
  if (earlier && wasDone(action, earlier, approval, me)) return { ok: {} }
  if (!isAllowed(action, approval, { me, members: view.members, isAdmin: isKnownAdmin(view) }))
    return { error: tr(refusalText(action)) }

  const { body, method, path } = requestFor(action, id)
  const reply = await organisation.ask(method, path, { body })
  if (!reply) return
  if (reply.ok) return { ok: reply.ok }
  if (isUncertain(reply)) {
    const before = earlier ?? approval
    const later = await fetchApproval(organisation, id)
    if (later?.approval && wasDone(action, before, later.approval, me)) return { ok: {} }
    lost.set(name, before)
  }
  return { error: reply.error || tr('操作未成功，请重试') }
}
