import { firstCodePoints } from '#shared/text/codePoints.ts'

const longest = 500
/** What comes along with the element itself isn't heard. */
const settledMs = 100
/** By then it has been taken up, and nobody shall come across it later. */
const keptMs = 5000

let announcer: HTMLElement | undefined

/** Tells those who don't see the screen what has appeared on it; the text comes translated. */
export function announce(text: string) {
  announcer ??= makeAnnouncer()
  const words = document.createElement('p')
  words.textContent = firstCodePoints(text, longest)
  setTimeout(() => announcer!.append(words), settledMs)
  setTimeout(() => words.remove(), keptMs)
}

/** In a tree of its own, for what it says stands on the page already and would be found there twice. */
function makeAnnouncer() {
  const place = document.createElement('div')
  place.style.cssText = 'position: fixed; width: 1px; height: 1px; overflow: hidden; clip-path: inset(50%)'
  place.dataset.aboveDialogs = ''
  const region = document.createElement('div')
  region.setAttribute('aria-live', 'polite')
  place.attachShadow({ mode: 'closed' }).append(region)
  document.body.append(place)
  return region
}
