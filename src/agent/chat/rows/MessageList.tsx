import { startTransition, useEffect, useState } from 'react'
import type { Quote } from '#shared/transcript/quotes.ts'
import { afterFrame } from '#ui/afterFrame.ts'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { SpeedBadge } from '../run/SpeedBadge.tsx'
import { useReach } from '../useReach.ts'
import { ArchiveRows } from './ArchiveRows.tsx'
import { assembleChatRows } from './assembleChatRows.ts'
import { ChatRow } from './ChatRow.tsx'
import { firstScreenCount } from './firstScreen.ts'
import { groupRows, isStatus } from './grouping.ts'
import { LoadEarlierButton } from './LoadEarlierButton.tsx'
import styles from './MessageList.module.css'
import { SyncState } from './SyncState.tsx'
import { inStretches } from './stretches.ts'
import { WaitingMessages } from './WaitingMessages.tsx'

interface Props {
  chat: ConversationCoordinator
  /** The assistant can't be reached to go on with a broken reply. */
  restoring?: boolean
  onQuote: (quote: Quote) => void
}

/** The conversation from its oldest loaded message to what still waits to be sent. */
export function MessageList({ chat, restoring, onQuote }: Props) {
  const { messages, loaded } = useStore(chat.transcript)
  const live = useStore(chat.run, ({ live }) => live)
  // Of a session that begins here there is nothing to come.
  const isWaiting = !chat.binding.isNew && !loaded && messages.length === 0 && !live
  return (
    <>
      {isWaiting && <ConversationSkeleton transcript />}
      <SyncState chat={chat} />
      <ArchiveRows chat={chat} />
      <LoadEarlierButton chat={chat} />
      <Rows chat={chat} restoring={restoring} onQuote={onQuote} />
      <WaitingMessages chat={chat} />
    </>
  )
}

function Rows({ chat, restoring, onQuote }: Props) {
  const { messages, msgOffset, shownCount, record } = useStore(chat.transcript)
  const { running, live, retained } = useStore(chat.run)
  const runId = useStore(chat.run, () => chat.run.runId)
  // Nobody answers here any more.
  const hasMoved = useStore(chat.colleague, ({ moved }) => moved !== undefined)
  const isWhole = useAfterPaint(messages.length > 0)
  const rows = assembleChatRows({
    messages,
    msgOffset,
    shownCount: isWhole ? shownCount : Math.min(shownCount, firstScreenCount(messages)),
    fusionRuns: record?.fusionRuns,
    live,
    runId,
    retained,
  })
  const messageIds = new Set(rows.flatMap((row) => (row.kind === 'msg' ? row.msg.id : [])))
  const onEdit = hasMoved
    ? undefined
    : (messageId: string, text: string) => void chat.editAndResend(messageId, text)
  const onContinue = running || restoring || hasMoved ? undefined : () => chat.continueAfterUpstreamError()
  const items = groupRows(rows, running)
  const last = items.at(-1)
  const isAway = useReach(chat) === 'away'
  const speed = running && live && !isAway && <SpeedBadge speed={chat.speed} />
  const status = speed && last && isStatus(last) ? last : undefined
  return (
    <>
      {inStretches(items).map(({ key, items }) => (
        <div key={key} className={styles.stretch} data-messages>
          {items.map((item) => {
            const row = (
              <ChatRow
                key={item.key}
                item={item}
                running={running}
                messageIds={messageIds}
                onEdit={onEdit}
                onQuote={onQuote}
                onContinue={onContinue}
              />
            )
            if (item !== status) return row
            return (
              <div key={item.key} className={styles.status}>
                {row}
                {speed}
              </div>
            )
          })}
        </div>
      ))}
      {speed && !status && <div className={styles.speed}>{speed}</div>}
    </>
  )
}

/** Turns true once what `isThere` has been on screen for a frame, without holding up anything else. */
function useAfterPaint(isThere: boolean) {
  const [isPainted, setIsPainted] = useState(false)
  useEffect(() => {
    if (isThere) return afterFrame(() => startTransition(() => setIsPainted(true)))
  }, [isThere])
  return isPainted
}
