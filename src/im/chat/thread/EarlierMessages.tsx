/*
 * Offers a button for fetching earlier messages as long as the thread has any, and draws nothing
 * otherwise. The thread's state also makes the button busy while they load.
 */
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useStore } from '#ui/useStore.ts'
import { useThread, useVisit } from '../ChatContext.ts'
import styles from './ChatThread.module.css'

/** Stands before the first message that the phone has. */
export function EarlierMessages() {
  const tr = useTr()
  const { loadEarlierMessages } = useVisit()
  const { hasEarlier, isLoadingEarlier } = useStore(useThread())
  if (!hasEarlier) return null
  return (
    <div className={styles.earlier}>
      <Button size="small" busy={isLoadingEarlier} onClick={() => void loadEarlierMessages()}>
        {tr(isLoadingEarlier ? '加载中…' : '加载更早的消息')}
      </Button>
    </div>
  )
}
