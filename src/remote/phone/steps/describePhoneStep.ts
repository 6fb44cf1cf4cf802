/*
 * Turns the arguments that a model wrote for a phone tool into one short line about what it wants
 * to do. A call enters at describePhoneToolCall, which picks the wording by tool and passes
 * actions on the screen to describePhoneStep; that one in turn branches by action. Since the
 * arguments may hold anything, each value is checked or clipped before it gets into a template,
 * and unknown ones end in a general phrase. Nothing is kept between calls, and the translator is
 * handed through.
 */
import { clipStepText } from '#shared/hosts/phoneSteps.ts'
import { isRecord } from '#shared/records.ts'
import type { Translate } from '#shared/text/translate.ts'
import {
  phoneSettingNames,
  phoneSettingValueNames,
  phoneStepwiseScrollTexts,
  phoneSwipeTexts,
} from './stepTexts.ts'
import { fillTemplate, inSeconds } from './wording.ts'

/** What a model wrote as the arguments of a tool, so anything can be in there. */
type Arguments = Readonly<Record<string, unknown>>

/**
 * Number.isFinite converts nothing, so "3" is refused just like NaN and Infinity.
 */
const isNumber = (value: unknown): value is number => Number.isFinite(value)
/**
 * Anything but a string becomes '', which matches no case or map key. Trimming lets ' type ' still
 * count as 'type'.
 */
const wordOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

/** What a step wants to do. */
export function describePhoneStep(step: Arguments, t: Translate): string {
  const say = (template: string, values = {}) => fillTemplate(t, template, values)
  // The empty fallback suits templates that need some text. The awaited words below stay undefined
  // when missing, because that decides between two wordings.
  const text = clipStepText(step.text, 16) ?? ''
  const awaited = clipStepText(step.for_text, 16)
  switch (wordOf(step.action)) {
    case 'tap':
      return describeTap(step, t)
    case 'type':
      return say('输入「{text}」', { text }) + (step.submit === true ? t('，然后提交') : '')
    case 'swipe':
      return awaited ? say('滑动找「{text}」', { text: awaited }) : describeSwipe(step, t)
    case 'back':
      return t('返回')
    case 'home':
      return t('回桌面')
    case 'wait':
      if (awaited) return say('等「{text}」出现', { text: awaited })
      return isNumber(step.ms) ? say('等 {s} 秒', { s: inSeconds(step.ms) }) : t('等界面稳定')
    case 'find_text':
      return say('在屏幕上找「{text}」', { text })
    case 'open_app':
      // The link wording is used only without an app name; when both are given, the app is named.
      if (wordOf(step.uri) && !wordOf(step.app)) return t('打开链接')
      return say('打开 {app}', { app: appOf(step, t) })
    case 'close_app':
      return say('关闭 {app}', { app: appOf(step, t) })
    default:
      return t('手机动作')
  }
}

const appOf = (step: Arguments, t: Translate) =>
  clipStepText(step.app, 20) ?? clipStepText(step.package, 40) ?? t('App')

function describeTap(step: Arguments, t: Translate) {
  const { count, long } = step
  // A count of 2.7 gives 2 taps, while 1.9 gives 1 and so the plain wording. A long press wins
  // over any count.
  const taps = isNumber(count) ? Math.floor(count) : 1
  const verb = long === true ? t('长按') : taps >= 2 ? fillTemplate(t, '连点 {n} 下', { n: taps }) : t('点按')
  const { isPoint, text: target } = phoneStepTarget(step, 24, t) ?? { text: t('目标') }
  return fillTemplate(t, isPoint ? '{verb} {target}' : '{verb}{target}', { verb, target })
}

function describeSwipe(step: Arguments, t: Translate) {
  const { selector, x, y, repeat, hold_ms: held } = step
  const direction = wordOf(step.direction)
  const stepwise = phoneStepwiseScrollTexts.get(direction)
  // Only the selector and the point are handed on, so a text or target in the swipe's arguments
  // isn't mistaken for the place it starts from.
  const target = phoneStepTarget({ selector, x, y }, 20, t)
  if (stepwise && target) {
    // Coordinates need spaces around them inside a Chinese sentence, quoted words don't. The trim
    // below removes a space left over at either end.
    const padded = target.isPoint ? ` ${target.text} ` : target.text
    const times = isNumber(repeat) ? Math.floor(repeat) : 1
    const line = fillTemplate(t, stepwise, { target: padded })
    return (line + (times >= 2 ? fillTemplate(t, ' {n} 格', { n: times }) : '')).trim()
  }
  // A known direction wins over hold_ms. Without one, 300 reads as a drag, while 0 or a missing
  // value reads as a plain swipe.
  return t(phoneSwipeTexts.get(direction) ?? (isNumber(held) && held !== 0 ? '拖动' : '滑动'))
}

/** What the step is aimed at: words on the screen, a control or a point. */
function phoneStepTarget({ text, target, selector, x, y }: Arguments, max: number, t: Translate) {
  // The order is text, target, selector, then coordinates; the first that yields something is
  // used.
  const quoted = (words: string) => ({ text: fillTemplate(t, '「{text}」', { text: words }), isPoint: false })
  const named = clipStepText(text, max) ?? clipStepText(target, max)
  if (named) return quoted(named)
  const selected = wordOf(selector)
  // An id or a path means nothing to the user, so it is replaced by a general phrase, whatever its
  // case: 'ID=a/b' is caught too. A text= or desc= prefix is cut off below, so 'desc=保存' becomes
  // 「保存」.
  if (/^(?:id|path)=/i.test(selected)) return { text: t('指定控件'), isPoint: false }
  const described = clipStepText(selected.replace(/^(?:text|desc)=/i, ''), max)
  if (described) return quoted(described)
  return isNumber(x) && isNumber(y)
    ? { text: `(${Math.round(x)}, ${Math.round(y)})`, isPoint: true }
    : undefined
}

/** What a call of one of the phone's tools wants to do. */
export function describePhoneToolCall(toolName: string, input: Arguments, t: Translate): string {
  switch (toolName) {
    case 'phone_act': {
      // Entries that aren't records are dropped before counting, so [back, 7, home] reads as 2
      // steps. If none remains, the input itself is taken for a single step.
      const steps = Array.isArray(input.steps) ? input.steps.filter(isRecord) : []
      if (!steps[0]) return describePhoneStep(input, t)
      const first = describePhoneStep(steps[0], t)
      const line = fillTemplate(t, '连做 {n} 步：{first}', { n: steps.length, first })
      return steps.length > 1 ? `${line}…` : line
    }
    case 'phone_screen':
      return t(input.mode === 'image' ? '截图' : input.mode === 'both' ? '读屏 + 截图' : '读屏')
    case 'phone_notifications':
      return t(input.action === 'clear' ? '清掉通知' : '读通知')
    case 'phone_settings':
      return describeSetting(input, t)
    case 'phone_task_result':
      return t('确认任务结果')
    case 'phone_devices':
      return t('查看手机列表')
    default:
      return toolName
  }
}

function describeSetting(input: Arguments, t: Translate) {
  const known = phoneSettingNames.get(wordOf(input.setting))
  const knownValue = phoneSettingValueNames.get(wordOf(input.value))
  // An unknown setting is shown as the model wrote it, clipped, and a missing one as '?'. Without
  // a value, the arrow is left out.
  const setting = known ? t(known) : (clipStepText(input.setting, 20) ?? '?')
  const value = knownValue ? t(knownValue) : clipStepText(input.value, 12)
  return value
    ? fillTemplate(t, '系统设置：{setting} → {value}', { setting, value })
    : fillTemplate(t, '系统设置：{setting}', { setting })
}
