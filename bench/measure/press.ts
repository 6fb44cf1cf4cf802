import type { Page } from '@playwright/test'

/**
 * Presses a button by its words as soon as it is there. Playwright's own way leaves listeners on the page that make
 * every list scroll on the main thread: where scrolling is measured, nothing else may touch the page since its start.
 */
export const press = (page: Page, words: string) =>
  page.evaluate(async (words) => {
    for (const end = performance.now() + 10_000; performance.now() < end; ) {
      const button = [...document.querySelectorAll('button')].find(
        ({ ariaLabel, textContent }) => textContent.includes(words) || ariaLabel?.includes(words),
      )
      if (button) return button.click()
      await new Promise(requestAnimationFrame)
    }
    throw new Error(`There is no button "${words}".`)
  }, words)
