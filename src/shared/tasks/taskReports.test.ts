import { expect, test } from 'vitest'
import { parseTaskReport, taskReportLabel, taskReportText } from './taskReports.ts'

const done = { status: 'completed', summary: '好了', evidence: ['看到了'] }
const waiting = { status: 'waiting_external', summary: '等', remaining: '回信', resume: { toolUseId: 't' } }

test.each([
  [
    { ...done, summary: ` ${'a'.repeat(2001)}`, evidence: [' ', 1, 'b'.repeat(1001), ...'abcdefghijklmn'] },
    { ...done, summary: 'a'.repeat(2000), evidence: ['b'.repeat(1000), ...'abcdefghijk'] },
  ],
  [
    { ...done, completionKind: 'user_handoff', reply: '好了 ', unreported: true, phoneUse: 'read', extra: 1 },
    { ...done, completionKind: 'user_handoff', phoneUse: 'read' },
  ],
  [
    { ...done, reply: '还有', phoneUse: 'x' },
    { ...done, reply: '还有' },
  ],
  [{ ...waiting, resume: { toolUseId: ' t ', taskId: '' } }, waiting],
  [
    { status: 'incomplete', summary: 's', unreported: true },
    { status: 'incomplete', summary: 's', unreported: true },
  ],
])('%j', (value, report) => expect(parseTaskReport(value)).toStrictEqual(report))

test.each([
  { ...done, status: 'toString' },
  { ...done, summary: ' ' },
  { ...done, evidence: [' '] },
  { ...done, completionKind: 'other' },
  { status: 'blocked', summary: 's', reason: 'r' },
  { status: 'blocked', summary: 's', reason: 'r', remaining: 'x', completionKind: 'user_handoff' },
  { ...waiting, resume: { taskId: 't' } },
  { ...waiting, remaining: undefined },
  [done],
  null,
])('%j is refused', (value) => expect(parseTaskReport(value)).toBeUndefined())

test.each([
  ['completed', '任务已完成'],
  ['constructor', undefined],
])('the status %s is called %s', (status, label) => expect(taskReportLabel(status)).toBe(label))

const english = (text: string) => `<${text}>`

test.each([
  [{ status: 'incomplete', summary: 's', unreported: true, reason: 'r' }, '<已回复> · r'],
  [{ ...done, evidence: ['a', 'b'] }, '<任务已完成>：好了\n<结果依据：>a；b'],
  [
    { ...done, completionKind: 'user_handoff', remaining: '付款' },
    '<已按要求停下>：好了\n<交接事项>：付款\n<结果依据：>看到了',
  ],
  [
    { status: 'blocked', summary: 's', reason: 'r', remaining: 'x' },
    '<任务受阻>：s\n<原因：>r\n<尚未完成>：x',
  ],
])('%j reads %j', (report, text) => expect(taskReportText(parseTaskReport(report)!, english)).toBe(text))
