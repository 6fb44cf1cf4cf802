import { fillPlaceholders } from '#i18n/locale.ts'
import { sameAccount } from '#shared/account/names.ts'
import { daysBetween } from '#shared/text/changeTimes.ts'
import { timeOfDay } from '#shared/text/clockText.ts'
import type { Translate } from '#shared/text/translate.ts'
import { type AudienceGroup, audienceSize, type MomentAudience, type MomentVisibility } from './audience.ts'
import type { MomentNotice } from './moment.ts'

type NameOf = (username: string) => string

/** All of these are translated where they are drawn. */
export const visibilityTexts: Record<MomentVisibility, { label: string; hint: string }> = {
  friends: { label: '公开', hint: '好友和同企业同事都可以看' },
  private: { label: '私密', hint: '只有我自己可以看' },
  include: { label: '部分可见', hint: '只有选中的人可以看' },
  exclude: { label: '不给谁看', hint: '选中的人不可以看' },
}
export const groupTexts: Record<AudienceGroup, string> = {
  colleagues: '全部同事',
  friends: '全部朋友(不含同事)',
}

/** How many people a summary names before it counts them. */
const mostNamed = 3

/** Who was chosen, in a line. */
export function audienceSummary(
  { groups, orgs, users }: MomentAudience,
  nameOf: NameOf,
  orgName: NameOf,
  tr: Translate,
) {
  const names = users.map(nameOf).filter(Boolean)
  const people =
    names.length > mostNamed ? [...names.slice(0, 2), `${tr('等')} ${names.length} ${tr('人')}`] : names
  return [...groups.map((group) => tr(groupTexts[group])), ...orgs.map(orgName), ...people].join('、')
}

export function visibilityLabel(visibility: MomentVisibility, summary: string, tr: Translate) {
  const label = tr(visibilityTexts[visibility].label)
  const isChosen = visibility === 'include' || visibility === 'exclude'
  return isChosen && summary ? `${label}:${summary}` : label
}

/** What the author of a post is told of who sees it; nothing for one that all may see. */
export function visibilityBadgeOf(visibility: MomentVisibility, audience: MomentAudience, tr: Translate) {
  if (visibility === 'friends') return undefined
  const size = visibility === 'private' ? 0 : audienceSize(audience)
  return tr(visibilityTexts[visibility].label) + (size > 0 ? ` · ${size}` : '')
}

export function noticeLine(notice: MomentNotice, me: string, nameOf: NameOf, tr: Translate) {
  if (!notice.isLike) return tr('评论:') + notice.text
  if (sameAccount(notice.momentAuthor, me)) return tr('赞了你的动态')
  return tr('赞了') + nameOf(notice.momentAuthor) + tr('的动态')
}

const [minute, hour] = [60_000, 3_600_000]

export function momentTimeLabel(at: number, now: number, tr: Translate) {
  const age = now - at
  if (age < minute) return tr('刚刚')
  if (age < hour) return `${Math.floor(age / minute)} ${tr('分钟前')}`
  const [made, today] = [new Date(at), new Date(now)]
  if (made.toDateString() === today.toDateString()) return `${Math.floor(age / hour)} ${tr('小时前')}`
  if (daysBetween(at, now) === 1) return `${tr('昨天')} ${timeOfDay(made)}`
  const date = { y: made.getFullYear(), m: made.getMonth() + 1, d: made.getDate() }
  const isThisYear = date.y === today.getFullYear()
  return fillPlaceholders(tr(isThisYear ? '{m}月{d}日' : '{y}年{m}月{d}日'), date)
}
