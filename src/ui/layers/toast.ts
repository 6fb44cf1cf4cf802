import { tr } from '#i18n/locale.ts'
import { onceInSight } from '#platform/appLifecycle.ts'
import { afterFrame } from '../afterFrame.ts'
import { iconPaths } from '../icons/iconPaths.ts'
import { tellNews } from '../tellNews.ts'
import { standAboveDock } from './aboveDock.ts'
import styles from './toast.module.css'

const momentMs = 2200

/**
 * Tells a short outcome for a moment, on one line; what stays longer has as many as it needs. The text comes translated,
 * without one it says that something was copied. On a phone that is put away it waits for its reader. The answer takes
 * it away before its time.
 */
export const showToast = (text?: string, shownForMs = momentMs) => onceInSight(() => show(text, shownForMs))

function show(text: string | undefined, shownForMs: number) {
  const toast = document.createElement('div')
  toast.className = styles.toast!
  if (shownForMs > momentMs) toast.classList.add(styles.long!)
  toast.style.animationDuration = `${shownForMs}ms`
  toast.setAttribute('role', 'status')
  document.body.append(toast)
  const leaveDock = standAboveDock(toast)
  const words = document.createElement('span')
  words.className = styles.words!
  words.textContent = text ?? tr('已复制')
  if (text === undefined) toast.append(tick())
  toast.append(words)
  tellNews(toast)
  const remove = () => {
    leaveDock?.()
    toast.remove()
  }
  // However long the page is busy just now, there is time to read it.
  afterFrame(() => setTimeout(remove, shownForMs))
  return remove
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
