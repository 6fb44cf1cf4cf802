import { type ReactNode, useEffect, useRef } from 'react'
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

/** What a page of a `PageStack` over a conversation stands in: the keyboard stays in it, and Escape leaves it. */
export function ChatDetailPage({ title, page = false, children }: Props) {
  const element = useRef<HTMLDivElement>(null)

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
