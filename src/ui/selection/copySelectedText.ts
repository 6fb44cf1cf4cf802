import { tr } from '#i18n/locale.ts'
import { copyToClipboard } from '../copyToClipboard.ts'
import { showToast } from '../toast.ts'

export async function copySelectedText(text: string) {
  if (await copyToClipboard(text)) showToast()
  else showToast(tr('复制失败'))
}
