/*
 * Tests the way of a call from the assistant's proposal to what is shown and spoken. It covers
 * reading proposals, the rewritten opening, the formats of numbers and times, and the stages of
 * calls that the computer doesn't list. The functions are called directly with literal values, and
 * the clock is passed in, so results don't depend on the day of the run.
 */
import { expect, test } from 'vitest'
import { formatCallTime } from './callTimes.ts'
import { openingWithSelfIntroduction } from './openingLine.ts'
import { outboundCallStages } from './outboundCallStages.ts'
import { formatPhoneNumber } from './phoneNumber.ts'
import { outboundCallConfirmOf, parseOutboundCallProposal } from './proposal.ts'

/**
 * Just the four fields that a call can't do without; taking one away makes the proposal
 * unreadable.
 */
const brief = { calleeName: '花店', number: '057187654321', opening: '想订花', task: '订两束花' }

// Five calls are the limit and a number has 5 to 15 digits. One bad call refuses the whole list,
// as the second of two does here. Without a calls list the value itself is read as a single call.
// Spoken calls need both an empty calls list and verbatim set to true.
test.each([
  ['six calls', { calls: Array(6).fill(brief) }],
  ['no call', { calls: [] }],
  ['a number with dashes', { calls: [{ ...brief, number: '0571-87654321' }] }],
  ['a number that is too long', { calls: [brief, { ...brief, number: '1'.repeat(17) }] }],
  ['a call without its purpose', { calls: [{ ...brief, task: ' ' }] }],
  ['a call without its first words', { ...brief, opening: undefined }],
  ['spoken words that may be changed', { spokenCalls: [brief], calls: [] }],
  ['spoken words beside other calls', { spokenCalls: [brief], calls: [brief], verbatim: true }],
])('%s is no proposal', (_, value) => expect(parseOutboundCallProposal(value)).toBeUndefined())

test('what is optional is dropped when it is wrong', () => {
  const retry = { afterMinutes: 5, times: 3 }
  // Each value just misses its rule: three tries where one or two are allowed, 15 characters where
  // 16 are the least, a time below 1, and a colleague without a name.
  const wrong = { retry, confirmId: 'a'.repeat(15), scheduledAt: -1, colleague: { id: 'a' } }
  // The rate is rounded to whole credits, 2.5 to 3. The valid afterMinutes doesn't save the retry,
  // which is kept or dropped as a whole.
  expect(parseOutboundCallProposal({ calls: [brief], lineRate: 2.5, ...wrong })).toEqual({
    calls: [brief],
    lineRate: 3,
  })
  expect(parseOutboundCallProposal({ spokenCalls: [brief], calls: [], verbatim: true })).toEqual({
    calls: [brief],
    verbatim: true,
  })
  // A lone call carries over only its brief and the principal. The time of 1 would be in range for
  // a list, yet is ignored here.
  expect(parseOutboundCallProposal({ ...brief, onBehalfOf: '张三', scheduledAt: 1 })).toEqual({
    calls: [{ ...brief, onBehalfOf: '张三' }],
    onBehalfOf: '张三',
    principalSource: 'stated',
  })
})

test('a question that can’t be answered with both words proposes nothing', () => {
  const asked = (...options: string[]) =>
    outboundCallConfirmOf({ outboundCall: brief, options: options.map((value) => ({ value })) })
  expect(asked('call', 'cancel')?.calls).toEqual([brief])
  expect([asked('call'), asked('cancel')]).toEqual([undefined, undefined])
})

// The last two cases must come through uncut: a word that merely begins like a greeting, and a
// friend of the assistant. The spaces around the name are trimmed.
test.each([
  ['您好，我是张三的AI助理，想预约明天下午的体检', '想预约明天下午的体检'],
  ['王医生您好！我是替张三打电话的，想改一下预约时间', '想改一下预约时间'],
  ['你好，这里是张三的智能助理小美，麻烦帮我订两个位', '麻烦帮我订两个位'],
  ['喂，你好，我叫小李，想问一下快递到哪了', '想问一下快递到哪了'],
  ['Hello，我这边是小王的 ＡＩ 语音助手。是他的助理，想请假', '想请假'],
  ['Hiking 社团吗？想报名', 'Hiking 社团吗？想报名'],
  ['我是张三的AI助理的朋友，想订位', '我是张三的AI助理的朋友，想订位'],
])('%s', (opening, rest) =>
  expect(openingWithSelfIntroduction(' 张三 ', opening)).toBe(`您好，我是张三的AI助理，${rest}`),
)

test('who says nothing but hello is introduced all the same', () => {
  // Nothing is left after the greetings, so the introduction ends in a full stop instead of a
  // comma.
  expect(openingWithSelfIntroduction('张三', '喂喂，你好！')).toBe('您好，我是张三的AI助理。')
  expect(openingWithSelfIntroduction('', '想订花')).toBe('您好，我是（你的名字）的AI助理，想订花')
})

// Area codes are split after three digits for 010 and 02x and after four otherwise. Numbers that
// start with neither 0 nor 1 stay as they are.
test.each([
  ['13800138000', '138 0013 8000'],
  ['01087654321', '010-87654321'],
  ['02187654321', '021-87654321'],
  ['075587654321', '0755-87654321'],
  ['4008123123', '4008123123'],
  ['23800138000', '23800138000'],
])('%s is read %s', (digits, shown) => expect(formatPhoneNumber(digits)).toBe(shown))

test('the time of a call is that of Beijing, with the year when it is another there', () => {
  const time = Date.parse('2026-03-05T09:07+08:00')
  // Dates in June keep the year the same in UTC and in Beijing.
  const [sameYear, yearBefore] = ['2026', '2025'].map((year) => Date.parse(`${year}-06-01`)) as [
    number,
    number,
  ]
  expect(formatCallTime(time, sameYear, 'zh')).toBe('3月5日（周四）09:07')
  expect(formatCallTime(time, sameYear, 'en')).toBe('Thu, Mar 5, 09:07')
  expect(formatCallTime(time, yearBefore, 'zh')).toBe('2026年3月5日（周四）09:07')
  expect(formatCallTime(time, yearBefore, 'en')).toBe('Thu, Mar 5 2026, 09:07')
  // This is 20:30 UTC on 31 December 2025, and now is eight hours earlier. In UTC both fall in
  // 2025, so the year appears only if both are shifted to Beijing's time first.
  const newYear = Date.parse('2026-01-01T04:30+08:00')
  expect(formatCallTime(newYear, newYear - 8 * 3_600_000, 'zh')).toMatch(/^2026年/)
})

test('calls that the computer doesn’t list share their stage, and the first has the dial', () => {
  // The dial is passed through unread, so a stub is enough.
  const dial = { id: 'd' } as never
  const confirm = { calls: [brief, { ...brief, calleeName: '物业' }] }
  const details = { kind: 'outbound-call', brief, stage: 'declined', dial, confirm } as const
  expect(outboundCallStages(details)).toEqual([
    { brief, stage: 'not-sent', dial },
    { brief: confirm.calls[1], stage: 'not-sent' },
  ])
  const calls = [{ brief, stage: 'finished' }]
  // toBe asks for the very same array: listed calls are returned untouched, so "finished" isn't
  // turned into "refused".
  expect(outboundCallStages({ ...details, calls })).toBe(calls)
})
