import type { PhoneStep } from '#shared/hosts/phoneSteps.ts'
import { describeStepResult } from './describeStepResult.ts'
import {
  type DescribeOptions,
  fillTemplate,
  joinWithDot,
  type PhoneTone,
  type ResultLine,
} from './wording.ts'

const phoneToneRank: Readonly<Record<PhoneTone, number>> = { ok: 0, info: 1, warn: 2, fail: 3 }

const worstOf = (tones: readonly PhoneTone[]) =>
  tones.reduce((worst, tone) => (phoneToneRank[tone] > phoneToneRank[worst] ? tone : worst), 'ok')

/** What came of several steps that were asked for together; the last one decides. */
export function summarizePhoneSteps(
  steps: readonly PhoneStep[],
  skipped: number,
  options: DescribeOptions,
): ResultLine {
  const { t } = options
  const decisive = steps.findLast(({ fallback }) => !fallback)
  const deciding = decisive ?? steps.at(-1)
  if (!deciding) return { tone: 'info', text: t('还没有结果') }
  const line = describeStepResult(deciding, options)
  const fallback = decisive && steps.findLast(({ fallback }) => fallback)
  if (fallback) {
    const { tone, text } = describeStepResult(fallback, options)
    if (tone === 'fail') line.tone = tone
    line.text = joinWithDot(t, line.text, text)
  }
  const { total = 1, index } = deciding
  if (total <= 1) return line

  const overall = worstOf(steps.map((step) => describeStepResult(step, options).tone))
  if (deciding.status === 'ok' && !deciding.host && skipped === 0 && (index ?? total) >= total) {
    const done = fillTemplate(t, '做完 {n} 步', { n: total })
    return {
      tone: overall === 'fail' ? 'warn' : overall,
      text: line.text === t('成功') ? done : joinWithDot(t, done, line.text),
    }
  }
  const i = index ?? steps.filter(({ fallback }) => !fallback).length
  const place = fillTemplate(t, '第 {i}/{n} 步：{line}', { i, n: total, line: line.text })
  const left = skipped > 0 ? fillTemplate(t, '后面 {n} 步没做', { n: skipped }) : undefined
  return { tone: line.tone === 'ok' ? overall : line.tone, text: joinWithDot(t, place, left) }
}
