/*
 * Holds the rules for acting on an approval: whether a copy allows an action, which request
 * carries it out, what is said afterwards, and whether a later copy proves that it happened.
 * actOnApproval asks them in that order around its request, with wasDone consulted both before
 * sending again and after a failure. The functions keep no state and judge by the copies they are
 * given, so the caller has to bring fresh ones.
 */
import { isOaAdmin, type OaMember } from '#shared/office/members.ts'
import type { OrganisationView } from '../Organisation.ts'
import { activeMembers, isAwaitingMyApproval, isPending, type OaApproval } from './approval.ts'
import { approvalPath } from './fetchApproval.ts'

/** What somebody can do about an approval; `to` is an account name. */
export type OaApprovalAction =
  | { kind: 'approve' | 'reject'; comment: string }
  | { kind: 'cancel' | 'urge' }
  | { kind: 'after' | 'current' | 'reassign'; to: string }
  | { kind: 'archive'; archived: boolean }
  | { kind: 'comment'; body: string }
  | { kind: 'deleteComment'; id: string }

/** Whoever acts, and what the organisation knows of them now. */
export interface Actor {
  me: string
  isAdmin: boolean
  members: readonly OaMember[]
}

/**
 * An error counts against the role even if one was loaded earlier, so a stale admin role permits
 * nothing.
 */
export const isKnownAdmin = ({ detail, myRole }: Pick<OrganisationView, 'detail' | 'myRole'>) =>
  detail.isReady && !detail.error && isOaAdmin(myRole)

export const canDecide = (approval: OaApproval) => approval.canAct && isPending(approval)

/** Whether it may still be done to this copy. */
export function isAllowed(action: OaApprovalAction, approval: OaApproval, { isAdmin, me, members }: Actor) {
  switch (action.kind) {
    case 'approve':
    case 'reject':
      return canDecide(approval)
    case 'cancel':
    case 'urge':
      return approval.mine && isPending(approval)
    case 'after':
    case 'current':
    case 'reassign':
      // Handing on needs both: my own pending entry in the present step, and a receiver who is
      // still an active member. The receiver's name must match exactly, unlike mine, which is
      // compared without regard to case.
      return (
        isAwaitingMyApproval(approval, me) &&
        activeMembers(members).some(({ username }) => username === action.to)
      )
    case 'archive':
      return isAdmin && !isPending(approval)
    case 'comment':
      return true
    case 'deleteComment':
      // A comment that is no longer in the copy is refused as well, and one by the system even
      // where canDelete is set.
      return approval.comments.some(
        ({ canDelete, id, isSystem }) => id === action.id && canDelete && !isSystem,
      )
  }
}

export function refusalText({ kind }: OaApprovalAction) {
  if (kind === 'archive') return '归档权限或单据状态已变化，请刷新后重试'
  if (kind === 'deleteComment') return '评论权限已变化，请刷新后重试'
  return '审批状态或权限已变化，请刷新后重试'
}

interface Request {
  method: 'DELETE' | 'POST'
  path: string
  body?: object
}

export function requestFor(action: OaApprovalAction, approval: string): Request {
  const post = (end: string, body?: object): Request => ({
    method: 'POST',
    path: `${approvalPath(approval)}/${end}`,
    ...(body && { body }),
  })
  switch (action.kind) {
    case 'approve':
    case 'reject':
      return post('act', { action: action.kind, comment: action.comment })
    case 'cancel':
    case 'urge':
      return post(action.kind)
    case 'reassign':
      return post('reassign', { to: action.to })
    // Both go to the same address; the kind itself is sent as the position, so these two words are
    // part of the request.
    case 'after':
    case 'current':
      return post('add-approver', { to: action.to, position: action.kind })
    case 'archive':
      return post('archive', { archived: action.archived })
    case 'comment':
      return post('comments', { body: action.body })
    case 'deleteComment':
      // A comment is addressed by its own id, without that of the approval.
      return { method: 'DELETE', path: `/app/oa/comments/${encodeURIComponent(action.id)}` }
  }
}

/** After an answer that was lost: whether a later copy shows that it was done all the same. */
export function wasDone(action: OaApprovalAction, before: OaApproval, after: OaApproval, me: string) {
  const count = (approval: OaApproval, status: string, who: string) =>
    approval.steps.filter(
      (entry) => entry.status === status && entry.approver.username.toLowerCase() === who.toLowerCase(),
    ).length
  // Numbers are compared, not mere presence: someone who approved step 1 and now step 3 goes from
  // 1 to 2, while the old approval alone stays at 1 and proves nothing.
  const hasMore = (status: string, who: string) => count(after, status, who) > count(before, status, who)
  switch (action.kind) {
    case 'approve':
      return hasMore('approved', me)
    case 'reject':
      return hasMore('rejected', me)
    case 'cancel':
      return after.status === 'cancelled'
    case 'urge':
      // Nothing compared here would show a reminder, so after a lost answer it may be sent again.
      return false
    case 'after':
    case 'current':
    case 'reassign':
      // The receiver shows up as one more pending entry, for instance from 0 to 1.
      return hasMore('pending', action.to)
    case 'archive':
      return after.isArchived === action.archived
    case 'comment': {
      // Comments known before are left out, or an older one with the same words would pass for the
      // one just sent.
      const known = new Set(before.comments.map(({ id }) => id))
      return after.comments.some(
        ({ author, body, id }) =>
          !known.has(id) && body === action.body && author.username.toLowerCase() === me.toLowerCase(),
      )
    }
    case 'deleteComment':
      return after.comments.every(({ id }) => id !== action.id)
  }
}

const notices = {
  approve: '已同意',
  reject: '已拒绝',
  cancel: '已撤销',
  urge: '已催办',
  reassign: '已转交',
  current: '已加签',
  after: '已加签',
}

/** What is said when it is done; a comment shows by itself. */
export function doneText(action: OaApprovalAction) {
  if (action.kind === 'archive') return action.archived ? '已归档' : '已取消归档'
  return action.kind === 'comment' || action.kind === 'deleteComment' ? undefined : notices[action.kind]
}
