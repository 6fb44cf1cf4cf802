import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react'
import { PageHeader } from '../kit/PageHeader.tsx'
import styles from './CardsPage.module.css'

interface Props {
  title: string
  onBack: () => void
  /** For one that lies over the page: it is closed, not left, and this says so. */
  closeLabel?: string
  /** A button at the right end of the header. */
  action?: ReactNode
  /** What it shows is being read. */
  busy?: boolean
  /** Its end is near: after a scroll, or since it isn't any longer. */
  onNearEnd?: () => void
  children: ReactNode
}

const nearEndPx = 240

/** A page of cards that was opened from a list. */
export function CardsPage({ title, onBack, closeLabel, action, busy, onNearEnd, children }: Props) {
  const page = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const look = () => {
    const { scrollHeight, scrollTop, clientHeight } = page.current!
    if (clientHeight > 0 && scrollHeight - scrollTop - clientHeight < nearEndPx) onNearEnd?.()
  }
  const grown = useEffectEvent(look)
  useEffect(() => {
    const growth = new ResizeObserver(() => grown())
    growth.observe(content.current!)
    return () => growth.disconnect()
  }, [])
  return (
    <div ref={page} className={styles.page} aria-busy={busy || undefined} onScroll={look}>
      <PageHeader
        title={title}
        onBack={onBack}
        closes={closeLabel !== undefined}
        backLabel={closeLabel}
        actions={action}
      />
      <div ref={content} className={styles.content}>
        {children}
      </div>
    </div>
  )
}
