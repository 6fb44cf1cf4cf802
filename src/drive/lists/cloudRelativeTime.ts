import { currentLocale } from '#i18n/locale.ts'
import { changeTime } from '#shared/text/changeTimes.ts'

/** When something was changed last; nothing where nobody knows. */
export const cloudRelativeTime = (time: number | undefined, now = Date.now()) =>
  time ? changeTime(time, currentLocale(), now) : ''
