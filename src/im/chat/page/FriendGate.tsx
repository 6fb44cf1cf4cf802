import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { useContacts } from '#people/contacts/useContacts.ts'
import { sameAccount } from '#shared/account/names.ts'
import { Button } from '#ui/kit/Button.tsx'
import { tellUnasked } from '#ui/tellNews.ts'
import { useIm } from '../../Im.ts'
import { useConv, useConversation } from '../ChatContext.ts'
import { directPeer } from '../chatKind.ts'
import styles from './FriendGate.module.css'

/** Tells that the other one is a stranger, and offers to change that. */
export function FriendGate() {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  const { outgoing } = useContacts(ctl)
  const [isSending, setIsSending] = useState(false)
  const peer = directPeer(useConv(), useConversation())
  const isAsked = outgoing.some(({ username }) => sameAccount(username, peer))
  const ask = async () => {
    setIsSending(true)
    await messaging.friends.requestFriendship(peer)
    // The button stays as it is until it makes way for what has become of it.
    await contactsFor(ctl).loadContacts()
    setIsSending(false)
  }
  return (
    <div ref={tellUnasked} className={styles.gate} role="status">
      <p className={styles.text}>{tr('你们不在同一企业,也还不是好友,加好友后才能继续发消息')}</p>
      {isAsked ? (
        <p className={styles.sent}>{tr('好友申请已发出,等待对方验证')}</p>
      ) : (
        <Button size="small" busy={isSending} onClick={() => void ask()}>
          {tr(isSending ? '发送中…' : '加好友')}
        </Button>
      )}
    </div>
  )
}
