/*
 * A short conversation menu: one item that starts afresh, if there is one to offer, and then the
 * files. Which of the two starting items appears depends on whether the transcript's record
 * belongs to a colleague.
 */
import { useTr } from '#i18n/locale.ts'
import { MenuButton, type MenuItem } from '#ui/kit/Menu.tsx'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'

interface Props {
  chat: ConversationCoordinator
  /** Opens the files of the conversation's computer. */
  onFiles: () => void
  onNewChat?: () => void
  onNewTopic: () => void
}

export function MoreMenu({ chat, onFiles, onNewChat, onNewTopic }: Props) {
  const tr = useTr()
  const isColleague = useStore(chat.transcript, ({ record }) =>
    Boolean(record?.colleague || record?.colleagueId),
  )
  const items: MenuItem[] = []
  // A colleague wins over onNewChat; with neither, only the files item is left.
  if (isColleague) items.push({ label: tr('开始新话题'), icon: 'squarePencil', onSelect: onNewTopic })
  else if (onNewChat) items.push({ label: tr('新对话'), icon: 'squarePencil', onSelect: onNewChat })
  items.push({ label: tr('文件收发'), icon: 'folder', onSelect: onFiles })
  return <MenuButton icon="more" label={tr('更多')} items={items} />
}
