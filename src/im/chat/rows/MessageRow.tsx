/*
 * Draws one message as a face, a bubble and a stamp below it. Only a text shows its body as it is;
 * other types go through recordItemPreview, which gives a short wording instead. The stamp follows
 * `local`: a message on its way says so, a failed one becomes a button that sends it again, and
 * one without a local state shows its time.
 */
import { useTr } from '#i18n/locale.ts'
import { usePeopleNames } from '#people/contacts/useContacts.ts'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import { sameAccount } from '#shared/account/names.ts'
import { formatChatTime } from '#shared/im/chatTimes.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { recordItemPreview } from '#shared/im/previews.ts'
import { useIm } from '../../Im.ts'
import styles from './MessageRow.module.css'

interface Props {
  message: ImMessage
  previous: ImMessage | undefined
}

/** One message of a chat. */
export function MessageRow({ message }: Props) {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  const { displayNameOf } = usePeopleNames(ctl)
  const { at, body, local, sender, seq, type } = message
  // Accounts are compared with sameAccount and not with `===`, as two spellings may mean the same
  // account.
  const isOwn = sameAccount(sender, messaging.signIn.me)
  return (
    <div className={styles.row} data-own={isOwn || undefined} data-seq={seq || undefined}>
      <ImAvatar ctl={ctl} username={sender} name={displayNameOf(sender)} size={36} />
      <div className={styles.body}>
        <div className={styles.bubble}>{type === 'text' ? body : recordItemPreview(message, tr)}</div>
        <div className={styles.stamp}>
          {local === 'sending' && tr('发送中…')}
          {local === 'failed' && (
            <button type="button" onClick={() => void messaging.sending.retryFailedMessage(message)}>
              {tr('发送失败,点击重试')}
            </button>
          )}
          {!local && formatChatTime(at)}
        </div>
      </div>
    </div>
  )
}
