import { useLayoutEffect, useRef } from 'react'
import { trackBottomChrome } from '../pageChrome.ts'

const heightOf = (element: Element | null) => element?.getBoundingClientRect().height ?? 0

/** Tells the page how far its thread reaches under the dock; the answer ends it and takes it back. */
function measureDock(dock: HTMLElement, page: HTMLElement, withFooter: boolean) {
  const root = document.documentElement
  let written: number | undefined
  let observedFooter: Element | null = null

  function measure() {
    const footer = withFooter ? dock.querySelector('.composer-footer') : null
    if (footer && footer !== observedFooter) sizes?.observe(footer, { box: 'border-box' })
    observedFooter = footer
    const footerHeight = heightOf(footer)
    const drawer = heightOf(dock.querySelector('.im-sticker-drawer'))
    const margin = Number.parseFloat(getComputedStyle(dock).marginBottom) || 0
    const underlay = Math.max(0, heightOf(dock) - drawer + margin)
    if (footerHeight > 0 && !root.classList.contains('kb-up')) {
      root.style.setProperty('--nav-footer-height', `${footerHeight}px`)
    }
    if (written !== undefined && Math.abs(underlay - written) < 0.5) return
    written = underlay
    page.style.setProperty('--chat-underlay', `${underlay}px`)
  }

  const sizes = globalThis.ResizeObserver && new ResizeObserver(measure)
  sizes?.observe(dock, { box: 'border-box' })
  window.addEventListener('resize', measure)
  const untrack = trackBottomChrome(dock)
  measure()
  const stop = () => {
    sizes?.disconnect()
    window.removeEventListener('resize', measure)
    untrack?.()
    page.style.removeProperty('--chat-underlay')
  }
  return { measure, stop }
}

/**
 * A reference for an element inside a chat's dock: lets the thread scroll beneath the dock, whatever its height.
 * With `withFooter` the tab bar keeps clear of the composer's footer; a new `remeasureKey` measures again.
 */
export function useComposerUnderlay(withFooter = false, remeasureKey?: unknown) {
  const measure = useRef<() => void>(undefined)
  useLayoutEffect(() => measure.current?.(), [remeasureKey])

  return (element: HTMLElement | null) => {
    const dock = element?.closest<HTMLElement>('.agent-chat-dock, .im-composer, .im-select-bar')
    const page = dock?.closest<HTMLElement>('.agent-chat, .im-thread-page')
    if (!dock || !page) return
    const measured = measureDock(dock, page, withFooter)
    measure.current = measured.measure
    return () => {
      measure.current = undefined
      measured.stop()
    }
  }
}
