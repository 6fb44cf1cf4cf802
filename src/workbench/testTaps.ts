import { onTestFinished } from 'vitest'

/** Taps each button of such a name in the moment in which it appears, as a finger does that was on its way. */
export function tapWhatAppears(names: RegExp) {
  const tapped: string[] = []
  const seen = new WeakSet<Element>()
  const changes = new MutationObserver(() => {
    for (const button of document.querySelectorAll('button')) {
      const name = button.ariaLabel ?? button.textContent
      if (seen.has(button) || !names.test(name)) continue
      seen.add(button)
      tapped.push(name)
      button.click()
    }
  })
  changes.observe(document.body, { childList: true, subtree: true })
  onTestFinished(() => changes.disconnect())
  return tapped
}
