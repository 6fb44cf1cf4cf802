import type { Box, Measured } from './memberLinks.ts'

/** How beams find what they join, whoever has drawn it. */
const cardsAtWork = '[data-card-id][data-live-savers]'
const documentOfCard = '[data-card-document]'
const pageHeaders = '.pane-frost'
/** Past the edge, over which the handle between two columns reaches. */
const inside = 12

const isScroller = (element: Element) => /auto|scroll|hidden|clip/.test(getComputedStyle(element).overflowY)

/** Where the members and the cards at work lie in the workbench. */
export function measureBeams(view: HTMLElement, list: HTMLElement): Measured {
  const origin = view.getBoundingClientRect()
  const boxOf = (element: Element): Box => {
    const { bottom, left, right, top } = element.getBoundingClientRect()
    return {
      left: left - origin.left,
      top: top - origin.top,
      right: right - origin.left,
      bottom: bottom - origin.top,
    }
  }
  const listBox = boxOf(list)
  const barriers = [...view.querySelectorAll(pageHeaders)]
    .map(boxOf)
    .filter(({ left }) => left >= listBox.right)
    .sort((one, other) => one.top - other.top)

  /** What shows between the headers and the ends of all that scrolls around it. */
  const stretchOf = (card: Element) => {
    let [top, bottom] = [0, origin.height]
    for (let around = card.parentElement; around && around !== view; around = around.parentElement) {
      if (!isScroller(around)) continue
      const box = boxOf(around)
      top = Math.max(top, box.top)
      bottom = Math.min(bottom, box.bottom)
    }
    // An open page has a header below that of the stage.
    for (const barrier of barriers) if (barrier.top <= top + 1) top = Math.max(top, barrier.bottom)
    return { top, bottom }
  }
  /** Something else may lie over the stage, such as an open task. */
  const isCovered = (card: Element, { left, top, bottom }: Box) => {
    const point = document.elementFromPoint(origin.left + left + inside, origin.top + (top + bottom) / 2)
    return point !== null && !card.contains(point) && !point.contains(card)
  }

  const cards = [...view.querySelectorAll<HTMLElement>(cardsAtWork)].flatMap((card) => {
    const { cardId: id = '', liveSavers = '' } = card.dataset
    const savers = liveSavers.split(',').filter(Boolean)
    const target = boxOf(card.querySelector(documentOfCard) ?? card)
    const stretch = stretchOf(card)
    const [top, bottom] = [Math.max(target.top, stretch.top), Math.min(target.bottom, stretch.bottom)]
    if (savers.length === 0 || isCovered(card, { ...target, top, bottom })) return []
    return { id, savers, target, ...stretch }
  })
  const wanted = new Set(cards.flatMap(({ savers }) => savers))
  const rows = [...list.querySelectorAll<HTMLElement>('[data-saver]')].flatMap((row) => {
    const { saver = '' } = row.dataset
    return wanted.has(saver) ? { saver, box: boxOf(row) } : []
  })
  return { viewWidth: origin.width, viewportWidth: innerWidth, list: listBox, rows, cards }
}

/** Calls when anything may have moved, at most once for each frame. */
export function watchBeams(view: HTMLElement, look: () => void) {
  let frame = 0
  const schedule = () => {
    frame ||= requestAnimationFrame(() => {
      frame = 0
      look()
    })
  }
  const sizes = new ResizeObserver(schedule)
  const watchSizes = () => {
    sizes.disconnect()
    for (const element of [view, ...view.querySelectorAll(`${cardsAtWork}, [data-saver]`)])
      sizes.observe(element)
  }
  const changes = new MutationObserver(() => {
    watchSizes()
    schedule()
  })
  changes.observe(view, {
    subtree: true,
    childList: true,
    attributeFilter: ['data-card-id', 'data-live-savers', 'data-saver'],
  })
  watchSizes()
  view.addEventListener('scroll', schedule, { capture: true, passive: true })
  schedule()
  return () => {
    cancelAnimationFrame(frame)
    sizes.disconnect()
    changes.disconnect()
    view.removeEventListener('scroll', schedule, { capture: true })
  }
}
