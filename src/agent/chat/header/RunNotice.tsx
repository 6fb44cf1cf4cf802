/*
 * Shows the run notice from the chat's notices as an alert, with a button that calls the same
 * setter without a text.
 */
import { useTr } from '#i18n/locale.ts'
import { isRetryExhaustedNotice } from '#shared/transcript/emptyOutput.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import styles from './RunNotice.module.css'

/** Why the last run went wrong, unless its last message says so already. */
export function RunNotice({ chat }: { chat: ConversationCoordinator }) {
  const tr = useTr()
  const text = useStore(chat.notices, ({ run }) => run)
  // Undefined for an empty transcript, so the check below has to take a missing message as well.
  const last = useStore(chat.transcript, ({ messages }) => messages.at(-1))
  if (!text || isRetryExhaustedNotice(last, text)) return null
  return (
    <div role="alert" className={styles.notice}>
      <span className={styles.text}>{tr(text)}</span>
      <IconButton icon="close" label={tr('关闭')} onClick={() => chat.notices.run()} />
    </div>
  )
}
