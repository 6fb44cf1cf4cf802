/*
 * Takes in new approvals and lists older ones that a form may link to. On filing, the form is
 * first read against the fields of its type, and later steps cast its values without looking again
 * because that pass has settled their shapes. Files, approvers, links and flow follow, and
 * approvals.file comes last, so a refusal at any earlier step files nothing. Filing and listing
 * share isLinkable, so both judge by the same rule what can still be linked.
 */
import { Decline, type Endpoints, signedIn } from '../../../core/endpoint.ts'
import {
  anyText,
  digits,
  listOf,
  object,
  optional,
  type Reader,
  record,
  ShapeError,
  text,
} from '../../../core/shape.ts'
import type { World } from '../../../core/world.ts'
import { relayFilesOf } from '../../files/relayFiles.ts'
import type { ApprovalType, FormField } from '../approvalTypes.ts'
import { organisationsIn } from '../state.ts'
import { inOffice } from '../visit.ts'
import { type Approval, type Approvals, approvalsOf } from './Approvals.ts'
import { fenOf, withComputed } from './computed.ts'
import { resolveFlow } from './flow.ts'

const pageSize = 10
const ids = listOf(text)

/**
 * An empty string passes, because whether a field must be filled in is for readForm to say. Both
 * date kinds come through here, so 2024-05-01 and 2024-05-01T09:30 are accepted for either.
 */
const date: Reader<string> = (value, name) => {
  const given = anyText(value, name)
  if (given === '' || /^\d{4}-\d\d-\d\d(T\d\d:\d\d)?$/.test(given)) return given
  throw new ShapeError(`${name} must be a date`)
}

/** Reads one level of a form: every field in its own way, and nothing that it hasn't. */
function readForm(fields: readonly FormField[], value: unknown, name: string) {
  const form = record(value, name)
  const known = new Map(fields.map((field) => [field.key, field]))
  for (const [key, entry] of Object.entries(form)) {
    const field = known.get(key)
    // Computed fields are refused along with unknown ones: withComputed fills them in later, and a
    // value that was sent must not stand in for that.
    if (!field || field.kind === 'computed') throw new ShapeError(`${name} has no business with ${key}`)
    readEntry(field, entry, `${name}.${key}`)
  }
  // The pass above sees only the keys that were sent, so required fields need a pass of their own.
  // Blanks count as missing, and so does an empty list of files or rows.
  for (const { key, kind, required } of fields) {
    const entry = form[key]
    const isMissing = entry === undefined || (typeof entry === 'string' && !entry.trim())
    const isEmptyList = Array.isArray(entry) && entry.length === 0
    if (required && kind !== 'computed' && (isMissing || isEmptyList))
      throw new ShapeError(`${name}.${key} must be filled in`)
  }
  return form
}

/**
 * Checks one value by the kind of its field and returns nothing; readForm keeps the value as it
 * came. A group leads back into readForm for each row, so unknown keys and required fields are
 * checked inside rows too.
 */
function readEntry({ fields = [], kind, options = [] }: FormField, entry: unknown, name: string) {
  switch (kind) {
    case 'image':
    case 'file':
      if (ids(entry, name).length > 6) throw new ShapeError(`${name} may name 6 files`)
      return
    case 'link':
      if (ids(entry, name).length > 5) throw new ShapeError(`${name} may name 5 approvals`)
      return
    case 'group':
      listOf((row, place) => readForm(fields, row, place))(entry, name)
      return
    case 'date':
    case 'datetime':
      date(entry, name)
      return
    case 'select':
      if (entry !== '' && !options.includes(anyText(entry, name)))
        throw new ShapeError(`${name} must be one of ${options.join(', ')}`)
      return
    default:
      anyText(entry, name)
  }
}

/** The files that a form names, rows included. */
function filesIn(fields: readonly FormField[], form: Record<string, unknown>): string[] {
  return fields.flatMap(({ fields: children = [], key, kind }) => {
    if (kind === 'group')
      return ((form[key] ?? []) as Record<string, unknown>[]).flatMap((row) => filesIn(children, row))
    return kind === 'image' || kind === 'file' ? ((form[key] ?? []) as string[]) : []
  })
}

function checkFiles(world: World, files: readonly string[]) {
  for (const id of files) {
    const file = relayFilesOf(world).find(id)
    if (!file || file.isExpired) throw new ShapeError(`there is no file ${id}`)
  }
}

const titleOf = ({ form, type }: Approval) => {
  const first = type.fields.find(({ kind }) => kind === 'text')
  return String((first && form[first.key]) || type.name)
}

/** Approved ones that still have money left, or were never linked where they have no amount. */
const isLinkable = (approvals: Approvals, approval: Approval) => {
  if (approval.status !== 'approved') return false
  const remaining = approvals.remaining(approval)
  return remaining === null ? approvals.drawnOn(approval).length === 0 : remaining > 0
}

/** What each linked approval gives to the amount that is asked for. */
function allocate(
  approvals: Approvals,
  type: ApprovalType,
  form: Record<string, unknown>,
  say: (zh: string, en: string) => string,
) {
  // What is still to be covered. A form without an amount makes it NaN, and then links carry no
  // sums.
  let wanted = Number(form.amount ?? Number.NaN)
  const linked = type.fields
    .filter(({ kind }) => kind === 'link')
    .flatMap(({ key, linkType }) =>
      ((form[key] ?? []) as string[]).map((id) => {
        const approval = approvals.find(id)
        // A missing approval passes the first test where linkType is undefined too, so the second
        // one is needed.
        if (approval?.type.id !== linkType || !approval) throw new ShapeError(`${id} can't be linked`)
        const name = `「${approval.sn} ${titleOf(approval)}」`
        // Somebody else may have used it up since it was chosen.
        if (!isLinkable(approvals, approval))
          throw new Decline(409, say(`${name}已不能关联`, `${name} can no longer be linked`))
        return approval
      }),
    )
  return linked.map((approval) => {
    const remaining = approvals.remaining(approval)
    if (remaining === null || Number.isNaN(wanted)) return { id: approval.id, allocated: null }
    const allocated = Math.min(remaining, wanted)
    // Each link gives what it can and leaves the rest to the next: with 100 wanted and 60 and 80
    // remaining, the first gives 60, the second 40, and a third would give 0. Subtracting in
    // hundredths avoids results such as 0.3 - 0.1 = 0.19999999999999998.
    wanted = (fenOf(wanted) - fenOf(allocated)) / 100
    return { id: approval.id, allocated }
  })
}

export const filingEndpoints: Endpoints = {
  'POST /app/oa/approvals': signedIn(
    { body: object({ org: text, type: text, form: record, approvers: optional(listOf(text)) }) },
    (visit) => {
      const { body, say, world } = visit
      const { me, organisation } = inOffice(visit, organisationsIn(world).get(body.org))
      const type = organisation.types.find(({ id }) => id === body.type)
      if (!type) throw new Decline(404, say('审批类型已停用', 'This type is no longer in use'))
      const form = readForm(type.fields, body.form, 'body.form')
      // Spreading counts code points, so an emoji outside the basic plane is one and not two.
      // Keys, quotes and brackets of the JSON count as well.
      if ([...JSON.stringify(form)].length > 8000) throw new ShapeError('body.form is too long')
      const files = filesIn(type.fields, form)
      checkFiles(world, files)
      // A type with neither steps nor rules leaves the choice to whoever files, who must then name
      // approvers; with either of them the type decides.
      const isChosen = type.flow.steps.length === 0 && !type.flow.rules?.length
      if (isChosen !== Boolean(body.approvers?.length))
        throw new ShapeError(`body.approvers must ${isChosen ? 'name somebody' : 'be absent'}`)
      const unknown = body.approvers?.find(
        (name) => !organisation.members.some(({ username }) => username === name),
      )
      if (unknown) throw new ShapeError(`${unknown} is no member`)
      if (body.approvers?.includes(me.username) && organisation.people.length > 1)
        throw new ShapeError('nobody decides about their own who works with others')
      const filed = { initiator: me.username, form }
      const approvals = approvalsOf(world, organisation)
      const links = allocate(approvals, type, form, say)
      // Named approvers become one step each, in the order given: two names make two steps, not
      // one for both.
      const steps = body.approvers?.map((name) => ({ approvers: [name], mode: 'all' as const }))
      // Needed even where approvers were named, since cc comes from it; its steps are then passed
      // over.
      const flow = resolveFlow(organisation, type, filed)
      const approval = approvals.file({
        ...filed,
        type,
        form: withComputed(type.fields, form),
        steps: steps ?? flow.steps,
        cc: flow.cc,
        files,
        links,
      })
      return { id: approval.id, sn: approval.sn }
    },
  ),

  'GET /app/oa/approvals/linkable': signedIn(
    { query: object({ org: text, type: text, field: text, q: anyText, offset: digits }) },
    (visit) => {
      const { field: key, offset, org, q, type: id } = visit.query
      const { isAdmin, me, organisation } = inOffice(visit, organisationsIn(visit.world).get(org))
      const type = organisation.types.find((candidate) => candidate.id === id)
      const field = type?.fields.find((candidate) => candidate.key === key && candidate.kind === 'link')
      if (!field) throw new ShapeError(`query names no link field`)
      const approvals = approvalsOf(visit.world, organisation)
      // An empty q matches every title. Whoever is no admin finds only approvals that concern
      // them.
      const found = approvals.all.filter(
        (approval) =>
          approval.type.id === field.linkType &&
          isLinkable(approvals, approval) &&
          (isAdmin || approvals.concerned(approval).includes(me.username)) &&
          `${approval.sn} ${titleOf(approval)}`.toLowerCase().includes(q.trim().toLowerCase()),
      )
      // With an offset of 10 and 21 found, this returns the 11th to the 20th and more is true;
      // with 20 found it would be false.
      return {
        approvals: found.slice(offset, offset + pageSize).map((approval) => ({
          id: approval.id,
          sn: approval.sn,
          title: titleOf(approval),
          remaining: approvals.remaining(approval),
        })),
        more: found.length > offset + pageSize,
      }
    },
  ),
}
