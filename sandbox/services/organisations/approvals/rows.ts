/*
 * Turns an approval into plain objects, short for lists or whole for whoever opens it. approvalRow
 * starts from approvalSummary and adds steps, form, files, comments and links, while the
 * organisation turns user names into people. The result depends on who is asking, since me decides
 * what can be acted on or deleted.
 */
import type { World } from '../../../core/world.ts'
import { relayFilesOf } from '../../files/relayFiles.ts'
import type { Member, Organisation } from '../state.ts'
import type { Approval, Approvals } from './Approvals.ts'

export interface Reader {
  world: World
  organisation: Organisation
  approvals: Approvals
  me: Member
}

/** As lists show it. */
export const approvalSummary = ({ organisation, approvals, me }: Reader, approval: Approval) => {
  const { archivedAt, createdAt, id, initiator, sn, status, stepNo, type } = approval
  return {
    id,
    sn,
    org: organisation.id,
    type: type.id,
    typeName: type.name,
    initiator: organisation.person(initiator),
    status,
    stepNo,
    createdAt,
    canAct: approvals.awaited(approval).includes(me.username),
    mine: initiator === me.username,
    ...(archivedAt && { archivedAt }),
  }
}

/** The form with what is needed to show it; what is linked reads as its numbers. */
function formView({ approvals }: Reader, { form, links, type }: Approval) {
  // The form holds ids in a link field, so the text to show is built from the links instead, by
  // looking up the sn of each.
  const numbers = links.map(({ id }) => approvals.find(id)?.sn).join('、')
  return type.fields.map(({ fields, formula, key, kind, label }) => ({
    key,
    label,
    kind,
    value: kind === 'link' ? numbers || '—' : (form[key] ?? null),
    ...(fields && { fields }),
    ...(formula && { formula }),
  }))
}

/**
 * The sum can run either way: among reimbursements it is what the other approval takes from this
 * one, among links what this one takes from the other.
 */
const linkRow = ({ id, sn, status, type }: Approval, allocated: number | null) => ({
  id,
  sn,
  title: type.name,
  status,
  allocated,
})

/** All of it, as whoever opens it gets to see. */
export function approvalRow(reader: Reader, approval: Approval) {
  const { approvals, me, organisation, world } = reader
  const { cc, comments, files, form, links, steps, type } = approval
  // No approval is marked as a budget. It counts as one once approved, if some type in the
  // organisation has a link field that points to its type, so changing the types can change the
  // answer for old approvals.
  const isBudget =
    approval.status === 'approved' &&
    organisation.types.some(({ fields }) => fields.some(({ linkType }) => linkType === type.id))
  const drawn = isBudget ? approvals.drawnOn(approval) : []
  const isAdmin = me.role !== 'member'
  return {
    ...approvalSummary(reader, approval),
    steps: steps.map((entry) => ({ ...entry, approver: organisation.person(entry.approver) })),
    cc: cc.map((name) => organisation.person(name)),
    form,
    formView: formView(reader, approval),
    files: Object.fromEntries(
      files.flatMap((id) => {
        // A file that can't be found is left out here, though its id stays in the form.
        const file = relayFilesOf(world).find(id)
        return file ? [[id, { name: file.name, size: file.bytes.length }]] : []
      }),
    ),
    comments: comments.slice(0, 200).map(({ author, system, ...comment }) => ({
      ...comment,
      author: organisation.person(author),
      canDelete: !system && (author === me.username || isAdmin),
      ...(system && { system }),
    })),
    ...(isBudget && {
      reimbursementEligible: true,
      reimbursed: approvals.reimbursed(approval),
      remaining: approvals.remaining(approval),
      reimbursements: drawn.map(({ approval: other, allocated }) => linkRow(other, allocated)),
    }),
    links: links.flatMap(({ allocated, id }) => {
      const linked = approvals.find(id)
      return linked ? linkRow(linked, allocated) : []
    }),
  }
}
