import { announce } from './announce.ts'
import { ignoreEarlyTaps } from './gestures/earlyTaps.ts'
import { isDisplayed } from './layers/isDisplayed.ts'

// biome-ignore lint/performance/useDomNodeTextContent: its lines are read apart
export const wordsOf = (news: HTMLElement) => (isDisplayed(news) ? news.innerText.trim() : '')

/** A count that goes on isn't told at each step. */
const withoutCounts = (words: string) => words.replace(/\d+/g, '')

/**
 * A `ref` for news that come along with their own element: of a status, many screen readers say only what changes in it
 * later. An alert they say at once.
 */
export function tellNews(news: HTMLElement | null) {
  if (!news || news.matches('[role="alert"]')) return
  let told = wordsOf(news)
  if (!told) return
  announce(told)
  if (!news.matches('[role="status"]')) return
  // Other screen readers would say it twice. What becomes of it is told from here as well.
  news.ariaLive = 'off'
  new MutationObserver(() => {
    const words = wordsOf(news)
    if (!words) return
    if (withoutCounts(words) !== withoutCounts(told)) announce(words)
    told = words
  }).observe(news, { characterData: true, childList: true, subtree: true })
}

/** The same for news that can be answered. */
export function tellUnasked(news: HTMLElement | null) {
  tellNews(news)
  return ignoreEarlyTaps(news)
}
