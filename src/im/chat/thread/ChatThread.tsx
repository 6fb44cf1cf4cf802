import { useEffect, useRef } from 'react'
import { followThread } from '#ui/thread/followThread.ts'
import { useStore } from '#ui/useStore.ts'
import { useThread, useVisit } from '../ChatContext.ts'
import { MessageRow } from '../rows/MessageRow.tsx'
import styles from './ChatThread.module.css'

/** The messages of the open chat. */
export function ChatThread() {
  const { position } = useVisit()
  const scroller = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const { rows } = useStore(useThread())
  useEffect(() => {
    const element = scroller.current!
    const composer = element.parentElement!.querySelector<HTMLElement>('.im-composer')!
    return followThread({ scroller: element, content: content.current!, composer }, position)
  }, [position])
  return (
    <div ref={scroller} className={styles.scroller}>
      <div ref={content} className={`chat-scale ${styles.content}`}>
        {rows.map((message, at) => (
          <MessageRow key={message.id} message={message} previous={rows[at - 1]} />
        ))}
      </div>
    </div>
  )
}
