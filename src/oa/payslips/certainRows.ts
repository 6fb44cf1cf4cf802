import { normalizeAccount } from '#shared/account/names.ts'
import type { OaMember } from '#shared/office/members.ts'
import { type OaPayslipRow, payslipRowState } from './payslip.ts'

export interface CertainRow extends OaPayslipRow {
  /** Somebody goes by the name on the sheet; nothing while the roster isn't known. */
  isNameKnown: boolean | undefined
  /** Department and job of whoever has it, where others are called the same. */
  place: string
}

/** Sheets widen short names with blanks. */
const nameKey = (name = '') => name.normalize('NFKC').replace(/\s/g, '').toLowerCase()

const listed = <Row>(rows: readonly Row[], keyOf: (row: Row) => string) => {
  const lists = new Map<string, Row[]>()
  for (const row of rows) {
    const key = keyOf(row)
    const list = lists.get(key)
    if (list) list.push(row)
    else if (key) lists.set(key, [row])
  }
  return lists
}

/**
 * The rows as far as it is certain whose they are. A relay may go by the name alone and hand all payslips of one name to
 * the first who bears it: such a row is nobody's until somebody has said whose it is.
 */
export function certainRows(
  rows: readonly OaPayslipRow[],
  members: readonly OaMember[] | undefined,
): CertainRow[] {
  const accountOf = ({ who }: OaPayslipRow) => normalizeAccount(who?.username)
  const rowsOf = listed(rows, accountOf)
  const bearersOf = listed(members ?? [], ({ realName }) => nameKey(realName))
  return rows.map((row) => {
    const account = accountOf(row)
    const bearers = [row.name, row.who?.realName].flatMap((name) => bearersOf.get(nameKey(name)) ?? [])
    const accounts = new Set([account, ...bearers.map(({ username }) => normalizeAccount(username))])
    accounts.delete('')
    const isShared = accounts.size > 1 || (rowsOf.get(account)?.length ?? 0) > 1
    const isOpen = isShared && !row.isBound && payslipRowState(row) === 'ready'
    const isApart = !isOpen && accounts.size > 1
    const member = isApart && bearers.find(({ username }) => normalizeAccount(username) === account)
    return {
      ...row,
      ...(isOpen && { matched: false, who: undefined }),
      isNameKnown: isOpen || (members && bearers.length > 0),
      place: member ? [member.deptName, member.jobTitle].filter(Boolean).join(' · ') : '',
    }
  })
}

const mostCells = 3

/** What tells a row from the others of its name: its first cells that not all of them share. */
export function cellsApart({ id, name, values }: OaPayslipRow, rows: readonly OaPayslipRow[]) {
  const others = rows.filter((row) => row.id !== id && nameKey(row.name) === nameKey(name))
  return Object.entries(values)
    .filter(([key, cell]) => key !== 'name' && cell && others.some((row) => row.values[key] !== cell))
    .slice(0, mostCells)
    .map(([, cell]) => cell)
    .join(' · ')
}
