import { twoDigits } from '#shared/text/clockText.ts'
import type { GroupRosterEntry } from '../people/groupRosterLoader.ts'
import type { WorkbenchTranslate } from '../texts/workbenchTr.ts'

const statusOf = (error: unknown) =>
  error instanceof Error && 'status' in error && typeof error.status === 'number' ? error.status : undefined

/** Says why a task couldn't be changed. */
export function taskWriteError(error: unknown, tr: WorkbenchTranslate) {
  const given = error instanceof Error ? error.message : String(error ?? '')
  const text = given
    .trim()
    .replace(/^Error invoking remote method '[^']*':\s*/i, '')
    .replace(/^(?:Error:\s*)+/i, '')
    .trim()
  if (text.includes('Invalid operation')) {
    return tr(
      '当前中继服务尚未更新到此版本，暂不支持该操作；请先更新 relay-server，或点「取消指派」解除卡住状态。',
      'This relay server version does not support this action yet. Update relay-server, or use "Cancel assignment" to unblock.',
    )
  }
  if (statusOf(error) === 409 || /\b409\b|conflict|revision/i.test(text)) {
    return tr(
      '部分任务刚刚已被更新，列表已刷新，请确认后重试。',
      'Some tasks changed while you were editing. The list has been refreshed — please review and try again.',
    )
  }
  const rest = text.replace(/^(?:HTTP|Relay)\s+\d{3}:?\s*/i, '').trim()
  return rest || tr('操作失败，请稍后重试。', 'Action failed. Please try again.')
}

const mayPrecede = /[\s,，。；;：:、!！?？(（[【「『"']$/

/**
 * The members whom a text names after an "@", in its order, by the user's own name for them or by one that others know.
 * A name that two of them bear means neither.
 */
export function parseTaskMentions(text: string, candidates: readonly GroupRosterEntry[]) {
  const byLength = candidates
    .flatMap((member) =>
      [member.name, member.realName, member.nickname, ...(member.aliases ?? [])].map((name = '') => ({
        member,
        name: name.trim(),
      })),
    )
    .filter(({ name }) => name)
    .sort((one, other) => other.name.length - one.name.length)
  const found: GroupRosterEntry[] = []
  for (let at = text.indexOf('@'); at >= 0; at = text.indexOf('@', at + 1)) {
    if (at > 0 && !mayPrecede.test(text.slice(0, at))) continue
    // Of two names that begin alike the longer one is meant.
    const named = byLength.filter(({ name }) => text.startsWith(name, at + 1))
    const longest = named.filter(({ name }) => name.length === named[0]!.name.length)
    const [only, ...others] = new Set(longest.map(({ member }) => member))
    if (only && others.length === 0 && !found.includes(only)) found.push(only)
  }
  return found.map(({ kind, id, name }) => ({ kind, id, name }))
}

/** The day of a task that is done; nothing when nobody knows it. */
export function taskDateLabel(time: number, now: number, tr: WorkbenchTranslate) {
  const date = new Date(time)
  if (!(time > 1000) || Number.isNaN(date.getTime())) return ''
  const today = new Date(now)
  const yesterday = new Date(today.getFullYear(), today.getMonth(), today.getDate() - 1)
  if (date.toDateString() === today.toDateString()) return tr('今天')
  if (date.toDateString() === yesterday.toDateString()) return tr('昨天')
  const day = `${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`
  return date.getFullYear() === today.getFullYear() ? day : `${date.getFullYear()}-${day}`
}
