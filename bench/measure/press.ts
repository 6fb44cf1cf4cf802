import type { Page } from '@playwright/test'

/**
 * Presses a button by its words as soon as it is there. Playwright's own way leaves listeners on the page that make
 * every list scroll on the main thread: where scrolling is measured, nothing else may touch the page since its start.
 */
export const press = (page: Page, words: string) =>
  page.evaluate(async (words) => {
    const isNamed = (button: Element) =>
      button.textContent?.includes(words) || button.ariaLabel?.includes(words)
    for (;;) {
      const button = [...document.querySelectorAll('button')].find(isNamed)
      if (button) return button.click()
      await new Promise(requestAnimationFrame)
    }
  }, words)
