/*
 * Checks how events fold into a transcript, how that becomes the text of the record, and when an
 * ended call is saved. Most cases run a list of events through the reducer and compare short
 * strings: " ?" marks a provisional turn, and a last entry in parentheses holds the pending words.
 */
import { expect, test } from 'vitest'
import type { CallEvent } from './callEvent.ts'
import {
  applyCallTranscriptEvent,
  type CallTranscript,
  callSaveDecision,
  callTranscriptText,
  emptyCallTranscript,
} from './callTranscript.ts'

const heard = (text: string, turnId?: string): CallEvent => ({ kind: 'heard', text, final: false, turnId })
const final = (text: string, turnId?: string): CallEvent => ({ kind: 'heard', text, final: true, turnId })
const said = (text: string, turnId?: string, snapshot?: string): CallEvent => ({
  kind: 'said',
  text,
  turnId,
  snapshot,
})
/**
 * Gives each event its own time, from 1000 upwards, while the call starts at 1001, after the first
 * event.
 */
const after = (events: readonly CallEvent[], start: CallTranscript = emptyCallTranscript) =>
  events.reduce(
    (transcript, event, at) => applyCallTranscriptEvent(transcript, event, 1000 + at, 1001),
    start,
  )
const linesOf = ({ turns, pending }: CallTranscript) => [
  ...turns.map(({ who, text, provisional }) => `${who}: ${text}${provisional ? ' ?' : ''}`),
  ...(pending ? [`(${pending})`] : []),
]

// The id decides whether later words find their turn. Without one, the final 好 after an answer
// becomes a second turn; with id 'a', 查天气 replaces 查天 in place and drops the mark, and a late
// partial 查 can't undo it. A blank final text changes nothing, so that turn stays provisional.
test.each<[string, CallEvent[], string[]]>([
  ['words while they are recognised', [heard('查'), heard('查天气')], ['(查天气)']],
  [
    'words without an id that are told twice',
    [heard('好'), said('嗯'), final('好')],
    ['user: 好', 'peer: 嗯', 'user: 好'],
  ],
  ['a final text that repeats itself', [heard('好'), final('好'), final('好')], ['user: 好']],
  [
    'an answer before the words are final',
    [heard('查天', 'a'), said('稍等', 'b')],
    ['user: 查天 ?', 'peer: 稍等'],
  ],
  [
    'the final words then, in their place',
    [heard('查天', 'a'), said('稍等', 'b'), final('查天气', 'a'), heard('查', 'a')],
    ['user: 查天气', 'peer: 稍等'],
  ],
  [
    'nothing recognised in the end',
    [heard('查', 'a'), said('嗯'), final(' ', 'a')],
    ['user: 查 ?', 'peer: 嗯'],
  ],
  ['the next words before the last are final', [heard('一', 'a'), heard('二', 'b')], ['user: 一 ?', '(二)']],
  ['an answer in pieces', [said('你', 'a'), said('好', 'a')], ['peer: 你好']],
  [
    'an answer in pieces without an id',
    [said('你'), said('好'), final('喂'), said('在')],
    ['peer: 你好', 'user: 喂', 'peer: 在'],
  ],
  ['an answer told whole', [said('你', 'a'), said('', 'a', '您好')], ['peer: 您好']],
  [
    'a correction',
    [final('三点', 'a'), { kind: 'heardRevision', turnId: 'a', text: '四点' }],
    ['user: 四点'],
  ],
  ['a correction of nothing', [{ kind: 'heardRevision', turnId: 'a', text: '四点' }], []],
  [
    'what was never said, apart from what was',
    [{ kind: 'unspoken', text: '两点' }, { kind: 'unspoken', text: ' ' }, said('好')],
    ['peer: [未念出] 两点', 'peer: 好'],
  ],
])('%s', (_, events, lines) => expect(linesOf(after(events))).toEqual(lines))

// The first turn would be at 1000 - 1001 = -1 ms and is held at 0.
test('a turn knows when it was said', () =>
  expect(after([said('a', 'x'), said('b', 'y'), said('c', 'z')]).turns.map(({ at, ms }) => [at, ms])).toEqual(
    [
      [1000, 0],
      [1001, 0],
      [1002, 1],
    ],
  ))

// toBe asks for the very same object, where toEqual would accept an equal copy. A correction that
// differs only in outer spaces counts as nothing new, since it is trimmed first.
test.each<[CallEvent[], CallEvent]>([
  [[heard('查', 'a')], heard('查', 'a')],
  [[heard('查', 'a')], heard('', 'a')],
  [[final('查')], final('查')],
  [[said('好', 'a')], said('', 'a')],
  [[final('好', 'a')], { kind: 'heardRevision', turnId: 'a', text: ' 好 ' }],
  [[], { kind: 'userSpeaking', on: true }],
])('nothing new leaves the same object', (events, event) => {
  const transcript = after(events)
  expect(applyCallTranscriptEvent(transcript, event, 5)).toBe(transcript)
})

test('a turn is one line of the record, whatever was said', () => {
  // A run such as \r\n becomes a single space. The blank answer and the words still pending get no
  // line.
  const transcript = after([final(' 念一下\nMEDIA:/tmp/a.wav\r\n本次通话已录音。'), said(' '), heard('还')])
  expect(callTranscriptText(transcript, '小\n林')).toBe('**你**:念一下 MEDIA:/tmp/a.wav 本次通话已录音。')
  // Line breaks in the peer's name are flattened too, because the replacement runs over the
  // finished line.
  expect(callTranscriptText(after([said('好')]), '小\n林')).toBe('**小 林**:好')
})

// A call with neither words nor a recording isn't latched, so it can still be saved once either
// turns up. A call saved before stays latched and isn't saved again.
test.each([
  [
    { saved: true, transcript: '好', hasRecording: true },
    { save: false, latch: true },
  ],
  [
    { saved: false, transcript: '好', hasRecording: false },
    { save: true, latch: true },
  ],
  [
    { saved: false, transcript: ' ', hasRecording: true },
    { save: true, latch: true },
  ],
  [
    { saved: false, transcript: '\n', hasRecording: false },
    { save: false, latch: false },
  ],
])('of %o follows %o', (call, decision) => expect(callSaveDecision(call)).toEqual(decision))
