/*
 * Tests the functions behind the activity views: folding a stream, taking the frame off an
 * instruction, choosing phase and headline, counting time, shortening text and sorting states into
 * tones. No component is rendered. The headline cases start from a raw reply and pass through
 * readActivity and sessionViewOf, so they cover these as well.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { setLocale } from '#i18n/locale.ts'
import { elapsedClockLabel } from '#shared/text/clockText.ts'
import { readActivity } from '../../records/activity.ts'
import { workbenchTr as tr } from '../../texts/workbenchTr.ts'
import { deriveActivityPhase, elapsedSeconds, sessionViewOf } from './activityPhase.ts'
import { foldActivityStream } from './activityStream.ts'
import { formatClockTime, plainPreviewText, tailEllipsis } from './activityTexts.ts'
import { describeDispatchedInstruction } from './dispatchedInstruction.ts'
import { activityTone } from './workStatus.ts'

// The locale is shared by the whole file and one test switches it to English; setting it before
// each test keeps the results independent of their order.
beforeEach(() => setLocale('zh'))

/**
 * These build stream entries. An entry isn't live unless the test says so.
 */
const thinking = (text: string, live = false) => ({ kind: 'thinking', text, live }) as const
/**
 * A time of 0 counts as none: the fold leaves it out, so the messages expected for "b" and "c"
 * have no time.
 */
const text = (words: string, live = false, at = 0) => ({ kind: 'text', text: words, live, at }) as const
const tool = (name: string, status = 'done') => ({ kind: 'tool', id: name, name, status }) as const
const told = { kind: 'context', text: 'go', at: 5 } as const

test('words join the thought right before them', () => {
  // The thought is live and its words aren't, yet the joined message is expected to be live, as
  // one of the two is enough. Its time of 7 comes from the words.
  const [thought, words] = [
    { text: 'hm', live: true },
    { text: 'a', live: false },
  ]
  // "b" follows a message that already has words and "c" follows an instruction, so neither has a
  // thought to join and each becomes a message of its own.
  expect(foldActivityStream([thinking('hm', true), text('a', false, 7), text('b'), told, text('c')])).toEqual(
    [
      { kind: 'message', thinking: thought, text: words.text, live: true, at: 7 },
      { kind: 'message', text: 'b', live: false },
      told,
      { kind: 'message', text: 'c', live: false },
    ],
  )
})

describe('what a colleague was told', () => {
  const task = '【来自工作台任务面板】'
  const comment = '【群成果评论】'
  // Each row holds a name, the text as sent and the text to be shown. The line that was cut off is
  // no valid JSON, so its request is found by pattern, with the escaped line break turned into a
  // space and the escaped quotes into plain ones. Words that aren't JSON come back without a label
  // and keep their line breaks.
  test.each([
    ['a request', `${task}\n{"request":" 改标题 "}\n更多`, '任务指令：改标题'],
    ['a title alone', `${comment}\n{"title":"周报"}`, '评论指令：周报'],
    ['a line that was cut off', String.raw`${task}{"a":1,"request" : "一\n\"二\"","x`, '任务指令：一 "二"'],
    ['nothing for a task', task, '工作台任务指令已派发'],
    ['nothing in a discussion', `${comment}\n{"request":""}`, '讨论区协作指令已派发'],
    ['plain words', `${task}\n第一行\n第二行`, '第一行\n第二行'],
    ['something from elsewhere', ' 你好 ', '你好'],
  ])('shows without its frame: %s', (_, sent, shown) =>
    expect(describeDispatchedInstruction(sent, tr)).toBe(shown),
  )
})

describe('how far a colleague is', () => {
  const owner = { owner: true }
  // The owner flag is needed for the stream to be used at all. The last row below leaves it out,
  // and its live text has no effect.
  const stream = (...entries: unknown[]) => ({ ...owner, body: { stream: entries } })
  // Several rows set one signal against another: live words win over a running tool, and a running
  // tool over a live thought. In the row about an earlier turn the live text comes before the
  // instruction, so it no longer counts.
  test.each([
    ['writing', stream(told, text('a', true), tool('read', 'running')), 'responding', '正在实时输出回复…'],
    ['has written', stream(tool('read'), text('a')), 'responding', '已输出最新进展'],
    ['uses a tool', stream(thinking('a', true), tool('read', 'running')), 'tools', '正在调用 read'],
    [
      'has helpers',
      { ...owner, body: { children: [{ label: 'a', status: 'running' }] } },
      'tools',
      '子代理协同执行中（1）…',
    ],
    ['thinks', stream(told, thinking('a', true)), 'thinking', '正在深度思考…'],
    ['has used a tool', stream(tool('read')), 'tools', '已完成 read，继续处理中…'],
    ['has reached a step', { tasks: [{ id: 't', steps: ['read', 'edit'] }] }, 'tools', '当前阶段：编辑'],
    [
      'has work in the background',
      { body: { processes: [{ status: 'running' }] } },
      'tools',
      '工具与后台任务执行中…',
    ],
    ['is at work', { workingIds: ['c1'] }, 'thinking', '本体正在分析与处理中…'],
    ['rests after an earlier turn', stream(text('a', true), told), 'connecting', '本体实时连接就绪'],
    ['keeps its stream to itself', { body: { stream: [text('a', true)] } }, 'connecting', '本体实时连接就绪'],
  ])('%s', (_, reply, phase, headline) => {
    const activity = readActivity(reply)
    // The id matters in the row with workingIds, where being named there is all that makes the
    // session live.
    const session = sessionViewOf('c1', activity)
    expect(deriveActivityPhase(activity, false, session, tr)).toEqual({ phase, headline })
  })

  test('isn’t known before an answer, nor after a failure', () => {
    // Without an activity the view is empty in both cases, so the failure flag alone decides the
    // headline.
    const session = sessionViewOf('c1', undefined)
    expect(deriveActivityPhase(undefined, false, session, tr).headline).toBe('正在接入本体实时流…')
    expect(deriveActivityPhase(undefined, true, session, tr).headline).toBe('暂时无法读取活动')
  })

  test('reads English too', () => {
    setLocale('en')
    // A single running subagent, to check the singular that only the English text has.
    const activity = readActivity({ body: { children: [{ status: 'running' }] } })
    const { headline } = deriveActivityPhase(activity, false, sessionViewOf('c1', activity), tr)
    expect(headline).toBe('Coordinating 1 subagent…')
  })
})

test('time counts from the instruction, unless that is old or yet to come', () => {
  const hour = 3_600_000
  // Told at 1 h and seen at 3 h gives two hours, 7200 seconds. In the next case the instruction is
  // over seven hours old, and in the third it lies in the future, so both count the 1.5 seconds
  // since first sight, rounded down to 1.
  expect(elapsedSeconds(hour, 2 * hour, 3 * hour)).toBe(7200)
  expect(elapsedSeconds(hour, 8 * hour, 8 * hour + 1500)).toBe(1)
  expect(elapsedSeconds(9 * hour, 8 * hour, 8 * hour + 1500)).toBe(1)
  // Minutes run on past the hour, so 7500.9 seconds show as 125:00, and a negative time shows as
  // zero.
  expect([3599, 7500.9, -1].map(elapsedClockLabel)).toEqual(['59:59', '125:00', '00:00'])
  // The date is built from local parts, so the expected hour doesn't depend on the time zone of
  // the machine.
  expect([formatClockTime(new Date(2026, 1, 3, 9, 5).getTime()), formatClockTime(0)]).toEqual(['09:05', ''])
})

test('a preview is one line of plain words, and shows how they end', () => {
  // The image is to vanish whole, the link to leave its words, and the fenced block to shrink to a
  // placeholder.
  const markdown = '# 标题\n**加粗** 和 `码` ![图](a.png)[链接](https://a.cn)\n```js\nlet a\n```\n- 点'
  expect(plainPreviewText(markdown)).toBe('标题 加粗 和 码 链接 [code] 点')
  // The limit includes the ellipsis: of 200 letters the last 159 remain.
  expect(tailEllipsis('字'.repeat(200), 160)).toBe(`…${'字'.repeat(159)}`)
  expect(tailEllipsis(' a \n b ')).toBe('a b')
})

// The first row checks that spaces and capitals don't matter. The last falls through every list:
// "cancelled" is muted, whereas "cancelling" would be live.
test.each([
  [' Running ', 'live'],
  ['已完成', 'ok'],
  ['待接单', 'warn'],
  ['denied', 'err'],
  ['cancelled', 'muted'],
])('the state %j is %s', (status, tone) => expect(activityTone(status)).toBe(tone))
