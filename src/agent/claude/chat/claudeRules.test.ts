/*
 * Pins down the small rules of a Claude chat that need neither a computer nor a clock. Plain
 * values go in and results are compared, from the line that tells of a tool to the events,
 * questions, pictures and versions a chat has to judge. The tool line links several tests:
 * toolStepLine writes it, stepsAndTexts and isAllToolSteps read it back, and shownMessages joins
 * entries made of nothing else.
 */
import { expect, test } from 'vitest'
import { readClaudeEvent } from './claudeEvents.ts'
import { claudeImagesError } from './claudeImages.ts'
import { answeredText, claudeQuestionsOf } from './claudeQuestions.ts'
import { shownMessages } from './shownMessages.ts'
import { isAllToolSteps, stepsAndTexts, toolStepLine } from './toolSteps.ts'
import { turnsGoOn } from './turnsGoOn.ts'

// The order of detailFields decides, not that of the input: the blank command is passed over, and
// file_path wins although path was given first. Backticks become single quotes because backticks
// enclose the detail. The cut keeps 159 characters and adds the ellipsis, 160 in all.
test.each([
  ['white space is one blank', 'Bash', { command: 'ls   -la\n' }, '[工具] Bash `ls -la`'],
  [
    'the first field that says something counts',
    'Read',
    { path: 'b', command: ' ', file_path: 'a' },
    '[工具] Read `a`',
  ],
  ['quotes stay inside', 'Bash', { command: 'echo `date`' }, "[工具] Bash `echo 'date'`"],
  ['a long one is cut', 'Bash', { command: 'x'.repeat(300) }, `[工具] Bash \`${'x'.repeat(159)}…\``],
  ['without any there is the name', 'TodoWrite', { todos: [] }, '[工具] TodoWrite'],
])('the line of a tool: %s', (_, name, input, line) => {
  expect(toolStepLine(name, input)).toBe(line)
  expect(isAllToolSteps(` ${line}\n\n${line}`)).toBe(true)
})

test('steps that follow each other belong together, and words stay whole between them', () => {
  const text = 'First\n\n- a\n[工具] Read `a.ts`\n\n[工具] Edit `a.ts`\nDone'
  const steps = [
    { name: 'Read', detail: 'a.ts' },
    { name: 'Edit', detail: 'a.ts' },
  ]
  // The blank line between the two steps is dropped, so the second step joins the first one's
  // array. Blank lines within a spoken text stay.
  expect(stepsAndTexts(text)).toEqual(['First\n\n- a', steps, 'Done'])
  expect(isAllToolSteps(text)).toBe(false)
  // A text without a filled line has to be ruled out by its length, as every() is true for an
  // empty list.
  expect(isAllToolSteps('\n')).toBe(false)
})

test('a transcript that grows keeps what it had, with steps in a row as one entry', () => {
  const said = (id: string, text: string, role: 'assistant' | 'user' = 'assistant') => ({ id, role, text })
  const first = shownMessages(
    [said('1', 'Go', 'user'), said('2', '[工具] Read'), said('3', '[工具] Edit')],
    [],
  )
  expect(first.map(({ text }) => text)).toEqual(['Go', '[工具] Read\n[工具] Edit'])
  const grown = [
    said('1', 'Go', 'user'),
    said('2', '[工具] Read'),
    said('3', '[工具] Edit'),
    said('4', 'Done'),
  ]
  // Each call joins steps 2 and 3 into a fresh object. It has the id and text of the entry at the
  // same position in first, so the earlier object is handed back.
  const second = shownMessages(grown, first)
  expect([second[0] === first[0], second[1] === first[1], second.length]).toEqual([true, true, 3])
})

test.each([
  [{ type: 'stream_event', event: { delta: { type: 'text_delta', text: 'a' } } }, { piece: 'a' }],
  [
    {
      runId: 'r',
      type: 'assistant',
      message: {
        content: [
          { type: 'text', text: ' ' },
          { type: 'text', text: ' a' },
          7,
          { type: 'tool_use', name: 'Bash' },
        ],
      },
    },
    { runId: 'r', entries: [' a', '[工具] Bash'] },
  ],
  [
    {
      type: 'control_request',
      request_id: 'q',
      request: { subtype: 'can_use_tool', tool_name: 'Bash', display_name: 'Run', input: 'odd' },
    },
    { request: { requestId: 'q', toolName: 'Run', rawToolName: 'Bash', description: '', input: {} } },
  ],
  [{ type: 'control_request', request_id: 'q', request: { subtype: 'other' } }, {}],
  [{ type: 'control_answered', request_id: 'q' }, { answered: 'q' }],
  [{ type: 'stream_event', event: null }, {}],
  ['noise', {}],
])('event %#', (event, read) => expect(readClaudeEvent(event)).toEqual(read))

test('only whole questions are asked, and the answer names all of them', () => {
  const options = [{ label: 'A', description: 'first' }, { label: 7 }, { label: 'B' }]
  const input = {
    questions: [
      { question: 'One?', header: 'H', options },
      { question: ' ', options },
      { question: 'Two?', options: [] },
      { question: 'Three?', multiSelect: true, options },
    ],
  }
  // An option whose label is no string is dropped alone, while a question with a blank text or no
  // options goes as a whole. What the user chose is matched by position in this shortened list, so
  // index 1 means "Three?".
  const questions = claudeQuestionsOf({ rawToolName: 'AskUserQuestion', input })
  expect(questions.map(({ question, multiSelect }) => [question, multiSelect])).toEqual([
    ['One?', false],
    ['Three?', true],
  ])
  expect(questions[0]!.options).toEqual([{ label: 'A', description: 'first' }, { label: 'B' }])
  expect(answeredText(questions, [['A'], ['A', 'B']])).toBe(
    'Your questions have been answered: "One?"="A", "Three?"="A, B". You can now continue with these answers in mind.',
  )
  expect(claudeQuestionsOf({ rawToolName: 'Bash', input })).toEqual([])
})

const mib = 1024 * 1024
/**
 * Base64 takes 4 characters for 3 bytes: 1 MiB needs 349526 groups, or 1398104 characters.
 * Rounding up adds at most 2 bytes.
 */
const ofSize = (size: number) => ({ dataBase64: 'A'.repeat(Math.ceil(size / 3) * 4) })

// Four of 3.5 pass the limits for number and single size, but make 14 against a total of 12; three
// make 10.5.
test.each([
  ['four small ones go', [1, 1, 1, 1], undefined],
  ['not five', [1, 1, 1, 1, 1], 'Claude 每次最多发送 4 张图片'],
  ['not one of 4.5 MiB', [4.5], 'Claude 单张图片不能超过 4MB'],
  ['three of 3.5 MiB go', [3.5, 3.5, 3.5], undefined],
  ['not four of them', [3.5, 3.5, 3.5, 3.5], 'Claude 每次发送的图片总大小不能超过 12MB'],
])('pictures: %s', (_, sizes, error) =>
  expect(claudeImagesError(sizes.map((size) => ofSize(size * mib)))).toBe(error),
)

// Each part has to begin with a digit, so 1.x counts as unknown and gives false. 0.9.8 itself
// passes, because the rule only asks that 0.9.8 is not newer than the version.
test.each([
  ['0.9.7', false],
  ['0.9.8', true],
  ['0.10.0', true],
  ['1', true],
  ['1.x', false],
  ['', false],
  [undefined, false],
])('a computer of version %s goes on with a turn that nobody follows: %s', (version, goesOn) =>
  expect(turnsGoOn(version)).toBe(goesOn),
)
