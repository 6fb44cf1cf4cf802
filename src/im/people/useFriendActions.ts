/*
 * Carries out blocking, unblocking and deleting for one username, and tells the user how it went.
 * Blocking and deleting ask for confirmation first, then call the contacts, show the outcome and
 * answer whether it was done.
 */
import { useTr } from '#i18n/locale.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { confirmDialog } from '#ui/layers/confirmDialog.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { useIm } from '../Im.ts'

/** What ends a friendship, or keeps somebody away. The answers tell whether it is done. */
export function useFriendActions(username: string) {
  const tr = useTr()
  const { ctl, messaging, places } = useIm()
  const contacts = contactsFor(ctl)
  const name = useContactNameResolver(ctl).distinctNameOf(username)
  // The relay's own error text goes first; the general one serves when there is no reply or no
  // text in it.
  const outcome = (reply: Answer | undefined, done: string) =>
    reply?.ok ? tr(done) : reply?.error || tr('操作失败')
  /** After a failure their page stays, which would hide a notice. */
  const tell = (reply: Answer | undefined, done: string) =>
    void (reply?.ok ? messaging.notice.showImNotice : showToast)(outcome(reply, done))

  const onBlock = async () => {
    // The signal is read at the moment of asking, because Places makes a new one with each move.
    const isSure = await confirmDialog({
      title: `${tr('拉黑')} ${name}?`,
      message: tr('对方将无法给你发消息'),
      confirmText: tr('拉黑'),
      danger: true,
      until: places.left,
    })
    // Declining gives the same answer as a failure, but without any message.
    if (!isSure) return false
    const reply = await contacts.block(username)
    tell(reply, '已拉黑')
    return reply?.ok !== undefined
  }
  const onUnblock = async () => {
    const reply = await contacts.unblock(username)
    showToast(outcome(reply, '已解除拉黑'))
    return reply?.ok !== undefined
  }
  const onDeleteFriend = async () => {
    const isSure = await confirmDialog({
      message: `${tr('删除好友')} ${name}?`,
      confirmText: tr('删除'),
      danger: true,
      until: places.left,
    })
    if (!isSure) return false
    const reply = await contacts.removeFriend(username)
    tell(reply, '已删除')
    // The chats are refreshed whatever the reply was, and nobody waits for it.
    void messaging.chats.refreshConversations()
    return reply?.ok !== undefined
  }
  return { onBlock, onUnblock, onDeleteFriend }
}
