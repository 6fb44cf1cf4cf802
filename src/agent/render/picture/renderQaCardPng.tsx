import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { elementToPng } from '#media/capture/elementToPng.ts'
import styles from './QaCard.module.css'
import { type Answer, QaCard } from './QaCard.tsx'
import { TooLongAnswer } from './TooLongAnswer.ts'

/** Long texts are drawn in parts, and code gets its colours a little later. */
const settledMs = 250
const longestMs = 5000
/** Higher pages are drawn smaller, until their words are dots. */
const highestPage = 24_000

/** Draws a question and its answer out of sight, and makes a PNG of it. */
export async function renderQaCardPng(answer: Answer): Promise<Blob> {
  const logo = await fetch('./icon.svg').then((reply) => reply.text())
  const place = document.createElement('div')
  place.className = styles.place!
  place.inert = true
  document.body.append(place)
  const root = createRoot(place)
  try {
    const logoUrl = `data:image/svg+xml,${encodeURIComponent(logo)}`
    flushSync(() => root.render(<QaCard {...answer} logo={logoUrl} />))
    await Promise.all([...place.querySelectorAll('img')].map(loaded))
    await settled(place)
    await document.fonts.ready
    const page = place.firstElementChild as HTMLElement
    if (page.scrollHeight > highestPage) throw new TooLongAnswer()
    return await elementToPng(page)
  } finally {
    root.unmount()
    place.remove()
  }
}

/** Pictures are in sight once they have come. */
const loaded = (picture: HTMLImageElement) =>
  picture.complete ||
  new Promise((resolve) => {
    picture.addEventListener('load', resolve)
    picture.addEventListener('error', resolve)
  })

/** Waits until nothing has changed for a moment. */
function settled(place: HTMLElement) {
  return new Promise<void>((resolve) => {
    const finish = () => {
      watcher.disconnect()
      clearTimeout(last)
      clearTimeout(next)
      resolve()
    }
    const last = setTimeout(finish, longestMs)
    let next = setTimeout(finish, settledMs)
    const watcher = new MutationObserver(() => {
      clearTimeout(next)
      next = setTimeout(finish, settledMs)
    })
    watcher.observe(place, { childList: true, subtree: true, characterData: true })
  })
}
