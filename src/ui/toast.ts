import { tr } from '#i18n/locale.ts'
import { iconPaths } from './iconPaths.ts'
import styles from './toast.module.css'

const shownFor = 2200

/** Tells a short outcome for a moment; the text comes translated. Without one it says that something was copied. */
export function showToast(text?: string) {
  const toast = document.createElement('div')
  toast.className = styles.toast!
  toast.setAttribute('role', 'status')
  document.body.append(toast)
  const words = document.createElement('span')
  words.className = styles.words!
  words.textContent = text ?? tr('已复制')
  if (text === undefined) toast.append(tick())
  toast.append(words)
  setTimeout(() => toast.remove(), shownFor)
}

function tick() {
  const template = document.createElement('template')
  template.innerHTML = `<svg width="16" height="16" viewBox="4 4 16 16" aria-hidden="true"><path d="${iconPaths.check[0]}"/></svg>`
  return template.content
}

/** Copies and says so; stays silent when the clipboard refuses. */
export async function copyAndToast(text: string) {
  try {
    await navigator.clipboard.writeText(text)
  } catch {
    return
  }
  showToast()
}
