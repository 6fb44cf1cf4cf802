import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { earlierMessages } from '../transcript/paging.ts'
import styles from './MessageList.module.css'

export function LoadEarlierButton({ chat }: { chat: ConversationCoordinator }) {
  const tr = useTr()
  const { loading, error } = useStore(chat.pager)
  const { count, hasMore } = earlierMessages(useStore(chat.transcript), useStore(chat.archive))
  return (
    <>
      {hasMore && (
        <div className={styles.middle}>
          <Button size="small" busy={loading} onClick={() => void chat.loadEarlier()}>
            {loading ? tr('正在加载…') : `${tr('查看更早的')} ${count} ${tr('条消息')}`}
          </Button>
        </div>
      )}
      {error && (
        <p role="alert" className={styles.note}>
          {tr(error)}
        </p>
      )}
    </>
  )
}
