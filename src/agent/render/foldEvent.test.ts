/*
 * Feeds lists of stream events to applyLiveRunEvent and compares the live run that results. The
 * run is changed in place, and blocks are boiled down to short strings, so a whole turn can be
 * expected as a few lines. Beside the blocks, the tests cover the phase line, the paused message
 * and how often a change is published.
 */
import { beforeAll, expect, test } from 'vitest'
import { setLocale } from '#i18n/locale.ts'
import type { AgentStreamEvent, LiveRun } from '#shared/transcript/liveRun.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { applyLiveRunEvent } from './foldEvent.ts'

// The expected notices are Chinese, so the language has to be set before any event is folded.
beforeAll(() => setLocale('zh'))

/**
 * Applies the events in order to one run, a fresh one unless the caller brings its own, and counts
 * the calls of update.
 */
function fold(events: AgentStreamEvent[], run: LiveRun = { blocks: [] }) {
  let updates = 0
  for (const event of events) {
    applyLiveRunEvent(event, (change) => {
      updates++
      change(run)
    })
  }
  return { run, updates }
}

/** The blocks in short: "text:a", "tool:call_1 read done", … */
const shape = ({ blocks }: LiveRun) =>
  blocks.map((block) => {
    // Fields that are false or empty drop out: a finished call has no "pending", a silent one no
    // output.
    if (block.kind === 'tool') {
      const { id, name, pending, done, output } = block.tool
      return ['tool:', id, name, pending && 'pending', done && 'done', output].filter(Boolean).join(' ')
    }
    return block.kind === 'fusion' ? `fusion:${block.fusion.status}` : `${block.kind}:${block.text}`
  })

/**
 * A finished assistant message without content, unless the fields say otherwise.
 */
const message = (fields: Partial<SessionMessage>): SessionMessage => ({
  id: 'm1',
  role: 'assistant',
  content: [],
  ...fields,
})
const text = (body: string, hidden?: boolean) => ({
  type: 'text' as const,
  text: body,
  ...(hidden && { hidden }),
})
const start = (messageId: string): AgentStreamEvent => ({ type: 'message-start', messageId })
const say = (body: string): AgentStreamEvent => ({ type: 'text-delta', text: body })
const call = (id: string, name = 'read'): AgentStreamEvent => ({ type: 'tool-call-start', id, name })

test('a turn grows block by block', () => {
  const { run } = fold([
    start('m1'),
    { type: 'reasoning-delta', text: 'hm' },
    say('Let me '),
    say('look.'),
    call('a'),
    { type: 'tool-call', block: { id: 'a', name: '', input: { path: 'x' } } },
    { type: 'tool-output', toolUseId: 'a', chunk: 'one ' },
    { type: 'tool-result', result: { toolUseId: 'a', content: 'raw', displayContent: 'shown' } },
    {
      type: 'message-stop',
      message: message({ content: [{ type: 'tool_use', id: 'a', name: 'read', input: {} }] }),
    },
    start('m2'),
    say('Done.'),
  ])
  // Both text deltas share a block, as they belong to m1 and follow each other. The result's
  // displayContent replaces the streamed "one ", and m2 opens a block of its own.
  expect(shape(run)).toEqual(['reasoning:hm', 'text:Let me look.', 'tool: a read done shown', 'text:Done.'])
  // The end of m1 names its id a second time, which must not double it here.
  expect(run.messageIds).toEqual(['m1', 'm2'])
  expect(run.blocks.at(-1)).toMatchObject({ messageId: 'm2' })
})

// Each row holds a name, the events for an empty run and the blocks expected in the end. The row
// with call_7 also checks the start position: removing the call before the message moves its start
// from 1 to 0, and "b" still joins "a".
test.each<[string, AgentStreamEvent[], string[]]>([
  [
    'output of a call that was never announced',
    [{ type: 'tool-output', toolUseId: 'a', chunk: 'x' }],
    ['tool: a tool x'],
  ],
  [
    'a call that the finished message lacks',
    [say('hi'), start('m1'), call('a'), { type: 'message-stop', message: message({}) }],
    ['text:hi'],
  ],
  [
    '… unless it has output',
    [
      start('m1'),
      call('a'),
      { type: 'tool-output', toolUseId: 'a', chunk: 'x' },
      { type: 'message-stop', message: message({}) },
    ],
    ['tool: a read pending x'],
  ],
  [
    'a nameless call of an earlier message',
    [call('call_7'), start('m1'), say('a'), { type: 'message-stop', message: message({}) }, say('b')],
    ['text:ab'],
  ],
  [
    'a retry takes back what it discards',
    [start('m1'), say('half'), call('a'), { type: 'turn-retry', discardedMessageId: 'm1' }, say('new')],
    ['text:new'],
  ],
  [
    'a message that is told once more from its beginning',
    [start('m1'), say('One, t'), start('m1'), say('One, two')],
    ['text:One, two'],
  ],
  [
    'a message with hidden text only',
    [{ type: 'user-inserted', message: message({ content: [text('x', true)] }) }],
    [],
  ],
  [
    'the same delivery twice',
    Array(2).fill({
      type: 'user-inserted',
      message: message({ insertedMidRun: true, content: [text('hey')] }),
    }),
    ['user:hey'],
  ],
  ['an error', [say('a'), { type: 'error', message: 'no credits' }], ['text:a\n\n⚠️ no credits']],
  [
    'a consult without a deliberation',
    [{ type: 'fusion-consult', round: 4, question: 'q' }],
    ['fusion:consensus'],
  ],
  [
    'compaction',
    [{ type: 'compaction', tokensBefore: 81_600, tokensAfter: 9400 }],
    ['compaction:♻️ 已压缩较早的上下文（约 82k → 9k tokens），继续。'],
  ],
])('%s', (_, events, blocks) => expect(shape(fold(events).run)).toEqual(blocks))

test('the line under the turn', () => {
  const wait = (running: boolean): AgentStreamEvent => ({
    type: 'lease-wait',
    wait: { holder: 'cli', running },
  })
  // Carries one run through all events and notes its phase after each, beginning with 'before'.
  const phases = (events: AgentStreamEvent[]) => {
    const run: LiveRun = { blocks: [], phase: 'before' }
    return events.map((event) => fold([event], run).run.phase)
  }
  // The second wait replaces the line but not the phase remembered at the first, so the end brings
  // back 'before'.
  const [first, second, after] = phases([wait(true), wait(false), { type: 'lease-wait' }])
  expect([first?.includes('（命令行）正在跑'), second?.includes('先排上'), after]).toEqual([
    true,
    true,
    'before',
  ])
  // The retry has replaced the waiting line, so the end of the wait must leave the retry's text
  // alone.
  expect(phases([wait(true), { type: 'turn-retry', attempt: 2 }, { type: 'lease-wait' }]).slice(1)).toEqual(
    Array(2).fill('连接不稳定，正在重试… (2)'),
  )
  // The first 'completed' finds a foreign phase and keeps it; the second follows 'reading' and
  // clears it. At the end 'done' clears the line of the empty reply.
  expect(
    phases([
      { type: 'image-read-progress', phase: 'completed' },
      { type: 'image-read-progress', phase: 'reading', indices: [3, 1], total: 8 },
      { type: 'image-read-progress', phase: 'completed' },
      { type: 'turn-retry', noOutputReason: 'empty' },
      { type: 'done' },
    ]),
  ).toEqual(['before', '正在查看 第 1–3 张图片 · 共 8 张', null, '没有收到正文或工具调用，正在重试…', null])
})

test('an automatic continuation that gave up says so once', () => {
  // These fields make the stop count as a pause, which the notice below would tell a second time.
  const paused = message({ continuationRetry: 'upstream-empty-response', noOutputReason: 'empty' })
  const notice = '任务已暂停。最后一次请求没有返回正文或工具调用。'
  const { run } = fold([
    { type: 'message-stop', message: paused },
    { type: 'error', message: notice },
  ])
  // The pause is kept as a message, and the error adds no text block.
  expect([run.pausedMessage, run.blocks]).toEqual([paused, []])
})

test('events that change nothing publish nothing', () => {
  // 'toString' is a name that every plain object inherits, so a bare lookup in the table would
  // find a function for it.
  const events = [
    { type: 'image-read-usage' },
    { type: 'fusion-delta', reasoning: true },
    { type: 'toString' },
  ]
  expect(fold(events as unknown as AgentStreamEvent[]).updates).toBe(0)
})
