/*
 * Keeps payroll batches per world, each holding one month's payslips of one organisation, and
 * serves them both to the people paid and to those who manage salaries. importPayroll creates a
 * batch and ties its names to accounts where it can; after that a line may be bound by hand,
 * pushed and revoked. People see a line of theirs only while it has pushedAt. Managing batches
 * goes through payrollOffice, directly or by way of openedBy, and the owner alone hands out that
 * right.
 */
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../../core/endpoint.ts'
import { type Orders, order } from '../../../core/order.ts'
import { flag, object, oneOf, optional, ShapeError, text } from '../../../core/shape.ts'
import { stateOf } from '../../../core/stateOf.ts'
import type { World } from '../../../core/world.ts'
import { type Organisation, organisationsIn, tellOffice } from '../state.ts'
import { inOffice, officeOf, refuse } from '../visit.ts'
import { juniperIn, nextPaperId } from './Papers.ts'

interface Line {
  readonly id: string
  readonly name: string
  /**
   * Absent while the name is tied to nobody; such a line is skipped when pushing.
   */
  username?: string
  boundBy?: string
  /**
   * Both the time and the switch: the line shows in its person's own list only while this is set.
   */
  pushedAt?: number
  readonly values: Record<string, string>
}

interface Batch {
  readonly id: string
  readonly organisation: Organisation
  /**
   * Has the form YYYY-MM with a padded month: the title is cut out of it by position, and sorting
   * it as text gives the order in time.
   */
  readonly month: string
  readonly title: string
  readonly headers: readonly string[]
  readonly template: string
  readonly css: string
  readonly lines: readonly Line[]
}

/** The newest month first. */
const batchesOf = stateOf((_: World): Batch[] => [])

const headers = ['基本工资', '绩效奖金', '应发工资', '养老保险', '个人所得税', '实发工资']

/**
 * Each header's index becomes its placeholder, from {{c0}} to {{c5}}. importPayroll names its
 * cells by the same index, so the headers and the cells there must keep the same order.
 */
const template = `<table><caption>{{name}}</caption>${headers
  .map((header, at) => `<tr><td>${header}</td><td>{{c${at}}}</td></tr>`)
  .join('')}</table>`

const css =
  'table{width:100%;border-collapse:collapse;font-size:14px}caption{padding:8px;text-align:start;font-weight:600}td{padding:8px;border-top:1px solid #ececec}td+td{text-align:end}'

/**
 * Takes whole cents: 1,200,000 becomes "12,000.00".
 */
const yuan = (cents: number) => (cents / 100).toLocaleString('en-US', { minimumFractionDigits: 2 })

interface Sheet {
  month: string
  names: readonly string[]
  design?: string | undefined
  /** The relay hands all payslips of one name to the first who bears it. */
  takesFirst?: boolean | undefined
}

/** What a desktop sends once its model has read a payroll sheet. */
function importPayroll(
  world: World,
  organisation: Organisation,
  { month, names, design = template, takesFirst = false }: Sheet,
) {
  const lines = names.map((name, at): Line => {
    // Amounts are in cents and deductions are negative, so plain addition gives the net pay. The
    // first name gets 12,000.00 and 2,400.00, together 14,400.00, less 960.00 and 183.11, which
    // leaves 13,256.89; each further name has a base 450.00 higher.
    const [base, bonus, insurance, tax] = [1_200_000 + at * 45_000, 240_000, -96_000, -18_311] as const
    const cells = [base, bonus, base + bonus, insurance, tax, base + bonus + insurance + tax].map(yuan)
    // The check for a real name keeps an empty name on the sheet from matching people who have
    // none.
    const bearers = organisation.people.filter(({ realName }) => realName && realName === name)
    // With two bearers of a name the line stays unbound, unless takesFirst gives it to the first
    // of them. With no bearer it is unbound either way.
    const member = bearers.length === 1 || takesFirst ? bearers[0] : undefined
    return {
      id: nextPaperId('payslip'),
      name,
      ...(member && { username: member.username }),
      values: { name, ...Object.fromEntries(cells.map((cell, column) => [`c${column}`, cell])) },
    }
  })
  const batches = batchesOf(world)
  const title = `${Number(month.slice(5))} 月工资`
  const batch = {
    id: nextPaperId('batch'),
    organisation,
    month,
    title,
    headers,
    css,
    template: design,
    lines,
  }
  batches.push(batch)
  // The newest month must come first because the office's list shows its first batch by default.
  // Sorting is stable, so batches of the same month keep the order of their import.
  batches.sort((a, b) => b.month.localeCompare(a.month))
  tellOffice(world, organisation, 'payslip')
  return batch
}

/**
 * The owner passes without the payroll flag; everybody else needs it, admins included. Callers
 * that start from a batch pass its organisation, others take the one in the address.
 */
function payrollOffice(visit: SignedInVisit<unknown, unknown>, organisation?: Organisation) {
  const office = organisation ? inOffice(visit, organisation) : officeOf(visit)
  if (office.me.role !== 'owner' && !office.me.payroll)
    throw new Decline(403, visit.say('没有工资条权限', 'You may not manage payslips'))
  return office
}

/**
 * The batch is found first because its organisation decides who may open it. The line stays
 * undefined when the body names no item, which is how a push of the whole batch arrives here.
 */
function openedBy(visit: SignedInVisit<{ item?: string | undefined }, unknown>) {
  const batch = batchesOf(visit.world).find(({ id }) => id === visit.path.batch)
  if (!batch) throw new Decline(404, visit.say('这一批不存在', 'No such batch'))
  const { me, organisation } = payrollOffice(visit, batch.organisation)
  const line = batch.lines.find(({ id }) => id === visit.body.item)
  if (visit.body.item && !line) throw new Decline(404, visit.say('这一条不存在', 'No such payslip'))
  return { batch, line, me, organisation }
}

/**
 * In the personal list a line's own id replaces the batch's, and the batch's lines are left out of
 * the answer so that nobody receives the others' pay along with their own.
 */
export const payslipEndpoints: Endpoints = {
  'GET /app/oa/payslips/mine': signedIn({}, ({ account, world }) => ({
    payslips: batchesOf(world).flatMap(({ lines, organisation, ...batch }) =>
      lines
        .filter(({ pushedAt, username }) => pushedAt && username === account.name)
        .map(({ id, values }) => ({ ...batch, id, values, orgName: organisation.name })),
    ),
  })),

  'GET /app/oa/orgs/:org/payslips': signedIn({ query: object({ month: optional(text) }) }, (visit) => {
    const { organisation } = payrollOffice(visit)
    const batches = batchesOf(visit.world).filter((batch) => batch.organisation === organisation)
    const { month } = visit.query
    // A month without a batch gives null and no items, as does an organisation that has no batches
    // yet.
    const shown = month ? batches.find((batch) => batch.month === month) : batches[0]
    return {
      months: batches.map((batch) => batch.month),
      batch: shown
        ? { id: shown.id, month: shown.month, title: shown.title, template: shown.template, css: shown.css }
        : null,
      items: (shown?.lines ?? []).map(({ username, ...line }) => ({
        ...line,
        matched: username !== undefined,
        ...(username && { who: organisation.person(username) }),
      })),
      noRealName: organisation.people
        .filter(({ realName }) => !realName)
        .map(({ username }) => ({ username, realName: '' })),
    }
  }),

  'POST /app/oa/payslips/:batch/push': signedIn(
    { body: object({ item: optional(text), all: optional(oneOf(true)) }) },
    (visit) => {
      const { all, item } = visit.body
      // Exactly one of the two must be there: a body with both is turned down just like one with
      // neither.
      if (Boolean(all) === Boolean(item)) throw new ShapeError('body must have either item or all')
      const { batch, line, organisation } = openedBy(visit)
      // Unbound and already pushed lines drop out, so a second push keeps the first time and
      // answers 0. Of six lines with two unbound and one pushed, three go out.
      const wanted = (line ? [line] : batch.lines).filter(({ pushedAt, username }) => username && !pushedAt)
      for (const one of wanted) one.pushedAt = visit.world.clock.now()
      tellOffice(visit.world, organisation, 'payslip')
      return { pushed: wanted.length, blocked: [] }
    },
  ),

  'POST /app/oa/payslips/:batch/revoke': signedIn({ body: object({ item: text }) }, (visit) => {
    const { line, organisation } = openedBy(visit)
    // Removing the time hides the payslip from its person again and makes the line fit for another
    // push.
    delete line!.pushedAt
    tellOffice(visit.world, organisation, 'payslip')
  }),

  'POST /app/oa/payslips/:batch/bind': signedIn({ body: object({ item: text, username: text }) }, (visit) => {
    const { line, me, organisation } = openedBy(visit)
    // member() finds only people with an account here, so an AI colleague can't be chosen.
    if (!organisation.member(visit.body.username))
      throw new Decline(422, visit.say('不能选择这个人', 'This person cannot be chosen'))
    Object.assign(line!, { username: visit.body.username, boundBy: me.username })
  }),

  'POST /app/oa/orgs/:org/payroll-admin': signedIn(
    { body: object({ username: text, on: flag }) },
    (visit) => {
      const { me, organisation } = officeOf(visit)
      const member = organisation.member(visit.body.username)
      // The payroll flag is not enough here, so those who handle salaries can't pass the right on.
      if (me.role !== 'owner' || !member) refuse(visit)
      member.payroll = visit.body.on
      tellOffice(visit.world, organisation, 'org')
    },
  ),
}

export const payrollOrders: Orders = {
  /**
   * Has a computer import a payroll sheet of a month; its template may be anything. The names on it are found as real
   * relays may do it: the first who bears one gets all of its payslips, unless "careful" is asked for.
   */
  payroll: order(
    object({ org: text, month: text, template: optional(text), careful: optional(flag) }),
    ({ careful = false, month, org, template: design }, world) => {
      const organisation = organisationsIn(world).get(org)
      if (!organisation) throw new ShapeError(`there is no organisation ${org}`)
      // Whoever has no real name stands on the sheet by user name. Matching compares real names
      // only, so such a line is normally left unbound.
      const names = organisation.people.map(({ realName, username }) => realName || username)
      return { batch: importPayroll(world, organisation, { month, names, design, takesFirst: !careful }).id }
    },
  ),
}

/** Two months of the cast's salaries: one paid out, and one with names that nobody goes by. */
export function fillPayroll(world: World) {
  const studio = juniperIn(world)
  const names = studio.people.map(({ realName }) => realName)
  // Date.UTC carries negative months over into the year before: two months back from January is
  // November. Starting from day 1 avoids landing in the wrong month from a 31st.
  const monthBefore = (count: number) => {
    const day = new Date(world.clock.now())
    return new Date(Date.UTC(day.getUTCFullYear(), day.getUTCMonth() - count, 1)).toISOString().slice(0, 7)
  }
  const paid = importPayroll(world, studio, { month: monthBefore(2), names })
  for (const line of paid.lines) line.pushedAt = world.clock.now() - 30 * 86_400_000
  // This batch is not pushed, so its payslips are in nobody's own list until somebody does so.
  importPayroll(world, studio, { month: monthBefore(1), names: [...names, '张三', '小李'] })
}
