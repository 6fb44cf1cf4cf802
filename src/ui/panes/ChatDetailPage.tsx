import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react'
import { useEscapeAsBack } from '../layers/back.ts'
import { keepTabInside } from '../layers/modalFocus.ts'
import { useOpenLayer } from '../layers/openLayers.ts'
import styles from './ChatDetailPage.module.css'

interface Props {
  /** Names the page to assistive technology. */
  title: string
  /** It is a part of the page beneath, not a dialog over it. */
  page?: boolean
  children: ReactNode
}

/** What a page of a `PageStack` over a conversation stands in: it has the keyboard, and Escape leaves it. */
export function ChatDetailPage({ title, page = false, children }: Props) {
  const element = useRef<HTMLDivElement>(null)

  useLayoutEffect(() => {
    const before = document.activeElement
    const container = element.current!
    ;(container.querySelector('button') ?? container).focus({ preventScroll: true })
    return () => {
      const isLeftBehind = container.contains(document.activeElement)
      if (!isLeftBehind) return
      // What lies beneath comes to light with the same change.
      queueMicrotask(() => {
        if (before instanceof HTMLElement) before.focus({ preventScroll: true })
      })
    }
  }, [])

  useEffect(() => {
    const container = element.current!
    if (page) return
    const pressed = (event: KeyboardEvent) => {
      if (event.key === 'Tab' && !event.defaultPrevented) keepTabInside(event, container)
    }
    container.addEventListener('keydown', pressed)
    return () => container.removeEventListener('keydown', pressed)
  }, [page])

  useEscapeAsBack(!page)
  useOpenLayer('column', { open: !page })

  const meaning = page
    ? { role: 'region', 'aria-label': title }
    : { role: 'dialog', 'aria-modal': true, 'aria-label': title }
  return (
    <div ref={element} {...meaning} tabIndex={-1} className={styles.page}>
      {children}
    </div>
  )
}
