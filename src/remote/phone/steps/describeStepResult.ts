/*
 * Words the outcome of one phone step as a line with a tone. describeStepResult tries the
 * explanations in a fixed order, from a refusal by the computer through scrolls and searches to
 * plain failure or success, and returns at the first that fits. Failures go through
 * phoneFailureText, which scrolls use as well, and successes through describeSuccess. Everything
 * depends on the step and the options alone, so equal input gives equal lines.
 */
import { phoneErrorText } from '#shared/hosts/phoneErrors.ts'
import type { PhoneStep } from '#shared/hosts/phoneSteps.ts'
import type { Translate } from '#shared/text/translate.ts'
import { phoneFailedTexts, phoneHostRefusalTexts, phoneNoEffectTexts } from './stepTexts.ts'
import {
  type DescribeOptions,
  fillTemplate,
  inSeconds,
  joinWithDot,
  type PhoneTone,
  type ResultLine,
} from './wording.ts'

/**
 * A stop counts as information, not as a failure, even when the status says failed.
 */
const cancelCodes = new Set(['RELAY_CANCELLED', 'PHONE_CANCELLED', 'E_CANCELLED'])
const shownScrollValues = 4

/** What came of one step. The first thing that explains it is told; all others would only repeat it. */
export function describeStepResult(step: PhoneStep, { t, labels }: DescribeOptions): ResultLine {
  const { code = '', host, hunt, scroll, text } = step
  const line = (tone: PhoneTone, template: string, values = {}): ResultLine => ({
    tone,
    text: fillTemplate(t, template, values),
  })
  // This comes before the status check: a step with status 'ok' and the refusal 'stale_view' still
  // reads as a warning.
  if (host) return line(phoneHostRefusalTexts[host].tone, phoneHostRefusalTexts[host].text)
  if (cancelCodes.has(code)) return line('info', '已停止')
  if (step.secure) return line('warn', '这一屏不让截图')
  if (step.dedup) return line('info', '刚做过一次，没有重复做')
  // Scrolls leave before the status check too, because a failed one may have moved part of the
  // way, and describeScroll tells that as well.
  if (scroll) return describeScroll(step, scroll, t)
  if (hunt && text) {
    // Here hunt.found decides the tone, not the status. A missing number of swipes is told as 0.
    const values = { n: hunt.swipes ?? 0, text }
    return hunt.found
      ? line('ok', '滑了 {n} 屏，找到「{text}」', values)
      : line('fail', '滑了 {n} 屏，没找到「{text}」', values)
  }
  if (step.status !== 'ok') {
    if (code === 'E_EFFECT_UNVERIFIED') return line('warn', '已执行 · 没法确认生效')
    if (code === 'E_SECURE_WINDOW') return line('warn', '这一屏不让截图')
    return { tone: 'fail', text: phoneFailureText(step, t) }
  }
  const app = appNameOf(step, labels)
  // Landing in another app is told instead of the action's own success.
  if (step.switched && app) return line('ok', '已切到 {app}', { app })
  return describeSuccess(step, app, line)
}

function appNameOf({ app, requested }: PhoneStep, labels: DescribeOptions['labels']) {
  // The label in the step wins, then the caller's label for the package, then the name asked for.
  // The bare package name is the last resort. Without an app, only the name asked for is left.
  if (!app) return requested
  return app.appLabel ?? labels?.get(app.packageName) ?? requested ?? app.packageName
}

type Write = (tone: PhoneTone, template: string, values?: object) => ResultLine

function describeSuccess(step: PhoneStep, app: string | undefined, line: Write): ResultLine {
  const { change, count, text, waitedMs = 0 } = step
  // Both values count as a visible effect. The 'back' and 'home' cases need one for their own
  // wording; otherwise they break out to the general lines below.
  const hasMoved = change === 'changed' || change === 'effective'
  switch (step.action) {
    case 'readScreen':
      if (step.fallback) return app ? line('info', '已改读控件 · {app}', { app }) : line('info', '已改读控件')
      return app ? line('info', '已读屏 · {app}', { app }) : line('info', '已读屏')
    case 'screenshot':
      return app ? line('info', '已截图 · {app}', { app }) : line('info', '已截图')
    case 'open_app':
      return app ? line('ok', '已打开 {app}', { app }) : line('ok', '已打开')
    case 'close_app':
      return line('ok', '已关掉')
    case 'system_setting':
      return line('ok', '已改好')
    case 'read_notifications':
      return count === undefined ? line('info', '已读取通知') : line('info', '读到 {n} 条通知', { n: count })
    case 'clear_notifications':
      return count === undefined ? line('ok', '已清除通知') : line('ok', '清掉了 {n} 条通知', { n: count })
    case 'find_text':
      return text ? line('ok', '找到了「{text}」', { text }) : line('ok', '找到了')
    case 'wait':
      if (text) return line('ok', '已出现「{text}」', { text })
      return waitedMs > 0 ? line('info', '等了 {s} 秒', { s: inSeconds(waitedMs) }) : line('info', '已等待')
    case 'type':
      if (change === 'unchanged') return line('warn', '已执行 · 界面没变化')
      return line('ok', step.submitted ? '已输入并提交' : '已输入')
    case 'back':
      if (hasMoved) return line('ok', '已返回')
      break
    case 'home':
      if (hasMoved) return line('ok', '已回到桌面')
  }
  if (hasMoved) return line('ok', '成功')
  if (change === 'unchanged') return line('warn', '已执行 · 界面没变化')
  // No change value means that nothing was reported. Any value still left here, such as 'unknown',
  // means that the effect couldn't be told, which a swipe words differently.
  if (!change) return line('info', '已执行')
  return line('info', step.action === 'swipe' ? '已执行 · 动没动测不出' : '已执行 · 没测到变化')
}

function describeScroll(step: PhoneStep, scroll: NonNullable<PhoneStep['scroll']>, t: Translate): ResultLine {
  const { values, performed = 0 } = scroll
  // One value alone shows no movement, so at least two are needed; then the number of notches is
  // tried. If both are missing, this stays undefined and the lines below fill in or omit it.
  const moved =
    values.length > 1
      ? fillTemplate(t, '滚轮 {values}', { values: passedValues(values) })
      : performed > 0
        ? fillTemplate(t, '已滚动 {n} 格', { n: performed })
        : undefined
  if (step.status === 'ok') return { tone: 'ok', text: moved ?? t('已执行') }
  if (scroll.edge || step.code === 'E_SCROLL_EDGE')
    return { tone: 'warn', text: joinWithDot(t, moved ?? t('没滚动'), t('已经到头了')) }
  return { tone: 'fail', text: joinWithDot(t, moved, phoneFailureText(step, t)) }
}

/** What a wheel showed on its way: "12:30 → 12:45". */
function passedValues(values: readonly string[]) {
  // Clock values are brought into one form: '12 ： 30' becomes '12:30'. The lookahead doesn't
  // consume the second digit, so in '1 : 2 : 3' the next colon still finds a digit before it.
  const shown = values.map((value) => value.replace(/(\d)\s*[:：]\s*(?=\d)/g, '$1:'))
  // Up to four values are shown in full. Five, from 1 to 5, become '1 → … → 5'.
  return (shown.length > shownScrollValues ? [shown[0], '…', shown.at(-1)] : shown).join(' → ')
}

const phoneFailureText = (step: PhoneStep, t: Translate) =>
  joinWithDot(
    t,
    phoneFailureLine(step, t),
    step.screenOff ? t('手机熄屏了，Zorbi 可能被系统冻住') : undefined,
  )

function phoneFailureLine({ action, code, text }: PhoneStep, t: Translate) {
  const cause = code && phoneErrorText(code)
  const because = cause ? t(cause) : undefined
  // With another code, the search falls through to the general line, which also gives the cause.
  if (action === 'find_text' && text && (!code || code === 'E_NOT_FOUND'))
    return fillTemplate(t, '没找到「{text}」', { text })
  if (action === 'wait' && text) {
    const line = fillTemplate(t, '没等到「{text}」', { text })
    // That the awaited text didn't come already says what E_NO_EFFECT would, so the cause is left
    // out for this code.
    return code === 'E_NO_EFFECT' ? line : joinWithDot(t, line, because)
  }
  if (action === 'open_app' && code === 'E_NOT_FOUND')
    return joinWithDot(t, t('没打开'), t('手机上没找到这个 App'))
  if (code === 'E_NO_EFFECT') return t(phoneNoEffectTexts.get(action) ?? '做了，界面没变化')
  // Unknown actions get the general wording, and a code without a known text adds no cause.
  return joinWithDot(t, t(phoneFailedTexts.get(action) ?? '没成功'), because)
}
