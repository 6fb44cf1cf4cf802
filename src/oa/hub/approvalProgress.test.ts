/*
 * Checks the sentences of approvalProgress against a table of records, with a translation that
 * returns each text unchanged.
 */
import { expect, test } from 'vitest'
import { approvalProgress } from './approvalProgress.ts'

const step = (stepNo: number, status: string, realName: string) => ({
  stepNo,
  status,
  approver: { username: realName, realName },
})
const mine = { id: 'a1', typeName: '报销', sn: 'BX-1', mine: true }

// The pending case has two steps waiting at level 2 and one at level 3, and only the two are
// named. 'Me' in the copies still matches the account 'me', and a record that can't be read yields
// nothing.
test.each([
  [{ ...mine, status: 'approved' }, '你的《报销》BX-1 已通过'],
  [{ ...mine, status: 'rejected' }, '你的《报销》BX-1 被拒绝了'],
  [
    {
      ...mine,
      status: 'pending',
      steps: [
        step(1, 'approved', '林夏'),
        step(2, 'pending', '周敏'),
        step(2, 'pending', '陈晨'),
        step(3, 'pending', '高远'),
      ],
    },
    '你的《报销》BX-1 到第 2 级,等 周敏、陈晨 审批',
  ],
  [{ ...mine, status: 'pending' }, '你的《报销》BX-1 有新进展'],
  [{ ...mine, status: 'cancelled' }, undefined],
  [{ id: 'a1', status: 'approved', cc: [{ username: 'Me' }] }, '《审批》 有新进展'],
  [{ id: 'a1', status: 'approved', cc: [{ username: 'lin' }] }, undefined],
  ['broken', undefined],
])('%o reads %s', (record, text) => expect(approvalProgress(record, 'me', (text) => text)).toBe(text))
