import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useController } from '#relay/useController.ts'
import { counted } from '#shared/text/translate.ts'
import { Chip } from '#ui/kit/Chip.tsx'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { useChatTitle } from '../../useChatTitle.ts'
import { useConv, useConversation, useVisit } from '../ChatContext.ts'
import { mostInSight } from '../ChatVisit.ts'
import { RecapCard } from './RecapCard.tsx'
import { recapsFor } from './Recaps.ts'
import styles from './UnreadPills.module.css'

/** From so many unread messages on a recap helps. */
const recapUnreadMin = 10

/** Help with what has come since the last visit: a way to its beginning, and a recap. */
export function UnreadPills() {
  const tr = useTr()
  const visit = useVisit()
  const { firstUnread } = useStore(visit)
  const conv = useConv()
  const title = useChatTitle(conv, useConversation())
  const recaps = useController(useIm().ctl, recapsFor)
  const { busy, card } = useStore(recaps)
  /** The place to which the user was led. */
  const [reached, setReached] = useState<number>()
  const { count, seq } = (reached !== firstUnread?.seq && firstUnread) || { count: 0, seq: 0 }
  return (
    <>
      {count >= recapUnreadMin && (
        <div className={styles.pills}>
          {count > mostInSight && (
            <Chip
              icon="chevronUp"
              onClick={async () => {
                setReached(seq)
                if (!(await visit.jumpToMessage(seq))) setReached(undefined)
              }}
            >
              {counted(count, tr('条新消息'))}
            </Chip>
          )}
          <Chip
            icon="sparkles"
            disabled={busy !== undefined}
            onClick={() => void recaps.runAiRecap({ conv, seq, title })}
          >
            {tr(busy === conv ? '总结中…' : 'AI 速览未读')}
          </Chip>
        </div>
      )}
      {card?.conv === conv && <RecapCard recap={card} onClose={recaps.close} />}
    </>
  )
}
