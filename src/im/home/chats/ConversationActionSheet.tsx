/*
 * Builds the menu for a held conversation in up to three groups: marks, export, and what deletes.
 * The row is read afresh from the store, so labels and actions follow changes made while the menu
 * is open. The actions themselves are in chatActions; this component adds the question before
 * clearing and closes a removed chat.
 */
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { useColleagueDistinction } from '#people/roster/useColleagueNotes.ts'
import { type ImConversation, isFileTransferChat } from '#shared/im/conversations.ts'
import type { Point } from '#ui/kit/Menu.tsx'
import { confirmDialog } from '#ui/layers/confirmDialog.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import { useGroupNotes } from '../../data/chats/useGroupNotes.ts'
import { useIm } from '../../Im.ts'
import { type Action, ActionMenu } from '../ActionMenu.tsx'
import { exportChatHistory } from '../exportChatHistory.ts'
import { clearHistory, hideChat, isUnread, toggleMuted, togglePinned, toggleUnread } from './chatActions.ts'

interface Props {
  row: ImConversation
  title: string
  at?: Point | undefined
  close: Close
}

/** What can be done with a conversation of the list. */
export function ConversationActionSheet({ row: held, title, at, close }: Props) {
  const tr = useTr()
  const { ctl, messaging, places } = useIm()
  // It may change, or go, while the sheet is open.
  const row = useStore(messaging.chats, () => messaging.chats.find(held.id)) ?? held
  const { distinctionOf } = useContactNameResolver(ctl)
  const groupNotes = useGroupNotes(ctl)
  const colleagueDistinctionOf = useColleagueDistinction(ctl)
  // A group's note goes before a colleague's distinction, and an empty note falls through to it.
  const distinction =
    row.kind === 'direct'
      ? distinctionOf(row.peer)
      : groupNotes.get(row.id) || colleagueDistinctionOf(row.colleagueId)
  // The distinction tells namesakes apart, above all in the question before clearing: title “Lin”
  // with distinction “Sales” gives “Lin (Sales)”.
  const name = distinction ? `${title} (${distinction})` : title
  const clear = async () => {
    const isMeant = await confirmDialog({
      title: `${tr('清空聊天记录')}？`,
      message: `${name}\n${tr('删除后不可恢复。')}`,
      confirmText: tr('清空'),
      danger: true,
      until: places.left,
    })
    if (isMeant) await clearHistory(messaging, row)
  }
  // The open chat is looked up after the wait, since the user may have gone elsewhere meanwhile;
  // only the removed chat is closed.
  const remove = async () => {
    const isGone = await hideChat(messaging, row)
    if (isGone && places.visit?.conv === row.id) places.closeChat()
  }
  const marks: Action[] = [
    { icon: 'pin', label: tr(row.pinned ? '取消置顶' : '置顶'), run: () => togglePinned(messaging, row) },
    {
      icon: 'bellOff',
      label: tr(row.muted ? '取消免打扰' : '消息免打扰'),
      run: () => toggleMuted(messaging, row),
    },
    {
      icon: 'check',
      label: tr(isUnread(row) ? '标为已读' : '标记未读'),
      // The label uses isUnread as toggleUnread acts: a count or a mark is taken away, and only a
      // chat with neither gets a mark.
      run: () => toggleUnread(messaging, row),
    },
  ]
  const copies: Action[] = [
    {
      icon: 'download',
      label: tr('导出聊天记录'),
      // Exports under the plain title, without the distinction in brackets.
      run: () =>
        exportChatHistory(ctl, messaging, { conv: row.id, title, isFileTransfer: isFileTransferChat(row) }),
    },
  ]
  // Only clearing asks first. A removed chat comes back when somebody writes there.
  const losses: Action[] = [
    { danger: true, icon: 'eraser', label: tr('清空聊天记录'), run: clear },
    { danger: true, icon: 'trash', label: tr('删除会话'), run: remove },
  ]
  // The chat for one's own files can be neither emptied nor removed here.
  const groups = isFileTransferChat(row) ? [marks, copies] : [marks, copies, losses]
  return <ActionMenu title={name} at={at} close={close} groups={groups} />
}
