import { useContext, useEffect, useEffectEvent, useRef } from 'react'
import { onPageSeen } from '#platform/appLifecycle.ts'
import { PaneActiveContext } from '#ui/layers/back.ts'
import styles from './AnnouncementBody.module.css'

interface Props {
  text: string
  /** Somebody still has to read it, and could. */
  enabled: boolean
  onSeen: () => void
}

/** A sliver of a long text counts, an edge that only touches the screen doesn't. */
const anyOverlap = 0.0001

/** The text of an announcement, which tells when it was on screen. */
export function AnnouncementBody({ text, enabled, onSeen }: Props) {
  const isWatched = useContext(PaneActiveContext) && enabled
  const body = useRef<HTMLParagraphElement>(null)
  const seen = useEffectEvent(onSeen)
  useEffect(() => {
    if (!isWatched) return
    let isInSight = false
    const look = () => {
      if (isInSight && document.visibilityState === 'visible') seen()
    }
    const observer = new IntersectionObserver(
      (entries) => {
        isInSight = entries.at(-1)!.isIntersecting
        look()
      },
      { threshold: anyOverlap },
    )
    observer.observe(body.current!)
    const stopListening = onPageSeen(look)
    return () => {
      observer.disconnect()
      stopListening()
    }
  }, [isWatched])
  return (
    <p ref={body} className={styles.text} dir="auto">
      {text}
    </p>
  )
}
