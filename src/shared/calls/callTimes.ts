import { beijingOffsetMs } from '../beijingTime.ts'
import { weekdays } from '../text/changeTimes.ts'

const months = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']

/** When a call is to be placed, in China's time: "3月5日（周四）09:07". Another year than this one is named. */
export function formatCallTime(time: number, now: number, language: 'zh' | 'en') {
  const there = new Date(time + beijingOffsetMs)
  const year = there.getUTCFullYear()
  const isThisYear = year === new Date(now + beijingOffsetMs).getUTCFullYear()
  const [month, day] = [there.getUTCMonth(), there.getUTCDate()]
  const weekday = weekdays[language][there.getUTCDay()]
  const clock = there.toISOString().slice(11, 16)
  return language === 'zh'
    ? `${isThisYear ? '' : `${year}年`}${month + 1}月${day}日（${weekday}）${clock}`
    : `${weekday}, ${months[month]} ${day}${isThisYear ? '' : ` ${year}`}, ${clock}`
}
