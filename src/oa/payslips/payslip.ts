/*
 * Reads loosely typed payslip records into fixed shapes and holds the pure rules about them. The
 * readers give up on a record without an id and fill other gaps with empty text, 0 or an empty
 * list. A row's state follows from matched and pushedAt alone, and both the grouping and the
 * counts rest on it. The remaining rules find the net pay among the columns and rank the members a
 * row may be bound to.
 */
import { type OaMember, type OaPerson, readOaPerson } from '#shared/office/members.ts'
import { finiteNumber, isRecord, readRows, scalarText, textOf } from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import { computedNumberText } from '#shared/text/numbers.ts'
import { activePeople } from '../people/memberRules.ts'

/** The cells of a line: "name", and "c0" and on for the columns. */
export type PayslipValues = Readonly<Record<string, string>>

interface Designed {
  /** A page that a model has made, with places for the cells. */
  template: string
  css: string
}

export interface OaMyPayslip extends Designed {
  id: string
  /** "2026-05". */
  month: string
  title: string
  orgName: string
  headers: readonly string[]
  values: PayslipValues
}

export interface OaPayslipBatch extends Designed {
  id: string
  month: string
  title: string
}

export interface OaPayslipRow {
  id: string
  /** As the sheet has it. */
  name: string
  matched: boolean
  who?: OaPerson | undefined
  /** Somebody has found the member by hand. */
  isBound: boolean
  /** 0 until then. */
  pushedAt: number
  values: PayslipValues
}

/**
 * Numbers get their own formatting, so figures and words alike end up as strings.
 */
const cellText = (value: unknown) => (typeof value === 'number' ? computedNumberText(value) : textOf(value))

const readValues = (value: unknown): PayslipValues =>
  Object.fromEntries(Object.entries(isRecord(value) ? value : {}).map(([key, cell]) => [key, cellText(cell)]))

const readDesigned = ({ css, template }: Record<string, unknown>): Designed => ({
  template: textOf(template),
  css: textOf(css),
})

export function readMyPayslip(row: unknown): OaMyPayslip | undefined {
  if (!isRecord(row) || !scalarText(row.id)) return
  return {
    ...readDesigned(row),
    id: scalarText(row.id),
    month: textOf(row.month),
    title: givenName(row.title) ?? '',
    orgName: givenName(row.orgName) ?? '',
    headers: Array.isArray(row.headers) ? row.headers.map(cellText) : [],
    values: readValues(row.values),
  }
}

export function readBatch(row: unknown): OaPayslipBatch | undefined {
  if (!isRecord(row) || !scalarText(row.id)) return
  return {
    ...readDesigned(row),
    id: scalarText(row.id),
    month: textOf(row.month),
    title: givenName(row.title) ?? '',
  }
}

/**
 * The flag matched may come as true or 1. Of boundBy only its presence is kept, and a pushedAt
 * that is no finite number counts as not pushed.
 */
export function readPayslipRow(row: unknown): OaPayslipRow | undefined {
  if (!isRecord(row) || !scalarText(row.id)) return
  return {
    id: scalarText(row.id),
    name: givenName(row.name) ?? '',
    matched: row.matched === true || row.matched === 1,
    who: readOaPerson(row.who),
    isBound: Boolean(row.boundBy),
    pushedAt: finiteNumber(Number(row.pushedAt)) ?? 0,
    values: readValues(row.values),
  }
}

export const readPayslipPeople = (rows: unknown) => readRows(rows, readOaPerson)

export type PayslipState = 'pushed' | 'ready' | 'wait'

/**
 * This order is also the one in which orderPayslipRows puts its groups.
 */
export const payslipStates: readonly PayslipState[] = ['wait', 'ready', 'pushed']

export const payslipStateLabels = { wait: '待绑定', ready: '已匹配', pushed: '已推送' }

/**
 * The time of sending is looked at first, so a sent row stays pushed whatever matched says.
 */
export const payslipRowState = ({ matched, pushedAt }: OaPayslipRow): PayslipState =>
  pushedAt > 0 ? 'pushed' : matched ? 'ready' : 'wait'

/** The rows by their state, in the order of the sheet; all of them, or those of one state. */
export const orderPayslipRows = <Row extends OaPayslipRow>(rows: readonly Row[], only?: PayslipState) =>
  payslipStates
    .filter((state) => !only || state === only)
    .map((state) => ({ state, rows: rows.filter((row) => payslipRowState(row) === state) }))
    .filter((group) => group.rows.length > 0)

export function payslipStateCounts(rows: readonly OaPayslipRow[]) {
  // Starting from 0 keeps a state without rows in the result, unlike orderPayslipRows, which drops
  // empty groups.
  const counts = { wait: 0, ready: 0, pushed: 0 }
  for (const row of rows) counts[payslipRowState(row)]++
  return counts
}

/**
 * A word for gross rules a header out even if it names net pay as well, as "GrossNetPay" does.
 */
const isNet = (header: string) =>
  /实发|实得|净发|net.{0,40}pay|take.{0,40}home/i.test(header) && !/应发|应得|gross/i.test(header)

/** What is paid out in the end, if exactly one column can be that. */
export function netPayOf({ headers, values }: Pick<OaMyPayslip, 'headers' | 'values'>) {
  // The place in headers leads to the cell: with "应发工资" and "实 发" over 9 and 8, only the second
  // passes, and c1 gives the label "实发" with the text "8".
  const found = headers.flatMap((header, at) => {
    const label = header.replace(/\s/g, '')
    // A missing or blank cell takes its column out of the running, so it can't make another one
    // ambiguous.
    const text = values[`c${at}`]?.trim()
    return text && isNet(label) ? [{ label, text }] : []
  })
  return found.length === 1 ? found[0] : undefined
}

/** Whom a row can be bound to: those first whose name is what was typed, then those whose name begins with it. */
export function rankRosterCandidates(
  members: readonly OaMember[],
  search: string,
  rows: readonly Pick<OaPayslipRow, 'name' | 'who'>[],
) {
  const wanted = search.trim().toLowerCase()
  // Keys are in lower case, as is the lookup below. If a member has several rows, the name of the
  // last one stays.
  const bound = new Map(
    rows.flatMap(({ name, who }) => (who?.username ? [[who.username.toLowerCase(), name]] : [])),
  )
  const rankOf = (names: readonly string[]) => {
    // Without a search everybody ranks alike. Otherwise an empty real name would equal the empty
    // search and put its member first.
    if (!wanted) return 2
    if (names.includes(wanted)) return 0
    return names.some((name) => name.startsWith(wanted)) ? 1 : 2
  }
  // The sort is stable, so members of equal rank stay in the order of the roster as filtered here.
  return activePeople(members)
    .map((member) => ({
      member,
      names: [member.realName, member.username].map((name) => name.toLowerCase()),
    }))
    .filter(({ names }) => names.some((name) => name.includes(wanted)))
    .map(({ member, names }) => ({
      member,
      rank: rankOf(names),
      boundTo: bound.get(member.username.toLowerCase()),
    }))
    .sort((a, b) => a.rank - b.rank)
}
