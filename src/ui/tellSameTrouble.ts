import { afterFrame } from './afterFrame.ts'
import { announce } from './announce.ts'
import { wordsOf } from './tellNews.ts'

/**
 * An alert is heard when it changes. Whoever is refused once more for the same reason would hear nothing, for nothing at
 * all changes on the page. To be called before the press does its work.
 */
export function tellSameTrouble(button: HTMLElement) {
  const alerts = [...(button.closest('form, [role]')?.querySelectorAll<HTMLElement>('[role="alert"]') ?? [])]
  if (alerts.length === 0) return
  let hasChanged = false
  const changes = new MutationObserver(() => {
    hasChanged = true
  })
  changes.observe(document.body, { characterData: true, childList: true, subtree: true })
  afterFrame(() => {
    changes.disconnect()
    if (!hasChanged) for (const words of alerts.map(wordsOf)) if (words) announce(words)
  })
}
