import { useState } from 'react'
import { Store } from '#shared/Store.ts'
import { bottomBars } from '#ui/KnownElements.ts'
import { isDisplayed } from '#ui/layers/isDisplayed.ts'
import { readSafeAreaInsets } from '#ui/theme/safeArea.ts'
import { useStore } from '#ui/useStore.ts'
import { type BubblePlace, firstPlace, placeBubble, type SeenWindow } from './bubblePlace.ts'

/** Where the bubble of a minimised call stands: above the keyboard and whatever stands at the foot of the page. */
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
    const boxes = bottomBars.snapshot().elements.filter(isDisplayed).map(boxOf)
    this.change(placeBubble(seenWindow(), boxes))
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
    return () => {
      unfollow()
      ended.abort()
      sizes.disconnect()
      sight.disconnect()
      cancelAnimationFrame(this.#frame)
      this.#frame = 0
    }
  }
}

/** A composer's dock begins above the card that one sees. */
const bodyOf = (bar: Element) =>
  (bar.matches('.agent-chat-dock, .im-composer') && bar.firstElementChild) || bar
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
