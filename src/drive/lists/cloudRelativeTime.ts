import { currentLocale, tr } from '#i18n/locale.ts'
import { twoDigits } from '#shared/text/clockText.ts'

const weekdays = {
  zh: ['周日', '周一', '周二', '周三', '周四', '周五', '周六'],
  en: ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'],
}

const dayMs = 86_400_000

/** When something was changed last, in as few words as possible. */
export function cloudRelativeTime(time: number | undefined, now = Date.now()) {
  if (!time) return ''
  const then = new Date(time)
  const today = new Date(now)
  const language = currentLocale()
  const clock = `${twoDigits(then.getHours())}:${twoDigits(then.getMinutes())}`
  // A day on which the clocks change is an hour shorter or longer.
  const days = Math.round((midnightOf(today) - midnightOf(then)) / dayMs)
  if (days <= 0) return clock
  if (days === 1) return `${tr('昨天')} ${clock}`
  if (days < 7) return `${weekdays[language][then.getDay()]} ${clock}`
  const [month, day] = [then.getMonth() + 1, then.getDate()]
  if (then.getFullYear() !== today.getFullYear()) return `${then.getFullYear()}/${month}/${day}`
  return language === 'en' ? `${month}/${day}` : `${month}月${day}日`
}

const midnightOf = (date: Date) => new Date(date).setHours(0, 0, 0, 0)
