import { useEffect, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import { useThread, useVisit } from '../ChatContext.ts'
import styles from './ChatThread.module.css'

/** So near the last message more are fetched. */
const ahead = '1200px'

/** Stands after the last message of the past, and brings the next ones before the reader gets there. */
export function NewerMessages() {
  const tr = useTr()
  const { scroller } = useVisit()
  const thread = useThread()
  const { loadNewerMessages } = thread
  const { hasFailed, rows } = useStore(thread)
  const place = useRef<HTMLDivElement>(null)
  useRetries(hasFailed, loadNewerMessages)
  // Begun anew with the rows: where few have come, the end is still near.
  useEffect(() => {
    const sight = new IntersectionObserver(
      (entries) => {
        if (entries.some(({ isIntersecting }) => isIntersecting)) void loadNewerMessages()
      },
      { root: scroller.current, rootMargin: ahead },
    )
    sight.observe(place.current!)
    return () => sight.disconnect()
  }, [loadNewerMessages, rows, scroller])
  return (
    <div ref={place} className={styles.newer}>
      {hasFailed ? (
        <Button size="small" onClick={() => void loadNewerMessages()}>
          {tr('重试')}
        </Button>
      ) : (
        tr('加载中…')
      )}
    </div>
  )
}
