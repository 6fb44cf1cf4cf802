import { useLayoutEffect, useRef } from 'react'
import styles from './work.module.css'

const nearEndPx = 40

/** A log that grows: who reads its end stays there, who has gone up isn't moved. */
export function FollowingLogView({ text, empty }: { text: string; empty: string }) {
  const box = useRef<HTMLPreElement>(null)
  const isAtEnd = useRef(true)
  useLayoutEffect(() => {
    const element = box.current
    if (text && element && isAtEnd.current) element.scrollTop = element.scrollHeight
  }, [text])
  if (!text) return <p className={styles.empty}>{empty}</p>
  return (
    <pre
      ref={box}
      className={styles.log}
      onScroll={({ currentTarget: { scrollTop, scrollHeight, clientHeight } }) => {
        isAtEnd.current = scrollHeight - clientHeight - scrollTop <= nearEndPx
      }}
    >
      {text}
    </pre>
  )
}
