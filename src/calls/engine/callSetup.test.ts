/*
 * Gives prepareCallSetup the possible outcomes of asking the computer for a briefing and checks
 * what the call starts with: history, instructions, a notice for the caller and a trace. A fitting
 * briefing brings the computer's history and memory. Otherwise the phone's own history is used and
 * the memory left out. Further cases cover a briefing that is only partly usable, and the limits
 * on its size.
 */
import { expect, test } from 'vitest'
import { parseCallBriefing } from '#shared/calls/briefing.ts'
import type { BriefingOutcome, CallRole } from './callBriefing.ts'
import { clipBriefingBackground, prepareCallSetup } from './callSetup.ts'

const localHistory = [
  { role: 'user', text: '本地' },
  { role: 'assistant', text: '好' },
] as const
const pair = (text: string) => [
  { role: 'user', text: '问' },
  { role: 'assistant', text },
]

const setupFor = (role: CallRole, outcome: BriefingOutcome) =>
  prepareCallSetup({ name: '小林', title: '设计', persona: '话少', localHistory, outcome, role })

/** As the computer answers. */
function briefed(reply: object): BriefingOutcome {
  // Goes through the real parser, so a case has to be a reply that the parser accepts. The fields
  // of the reply replace the defaults, and without a basis it stands for a colleague's briefing.
  const briefing = parseCallBriefing({ v: 1, background: '爱喝茶', history: pair('答'), facts: {}, ...reply })
  return { kind: 'host', briefing: briefing! }
}
const recall = { basis: 'recall', facts: { recalled: 2 } }
/**
 * The assistant's briefing is a recall that also names its world; a plain recall is refused for
 * the assistant as a mismatch. The persona in the facts is a state such as "ok", not the text.
 */
const workspace = (facts: object = {}) => ({ basis: 'recall', world: 'workspace', persona: '热心', facts })
/**
 * The background is still in this reply, so a test can show that it is held back.
 */
const nameless = { facts: { identity: 'missing', identityReason: '档案丢了' } }

test.each<[string, CallRole, object, object]>([
  ['a colleague', 'colleague', {}, { pairs: 1 }],
  ['a coding session', 'code', recall, { basis: 'recall', recalled: 2 }],
  [
    'the assistant',
    'assistant',
    workspace({ persona: 'ok' }),
    { role: 'assistant', persona: 'ok', basis: 'recall' },
  ],
])('%s remembers what the computer tells', (_, role, reply, trace) => {
  const setup = setupFor(role, briefed(reply))
  expect(setup).toMatchObject({ source: 'host', history: pair('答'), trace: { briefing: 'host', ...trace } })
  expect(setup.notice).toBeUndefined()
  // The line breaks show that the memory stands on a line of its own.
  expect(setup.instructions).toContain('\n爱喝茶\n')
})

// A computer too old to answer brings no notice, while a failure does. A mismatch is a valid
// briefing of the wrong kind for the role, such as a recall for a colleague; a coding session that
// gets a colleague's briefing also names that in the trace.
test.each<[CallRole, BriefingOutcome, string | undefined, object]>([
  ['colleague', { kind: 'old-host', version: '3.0.1' }, undefined, { briefing: 'old-host', v: '3.0.1' }],
  [
    'assistant',
    { kind: 'old-host', cloud: true, capability: 'unread' },
    undefined,
    { briefing: 'old-host', role: 'assistant', v: 'unknown', cloud: 1, cap: 'unread' },
  ],
  [
    'colleague',
    { kind: 'failed', reason: 'timeout' },
    '没及时取到这位同事记得的背景,这通电话先不带背景',
    { briefing: 'failed', reason: 'timeout' },
  ],
  [
    'colleague',
    briefed(recall),
    '没取到这位同事记得的背景,这通电话先不带背景',
    { briefing: 'failed', reason: 'mismatch' },
  ],
  [
    'code',
    { kind: 'failed', reason: 'invalid' },
    '没取到相关记忆,这通电话先不带背景',
    { briefing: 'failed', reason: 'invalid', role: 'code' },
  ],
  [
    'code',
    briefed({}),
    '这条对话属于一位电子同事,这通电话按代码助手接通,没带她记得的背景',
    { briefing: 'failed', reason: 'mismatch', role: 'code', host: 'colleague' },
  ],
  [
    'assistant',
    briefed(recall),
    '没取到助理的人设和相关记忆,这通电话先不带',
    { briefing: 'failed', reason: 'mismatch', role: 'assistant' },
  ],
])('%s, %o: the phone’s own history, and a word about it', (role, outcome, notice, trace) => {
  const setup = setupFor(role, outcome)
  expect(setup).toMatchObject({ history: localHistory, trace })
  expect(setup.notice).toBe(notice)
  // Compares the whole trace, where the check above would let additional fields pass.
  expect(setup.trace).toEqual(trace)
  // The mismatched briefings do contain this memory, so here it must have been dropped on purpose.
  expect(setup.instructions).not.toContain('爱喝茶')
})

test.each<[CallRole, object]>([
  ['colleague', { identity: 'missing' }],
  ['code', { identity: 'missing', role: 'code' }],
])('as long as nobody knows who the colleague is, a %s remembers nothing', (role, trace) => {
  // Unlike a failed briefing, this one still supplies the history. Just the memory is withheld,
  // and the reason from the computer becomes the detail of the notice.
  const setup = setupFor(role, briefed(nameless))
  expect(setup).toMatchObject({
    history: pair('答'),
    notice: '这条对话属于一位电子同事,她的身份没恢复,这通电话不带她记得的背景',
    noticeDetail: '档案丢了',
    trace,
  })
  expect(setup.instructions).not.toContain('爱喝茶')
})

// Two unreadable parts are told in one notice of their own, not in two.
test.each([
  [{ persona: 'unreadable' }, '没读出助理的人设文件,这通电话不带人设'],
  [{ recall: 'unreadable' }, '没读出助理的记忆,这通电话不带相关记忆'],
  [{ persona: 'unreadable', recall: 'unreadable' }, '没读出助理的人设文件和记忆,这通电话两样都不带'],
])('of %o the caller is told', (facts, notice) =>
  expect(setupFor('assistant', briefed(workspace(facts)))).toMatchObject({ notice }),
)

test('the computer’s history is cut to what the speech model takes', () => {
  // Of 23 pairs the latest 20 stay, which makes 40 items and 3 clamped. The last answer has 300
  // characters and is the one that gets clipped.
  const history = [...Array.from({ length: 22 }, () => pair('短')).flat(), ...pair('长'.repeat(300))]
  const { history: kept, trace } = setupFor('colleague', briefed({ history }))
  expect(kept).toHaveLength(40)
  expect(kept.at(-1)!.text).toBe(`${'长'.repeat(220)}…`)
  expect(trace).toMatchObject({ pairs: 20, clamped: 3, clipped: 1 })
})

test('what it remembers is cut between two lines', () => {
  // Two such lines and their line break make 1199 characters. A break and one more character would
  // make 1201, so the third line goes.
  const line = '长'.repeat(599)
  expect(clipBriefingBackground([line, line, '短'].join('\n'))).toEqual({
    text: `${line}\n${line}`,
    dropped: 1,
  })
  // A line that is too long by itself is dropped whole, not cut, which leaves nothing.
  expect(clipBriefingBackground('长'.repeat(1201))).toEqual({ text: '', dropped: 1 })
  // Here 599 + 1 + 600 is exactly 1200, and that still fits.
  expect(clipBriefingBackground(`${line}\n${'长'.repeat(600)}`)).toMatchObject({ dropped: 0 })
})
