import { type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react'
import { dispatchBack, useOverlayOpen } from '#ui/layers/back.ts'
import styles from './InPlace.module.css'

interface Props {
  /** The conversation. */
  children: ReactNode
  /** Stands in its place; the conversation waits below as it is. */
  page?: { label: string; content: ReactNode }
}

/** Whatever stands beside the conversation stays, also while a page takes the conversation's place. */
export const InPlace = ({ children, page }: Props) => (
  <div className={styles.place}>
    <div className={styles.place} inert={page !== undefined}>
      {children}
    </div>
    {page && <Page key={page.label} {...page} />}
  </div>
)

function Page({ label, content }: NonNullable<Props['page']>) {
  const page = useRef<HTMLDivElement>(null)
  useOverlayOpen()
  useEffect(() => {
    const before = document.activeElement
    page.current!.focus({ preventScroll: true })
    return () => {
      if (document.activeElement === document.body && before instanceof HTMLElement)
        before.focus({ preventScroll: true })
    }
  }, [])
  const goBack = (event: KeyboardEvent) => {
    if (event.key === 'Escape' && !event.defaultPrevented && !event.nativeEvent.isComposing) dispatchBack()
  }
  return (
    <div ref={page} role="dialog" aria-label={label} tabIndex={-1} className={styles.page} onKeyDown={goBack}>
      {content}
    </div>
  )
}
