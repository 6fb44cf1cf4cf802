/*
 * Builds the spoken name of a library item from its kind and, where the time is known, its date in
 * the user's language.
 */
import type { Locale } from '#i18n/locale.ts'
import type { LibraryItem } from '#platform/plugins/mediaLibrary.ts'
import type { Translate } from '#shared/text/translate.ts'

const style = { dateStyle: 'long', timeStyle: 'short' } as const
const dates = { zh: new Intl.DateTimeFormat('zh-CN', style), en: new Intl.DateTimeFormat('en', style) }

/** Names a photo or video for those who don't see it. */
export function itemLabel({ kind, addedAt }: LibraryItem, tr: Translate, locale: Locale) {
  const name = kind === 'video' ? tr('视频') : tr('图片')
  // A missing time becomes an invalid date, which format would throw on; the kind alone is then
  // the label.
  const date = new Date(addedAt ?? Number.NaN)
  return Number.isNaN(date.getTime()) ? name : `${name} ${dates[locale].format(date)}`
}
