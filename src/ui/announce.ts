import { firstCodePoints } from '#shared/text/codePoints.ts'
import styles from './announce.module.css'

const longest = 500
/** What comes along with the element itself isn't heard. */
const settledMs = 100
/** By then it has been taken up, and nobody shall come across it later. */
const keptMs = 5000

let announcer: HTMLElement | undefined

/** Tells those who don't see the screen what has appeared on it; the text comes translated. */
export function announce(text: string) {
  if (!announcer) {
    announcer = document.createElement('div')
    announcer.className = styles.announcer!
    announcer.setAttribute('aria-live', 'polite')
    document.body.append(announcer)
  }
  const words = document.createElement('p')
  words.textContent = firstCodePoints(text, longest)
  setTimeout(() => announcer?.append(words), settledMs)
  setTimeout(() => words.remove(), keptMs)
}
