/*
 * Serves the approvals of an organisation to signed-in people: lists, details and attachments, and
 * the actions on them. Handlers for a single approval go through `openedBy`, which finds it and
 * checks that the caller may see it; role and state are checked after that, and the object is
 * changed in place last. Changes to the steps end in `progressed`, or in `decide`, which calls it,
 * so that whoever is awaited next is told. Other changes tell those concerned with `tell`
 * directly.
 */
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../../core/endpoint.ts'
import {
  anyText,
  digits,
  flag,
  object,
  oneOf,
  optional,
  ShapeError,
  type Reader as ShapeReader,
  text,
  trimmed,
} from '../../../core/shape.ts'
import { relayFilesOf } from '../../files/relayFiles.ts'
import { firstApprovalTypes } from '../approvalTypes.ts'
import { deleteReportComment } from '../papers/reports.ts'
import { organisationsIn, tellOffice } from '../state.ts'
import { adminOffice, inOffice, officeOf, refuse } from '../visit.ts'
import { type Approval, approvalIn, approvalsOf, nextCommentId } from './Approvals.ts'
import { approvalRow, approvalSummary, type Reader } from './rows.ts'

type Visit<Body = unknown> = SignedInVisit<Body, unknown>

/** What somebody wrote, at most so many characters long. */
const written =
  (least: number, most: number): ShapeReader<string> =>
  (value, name) => {
    // Zero picks the reader that takes any text; any other value picks `trimmed`. It is a switch,
    // not a length that gets compared. The length below counts code points, so an emoji outside
    // the basic plane counts as one, not two.
    const given = least ? trimmed(value, name) : anyText(value, name)
    if ([...given].length <= most && given === given.trim()) return given
    throw new ShapeError(`${name} must be trimmed and have at most ${most} characters`)
  }

const month: ShapeReader<string> = (value, name) => {
  if (/^\d{4}-(0[1-9]|1[0-2])$/.test(anyText(value, name))) return String(value)
  throw new ShapeError(`${name} must be a month`)
}

/**
 * Months turn at midnight in China: 17:00 UTC on 30 June is 01:00 on 1 July there, and so belongs
 * to July. The serial number takes its day with the same shift.
 */
const monthOf = (time: number) => new Date(time + 8 * 3_600_000).toISOString().slice(0, 7)

const listQuery = object({
  org: text,
  box: oneOf('all', 'cc', 'done', 'mine', 'todo'),
  type: optional(text),
  status: optional(oneOf('approved', 'cancelled', 'pending', 'rejected')),
  month: optional(month),
  archived: optional(oneOf('1')),
  offset: digits,
  limit: digits,
})

type Box = ReturnType<typeof listQuery>['box']

function isInBox(box: Box, { approvals, me: { username } }: Reader, approval: Approval) {
  switch (box) {
    case 'todo':
      return approvals.awaited(approval).includes(username)
    case 'done':
      // Needs a time of action, so a person whose entry was skipped because a colleague decided
      // first doesn't find it here.
      return approval.steps.some(({ actedAt, approver }) => approver === username && actedAt)
    case 'mine':
      return approval.initiator === username
    case 'cc':
      return approval.cc.includes(username)
    case 'all':
      return true
  }
}

/** The approval that the path names, for whoever may see it. */
function openedBy(visit: Visit, id = visit.path.id!) {
  const found = approvalIn(visit.world, id)
  const me = found?.organisation.member(visit.account.name)
  // Admins and owners, whose role is not `member`, see everything in their organisation; members
  // see what they filed, decide about or get in copy.
  const maySee =
    found && me && (me.role !== 'member' || found.approvals.concerned(found.approval).includes(me.username))
  // One answer for both cases, so that nobody learns from it whether an id exists.
  if (!maySee)
    throw new Decline(404, visit.say('审批不存在或无权查看', 'Approval not found or access denied'))
  return { ...found, me, world: visit.world }
}

function refuseChanged({ say }: Visit): never {
  throw new Decline(409, say('这份申请已被处理', 'This request has been handled'))
}

/** The one who hands it on or asks for help must be the one it waits for. */
function awaitedBy(visit: Visit<{ to: string }>) {
  const opened = openedBy(visit)
  const { approval, approvals, me, organisation } = opened
  // Being in the step is not enough: whoever has decided already is no longer awaited and gets the
  // 409.
  if (!approvals.awaited(approval).includes(me.username)) refuseChanged(visit)
  const { to } = visit.body
  const isKnown = organisation.members.some(({ isDeleted, username }) => !isDeleted && username === to)
  // The initiator is ruled out as well, so nobody can be made to decide about their own request
  // this way.
  if (!isKnown || to === approval.initiator)
    throw new Decline(422, visit.say('不能选择这个人', 'This person cannot be chosen'))
  // An index rather than the entry, because adding an approver splices next to it.
  const mine = approval.steps.findIndex(
    ({ approver, stepNo }) => approver === me.username && stepNo === approval.stepNo,
  )
  return { ...opened, mine }
}

export const approvalEndpoints: Endpoints = {
  'GET /app/oa/approvals': signedIn({ query: listQuery }, (visit) => {
    // The rest, `when`, holds `month` and `archived`.
    const { box, limit, offset, org, status, type, ...when } = visit.query
    const { world } = visit
    if (limit < 1 || limit > 100) throw new ShapeError('query.limit must be from 1 to 100')
    const { isAdmin, me, organisation } = inOffice(visit, organisationsIn(world).get(org))
    if (box === 'all' && !isAdmin) refuse(visit)
    const approvals = approvalsOf(world, organisation)
    const reader = { world, organisation, approvals, me }
    // `filter` makes a new array, so sorting leaves the order of filing in `approvals.all` as it
    // is. Without `archived=1` the list holds just what is not archived.
    const found = approvals.all
      .filter(
        (approval) =>
          isInBox(box, reader, approval) &&
          Boolean(approval.archivedAt) === (when.archived === '1') &&
          (!type || approval.type.id === type) &&
          (!status || approval.status === status) &&
          (!when.month || monthOf(approval.createdAt) === when.month),
      )
      .sort((a, b) => b.createdAt - a.createdAt)
    // With 70 found, offset 50 and limit 20, 70 > 70 is false and there is no further page.
    return {
      approvals: found.slice(offset, offset + limit).map((approval) => approvalSummary(reader, approval)),
      more: found.length > offset + limit,
    }
  }),

  'GET /app/oa/approvals/:id': signedIn({}, (visit) => {
    const opened = openedBy(visit)
    return approvalRow(opened, opened.approval)
  }),

  'GET /app/oa/approvals/:id/files/:file': signedIn({}, (visit) => {
    const { approval } = openedBy(visit)
    // The id must be listed on this very approval; one that belongs to another is answered like
    // one that doesn't exist.
    const file = approval.files.includes(visit.path.file!)
      ? relayFilesOf(visit.world).find(visit.path.file!)
      : undefined
    if (!file) throw new Decline(404, visit.say('附件不存在', 'No such attachment'))
    return new Response(new Uint8Array(file.bytes), { headers: { 'content-type': file.mediaType } })
  }),

  'POST /app/oa/approvals/:id/act': signedIn(
    { body: object({ action: oneOf('approve', 'reject'), comment: written(0, 500) }) },
    (visit) => {
      const { approval, approvals, me } = openedBy(visit)
      // Has to come before `decide`, which takes for granted that the caller has a pending entry
      // in the current step and would throw without one.
      if (!approvals.awaited(approval).includes(me.username)) refuseChanged(visit)
      const { action, comment } = visit.body
      approvals.decide(approval, me.username, action === 'approve' ? 'approved' : 'rejected', comment)
    },
  ),

  'POST /app/oa/approvals/:id/cancel': signedIn({}, (visit) => {
    const { approval, approvals, me } = openedBy(visit)
    if (approval.initiator !== me.username) refuse(visit)
    if (approval.status !== 'pending') refuseChanged(visit)
    // Unlike a decision, cancelling marks nothing as unseen news, neither for the initiator nor
    // for those in copy.
    approvals.finish(approval, 'cancelled')
    approvals.tell('update', approval, approvals.concerned(approval))
  }),

  'POST /app/oa/approvals/:id/urge': signedIn({}, (visit) => {
    const { approval, approvals, me } = openedBy(visit)
    if (approval.initiator !== me.username) refuse(visit)
    if (approval.status !== 'pending') refuseChanged(visit)
    // Changes nothing in the approval; it repeats the message that those awaited got when it
    // became their turn.
    approvals.tell('todo', approval, approvals.awaited(approval))
  }),

  'POST /app/oa/approvals/:id/reassign': signedIn({ body: object({ to: text }) }, (visit) => {
    const { approval, approvals, mine } = awaitedBy(visit)
    // The entry keeps its step, mode and pending status. Since `concerned` is read from the steps,
    // a member who hands it on loses sight of it unless named elsewhere in it.
    approval.steps[mine]!.approver = visit.body.to
    approvals.progressed(approval)
  }),

  'POST /app/oa/approvals/:id/add-approver': signedIn(
    { body: object({ to: text, position: oneOf('after', 'current') }) },
    (visit) => {
      const { approval, approvals, mine } = awaitedBy(visit)
      const { position, to } = visit.body
      const { steps, stepNo } = approval
      const added = { stepNo, status: 'pending' as const, approver: to, mode: 'all' as const }
      if (position === 'current') {
        if (steps.some((entry) => entry.stepNo === stepNo && entry.approver === to))
          throw new Decline(409, visit.say('这个人已在当前节点', 'This person is in the step already'))
        // In mode `any` the first approval would skip the person just added. With `all`, everyone
        // still pending in the step has to decide.
        for (const entry of steps) if (entry.stepNo === stepNo) entry.mode = 'all'
        steps.splice(mine + 1, 0, added)
      } else {
        // Make room before inserting, or the new entry would be moved along too. With steps 1, 1,
        // 2 and the first one current, this gives 1, 1, 3, and the new entry then fills 2.
        for (const entry of steps) if (entry.stepNo > stepNo) entry.stepNo++
        const next = steps.findIndex((entry) => entry.stepNo > stepNo)
        // Placed before the first later entry, or at the end if there is none: `decide` takes the
        // first entry with a higher number as the next step, so the array must stay in step order.
        steps.splice(next < 0 ? steps.length : next, 0, { ...added, stepNo: stepNo + 1 })
      }
      approvals.progressed(approval)
    },
  ),

  'POST /app/oa/approvals/:id/archive': signedIn({ body: object({ archived: flag }) }, (visit) => {
    const { approval, approvals, me } = openedBy(visit)
    if (me.role === 'member') refuse(visit)
    // What is still pending can't be put away, so archived entries always have an outcome.
    if (approval.status === 'pending') refuseChanged(visit)
    if (visit.body.archived) approval.archivedAt = visit.world.clock.now()
    else delete approval.archivedAt
    approvals.tell('update', approval, approvals.concerned(approval))
  }),

  'POST /app/oa/approvals/:id/comments': signedIn({ body: object({ body: written(1, 1000) }) }, (visit) => {
    const { approval, approvals, me } = openedBy(visit)
    // Numbers come from one counter for all organisations, because the path for deleting names
    // just the comment and not its approval.
    const id = nextCommentId()
    approval.comments.push({
      id,
      author: me.username,
      body: visit.body.body,
      createdAt: visit.world.clock.now(),
    })
    approvals.tell('update', approval, approvals.concerned(approval))
    return { id }
  }),

  'DELETE /app/oa/comments/:comment': signedIn({}, (visit) => {
    // Text that is no number becomes NaN, which equals no id.
    const number = Number(visit.path.comment)
    for (const organisation of organisationsIn(visit.world).values()) {
      const approvals = approvalsOf(visit.world, organisation)
      const approval = approvals.all.find(({ comments }) => comments.some(({ id }) => id === number))
      if (!approval) continue
      const { me } = openedBy(visit, approval.id)
      const at = approval.comments.findIndex(({ id }) => id === number)
      const { author, system } = approval.comments[at]!
      // System entries stay, whoever asks. Members may remove their own comments; other roles may
      // remove those of others too.
      if (system || (author !== me.username && me.role === 'member')) refuse(visit)
      approval.comments.splice(at, 1)
      approvals.tell('update', approval, approvals.concerned(approval))
    }
    if (deleteReportComment(visit)) return
    throw new Decline(404, visit.say('评论不存在', 'No such comment'))
  }),

  'POST /app/oa/orgs/:org/mine-seen': signedIn({}, (visit) => {
    const { me, organisation } = officeOf(visit)
    // Goes through all approvals of the organisation, so news about those received in copy is
    // marked as seen as well.
    for (const { news } of approvalsOf(visit.world, organisation).all) news.delete(me.username)
  }),

  'POST /app/oa/orgs/:org/seed-types': signedIn({}, (visit) => {
    const { organisation } = adminOffice(visit)
    const { owner, people, types } = organisation
    // The first person who has payroll stands for finance; without one, the owner takes both
    // places.
    const finance = people.find(({ payroll }) => payroll) ?? owner
    const usual = firstApprovalTypes(organisation.id, [
      organisation.person(owner.username),
      organisation.person(finance.username),
    ])
    // Compared by name, so a type that the organisation already has under that name is left alone,
    // and asking again adds no duplicates.
    const missing = usual.filter(({ name }) => types.every((type) => type.name !== name))
    types.push(...missing)
    tellOffice(visit.world, organisation, 'org')
    return { added: missing.length }
  }),
}
