/*
 * Copies a text and tells by a toast whether that worked or failed.
 */
import { tr } from '#i18n/locale.ts'
import { showToast } from '../layers/toast.ts'
import { copyToClipboard } from '../texts/copyToClipboard.ts'

export async function copySelectedText(text: string) {
  if (await copyToClipboard(text)) showToast()
  else showToast(tr('复制失败'))
}
