import { useContext, useLayoutEffect, useRef } from 'react'
import { PaneActiveContext } from '../layers/back.ts'
import { trackBottomChrome } from '../pageChrome.ts'
import './composerUnderlay.css'

const heightOf = (element: Element | null) => element?.getBoundingClientRect().height ?? 0

interface View {
  /** A page out of sight keeps what it was told: measuring it would lay it out. */
  shown: boolean
  /** The tab bar keeps clear of the composer's footer. */
  withFooter: boolean
}

/** Tells the page how far its thread reaches under the dock. */
class DockMeasure {
  #written: number | undefined
  #observedFooter: Element | null = null
  readonly #sizes = globalThis.ResizeObserver && new ResizeObserver(() => this.#measure())
  readonly #ended = new AbortController()
  readonly #untrack: (() => void) | undefined

  constructor(
    private readonly dock: HTMLElement,
    private readonly page: HTMLElement,
    private view: View,
  ) {
    this.#sizes?.observe(dock, { box: 'border-box' })
    window.addEventListener('resize', () => this.#measure(), { signal: this.#ended.signal })
    this.#untrack = trackBottomChrome(dock)
    this.#measure()
  }

  /** A page that comes back into sight is measured only if its dock has changed, which the observer tells. */
  look(view: View) {
    const { shown } = this.view
    this.view = view
    if (shown) this.#measure()
  }

  /** Takes back what the page was told. */
  end() {
    this.#sizes?.disconnect()
    this.#ended.abort()
    this.#untrack?.()
    for (const element of this.#told()) element.style.removeProperty('--chat-underlay')
  }

  #measure() {
    const { dock, view } = this
    if (!view.shown) return
    const footer = view.withFooter ? dock.querySelector('.composer-footer') : null
    if (footer && footer !== this.#observedFooter) this.#sizes?.observe(footer, { box: 'border-box' })
    this.#observedFooter = footer
    const footerHeight = heightOf(footer)
    const drawer = heightOf(dock.querySelector('.im-sticker-drawer'))
    const margin = Number.parseFloat(getComputedStyle(dock).marginBottom) || 0
    const underlay = Math.max(0, heightOf(dock) - drawer + margin)
    // What else measures itself at first does so before the whole page is styled anew.
    queueMicrotask(() => this.#write(underlay, footerHeight))
  }

  #write(underlay: number, footerHeight: number) {
    if (this.#ended.signal.aborted) return
    const root = document.documentElement
    if (footerHeight > 0 && !root.classList.contains('kb-up')) {
      root.style.setProperty('--nav-footer-height', `${footerHeight}px`)
    }
    if (this.#written !== undefined && Math.abs(underlay - this.#written) < 0.5) return
    this.#written = underlay
    for (const element of this.#told()) element.style.setProperty('--chat-underlay', `${underlay}px`)
  }

  /** WebKit hands a property that isn't inherited by itself down once, and no later change of it. */
  #told = () => [
    this.page,
    ...this.page.querySelectorAll<HTMLElement>(':scope > *, :scope > * > .chat-scale'),
  ]
}

/**
 * A reference for an element inside a chat's dock: lets the thread scroll beneath the dock, whatever its height.
 * With `withFooter` the tab bar keeps clear of the composer's footer; a new `remeasureKey` measures again.
 */
export function useComposerUnderlay(withFooter = false, remeasureKey?: unknown) {
  const shown = useContext(PaneActiveContext)
  const view = useRef<View>({ shown, withFooter })
  const measure = useRef<DockMeasure>(undefined)
  useLayoutEffect(() => {
    view.current = { shown, withFooter }
    measure.current?.look(view.current)
  }, [shown, withFooter, remeasureKey])

  return (element: HTMLElement | null) => {
    const dock = element?.closest<HTMLElement>('.agent-chat-dock, .im-composer, .im-select-bar')
    const page = dock?.closest<HTMLElement>('.agent-chat, .im-thread-page')
    if (!dock || !page) return
    const current = new DockMeasure(dock, page, view.current)
    measure.current = current
    return () => {
      measure.current = undefined
      current.end()
    }
  }
}
