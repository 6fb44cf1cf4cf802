/*
 * Checks which rows certainRows leaves ready to be sent, with and without a roster. Each case
 * reads plain objects through readPayslipRow, runs certainRows on them and compares the states,
 * joined by blanks in the order of the rows.
 */
import { expect, test } from 'vitest'
import { readOaMember } from '#shared/office/members.ts'
import { readRows } from '#shared/records.ts'
import { certainRows } from './certainRows.ts'
import { payslipRowState, readPayslipRow } from './payslip.ts'

/**
 * Two members share the name 王伟 and one alone is called 李娜. The member without a real name is
 * there so that an empty name finds no bearer.
 */
const firm = readRows(
  [
    { username: 'w1', realName: '王伟', deptName: '仓储部', jobTitle: '店员' },
    { username: 'w2', realName: '王伟' },
    { username: 'li', realName: '李娜' },
    { username: 'new', realName: '' },
  ],
  readOaMember,
)

const matchedTo = (username: string, name: string, more: object = {}) => ({
  name,
  matched: true,
  who: { username, realName: name },
  ...more,
})
/**
 * readPayslipRow turns this into isBound, which keeps a shared row with its member.
 */
const bound = { boundBy: 'me' }

test.each<[string, object[], typeof firm | undefined, string]>([
  ['a name that several bear waits', [matchedTo('w1', '王伟')], firm, 'wait'],
  [
    'however the sheet writes it',
    [{ ...matchedTo('w1', '王\u3000伟'), who: { username: 'w1' } }],
    firm,
    'wait',
  ],
  ['one that nobody else has is ready', [matchedTo('li', '李娜')], firm, 'ready'],
  ['whoever is said to get it does', [matchedTo('W2', '王伟', bound)], firm, 'ready'],
  [
    'two rows of one member wait, but for what was bound or sent',
    [
      matchedTo('li', '李娜', bound),
      matchedTo('li', '李娜'),
      matchedTo('LI', '娜娜'),
      matchedTo('li', '李娜', { pushedAt: 5 }),
    ],
    firm,
    'ready wait wait pushed',
  ],
  [
    'so they do before anybody knows the roster',
    [matchedTo('w1', '王伟'), matchedTo('w1', '王伟')],
    undefined,
    'wait wait',
  ],
  [
    'rows of nobody have nobody in common',
    [{ name: '张三' }, { name: '李四' }, matchedTo('li', '李娜')],
    firm,
    'wait wait ready',
  ],
])('%s', (_, given, members, states) => {
  // A row without an id would be dropped by the reader, so the index serves as one.
  const rows = readRows(
    given.map((row, id) => ({ id, ...row })),
    readPayslipRow,
  )
  expect(certainRows(rows, members).map(payslipRowState).join(' ')).toBe(states)
})
