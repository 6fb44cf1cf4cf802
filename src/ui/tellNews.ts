import { announce } from './announce.ts'
import { ignoreEarlyTaps } from './gestures/earlyTaps.ts'
import { isDisplayed } from './layers/isDisplayed.ts'

/** By then its first words have been taken up as they were. */
const settledMs = 500

// biome-ignore lint/performance/useDomNodeTextContent: its lines are read apart
const wordsOf = (news: HTMLElement) => (isDisplayed(news) ? news.innerText.trim() : '')

/**
 * A `ref` for news that come along with their own element: of a status, many screen readers say only what changes in it
 * later. An alert they say at once.
 */
export function tellNews(news: HTMLElement | null) {
  if (!news || news.matches('[role="alert"]')) return
  const words = wordsOf(news)
  if (!words) return
  announce(words)
  if (!news.matches('[role="status"]')) return
  // Others would say it twice.
  news.ariaLive = 'off'
  setTimeout(() => {
    news.removeAttribute('aria-live')
    const latest = wordsOf(news)
    if (latest && latest !== words) announce(latest)
  }, settledMs)
}

/** The same for news that can be answered. */
export function tellUnasked(news: HTMLElement | null) {
  tellNews(news)
  return ignoreEarlyTaps(news)
}
