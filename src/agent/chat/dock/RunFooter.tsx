import { AiContentNote } from '#account/consent/AiContentNote.tsx'
import { useEnterSends } from '#composer/sendMode.ts'
import { useTr } from '#i18n/locale.ts'
import { ComposerFooter } from '#ui/thread/ComposerFooter.tsx'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import styles from './RunFooter.module.css'

export function RunFooter({ chat }: { chat: ConversationCoordinator }) {
  const tr = useTr()
  const isWorking = useStore(chat.run, ({ running, live }) => running && live !== undefined)
  const enterSends = useEnterSends()
  const idle = enterSends ? tr('回车发送') : tr('随时提问')
  return (
    <ComposerFooter>
      <span role="status" className={styles.state}>
        {isWorking && (
          <span className={styles.wave} aria-hidden="true">
            <i />
            <i />
            <i />
          </span>
        )}
        {isWorking ? tr('正在工作') : idle}
      </span>
      <AiContentNote />
    </ComposerFooter>
  )
}
