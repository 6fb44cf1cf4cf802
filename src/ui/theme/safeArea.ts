/*
 * Measures how much of the window's edges is covered and hands that to React together with the
 * window's size. A hidden element takes the `--safe-*` properties as its paddings, and its
 * computed style gives them back as pixels. The store keeps one record and reads the style again
 * only for another size or after an event has emptied `#measured`. That must happen before React
 * is told, since React asks for a snapshot at once.
 */
import { useSyncExternalStore } from 'react'

export interface SafeAreaInsets {
  top: number
  right: number
  bottom: number
  left: number
}

export interface WindowSize {
  width: number
  height: number
  insets: SafeAreaInsets
}

const sides = ['top', 'right', 'bottom', 'left'] as const
const noInsets: SafeAreaInsets = { top: 0, right: 0, bottom: 0, left: 0 }
let safeAreaProbe: HTMLElement | undefined

function probe() {
  // A probe that was taken out of the document has no computed paddings, so another one is built.
  if (safeAreaProbe?.isConnected) return safeAreaProbe
  const element = document.createElement('div')
  element.dataset.safeProbe = ''
  element.setAttribute('aria-hidden', 'true')
  element.style.cssText = 'position:fixed;top:0;left:0;width:0;height:0;visibility:hidden;pointer-events:none'
  // Read directly, a custom property gives back its text, such as a `calc()`; as a padding it is
  // resolved to pixels.
  for (const side of sides) element.style.setProperty(`padding-${side}`, `var(--safe-${side}, 0px)`)
  document.documentElement.append(element)
  safeAreaProbe = element
  return element
}

/** The parts of the window that the phone's own bars and rounded corners cover. */
export function readSafeAreaInsets(): SafeAreaInsets {
  if (!globalThis.document) return noInsets
  try {
    const style = getComputedStyle(probe())
    const px = (side: (typeof sides)[number]) => {
      const value = Number.parseFloat(style.getPropertyValue(`padding-${side}`))
      return Number.isFinite(value) && value > 0 ? value : 0
    }
    return { top: px('top'), right: px('right'), bottom: px('bottom'), left: px('left') }
  } catch {
    return noInsets
  }
}

export const usableWidth = (width: number, insets: SafeAreaInsets) =>
  Math.max(0, width - insets.left - insets.right)

/** The window's size and insets; the record stays the same one until something of it changes. */
export class WindowSizeStore {
  #last: WindowSize = { width: 0, height: 0, insets: noInsets }
  #measured = ''

  constructor(private readonly readInsets = readSafeAreaInsets) {}

  snapshot = (): WindowSize => {
    if (!globalThis.window) return this.#last
    const width = Math.round(window.innerWidth)
    const height = Math.round(window.innerHeight)
    const measured = `${width}x${height}`
    // React asks at each render, and the same size spares it the style lookup. Insets that change
    // without an event therefore stay unnoticed until the next one.
    if (measured === this.#measured) return this.#last
    this.#measured = measured
    const insets = this.readInsets()
    const { insets: old } = this.#last
    const same = width === this.#last.width && height === this.#last.height
    // React compares snapshots by identity: a new record with equal values would draw everything
    // again for nothing.
    if (!same || sides.some((side) => insets[side] !== old[side])) this.#last = { width, height, insets }
    return this.#last
  }

  subscribe = (listener: () => void) => {
    if (!globalThis.window) return () => {}
    const changed = () => {
      this.#measured = ''
      listener()
    }
    window.addEventListener('resize', changed)
    window.addEventListener('orientationchange', changed)
    screen.orientation?.addEventListener('change', changed)
    return () => {
      window.removeEventListener('resize', changed)
      window.removeEventListener('orientationchange', changed)
      screen.orientation?.removeEventListener('change', changed)
    }
  }
}

const windowSizeStore = new WindowSizeStore()

export const useWindowSize = () => useSyncExternalStore(windowSizeStore.subscribe, windowSizeStore.snapshot)
