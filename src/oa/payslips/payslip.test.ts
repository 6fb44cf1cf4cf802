/*
 * Checks the pure rules for payslips: which column is the net pay, in which order members are
 * offered for a row, and how rows are grouped by state.
 */
import { expect, test } from 'vitest'
import { netPayOf, type OaPayslipRow, orderPayslipRows, rankRosterCandidates } from './payslip.ts'

test.each([
  ['the one that is paid out', ['应发工资', '实 发'], ['9', '8'], { label: '实发', text: '8' }],
  ['two could be it', ['实发工资', '实发合计'], ['9', '8'], undefined],
  ['an empty cell doesn’t count', ['实发工资', 'Take-home'], [' ', '8'], { label: 'Take-home', text: '8' }],
  ['gross is not net', ['Gross Net Pay', 'NET  PAY'], ['9', '8'], { label: 'NETPAY', text: '8' }],
])('%s', (_, headers, cells, figure) => {
  // Cells are keyed by the place of their column, so ['9', '8'] becomes c0 and c1.
  const values = Object.fromEntries(cells.map((cell, at) => [`c${at}`, cell]))
  expect(netPayOf({ headers, values })).toEqual(figure)
})

const member = { jobTitle: '', deptName: '', role: 'member', agent: false, deleted: false } as const

test('whoever is called what was typed comes first, and shows whose row they have', () => {
  const names = [
    ['ali', 'Ali'],
    ['xu', 'Li Xu'],
    ['li', ''],
    ['bo', 'Bo'],
  ] as const
  const members = names.map(([username, realName]) => ({ ...member, username, realName }))
  const rows = [{ name: '小李', who: { username: 'LI' } }]
  // The search comes down to "li": li bears it as username, Li Xu begins with it, Ali only
  // contains it and Bo drops out. The agent is a copy of Ali and must not appear as a second one.
  const found = rankRosterCandidates([...members, { ...members[0]!, agent: true }], ' Li ', rows)
  expect(found.map(({ boundTo, member }) => [member.username, boundTo])).toEqual([
    ['li', '小李'],
    ['xu', undefined],
    ['ali', undefined],
  ])
})

test('rows that need a hand stand first, each group as the sheet has it', () => {
  const row = (id: string, matched: boolean, pushedAt = 0): OaPayslipRow => ({
    id,
    name: id,
    matched,
    isBound: false,
    pushedAt,
    values: {},
  })
  const rows = [row('a', true, 5), row('b', true), row('c', false), row('d', true)]
  // a is matched too, but having been sent outweighs that; b and d keep their order.
  const ids = orderPayslipRows(rows).map((group) => group.rows.map(({ id }) => id).join())
  expect(ids).toEqual(['c', 'b,d', 'a'])
})
