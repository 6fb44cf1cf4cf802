import { expect, test } from 'vitest'
import type { DiffRow } from '#shared/text/lineDiff.ts'
import { shownOutput } from '#shared/transcript/shownOutput.ts'
import { diffRows } from './diff.ts'
import { parseTeamBadges, teamToolHeader } from './teams.ts'
import { toolArgSummary } from './toolArgSummary.ts'
import { toolGlyphOf } from './toolGlyphs.ts'

const tr = (text: string) => text

// The cases walk through the fallbacks. use_skill has no name here, so the usual field query
// speaks; send_agent_message with just a path joins to '', which skips the usual fields and ends
// as JSON. The last two lie on either side of the limit of 80.
test.each([
  ['bash', { command: 'npm test' }, 'npm test'],
  ['foo_bar', { x: 1 }, '{"x":1}'],
  ['lsp', { operation: 'hover', symbol: 'open' }, 'hover:open'],
  ['use_skill', { query: 'pdf' }, 'pdf'],
  ['screenshot', { url: 'a' }, 'a'],
  ['send_agent_message', { agent_id: 'a', prompt: 'go' }, 'a · go'],
  ['send_agent_message', { path: 'x' }, '{"path":"x"}'],
  ['wait_agents', { agent_ids: ['a', 1, 'b'] }, 'a · b'],
  ['wait_agents', { agent_ids: [] }, '{"agent_ids":[]}'],
  ['list_agents', {}, '当前会话'],
  ['message_colleague', { action: 'list' }, '看看有哪些同事'],
  ['message_colleague', {}, '（只发附件）'],
  ['read_file', { path: 1, command: 'x' }, '{"path":1,"command":"x"}'],
  ['bash', { command: 'a'.repeat(80) }, 'a'.repeat(80)],
  ['bash', { command: 'a'.repeat(81) }, `${'a'.repeat(80)}…`],
])('%s %j reads "%s"', (name, input, summary) => expect(toolArgSummary(name, input, tr)).toBe(summary))

test('tools of extensions share one look, unknown ones have none', () => {
  // This name has no row of its own and is found through its prefix.
  expect(toolGlyphOf('mcp__notes__find')?.verb).toBe('用扩展')
  expect(toolGlyphOf('ask_user')?.verb).toBe('提问')
  expect(toolGlyphOf('foo_bar')).toBeUndefined()
})

test('a team is introduced by its members, and its output says how each did', () => {
  // One task for each step of the fallback: label, agent_type, then the word agent.
  const tasks = [{ label: 'reader' }, { agent_type: 'verify' }, {}]
  expect(teamToolHeader('spawn_team', { tasks }, tr)).toMatchObject({
    sub: '3 个并行子智能体',
    members: ['reader', 'verify', 'agent'],
  })
  // Without an agent_type the type reads general, and 90 characters of prompt are cut to 80.
  expect(teamToolHeader('spawn_agent', { prompt: 'x'.repeat(90) }, tr)?.sub).toBe(
    `general · ${'x'.repeat(80)}`,
  )
  expect(teamToolHeader('bash', {}, tr)).toBeUndefined()
  // The second b replaces the first one's badge, and its trailing blank does no harm. The line
  // with three hashes isn't a heading of a member.
  const badges = parseTeamBadges('## the reader ✓\ntext\n## b ✗\n## b ⚡ \n### c ✓')
  expect([...badges]).toEqual([
    ['the reader', '✓'],
    ['b', '⚡'],
  ])
})

test('a very long output loses its middle', () => {
  // Of 25,000 characters the first 14,000 and the last 6,000 stay. A text of exactly 20,000,
  // below, is kept whole.
  const output = `${'a'.repeat(14_000)}${'b'.repeat(5000)}${'c'.repeat(6000)}`
  const note = '…（中间省略 5000 字符）…'
  expect(shownOutput(output, tr)).toBe(`${'a'.repeat(14_000)}\n\n${note}\n\n${'c'.repeat(6000)}`)
  expect(shownOutput('a'.repeat(20_000), tr)).toHaveLength(20_000)
})

// Escape sequences go, but the words of a link stay. A lone carriage return lets later text
// replace the line, which leaves 100%, while one before a line feed is just part of the line's
// end.
test.each([
  ['colours', '\u001b[1;32m✓ 3 passed\u001b[0m\u001b[K', '✓ 3 passed'],
  [
    'a title and a link',
    '\u001b]0;npm\u0007ok \u001b]8;;https://a.example\u001b\\here\u001b]8;;\u001b\\',
    'ok here',
  ],
  ['a progress bar', 'Load\r 10%\r 55%\r100%\r\ndone', '100%\ndone'],
  ['lines of Windows', 'one\r\ntwo\r\n', 'one\ntwo\n'],
])('of what a program prints, the words are shown: %s', (_, output, text) =>
  expect(shownOutput(output, tr)).toBe(text),
)

/**
 * Counts from 1, so that each line's text is its own number.
 */
const lines = (count: number, change: (line: number) => string = String) =>
  Array.from({ length: count }, (_, line) => change(line + 1)).join('\n')
const shown = (rows: (DiffRow | 'gap')[]) => rows.map((row) => (row === 'gap' ? '⋯' : row.sign + row.text))

// An empty text splits into one empty line, hence the lone '-' of a new file. Up to 12 rows are
// left unfolded, so 12 equal lines stay and 20 become one gap. Around a change, three lines on
// each side are kept: 47 to 49 and 51 to 53.
test.each([
  ['one line', 'a\nb\nc', 'a\nB\nc', [' a', '-b', '+B', ' c']],
  ['a new file', '', 'x\ny', ['-', '+x', '+y']],
  [
    'nothing in a short text',
    lines(12),
    lines(12),
    lines(12)
      .split('\n')
      .map((line) => ` ${line}`),
  ],
  ['nothing in a longer one', lines(20), lines(20), ['⋯']],
  [
    'one line of many',
    lines(100),
    lines(100, (line) => (line === 50 ? 'x' : String(line))),
    ['⋯', ' 47', ' 48', ' 49', '-50', '+x', ' 51', ' 52', ' 53', '⋯'],
  ],
  ['lines that moved apart', 'a\nb\nc\nd', 'a\nx\nc\ny\nd', [' a', '-b', '+x', ' c', '+y', ' d']],
])('changed: %s', (_, before, after, rows) => expect(shown(diffRows(before, after))).toEqual(rows))

// 300 times 300 is 90,000 pairs, above the 40,000 that are compared, so all removed lines come
// before all added ones and the two meet at indexes 299 and 300.
test('a large change is shown as one block', () => {
  const rows = shown(
    diffRows(
      lines(300, (line) => `a${line}`),
      lines(300, (line) => `b${line}`),
    ),
  )
  expect(rows).toHaveLength(600)
  expect(rows.slice(299, 301)).toEqual(['-a300', '+b1'])
})
