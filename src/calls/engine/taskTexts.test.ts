import { expect, test } from 'vitest'
import { CallTaskLedger } from './CallTaskLedger.ts'
import { callLedgerEntries, unannouncedTasksText } from './ledgerTexts.ts'
import { TaskAnswerCollector } from './TaskAnswerCollector.ts'
import { callAnnounceText, callTaskSummary } from './taskTexts.ts'

const text = (text: string, more: object = {}) => ({ type: 'text', text, ...more })
const stop = (content: unknown, more: object = {}) => ({
  type: 'message-stop',
  message: { role: 'assistant', content, ...more },
})
const delta = (text: string) => ({ type: 'text-delta', text })

test.each([
  [
    'the last message without a tool',
    [stop([text(' 晴天 '), text('别看', { hidden: true }), text('20 度')])],
    '晴天\n20 度',
  ],
  [
    'a tool keeps the answer before it',
    [stop([text('晴天')]), stop([text('再看看'), { type: 'tool_use' }])],
    '晴天',
  ],
  ['words without an end', [delta(' 晴'), delta('天 ')], '晴天'],
  ['a message for the eyes only', [delta('晴天'), stop([text('图')], { displayOnly: true })], '晴天'],
  ['nothing that can be read', [stop(null), { type: 'message-stop' }], ''],
])('%s', (_, events, answer) => {
  const collector = new TaskAnswerCollector()
  for (const event of events) collector.push(event)
  expect(collector.finalText()).toBe(answer)
})

test('a summary is the first line that says something', () => {
  expect(callTaskSummary('\n  \n 查  天气 \n 明天')).toBe('查 天气')
  expect(callTaskSummary('字'.repeat(41))).toBe(`${'字'.repeat(40)}…`)
})

test('a long result is cut between characters', () => {
  const told = callAnnounceText(`字${'😀'.repeat(10_000)}`, 'done')
  expect(told).toBe(`字${'😀'.repeat(9999)}…`)
  expect(callAnnounceText(' ', 'failed')).toBe('有一件后台的事没办成:原因不明')
})

test('the service hears of the last twelve tasks, by what it knows', () => {
  const ledger = new CallTaskLedger()
  for (let task = 1; task <= 13; task++)
    ledger.accept(`第 ${task} 件`, { callId: `c${task}`, deliveryId: `d${task}` })
  ledger.deliver(13, 'queued')
  ledger.withdraw(13)
  const send = (features: 'delivery'[]) =>
    callLedgerEntries(ledger.entries(), () => undefined, new Set(features))
  expect(send([])).toHaveLength(12)
  expect(send([])[0]).toEqual({ task: 2, summary: '第 2 件', status: 'running' })
  expect(send([]).at(-1)).toEqual({ task: 13, summary: '第 13 件', status: 'failed' })
  expect(send(['delivery']).at(-1)).toMatchObject({ status: 'withdrawn', delivery: 'queued' })
})

test('the record says how a wish to take something back has fared', () => {
  const ledger = new CallTaskLedger()
  ledger.accept('查天气', { callId: 'a' })
  ledger.withdrawTold(1, 'read')
  ledger.withdrawTold(1, 'unread')
  ledger.accept('别查了', { callId: 'b', withdraws: 1 })
  ledger.accept('查上海的', { callId: 'c', about: 1 })
  ledger.withdraw(3)
  expect(unannouncedTasksText(ledger.unannounced()).split('\n').slice(1)).toEqual([
    '#1 查天气 —— 挂断时还在办(撤回的话它已读到)',
    '#2(撤回 #1) 别查了 —— 挂断时还在办',
    '#3(关于 #1) 查上海的 —— 已撤下,没开始',
  ])
  expect(unannouncedTasksText([])).toBe('')
})
