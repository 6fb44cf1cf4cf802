/*
 * Shows one of two ways back to the newest message, or none. A chip with words goes before the
 * plain arrow button, and both call the same `backToLatest`.
 */
import { useTr } from '#i18n/locale.ts'
import { counted } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { keepFree } from '#ui/keptFree.ts'
import { Chip } from '#ui/kit/Chip.tsx'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { useConv, useThread, useVisit } from '../ChatContext.ts'
import styles from './ChatThread.module.css'

/** Leads back to the newest message, and tells how many have come meanwhile. */
export function WayToEnd() {
  const tr = useTr()
  const { backToLatest, position, selection } = useVisit()
  const conv = useConv()
  const isInPast = useStore(useThread(), (view) => view.isInPast)
  // The count belongs to the open chat, so for any other conversation it is taken as 0.
  const newBelow = useStore(useIm().messaging.openChat, (view) => (view.conv === conv ? view.newBelow : 0))
  const { away, canJump } = useStore(position)
  const isSelecting = useStore(selection, ({ seqs }) => seqs !== undefined)
  // New messages count only while the reader is away from the end. In the past the chip shows
  // regardless, without a number.
  const hasNews = away && newBelow > 0
  if (isInPast || hasNews)
    return (
      <div ref={keepFree} className={styles.toEnd}>
        <Chip icon="chevronDown" onClick={backToLatest}>
          {isInPast ? tr('回到最新消息') : counted(newBelow, tr('条新消息'))}
        </Chip>
      </div>
    )
  // Selecting hides the arrow but not the chip above.
  if (!canJump || isSelecting) return null
  return (
    <button
      ref={keepFree}
      type="button"
      className={`${styles.toEnd} ${styles.jump}`}
      aria-label={tr('回到底部')}
      title={tr('回到底部')}
      onClick={backToLatest}
    >
      <Icon name="chevronDown" size={20} />
    </button>
  )
}
