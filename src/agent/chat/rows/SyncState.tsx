import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import styles from './MessageList.module.css'

/** Tells that the computer couldn't be asked for the newest messages. */
export function SyncState({ chat }: { chat: ConversationCoordinator }) {
  const tr = useTr()
  const { syncing, failed, offline, retrying } = useStore(chat.sync)
  const isRetrying = retrying && syncing
  if (!isRetrying && (!failed || offline)) return null
  return (
    <div className={styles.sync}>
      {isRetrying ? (
        <p role="status">
          <Spinner /> {tr('正在同步最新消息…')}
        </p>
      ) : (
        <Button size="small" icon="refresh" onClick={() => chat.retrySync()}>
          {tr('未同步 · 重试')}
        </Button>
      )}
    </div>
  )
}
