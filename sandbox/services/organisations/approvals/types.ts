/*
 * Lets admins create, change, delete and try out the approval types of an organisation. The
 * readers at the top settle the shape of a type, with its limits on size and nesting, before a
 * handler runs. designed then checks names against the members and builds steps, cc and visibility
 * in the form that types are stored in. Creating finds the organisation by its own path, while the
 * other endpoints get it from the type's id through typeOf. Each change ends by telling the
 * office.
 */
import { randomUUID } from 'node:crypto'
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../../core/endpoint.ts'
import {
  anyText,
  count,
  flag,
  listOf,
  object,
  oneOf,
  optional,
  type Reader,
  record,
  ShapeError,
  text,
  trimmed,
} from '../../../core/shape.ts'
import { type ApprovalType, approvalType, type FormField } from '../approvalTypes.ts'
import { type Organisation, organisationsIn, tellOffice } from '../state.ts'
import { adminOffice, inOffice, refuse } from '../visit.ts'
import { resolveFlow } from './flow.ts'

/**
 * Wraps a reader of lists with an upper limit; the rows are read first, so a malformed row is
 * reported before the length is.
 */
const atMost =
  <Row>(most: number, rows: Reader<Row[]>): Reader<Row[]> =>
  (value, name) => {
    const given = rows(value, name)
    if (given.length <= most) return given
    throw new ShapeError(`${name} may have ${most} entries`)
  }

const key: Reader<string> = (value, name) => {
  const given = text(value, name)
  if (/^[\w-]{1,32}$/.test(given)) return given
  throw new ShapeError(`${name} is no key`)
}

const label: Reader<string> = (value, name) => {
  const given = trimmed(value, name)
  // Counted in code points after trimming, so a character that takes two UTF-16 units counts once.
  if ([...given].length <= 32) return given
  throw new ShapeError(`${name} may have 32 characters`)
}

const simple = ['date', 'datetime', 'file', 'image', 'number', 'text']
const common = { key, label, kind: text, required: flag }
const formulas: Record<string, Reader<object>> = {
  duration_minutes: object({
    op: text,
    start: text,
    end: text,
    breakStart: optional(text),
    breakEnd: optional(text),
  }),
  amount_uppercase: object({ op: text, source: text }),
  sum: object({ op: text, sources: listOf(text), group: optional(text) }),
  product: object({ op: text, left: text, right: text }),
}
/**
 * The op is looked at first because it picks the reader for the operands: product needs left and
 * right, while sum needs sources and may have a group.
 */
const formula: Reader<Record<string, unknown>> = (value, name) => {
  const given = record(value, name)
  const read = formulas[String(given.op)]
  if (!read) throw new ShapeError(`${name}.op is unknown`)
  return { ...read(given, name) }
}

/**
 * Builds the reader for a field at one of two levels. The fields of a group are read with inGroup
 * set, which turns down link and group, so nesting ends after one level and the recursion with it.
 */
const field =
  (inGroup: boolean): Reader<FormField> =>
  (value, name) => {
    const { kind } = record(value, name)
    if (simple.includes(String(kind))) return object(common)(value, name)
    if (kind === 'select') return object({ ...common, options: atMost(20, listOf(label)) })(value, name)
    if (kind === 'computed') return object({ ...common, formula })(value, name)
    if (kind === 'link' && !inGroup) return object({ ...common, linkType: text })(value, name)
    if (kind === 'group' && !inGroup)
      return object({
        ...common,
        fields: atMost(10, listOf(field(true))),
        minItems: count,
        maxItems: count,
      })(value, name)
    throw new ShapeError(`${name}.kind can't be ${kind}`)
  }

const written = object({
  name: trimmed,
  icon: optional(anyText),
  fields: atMost(20, listOf(field(false))),
  visibility: optional(
    object({
      members: listOf(text),
      departments: listOf(text),
      roles: listOf(oneOf('admin', 'member', 'owner')),
    }),
  ),
  approvers: atMost(10, listOf(object({ approvers: atMost(20, listOf(text)), mode: oneOf('all', 'any') }))),
  cc: atMost(20, listOf(text)),
})

type Written = ReturnType<typeof written>

function designed(organisation: Organisation, { approvers, cc, visibility, ...rest }: Written) {
  const people = (names: readonly string[]) =>
    names.map((name) => {
      // $dept_leader is no user name but a placeholder, so it skips the check for members. It
      // stays in the stored step, and resolveFlow puts the leader of the initiator's department in
      // its place.
      if (name !== '$dept_leader' && !organisation.members.some(({ username }) => username === name))
        throw new ShapeError(`${name} is no member`)
      return organisation.person(name)
    })
  const steps = approvers.map(({ approvers: names, mode }) => {
    if (names.length === 0) throw new ShapeError('a step must name somebody')
    return { approvers: people(names), mode }
  })
  // Three empty lists restrict nobody, so they mean that everybody sees the type. Where visibility
  // wasn't sent it is left out of the result, and a change then keeps what the type had.
  const isForAll = visibility && Object.values(visibility).every(({ length }) => length === 0)
  return {
    ...rest,
    ...(visibility && {
      visibility: {
        ...visibility,
        all: Boolean(isForAll),
        members: visibility.members.map((username) => ({ username })),
      },
    }),
    steps,
    cc: people(cc),
  }
}

/**
 * The path names only the type, so every organisation is searched for it. Rights can be checked
 * only after that, because they depend on the organisation where it was found.
 */
function typeOf(visit: SignedInVisit<unknown, unknown>) {
  const { id } = visit.path
  for (const organisation of organisationsIn(visit.world).values()) {
    const type = organisation.types.find((candidate) => candidate.id === id)
    if (!type) continue
    if (!inOffice(visit, organisation).isAdmin) refuse(visit)
    return { organisation, type }
  }
  throw new Decline(404, visit.say('审批类型已停用', 'This type is no longer in use'))
}

/**
 * own is the type being changed; without that exception, saving it under its present name would
 * clash with itself.
 */
const isTaken = ({ types }: Organisation, name: string, own?: ApprovalType) =>
  types.some((type) => type !== own && type.name === name)

export const typeEndpoints: Endpoints = {
  'POST /app/oa/orgs/:org/types': signedIn({ body: written }, (visit) => {
    const { body, say, world } = visit
    const { organisation } = adminOffice(visit)
    if (organisation.types.length >= 50) throw new ShapeError('there are 50 types already')
    if (isTaken(organisation, body.name)) throw new Decline(409, say('已有同名类型', 'This name is taken'))
    // Runs before the push, so a name that is no member stops the request with the list of types
    // untouched.
    const { cc, steps, ...rest } = designed(organisation, body)
    const id = `type-${randomUUID()}`
    organisation.types.push(approvalType({ icon: '', ...rest, id, category: '其他', flow: { steps, cc } }))
    tellOffice(world, organisation, 'org')
    return { id }
  }),

  'PATCH /app/oa/types/:id': signedIn({ body: written }, (visit) => {
    const { organisation, type } = typeOf(visit)
    if (isTaken(organisation, visit.body.name, type))
      throw new Decline(409, visit.say('已有同名类型', 'This name is taken'))
    if (visit.body.icon !== undefined && !type.capabilities.iconUpdate)
      throw new ShapeError('body.icon must be absent')
    const { cc, steps, ...rest } = designed(organisation, visit.body)
    // Changed in place, so the entry in organisation.types remains the same object. The old flow
    // is spread first because only steps and cc are replaced; without it the rules that
    // resolveFlow reads would be lost.
    Object.assign(type, rest, { flow: { ...type.flow, steps, cc } })
    tellOffice(visit.world, organisation, 'org')
  }),

  'DELETE /app/oa/types/:id': signedIn({}, (visit) => {
    const { organisation, type } = typeOf(visit)
    organisation.types.splice(organisation.types.indexOf(type), 1)
    tellOffice(visit.world, organisation, 'org')
  }),

  'POST /app/oa/types/:id/resolve': signedIn({ body: object({ initiator: text, form: record }) }, (visit) => {
    const { organisation, type } = typeOf(visit)
    const { form, initiator } = visit.body
    if (!organisation.member(initiator)) throw new ShapeError('body.initiator is no member')
    // A trial run that files nothing. If the first rule asks for at least 5000 in a field and the
    // form has 6000 there, matchedRuleIndex is 0 and the steps are that rule's; if no rule
    // matches, it is null and the type's own steps are used.
    const { cc, matchedRuleIndex, steps } = resolveFlow(organisation, type, { initiator, form })
    const people = (names: readonly string[]) => names.map((name) => organisation.person(name))
    return {
      matchedRuleIndex,
      steps: steps.map(({ approvers }) => ({ approvers: people(approvers) })),
      cc: people(cc),
    }
  }),
}
