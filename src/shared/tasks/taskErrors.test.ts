import { describe, expect, test } from 'vitest'
import type { BackgroundTask } from './backgroundTask.ts'
import { redactedErrorText } from './errorCleaning.ts'
import { translateTaskErrorLines } from './errorLines.ts'
import {
  appendTaskErrorPage,
  taskErrorMessage,
  taskErrorSummary,
  taskErrorText,
  truncateWithCount,
} from './taskErrors.ts'

const placeholder = '任务未正常完成，未提供可显示的原因'
const omitted = '[credential omitted]'

describe('the text of an error', () => {
  const cycle = new Error('loop')
  cycle.cause = cycle

  test.each([
    ['a text', 'boom', 'boom'],
    ['nothing', undefined, placeholder],
    ['a number', 0, '0'],
    ['words for people first', { message: 'x', userMessage: '坏了', code: 'E1' }, '坏了 · E1'],
    ['a code that the message names', { message: 'E1: bad', code: ' E1 ' }, 'E1: bad'],
    ['a code alone', { code: 'E1' }, 'E1'],
    ['a cause', new Error('a', { cause: 'b' }), 'a\nCaused by: b'],
    ['a cycle', cycle, 'loop'],
    ['nested errors', new AggregateError([new Error('b'), '', 'c'], 'a'), 'a\nb\nc'],
    ['stack lines only', ' \n    at run (/a.js:1:2)\n  at async go\n\tat x:1:2', placeholder],
    ['a line that only begins alike', 'x\n  at noon we stopped', 'x\n  at noon we stopped'],
  ])('%s', (_, value, text) => expect(redactedErrorText(value)).toBe(text))

  test('lists 32 nested errors at most', () => {
    const lines = redactedErrorText({ errors: Array.from({ length: 40 }, (_, at) => `e${at}`) }).split('\n')
    expect(lines).toHaveLength(33)
    expect(lines.at(-1)).toBe('[8 additional errors omitted]')
  })

  test('stops at the ninth level', () => {
    let error: unknown = 'deepest'
    for (let depth = 9; depth > 0; depth--) error = { message: `m${depth}`, cause: error }
    expect(redactedErrorText(error)).toContain('m9')
    expect(redactedErrorText(error)).not.toContain('deepest')
  })
})

describe('credentials in an error', () => {
  test.each([
    ['GET /x?a=1&X-Amz-Signature=abc&b=2 failed', `GET /x?a=1&X-Amz-Signature=${omitted}&b=2 failed`],
    ['?OSSAccessKeyId=abc#x', `?OSSAccessKeyId=${omitted}#x`],
    ['monkey=banana', 'monkey=banana'],
    ['password=my secret phrase, then', `password=${omitted}, then`],
    ['"API-Key" : "a, b" more', `"API-Key" : ${omitted} more`],
    ["密码：'x", `密码：${omitted}`],
    ['password: too short', 'password: too short'],
    ['refresh token: Permission denied', 'refresh token: Permission denied'],
    [`token=${omitted}`, `token=${omitted}`],
    ['GET /a?token=abc failed: ECONNREFUSED', `GET /a?token=${omitted} failed: ECONNREFUSED`],
    ['GET /a?b=1&api_key=abc failed', `GET /a?b=1&api_key=${omitted} failed`],
    [`see ${omitted}.`, `see ${omitted}.`],
    [
      'a\n-----BEGIN RSA PRIVATE KEY-----\nabc\n-----END RSA PRIVATE KEY-----\nb',
      'a\n[private key omitted]\nb',
    ],
    ['-----BEGIN PRIVATE KEY-----\nabc', '[private key omitted]'],
    ['sent Bearer abc.def_1 twice', `sent ${omitted} twice`],
    ['key sk-abcdefghijkl and risk-assessment-of-x', `key ${omitted} and risk-assessment-of-x`],
    ['x_eyJhbGci.eyJzdWIi.c2ln.', `x_${omitted}.`],
    ['a.b.eyJhbGci.eyJzdWIi.c2ln', `a.b.${omitted}`],
    ['Set-Cookie: a=b; c=d\nnext', `Set-Cookie: ${omitted}\nnext`],
    ['https://ann:p@ss@h.example/x', `https://${omitted}@h.example/x`],
    ['proxy ann:secret@h.example:80 down', `proxy ${omitted}@h.example:80 down`],
    ['see https://h.example/@ann', 'see https://h.example/@ann'],
    ['mail ann@h.example', 'mail ann@h.example'],
  ])('%j', (text, clean) => expect(redactedErrorText(text)).toBe(clean))
})

test('a cut text tells its whole length within the limit', () => {
  const cut = truncateWithCount('𠮷'.repeat(600))
  expect([...cut]).toHaveLength(512)
  expect(cut).toMatch(/𠮷\n…\(已截断,共 600 字\)$/u)
  expect(truncateWithCount('𠮷'.repeat(512))).toBe('𠮷'.repeat(512))
})

const task = (fields: Partial<BackgroundTask>): BackgroundTask => ({
  status: 'error',
  createdAt: 0,
  updatedAt: 0,
  ...fields,
})

test.each([
  [{ userError: '坏了', error: 'raw' }, '坏了'],
  [{ userError: placeholder, error: 'raw' }, 'raw'],
  [{}, placeholder],
])('%j tells %j', (fields, message) => expect(taskErrorMessage(task(fields))).toEqual({ message }))

test.each([
  [{ hostExit: true, errorKind: 'script' }, '执行任务的应用已退出'],
  [{ errorKind: 'script_timeout' }, '团队脚本执行超时'],
  [{ errorKind: 'script' }, '团队脚本执行失败'],
  [{ kind: 'command' }, '命令未正常完成，展开查看原因'],
  [{}, '任务未正常完成，展开查看原因'],
])('%j in one line: %s', (fields, line) => expect(taskErrorSummary(task(fields))).toBe(line))

const english: Record<string, string> = {
  '…(已截断,共 {count} 字)': '…(cut, {count} characters)',
  完整记录未保存: 'No full record',
  '团队脚本有 {count} 个成员失败。': '{count} failed',
  '补丁接收失败：': 'No patch: ',
  '完整补丁：': 'Patch: ',
  '未生成完整补丁；恢复目录：': 'Folder: ',
  '成员报告：': 'Report: ',
  '恢复根：': 'Root: ',
  未保存: 'not saved',
  '未写入 / not applied': 'Not applied',
  '任务状态未能保存。结果已保存：': 'Result: ',
  '任务状态未能保存。完整结果未能保存': 'Nothing saved',
}
const translate = (text: string) => english[text] ?? text

test.each([
  ['…(已截断,共 12 字)', '…(cut, 12 characters)'],
  ['完整记录未保存：磁盘满', 'No full record：磁盘满'],
  ['完整记录未保存吗', '完整记录未保存吗'],
  ['补丁接收失败：补丁接收失败：完整记录未保存', 'No patch: No patch: No full record'],
  [
    'x 未写入 / not applied; 完整补丁：/a b；成员报告：未保存；恢复根：/r',
    'x Not applied; Patch: /a b；Report: not saved；Root: /r',
  ],
  [
    '未生成完整补丁；恢复目录：未保存；成员报告：/m；恢复根：未保存',
    'Folder: not saved；Report: /m；Root: 未保存',
  ],
  ['x完整补丁：/a；成员报告：/m；恢复根：/r', 'x完整补丁：/a；成员报告：/m；恢复根：/r'],
  ['任务状态未能保存。结果已保存：/a', 'Result: /a'],
  ['恢复根：未保存', 'Root: not saved'],
  ['任务状态未能保存。完整结果未能保存', 'Nothing saved'],
  ['未写入 / not applied!', '未写入 / not applied!'],
])('the line %j is translated', (line, translated) =>
  expect(translateTaskErrorLines(`a\n${line}`, translate)).toBe(`a\n${translated}`),
)

describe('the whole error', () => {
  test.each([
    [{ error: 'x', errorFullUnavailable: true }, 'x\n完整记录未保存'],
    [{ error: 'x\n完整记录未保存：满', errorFullUnavailable: true }, 'x\n完整记录未保存：满'],
    [
      { error: 'x', userErrorTruncated: true, userErrorChars: 9 },
      'x\n错误详情已截断，共 9 字；请打开任务完整记录',
    ],
    [{ error: 'x', userErrorTruncated: true }, 'x\n错误详情已截断，共 ? 字；请打开任务完整记录'],
    [{ error: 'x\n…(已截断,共 9 字)', userErrorTruncated: true }, 'x\n…(已截断,共 9 字)'],
    [{ error: 'x', scriptFailedCount: 2 }, '团队脚本有 2 个成员失败。'],
    [{ error: 'x', storageError: 'full' }, '错误记录保存失败：full\nx'],
  ])('of %j', (fields, text) => expect(taskErrorText(task(fields))).toBe(text))

  test('keeps the trouble with its record short', () => {
    const [line = '', note] = taskErrorText(task({ error: 'x', storageError: 'a'.repeat(300) })).split('\n')
    expect([...`${line}\n${note}`]).toHaveLength('错误记录保存失败：'.length + 160)
  })
})

test.each([
  ['a', { text: 'b', availability: 'available' }, 'ab'],
  [undefined, { text: 'raw and more', availability: 'gone' }, 'raw and more'],
  [undefined, { text: '完整记录已不在', availability: 'gone' }, 'raw\n完整记录已不在'],
  ['a\n完整记录已不在', { text: '完整记录已不在', availability: 'gone' }, 'a\n完整记录已不在'],
])('after %j comes the page %j', (previous, page, merged) =>
  expect(appendTaskErrorPage(previous, task({ error: 'raw' }), page)).toBe(merged),
)

test.each([
  [{}, '2 failed\n完整记录未保存'],
  [{ errorFullUnavailable: true }, '2 failed\nNo full record'],
])('what the phone says itself stays translated when there is no page: %j', (fields, text) => {
  const page = { text: '完整记录未保存', availability: 'not_saved' }
  const failed = task({ error: 'raw', scriptFailedCount: 2, ...fields })
  expect(appendTaskErrorPage(undefined, failed, page, translate)).toBe(text)
})
