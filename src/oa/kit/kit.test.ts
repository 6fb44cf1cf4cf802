/*
 * Checks the three outcomes of approverSummary with a translator that returns its words unchanged,
 * so the Chinese keys are expected as they stand.
 */
import { expect, test } from 'vitest'
import { approverSummary } from './approverSummary.ts'

/**
 * Omits realName when none is given, so person('b') appears as b.
 */
const person = (username: string, realName?: string) => ({ username, ...(realName && { realName }) })
const steps = [
  { approvers: [person('$dept_leader')], mode: 'any' as const },
  { approvers: [person('a', '安安'), person('b')], mode: 'any' as const },
  { approvers: [person('c'), person('d')], mode: 'all' as const },
]

test.each([
  ['steps', { steps }, '部门主管 → 安安、b (或签) → c、d (会签)'],
  ['rules count more than steps', { steps, rules: [1, 2] }, '按表单自动路由 · 2 条规则'],
  ['nobody is named', { steps: [] }, '发起时自选审批人'],
])('%s', (_, flow, text) =>
  expect(approverSummary({ flow: { cc: [], ...flow } }, (words) => words)).toBe(text),
)
