/*
 * Reads a host's reply to a maintenance order and puts it into words. A reply of unknown shape is
 * first reduced to a result with checked fields, from which either a full text or a short one is
 * made; an order that failed without a reply is worded from its error. Each of these ways ends in
 * the same kind of outcome.
 */
import { isUnconfirmed } from '#relay/errors.ts'
import { filledText, isRecord } from '#shared/records.ts'
import type { Translate } from '#shared/text/translate.ts'

export type MaintenanceAction = 'update' | 'restart' | 'update-restart'

/** What a host answers to an order; every part may be missing. */
export interface MaintenanceResult {
  message?: string
  update?: { message?: string }
  restarted?: string[]
  skipped?: string[]
  errors?: string[]
}

export interface Outcome {
  ok: boolean
  text: string
  /** No answer came: it may have been done all the same. */
  isLost?: true
}

/**
 * What is no array gives an empty list, and entries that aren't strings are dropped.
 */
const texts = (value: unknown) =>
  Array.isArray(value) ? value.filter((one): one is string => typeof one === 'string') : []

/**
 * Unlike in the other lists, an error that isn't text is kept, as JSON: dropping it could turn a
 * failure into a success.
 */
export function readMaintenanceResult(reply: unknown): MaintenanceResult {
  if (!isRecord(reply)) return {}
  const { message, update, restarted, skipped, errors } = reply
  return {
    message: filledText(message),
    update: { message: isRecord(update) ? filledText(update.message) : undefined },
    restarted: texts(restarted),
    skipped: texts(skipped),
    errors: Array.isArray(errors) ? errors.map((one) => filledText(one) ?? JSON.stringify(one)) : [],
  }
}

export function maintenanceOutcome(result: MaintenanceResult, tr: Translate): Outcome {
  const { message, update, restarted = [], skipped = [], errors = [] } = result
  const ok = !errors.length
  // An empty list gives 0 and a missing text undefined; the filter drops both, so only parts with
  // content get a line.
  const lines = [
    message,
    update?.message,
    restarted.length && tr('已重启:') + restarted.join('、'),
    skipped.length && tr('跳过:') + skipped.join('、'),
    errors.length && tr('错误:') + errors.join(';'),
  ].filter(Boolean)
  return { ok, text: lines.join('\n') || tr(ok ? '完成' : '失败') }
}

/** Why an order got no answer. */
export function maintenanceFailure(error: unknown, tr: Translate): Outcome {
  // Null and undefined become an empty text, which leads to the general wording below.
  const message = error instanceof Error ? error.message : String(error ?? '')
  if (/unknown method/i.test(message)) {
    return { ok: false, text: tr('这台电脑的 Pemberlo 版本还不支持远程维护 —— 先在电脑上手动升级一次') }
  }
  const text = message ? tr(message) : tr('失败(主机可能已重启/离线)')
  return { ok: false, text, ...(isUnconfirmed(error) && { isLost: true }) }
}

/** What came of an update in a few words, for the list of all computers. */
export function updateOutcome({ errors = [] }: MaintenanceResult, tr: Translate): Outcome {
  if (!errors.length) return { ok: true, text: tr('已发出') }
  // The errors are joined first, so one busy entry among several is enough to replace them all
  // with the short wording.
  const busy = /任务|running|busy/i.test(errors.join(' '))
  return { ok: false, text: busy ? tr('有任务在跑,稍后再点') : errors.join(';') || tr('失败') }
}
