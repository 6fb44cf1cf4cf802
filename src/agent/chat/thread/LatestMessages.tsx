import { Fragment, type ReactNode, useLayoutEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { counted } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { ThreadPosition } from '#ui/thread/ThreadPosition.ts'
import styles from './LatestMessages.module.css'

const pageSize = 60

interface Props<Message> {
  messages: readonly Message[]
  /** The one that is being written below them. */
  live?: Message | undefined
  position: ThreadPosition
  render: (message: Message) => ReactNode
}

/** The end of a long conversation. Earlier messages come when they are asked for, and move nothing that is in sight. */
export function LatestMessages<Message>({ messages, live, position, render }: Props<Message>) {
  const tr = useTr()
  const [count, setCount] = useState(pageSize)
  useLayoutEffect(() => position.rearranged(), [position, messages])
  const hidden = Math.max(0, messages.length - count)
  const showEarlier = () => {
    position.holdPlace()
    setCount(count + pageSize)
  }
  const rows = live === undefined ? messages : [...messages, live]
  return (
    <>
      {hidden > 0 && (
        <div className={styles.earlier}>
          <Button size="small" onClick={showEarlier}>
            {`${tr('查看更早的')} ${counted(hidden, tr('条消息'))}`}
          </Button>
        </div>
      )}
      {rows.slice(hidden).map((message, index) => {
        // A message keeps its place when it is complete, or known elsewhere, and so it stays as it was unfolded.
        const place = hidden + index
        return <Fragment key={place}>{render(message)}</Fragment>
      })}
    </>
  )
}
