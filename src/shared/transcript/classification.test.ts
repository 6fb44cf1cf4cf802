/*
 * Pins down how the transcript code sorts messages: why a run stopped, which texts are hidden or
 * come from the background, which turns hold no word of the user, how a message is laid out and
 * how empty replies are told. Small builders make messages out of parts, and tables of cases hand
 * them to one function at a time. The same sample texts go through several predicates that overlap
 * without being equal, so a change to one opening can move rows in more than one table. The
 * samples are constants that the cases spread into new objects.
 */
import { describe, expect, test } from 'vitest'
import { emptyOutputKind, isRetryExhaustedNotice, stripWarningSign } from './emptyOutput.ts'
import {
  isBackgroundNotice,
  isBackgroundNoticeText,
  isBackgroundTaskNotice,
  isHiddenTextPart,
  isSuppressedTextPart,
} from './envelopes/machineText.ts'
import { messageLayout } from './layout.ts'
import type { TranscriptMessage, TranscriptPart } from './messages.ts'
import { mergeEmptyReasoning, toolOutputText } from './reasoning.ts'
import { stopReasonOf, userStopReasonOf } from './runStops.ts'
import {
  isBackgroundOnlyUserMessage,
  isBackgroundTaskTurn,
  isSyntheticUserTurn,
  userVisibleTexts,
} from './userTurns.ts'

/**
 * Leaves `hidden` as an undefined property when it isn't given. `toEqual` ignores such properties,
 * so two texts built in either way still compare by their words.
 */
const text = (words: string, hidden?: boolean): TranscriptPart => ({ type: 'text', text: words, hidden })
const user = (...content: TranscriptPart[]): TranscriptMessage => ({ role: 'user', content })
const assistant = (...content: TranscriptPart[]): TranscriptMessage => ({ role: 'assistant', content })

/**
 * Twelve times three characters make the 36 hex digits and dashes that the pattern of a phone
 * check asks for. The pattern checks only the characters and their number, so the groups of a real
 * UUID aren't needed.
 */
const phoneCheck = `[手机持续任务 ${'0a-'.repeat(12)}，第12次检查] 看看`
/**
 * The dictated words stand on the second line, since only the first line of a text is checked for
 * being a transcription note.
 */
const note = '[语音转写 — 可能含口误或识别误差,请结合上下文自行校准理解]\n你好'
const stopRecord = '[中断记录] 用户手动停止'
const image: TranscriptPart = { type: 'image' }
const hiddenImage: TranscriptPart = { type: 'image', hidden: true }

describe('why a run stopped', () => {
  // A user's note that names both the manual stop and a lost connection counts as the user's stop,
  // and so does a bare note. A known reason in `runStop` goes before the note, while an unknown
  // one gives nothing here. The notices of an assistant are matched down to their punctuation:
  // with the full-width colon in place of the plain one, the same sentence has no reason. The
  // user's kind of note means nothing on an assistant's message.
  test.each([
    [user(text(' [中断记录] 用户手动停止，连接中断')), 'user-stop'],
    [user(text('hi'), text('[中断记录] 连接中断')), 'disconnect'],
    [user(text('[中断记录]')), 'user-stop'],
    [{ ...user(text(stopRecord)), runStop: { reason: 'repeated-turn' } }, 'repeated-turn'],
    [{ ...user(text('hi')), runStop: { reason: 'other' } }, undefined],
    [assistant(text('⚠️ Stopped: loop')), 'repeated-turn'],
    [assistant(text('⚠️ 已中断:同一个调用(x)连续失败了 3 次,停下')), 'repeated-failure'],
    [assistant(text('⚠️ 已中断:同一个调用(x)连着做了 3 次,停下')), 'repeated-result'],
    [assistant(text('⚠️ 已中断：同一个调用(x)连续失败了 3 次,停下')), undefined],
    [assistant(text(stopRecord)), undefined],
  ])('%j', (message, reason) => expect(stopReasonOf(message)).toBe(reason))

  test('a stop by the computer leaves the user’s own to the texts', () => {
    // Both sources speak at once here: `stopReasonOf` answers "repeated-turn" for such a message,
    // as the table above shows. With the content emptied, `runStop` alone must not yield a stop by
    // the user.
    const message = { ...user(text(stopRecord)), runStop: { reason: 'repeated-turn' } }
    expect(userStopReasonOf(message)).toBe('user-stop')
    expect(userStopReasonOf({ ...message, content: [] })).toBeUndefined()
  })
})

// The two predicates part ways twice: a phone check is hidden yet not suppressed, and a
// transcription note is suppressed yet not hidden. Blank space in front of an opening is skipped,
// but a word in front of it, as in the row with "hi", makes the text ordinary. The colon behind
// "description]" is required.
test.each([
  [' [中断记录]', true, true],
  [phoneCheck, true, false],
  ['[Image 2 description]: a cat', true, true],
  ['[图片已省略 3 张]', true, true],
  ['[Images attached, but the current model can’t see]', true, true],
  ['This session is being continued from an earlier conversation.', true, true],
  [`\n${note}`, false, true],
  [`hi\n${note}`, false, false],
  ['[Image 2 description] a cat', false, false],
])('%j is hidden: %s, suppressed: %s', (words, hidden, suppressed) => {
  expect(isHiddenTextPart(text(words))).toBe(hidden)
  expect(isSuppressedTextPart(text(words))).toBe(suppressed)
  expect(isHiddenTextPart(text(words, true)) && isSuppressedTextPart(text(words, true))).toBe(true)
  // The flag counts on text parts alone, so reasoning that carries it isn't a hidden text.
  expect(isHiddenTextPart({ ...text(words, true), type: 'reasoning' })).toBe(false)
})

// In these rows each column takes in what the one before it takes, and more. A sign that
// contradicts its outcome, such as ✅ with a failure, passes only the check for the layout, and so
// does the opening of a continued session. Words with neither bracket nor sign pass none.
test.each([
  ['[后台任务完成] a', true, true, true],
  [' [3 个后台任务先后完成]', true, true, true],
  ['[后台进程退出]', false, true, true],
  ['[自动代码审查] a', false, true, true],
  ['✅后台任务完成', false, true, true],
  ['❌ 后台任务失败', false, true, true],
  ['✅ 后台任务失败', false, false, true],
  ['This session is being continued from an earlier conversation', false, false, true],
  ['后台任务完成', false, false, false],
])('%j as a notice from the background', (words, ofTask, asText, inLayout) =>
  expect([isBackgroundTaskNotice(words), isBackgroundNoticeText(words), isBackgroundNotice(words)]).toEqual([
    ofTask,
    asText,
    inLayout,
  ]),
)

describe('turns of the user', () => {
  const notice = text('[后台任务完成] a')

  // Hidden images and blank texts don't count against the notice, but a visible image or a word
  // does. At least one notice is needed, so a blank or empty turn is false. Content given as a
  // plain string is read too, and the role must be that of the user.
  test.each([
    [user(hiddenImage, notice, text(' ')), true],
    [user(image, notice), false],
    [user(notice, text('hi')), false],
    [user(text(' ')), false],
    [user(), false],
    [{ role: 'user', content: '[后台进程退出]' }, true],
    [assistant(notice), false],
  ])('with notices only: %j', (message, isOnly) => expect(isBackgroundOnlyUserMessage(message)).toBe(isOnly))

  // Stricter than the table above: a blank text that isn't hidden already spoils the turn, and the
  // exit of a process isn't a finished task. Hidden texts and images may stand beside the notice.
  test.each([
    [user(notice, text('x', true), hiddenImage), true],
    [user(notice, text(' ')), false],
    [user(text('[后台进程退出]')), false],
    [user(), false],
  ])('written for finished tasks: %j', (message, isTurn) =>
    expect(isBackgroundTaskTurn(message)).toBe(isTurn),
  )

  // A stop record is hidden just like a phone check, yet it doesn't make a turn synthetic. An
  // outcome without `aborted` changes nothing, whereas an aborted run or an unread delivery takes
  // the mark away.
  test.each([
    [user(text(phoneCheck)), true],
    [user(text(stopRecord)), false],
    [user(text(phoneCheck), text('hi')), false],
    [user(), false],
    [{ ...user(text(phoneCheck)), runOutcome: {} }, true],
    [{ ...user(text(phoneCheck)), runOutcome: { aborted: true } }, false],
    [{ ...user(text(phoneCheck)), deliveryUnread: true }, false],
  ])('without a word of the user: %j', (message, isSynthetic) =>
    expect(isSyntheticUserTurn(message)).toBe(isSynthetic),
  )

  // The dictated text comes back whole, with its note line still on it. The background notice and
  // the stop record are left out, and the image adds no text.
  test('show what the user wrote, dictated words too', () =>
    expect(userVisibleTexts(user(text('a'), text(note), notice, text(stopRecord), image))).toEqual([
      'a',
      note,
    ]))
})

const call = (name: string): TranscriptPart => ({ type: 'tool_use', id: '1', name })
const result = (toolName: string): TranscriptPart => ({ type: 'tool_result', toolName })
const reasoning: TranscriptPart = { type: 'reasoning', text: 'hm' }
const emptyReasoning: TranscriptPart = { type: 'reasoning', native: 'reasoning_content', text: '' }
/**
 * Enough for a phone task's result to count in the layout; the empty object used further down
 * isn't.
 */
const report = { status: 'completed', summary: 'ok', evidence: ['seen'] }

describe('the layout of a message', () => {
  // Calls count as `ops` except `show_widget`, which puts the message inline instead: text with
  // bash and read gives 2, a lone widget 0. Reasoning is inline on its own but not beside a call.
  // For the role "tool", a widget's result alone needs no cards, one more result from bash brings
  // them back, and an empty list has them as well.
  test.each([
    [assistant(reasoning), { inline: true, ops: 0, cards: false }],
    [assistant(emptyReasoning), { inline: false, ops: 0, cards: false }],
    [assistant(reasoning, call('bash')), { inline: false, ops: 1, cards: true }],
    [assistant(text('a'), call('bash'), call('read')), { inline: true, ops: 2, cards: true }],
    [assistant(call('show_widget')), { inline: true, ops: 0, cards: false }],
    [assistant(text(stopRecord), hiddenImage), { inline: false, ops: 0, cards: false }],
    [
      { ...assistant(), phoneTaskResult: report },
      { inline: true, ops: 0, cards: false },
    ],
    [
      { ...assistant(), phoneTaskResult: {} },
      { inline: false, ops: 0, cards: false },
    ],
    [assistant({ type: 'video' }), { inline: true, ops: 0, cards: false }],
    [
      { role: 'tool', content: [result('show_widget')] },
      { inline: true, ops: 0, cards: false },
    ],
    [
      { role: 'tool', content: [result('show_widget'), result('bash')] },
      { inline: true, ops: 0, cards: true },
    ],
    [
      { role: 'tool', content: [] },
      { inline: false, ops: 0, cards: true },
    ],
    [{ role: 'system' }, { inline: true, ops: 0, cards: false }],
  ])('%j', (message, layout) => expect(messageLayout(message)).toEqual(layout))

  const isInline = (message: TranscriptMessage) => messageLayout(message).inline

  // Being hidden doesn't decide this alone: stop records, phone checks and hidden delegations or
  // call tasks keep a row, while an omitted image, a hidden image and blank text have none. The
  // notice that wakes a group needs a message id that starts with "group:", as its last two rows
  // show.
  test.each([
    [user(text('hi')), true],
    [{ role: 'user', content: 'hi' }, true],
    [user(text(stopRecord)), true],
    [user(text(phoneCheck)), true],
    [user(text('[图片已省略]')), false],
    [user(text('[Summary of the earlier conversation]')), true],
    [user(text(note)), true],
    [user(text(note), { type: 'audio' }), true],
    [user(hiddenImage), false],
    [user(image), true],
    [user(text(' ')), false],
    [user(), false],
    [user(text('【委派 · 1】\n写', true)), true],
    [user(text('[后台任务完成]', true)), true],
    [user(text('📞[通话] hi', true)), true],
    [user(text('# 本次电话任务\n查天气', true)), true],
    [user(text('[群聊「a」的新消息，等待处理]', true)), false],
    [{ ...user(text('[群聊「a」的新消息，等待处理]', true)), id: 'group:1' }, true],
  ])('a turn of the user with a row of its own: %j', (message, inline) =>
    expect(isInline(message)).toBe(inline),
  )
})

describe('reasoning without content', () => {
  test('joins the texts around it', () => {
    // Only the texts on both sides of the removed reasoning are joined, so "a" and "b" become "ab"
    // while "c", which merely follows "b", stays a part of its own.
    const parts = [text('a'), emptyReasoning, emptyReasoning, text('b'), text('c')]
    expect(mergeEmptyReasoning(parts)).toEqual([text('ab'), text('c')])
    // The joined text must be a new part; the caller's parts keep their words.
    expect(parts[0]).toEqual(text('a'))
  })

  // Reasoning goes without a join when the neighbours differ in `hidden`, when no text stands
  // before it, or when an image follows it.
  test.each([
    [
      [text('a'), emptyReasoning, text('b', true)],
      [text('a'), text('b', true)],
    ],
    [[emptyReasoning, text('b')], [text('b')]],
    [
      [text('a'), emptyReasoning, image, text('b')],
      [text('a'), image, text('b')],
    ],
  ])('goes from %j', (parts, merged) => expect(mergeEmptyReasoning(parts)).toEqual(merged))

  test('stays when it is signed', () => {
    const parts = [text('a'), { ...emptyReasoning, signature: 's' }, text('b')]
    // `toBe` asks for the very same array, so a list with nothing to remove must not be copied.
    expect(mergeEmptyReasoning(parts)).toBe(parts)
  })
})

// Only null or a missing value falls back to `content`. An empty `displayContent` is an answer in
// itself and is shown as empty.
test.each([
  [{ content: 'a' }, 'a'],
  [{ content: 'a', displayContent: null }, 'a'],
  [{ content: 'a', displayContent: '' }, ''],
])('the output of %j', (output, shown) => expect(toolOutputText(output)).toBe(shown))

describe('empty replies', () => {
  // "toString" is a name that plain objects inherit. It must not pass for a reason, which is why
  // the lookup asks for own keys only.
  test.each([
    [{ noOutputReason: 'output-limit' }, 'output-limit'],
    [{ noOutputReason: 'toString' }, undefined],
    [{ kind: 'transient', reason: 'stream ended without any output' }, 'empty'],
    [{ kind: 'transient', reason: 'other' }, undefined],
  ])('%j', (record, reason) => expect(emptyOutputKind(record)).toBe(reason))

  const retry = { role: 'assistant', continuationRetry: 'upstream-empty-response' }
  // The words must equal the final notice that belongs to the message's own reason. With
  // "reasoning-only" the general sentence no longer matches, and without `continuationRetry` no
  // sentence does.
  test.each([
    [retry, '上游连续返回空响应,重试预算已用尽', true],
    [{ ...retry, noOutputReason: 'reasoning-only' }, '任务已暂停。最后一次请求只返回了思考。', true],
    [{ ...retry, noOutputReason: 'reasoning-only' }, '上游连续返回空响应,重试预算已用尽', false],
    [{ role: 'assistant' }, '上游连续返回空响应,重试预算已用尽', false],
  ])('%j says that the computer gave up: %j', (message, words, gaveUp) =>
    expect(isRetryExhaustedNotice(message, words)).toBe(gaveUp),
  )

  test('lose their warning sign', () => expect(stripWarningSign('⚠️  停')).toBe('停'))
})
