import { useSyncExternalStore } from 'react'
import { isEditableElement } from '../editable.ts'
import { readSafeAreaInsets, usableWidth } from '../theme/safeArea.ts'

export interface LayoutReading {
  width: number
  height: number
  /** Differs whenever the screen was turned or exchanged. */
  orientation: string
  fieldFocused: boolean
}

interface LayoutState {
  width?: number
  orientation?: string
  /** The height that a keyboard over the window does not lower. */
  height: number
  held: boolean
}

export const firstLayout: LayoutState = { height: 0, held: false }

/** A window that shrinks while a field is focused makes room for a keyboard: its height stays as it was. */
export function nextLayout(last: LayoutState, { width, height, orientation, fieldFocused }: LayoutReading) {
  const sameWindow = width === last.width && orientation === last.orientation
  const held = sameWindow && height < last.height && (fieldFocused || last.held)
  return { width, orientation, height: held ? last.height : height, held }
}

export const isWide = ({ width = 0, height }: LayoutState) => width >= 640 && height >= 500

function orientationKey() {
  const angle = screen.orientation?.angle ?? (window as { orientation?: number }).orientation ?? ''
  return `${angle} ${screen.width} ${screen.height}`
}

class WideLayoutStore {
  #state = firstLayout
  readonly #listeners = new Set<() => void>()
  #stop = () => {}

  snapshot = () => {
    if (!globalThis.window) return false
    if (!this.#listeners.size) this.#read(this.#state)
    return isWide(this.#state)
  }

  subscribe = (listener: () => void) => {
    this.#listeners.add(listener)
    if (this.#listeners.size === 1) this.#watch()
    return () => {
      this.#listeners.delete(listener)
      if (!this.#listeners.size) this.#stop()
    }
  }

  #read(last: LayoutState) {
    this.#state = nextLayout(last, {
      width: Math.round(usableWidth(window.innerWidth, readSafeAreaInsets())),
      height: Math.round(window.innerHeight),
      orientation: orientationKey(),
      fieldFocused: isEditableElement(document.activeElement),
    })
  }

  #follow(last: LayoutState) {
    const wasWide = isWide(this.#state)
    this.#read(last)
    if (isWide(this.#state) !== wasWide) for (const listener of this.#listeners) listener()
  }

  #changed = () => this.#follow(this.#state)

  /** Nothing that was known of the window holds any longer. */
  #turned = () => this.#follow(firstLayout)

  #watch() {
    const ended = new AbortController()
    const { signal } = ended
    this.#stop = () => ended.abort()
    window.addEventListener('resize', this.#changed, { signal })
    window.visualViewport?.addEventListener('resize', this.#changed, { signal })
    window.addEventListener('focusin', this.#changed, { signal })
    window.addEventListener('orientationchange', this.#turned, { signal })
    screen.orientation?.addEventListener('change', this.#turned, { signal })
    this.#read(this.#state)
  }
}

const layout = new WideLayoutStore()

/** Whether there is room for a list and its detail side by side. */
export const useWideLayout = () => useSyncExternalStore(layout.subscribe, layout.snapshot, () => false)
