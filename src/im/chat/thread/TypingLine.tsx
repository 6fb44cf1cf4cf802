/*
 * Shows the name of whoever is typing in this conversation, and nothing in a chat with oneself.
 */
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { isSelfChat } from '#shared/im/conversationIds.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { useConv } from '../ChatContext.ts'
import styles from './ChatThread.module.css'

/** Who is writing just now. */
export function TypingLine() {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  const { displayNameOf } = useContactNameResolver(ctl)
  const conv = useConv()
  // The open chat may already be another conversation than the one drawn here. Its typist is then
  // ignored, so no name appears under the wrong messages.
  const typing = useStore(messaging.openChat, (view) => (view.conv === conv ? view.typing : undefined))
  if (!typing || isSelfChat(conv)) return null
  return (
    <div className={styles.typing} role="status">
      <bdi>{displayNameOf(typing)}</bdi> {tr('正在输入…')}
    </div>
  )
}
