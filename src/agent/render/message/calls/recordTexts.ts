/*
 * Puts the head, status and note lines of a call record into the reader's language by matching
 * their known Chinese forms. Fixed words go through tr, and reasons through their own translators
 * before withReason joins the two.
 */
import { translateStopText } from '#calls/audio/translateStopText.ts'
import { translateSaveReason } from '#calls/save/saveReasons.ts'
import { assistantNameText } from '#shared/hosts/sessionColleague.ts'
import { fillPlaceholders, type Translate } from '#shared/text/translate.ts'

/*
 * Computers write the records of calls in Chinese, whatever the reader's language. People's own words and reasons that
 * nobody knows stay as they are.
 */

const title = '通话记录'
const interrupted = '通话因 App 退出而中断'

/**
 * A title that translates to itself means a Chinese reader, who gets the head as written.
 * Otherwise 3 分 7 秒 becomes 3 min 7 sec in English, with 分 looked up as 分钟.
 */
export function recordHeadText(head: string, tr: Translate): string {
  const text = head.replace(/^\s*📞\s*/u, '').trim()
  if (tr(title) === title) return text
  return text
    .replace(title, tr(title))
    .replace(/ · (.+) · /, (_, name) => ` · ${assistantNameText(name, tr)} · `)
    .replace(/(\d) ?(小时|分|秒)钟?/g, (_, digit, unit) => `${digit} ${tr(unit === '分' ? '分钟' : unit)}`)
}

/**
 * An empty reason still counts as a match; a line of another form is looked up whole.
 */
export function recordStatusText(line: string, tr: Translate): string {
  const [, opening, reason] = /^(录音上传失败|本次通话未录音)：(.*)$/.exec(line) ?? []
  return opening && reason !== undefined
    ? withReason(tr(opening), translateStopText(translateSaveReason(reason, tr), tr), tr)
    : tr(line)
}

export function recordNoteText(line: string, tr: Translate): string {
  if (line.startsWith(interrupted)) return tr(interrupted) === interrupted ? line : tr(interrupted)
  const [, at, end, reason] = /^录音在 (\d+:\d\d:\d\d) 处(停止|中断)：(.*)$/.exec(line) ?? []
  if (!end || reason === undefined) return line
  const told = end === '停止' ? tr('录音在 {at} 处停止') : tr('录音在 {at} 处中断')
  return withReason(fillPlaceholders(told, { at }), translateStopText(reason, tr), tr)
}

/**
 * The pattern is translated too, so the colon suits the language.
 */
const withReason = (text: string, reason: string, tr: Translate) =>
  fillPlaceholders(tr('{text}：{reason}'), { text, reason })
