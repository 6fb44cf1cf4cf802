import { useState } from 'react'
import { systemClock } from '#platform/clock.ts'
import { Store } from '#shared/Store.ts'
import { bottomBars } from '#ui/KnownElements.ts'
import { isDisplayed } from '#ui/layers/isDisplayed.ts'
import { openLayers } from '#ui/layers/openLayers.ts'
import { readSafeAreaInsets } from '#ui/theme/safeArea.ts'
import { useStore } from '#ui/useStore.ts'
import {
  type Bar,
  type BubblePlace,
  bubbleBox,
  firstPlace,
  placeBubble,
  type SeenWindow,
} from './bubblePlace.ts'
import { controlsUnder } from './controlsUnder.ts'

/** Pages come and go without telling. */
const lookEveryMs = 400
/** A keyboard that the page has drawn has so many rows. */
const mostRows = 10
/** So far from its usual column it may stand. */
const asides = [0, 120, 240]

/** Where the bubble of a minimised call stands: above the keyboard, the composer, the tab bar and other controls. */
export function useFloatingCallPosition(): BubblePlace {
  const [position] = useState(() => new FloatingPosition())
  return useStore(position)
}

/** Looks again, at most once a frame, when the window or one of the bars may have changed. */
class FloatingPosition extends Store<BubblePlace> {
  #frame = 0

  constructor() {
    super(firstPlace)
  }

  #measure = () => {
    this.#frame = 0
    const bars = bottomBars.snapshot().elements.filter(isDisplayed).map(boxOf)
    this.change(freePlace(seenWindow(), bars))
  }

  #lookSoon = () => {
    this.#frame ||= requestAnimationFrame(this.#measure)
  }

  protected override whileHeard = () => {
    const ended = new AbortController()
    const { signal } = ended
    for (const name of ['resize', 'scroll'] as const) {
      window.visualViewport?.addEventListener(name, this.#lookSoon, { signal })
    }
    window.addEventListener('resize', this.#lookSoon, { signal })
    document.addEventListener('transitionend', this.#lookSoon, { capture: true, signal })
    const sizes = new ResizeObserver(this.#lookSoon)
    // Tells when a page with a bar comes or goes.
    const sight = new IntersectionObserver(this.#lookSoon, { root: document, threshold: [0, 1] })
    const watchBars = () => {
      sizes.disconnect()
      sight.disconnect()
      for (const bar of bottomBars.snapshot().elements) {
        sizes.observe(bodyOf(bar))
        sight.observe(bar)
      }
      this.#lookSoon()
    }
    watchBars()
    const unfollow = bottomBars.subscribe(watchBars)
    const stopLooking = systemClock.every(lookEveryMs, this.#lookSoon)
    return () => {
      unfollow()
      stopLooking()
      ended.abort()
      sizes.disconnect()
      sight.disconnect()
      cancelAnimationFrame(this.#frame)
      this.#frame = 0
    }
  }
}

/** The buttons of a sheet stand where the bubble floats, so it lies below them. */
export const hasSheetOnTop = ({ layers }: ReturnType<typeof openLayers.snapshot>) =>
  layers.at(-1)?.kind === 'sheet'

/** Where the bubble covers nothing that can be tapped; its usual place when there is none. */
function freePlace(seen: SeenWindow, bars: readonly Bar[]): BubblePlace {
  const usual = placeBubble(seen, bars)
  if (hasSheetOnTop(openLayers.snapshot())) return usual
  for (const aside of asides) {
    const boxes = [...bars]
    let height = 0
    for (let row = 0; row < mostRows; row++) {
      const place = placeBubble(seen, boxes, aside)
      if (place.bottom === height) break
      height = place.bottom
      const covered = controlsUnder(bubbleBox(seen, place))
      if (covered.length === 0) return place
      boxes.push(...covered)
    }
  }
  return usual
}

/** A composer's dock begins above the card that one sees. */
const bodyOf = (bar: Element) => (bar.matches('.tabbar, button') ? bar : (bar.firstElementChild ?? bar))
const boxOf = (bar: Element) => bodyOf(bar).getBoundingClientRect()

function seenWindow(): SeenWindow {
  const { innerWidth: width, innerHeight: height, visualViewport: seen } = window
  return {
    width,
    height,
    seenRight: seen ? seen.offsetLeft + seen.width : width,
    seenBottom: seen ? seen.offsetTop + seen.height : height,
    safeRight: readSafeAreaInsets().right,
  }
}
