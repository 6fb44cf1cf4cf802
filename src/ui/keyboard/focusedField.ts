import { useEffect } from 'react'
import { isEditableElement } from '../editable.ts'

interface Band {
  top: number
  bottom: number
}

const margin = 8

/** How far a container has to scroll so that the field stands inside the band. */
export function scrollIntoBand(field: Band, band: Band) {
  if (field.bottom > band.bottom - margin) return field.bottom - band.bottom + margin
  if (field.top < band.top + margin) return field.top - band.top - margin
  return 0
}

/** How far a container has to scroll for any field: of one that doesn't fit, the beginning is shown. */
export function scrollToField(field: Band, band: Band) {
  if (band.bottom <= band.top) return 0
  const fits = field.bottom - field.top <= band.bottom - band.top - 2 * margin
  return fits ? scrollIntoBand(field, band) : field.top - band.top - margin
}

const focusedField = () => {
  const focused = document.activeElement
  return isEditableElement(focused) ? focused : undefined
}

/** What scrolls the element, if anything does. */
export function scrollerOf(inner: Element) {
  for (
    let element = inner.parentElement;
    element && element !== document.body;
    element = element.parentElement
  ) {
    const scrolls = /auto|scroll/.test(getComputedStyle(element).overflowY)
    if (scrolls && element.scrollHeight > element.clientHeight + 1) return element
  }
}

/** The part of a scroller that nothing of its own lies over, such as a button that sticks to its end. */
function freeBandOf(scroller: Element): Band {
  const { bottom, top } = scroller.getBoundingClientRect()
  const { scrollPaddingBottom, scrollPaddingTop } = getComputedStyle(scroller)
  const px = (length: string) => Number.parseFloat(length) || 0
  return { top: top + px(scrollPaddingTop), bottom: bottom - px(scrollPaddingBottom) }
}

function showFocusedField(viewport: VisualViewport | undefined) {
  const root = document.documentElement
  if (!root.classList.contains('ios-native') || !root.classList.contains('kb-up')) return
  const field = focusedField()
  const scroller = field && scrollerOf(field)
  if (!scroller) return
  const { top, bottom } = freeBandOf(scroller)
  const keyboard = Number.parseFloat(root.style.getPropertyValue('--kb')) || 0
  const above = viewport?.offsetTop ?? 0
  const below = viewport ? Math.min(innerHeight - keyboard, above + viewport.height) : innerHeight
  const band = { top: Math.max(top, above), bottom: Math.min(bottom, below) }
  scroller.scrollTop += scrollToField(field.getBoundingClientRect(), band)
}

/** Keeps the focused field above the keyboard on iOS; the answer ends it. */
export function keepFocusedFieldVisible(viewport?: VisualViewport | null) {
  const show = () => showFocusedField(viewport ?? undefined)
  let frame = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  const cancel = () => {
    cancelAnimationFrame(frame)
    clearTimeout(timer)
  }
  const soon = () => {
    cancel()
    frame = requestAnimationFrame(show)
    timer = setTimeout(show, 80)
  }

  const ended = new AbortController()
  const { signal } = ended
  window.addEventListener('focusin', soon, { signal })
  window.addEventListener('resize', soon, { signal })
  viewport?.addEventListener('resize', soon, { signal })
  viewport?.addEventListener('scroll', soon, { signal })
  return () => {
    ended.abort()
    cancel()
  }
}

function showFieldOf(selector: string) {
  const field = focusedField()
  const container = field?.closest(selector)
  if (!container || !document.documentElement.classList.contains('kb-up')) return
  container.scrollTop += scrollIntoBand(field!.getBoundingClientRect(), freeBandOf(container))
}

/** Scrolls the container of that selector so far that iOS's keyboard leaves the focused field free. */
export function useIosKeyboardScroll(selector: string) {
  useEffect(() => {
    const root = document.documentElement
    if (!root.classList.contains('ios-native')) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const soon = () => {
      clearTimeout(timer)
      timer = setTimeout(() => showFieldOf(selector))
    }
    const ended = new AbortController()
    const { signal } = ended
    const rootStyle = new MutationObserver(soon)
    rootStyle.observe(root, { attributeFilter: ['class', 'style'] })
    window.addEventListener('focusin', soon, { signal })
    window.addEventListener('resize', soon, { signal })
    window.visualViewport?.addEventListener('resize', soon, { signal })
    soon()
    return () => {
      ended.abort()
      rootStyle.disconnect()
      clearTimeout(timer)
    }
  }, [selector])
}
