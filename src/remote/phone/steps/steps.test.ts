/*
 * Pins the exact wording and tone of phone steps, runs of steps and tool calls. Most tables go
 * through an identity translator, so they check the Chinese templates with their slots filled; the
 * wishes and the interrupted call also check the English dictionary. Small builders make the
 * steps, and each table feeds one of the describing functions. The order of precedence between
 * explanations is covered by rows that carry two of them at once.
 */
import { expect, test } from 'vitest'
import remoteTexts from '#i18n/english/remote.ts'
import type { PhoneStep } from '#shared/hosts/phoneSteps.ts'
import { describePhoneStep, describePhoneToolCall } from './describePhoneStep.ts'
import { describeStepResult } from './describeStepResult.ts'
import { phoneToolResult } from './phoneToolResult.ts'
import { summarizePhoneSteps } from './summarizePhoneSteps.ts'

/**
 * Returns the key itself, so expectations equal the source texts.
 */
const chinese = (text: string) => text
/**
 * A text without an English entry comes back in Chinese, so a forgotten translation shows up as a
 * mismatch in the rows that expect English.
 */
const english = (text: string) => (remoteTexts as Record<string, string>)[text] ?? text

const ok = (action: string, more: Partial<PhoneStep> = {}): PhoneStep => ({ action, status: 'ok', ...more })
/**
 * The code is left out altogether when none is given, as in a report that names no cause.
 */
const failed = (action: string, code?: string, more: Partial<PhoneStep> = {}): PhoneStep => ({
  action,
  status: 'failed',
  ...(code && { code }),
  ...more,
})
/**
 * It has no label of its own, so a row that expects 银行 proves that the name came from the labels
 * map.
 */
const bank = { packageName: 'com.bank' }

// Several rows guard an edge. A step both secure and dedup must read as secure, which fixes the
// order. The action 'constructor' must not hit an inherited property. The label '$&{app}' must
// come out unchanged, though '$&' is special in a replacement string and '{app}' looks like a
// slot.
test.each([
  [ok('tap', { host: 'stale_view' }), 'warn', '结果作废 · 等回执时界面已经换了'],
  [failed('tap', 'E_CANCELLED'), 'info', '已停止'],
  [ok('tap', { secure: true, dedup: true }), 'warn', '这一屏不让截图'],
  [ok('scroll', { scroll: { values: ['1', '2', '3', '4', '5'] } }), 'ok', '滚轮 1 → … → 5'],
  [ok('scroll', { scroll: { values: ['12 ： 30', '12:45'] } }), 'ok', '滚轮 12:30 → 12:45'],
  [failed('scroll', 'E_SCROLL_EDGE', { scroll: { values: [] } }), 'warn', '没滚动 · 已经到头了'],
  [
    failed('scroll', 'E_COVERED', { scroll: { values: [], performed: 2 } }),
    'fail',
    '已滚动 2 格 · 没滚动 · 被上层盖住了',
  ],
  [
    failed('swipe', 'E_NOT_FOUND', { text: '保存', hunt: { found: false } }),
    'fail',
    '滑了 0 屏，没找到「保存」',
  ],
  [failed('tap', 'E_EFFECT_UNVERIFIED'), 'warn', '已执行 · 没法确认生效'],
  [failed('wait', 'E_NO_EFFECT', { text: '完成' }), 'fail', '没等到「完成」'],
  [failed('wait', 'RELAY_TIMEOUT', { text: '完成' }), 'fail', '没等到「完成」 · 手机没有回应'],
  [failed('tap', 'E_NO_EFFECT'), 'fail', '点了，界面没反应'],
  [failed('type', 'E_NO_EFFECT'), 'fail', '做了，界面没变化'],
  [failed('tap', 'RELAY_SOMETHING_NEW'), 'fail', '没点到 · 没连上手机'],
  [failed('tap', 'E_SOMETHING_NEW'), 'fail', '没点到'],
  [failed('constructor'), 'fail', '没成功'],
  [failed('tap', undefined, { screenOff: true }), 'fail', '没点到 · 手机熄屏了，Zorbi 可能被系统冻住'],
  [ok('tap', { app: bank, switched: true }), 'ok', '已切到 银行'],
  [ok('readScreen', { app: { ...bank, appLabel: '$&{app}' } }), 'info', '已读屏 · $&{app}'],
  [ok('wait', { waitedMs: 1500 }), 'info', '等了 1.5 秒'],
  [ok('wait', { waitedMs: 2000 }), 'info', '等了 2 秒'],
  [ok('back', { change: 'effective' }), 'ok', '已返回'],
  [ok('back'), 'info', '已执行'],
  [ok('swipe', { change: 'unknown' }), 'info', '已执行 · 动没动测不出'],
] as const)('the step %o reads as %s: %s', (step, tone, text) => {
  expect(describeStepResult(step, { t: chinese, labels: new Map([['com.bank', '银行']]) })).toEqual({
    tone,
    text,
  })
})

/**
 * Numbers the steps from 1 and sets the total to at least 3, so three steps get 1/3, 2/3 and 3/3.
 */
const run = (...steps: PhoneStep[]) =>
  steps.map((step, i) => ({ ...step, index: i + 1, total: Math.max(3, steps.length) }))
const tapped = ok('tap', { change: 'changed' })

// The number in each row is how many steps were skipped. In the row whose steps carry no index,
// the failure is the second of two with a total of 4 and 2 skipped, and must still be told as step
// 2/4. An empty list has a line of its own too.
test.each([
  ['all went well', run(tapped, tapped, tapped), 0, 'ok', '做完 3 步'],
  ['one in the middle failed', run(tapped, failed('tap'), tapped), 0, 'warn', '做完 3 步'],
  [
    'the last one says more',
    run(tapped, tapped, ok('home', { change: 'changed' })),
    0,
    'ok',
    '做完 3 步 · 已回到桌面',
  ],
  [
    'it broke off at a place that nobody told',
    [
      { ...tapped, total: 4 },
      { ...failed('tap'), total: 4 },
    ],
    2,
    'fail',
    '第 2/4 步：没点到 · 后面 2 步没做',
  ],
  [
    'it broke off',
    [{ ...failed('tap', 'RELAY_TIMEOUT'), index: 2, total: 4 }],
    2,
    'fail',
    '第 2/4 步：没点到 · 手机没有回应 · 后面 2 步没做',
  ],
  [
    'a simpler method had to do',
    [failed('screenshot'), ok('readScreen', { fallback: true })],
    0,
    'fail',
    '没截到图 · 已改读控件',
  ],
  ['only the simpler method was used', [ok('readScreen', { fallback: true })], 0, 'info', '已改读控件'],
  ['nothing came', [], 0, 'info', '还没有结果'],
] as const)('several steps: %s', (_, steps, skipped, tone, text) =>
  expect(summarizePhoneSteps(steps, skipped, { t: chinese })).toEqual({ tone, text }),
)

// With two codes in the output, the last one counts, in ASCII or full-width brackets: E_LOCKED is
// passed over for RELAY_TIMEOUT. A swipe with a direction and a place counts as a scroll, hence
// 没滚动. phone_devices ignores the code, since it does nothing on the screen.
test.each([
  ['phone_act', { action: 'open_app', app: '微店' }, '', false, 'ok', '已打开 微店'],
  [
    'phone_act',
    { action: 'open_app' },
    'no such app (E_NOT_FOUND)',
    true,
    'fail',
    '没打开 · 手机上没找到这个 App',
  ],
  [
    'phone_screen',
    { mode: 'image' },
    '(E_LOCKED) 然后（RELAY_TIMEOUT）',
    true,
    'fail',
    '没截到图 · 手机没有回应',
  ],
  ['phone_act', { action: 'swipe', direction: 'up', x: 3 }, '', true, 'fail', '没滚动'],
  ['phone_act', { steps: [{}] }, '', false, 'info', '已执行'],
  ['phone_devices', {}, '(E_LOCKED)', true, 'fail', '没成功'],
  ['phone_task_result', {}, '', false, 'info', '已记录'],
  ['bash', {}, '', false, 'info', '已完成'],
] as const)('a call of %s with %o that wrote "%s"', (toolName, input, content, isError, tone, text) =>
  expect(phoneToolResult({ toolName, input, content, isError }, { t: chinese })).toEqual({ tone, text }),
)

test('a call that was cut off may have done something', () => {
  // No steps and no error flag are given, so the kind alone must lead to the warning.
  const call = { toolName: 'phone_act', content: '', details: { kind: 'interrupted' } }
  expect(phoneToolResult(call, { t: english })).toEqual({
    tone: 'warn',
    text: 'Interrupted · actions already sent may have taken effect',
  })
})

// Each wish is checked in both languages. The point 120.5, 480.2 is rounded to 121, 480, and a
// count of 2.7 becomes 2. The typed text has 17 characters, one over the limit, so 16 and an
// ellipsis remain. The last row has an object as its action whose toString isn't callable: turning
// it into a string would throw, so its type has to be checked first.
test.each([
  [{ action: 'tap', x: 120.5, y: 480.2 }, '点按 (121, 480)', 'Tap (121, 480)'],
  [{ action: 'tap', count: 2.7, selector: 'desc=保存' }, '连点 2 下「保存」', 'Tap 2 times “保存”'],
  [{ action: 'tap', long: true, selector: 'ID=a/b' }, '长按指定控件', 'Long press the selected control'],
  [
    { action: 'swipe', direction: 'down', x: 120.5, y: 480.2, repeat: 3 },
    '在 (121, 480) 上向下逐格滚 3 格',
    'Step (121, 480) down ×3',
  ],
  [{ action: 'swipe', direction: 'down' }, '向下滑', 'Swipe down'],
  [{ action: 'swipe', hold_ms: 300 }, '拖动', 'Drag'],
  [
    { action: ' type ', text: '一二三四五六七八九十一二三四五六七', submit: true },
    '输入「一二三四五六七八九十一二三四五六…」，然后提交',
    'Type “一二三四五六七八九十一二三四五六…”, then submit',
  ],
  [{ action: 'wait', ms: 1500 }, '等 1.5 秒', 'Wait 1.5 s'],
  [{ action: 'open_app', uri: 'shop://1' }, '打开链接', 'Open link'],
  [{ action: { toString: 'no' } }, '手机动作', 'Phone action'],
])('the wish for %o', (step, zh, en) => {
  expect(describePhoneStep(step, chinese)).toBe(zh)
  expect(describePhoneStep(step, english)).toBe(en)
})

// The 7 among the steps isn't counted, so two remain. A tool without a wording, such as
// phone_watch, is shown by its name.
test.each([
  ['phone_act', { steps: [{ action: 'back' }, 7, { action: 'home' }] }, '连做 2 步：返回…'],
  ['phone_screen', { mode: 'both' }, '读屏 + 截图'],
  ['phone_settings', { setting: 'wifi', value: 'off' }, '系统设置：Wi-Fi → 关'],
  ['phone_settings', {}, '系统设置：?'],
  ['phone_watch', {}, 'phone_watch'],
])('the call of %s with %o', (name, input, text) =>
  expect(describePhoneToolCall(name, input, chinese)).toBe(text),
)
