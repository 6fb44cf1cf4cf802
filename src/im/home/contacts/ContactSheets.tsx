/*
 * Draws whichever sheet or menu lies over the contacts, chosen by the kind of a single value that
 * the parent holds. An action in a menu that needs another sheet hands a new value to onSheet, so
 * the parent swaps what is shown and the menus keep no state about it. Every branch gets the same
 * close, under whatever name its component has for it.
 */
import { useTr } from '#i18n/locale.ts'
import type { BotAccount } from '#people/contacts/contactRecords.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import type { Point } from '#ui/kit/Menu.tsx'
import type { Close, Over } from '#ui/layers/Over.tsx'
import { onDemand } from '#ui/onDemand.tsx'
import { useIm } from '../../Im.ts'
import { useFriendActions } from '../../people/useFriendActions.ts'
import { ActionMenu } from '../ActionMenu.tsx'
import { BotManager } from '../BotManager.ts'
import { BotRenameSheet } from './BotRenameSheet.tsx'
import { RemarkSheet } from './RemarkSheet.tsx'

/** What lies over the contacts. */
export type ContactSheet =
  | { kind: 'friend'; username: string; at: Point | undefined }
  | { kind: 'remark'; username: string }
  | { kind: 'assistant'; device: string }
  | { kind: 'bot'; bot: BotAccount; at: Point | undefined }
  | { kind: 'rename' | 'manage'; bot: BotAccount }

/**
 * Loaded when it is first needed, so the card's code doesn't come with the contacts list.
 */
const AssistantCard = onDemand(async () => (await import('../../people/AssistantCard.tsx')).AssistantCard)

/**
 * The parent owns which sheet is open; both callbacks change that one value, so there is one sheet
 * at a time.
 */
interface Props {
  sheet: ContactSheet
  close: Close
  onSheet: Over<ContactSheet>['open']
}

/**
 * A new kind in ContactSheet needs its own case here, or nothing would be drawn for it.
 */
export function ContactSheets({ sheet, close, onSheet }: Props) {
  const { places } = useIm()
  switch (sheet.kind) {
    case 'friend':
      return <FriendActionSheet username={sheet.username} at={sheet.at} close={close} onSheet={onSheet} />
    case 'remark':
      return <RemarkSheet username={sheet.username} close={close} />
    case 'assistant': {
      const { device } = sheet
      // Closes the card before going to the chat, so that it isn't left lying over the contacts
      // when the user comes back.
      const write = () => {
        close()
        places.openAssistantChat(device)
      }
      return <AssistantCard device={device} onMessage={write} onClose={close} />
    }
    case 'bot':
      return <BotActionSheet bot={sheet.bot} at={sheet.at} close={close} onSheet={onSheet} />
    case 'rename':
      return <BotRenameSheet bot={sheet.bot} close={close} />
    case 'manage':
      // The manager is told the bot by name, not by id as the rename is.
      return <BotManager initialMenuBot={sheet.bot.name} onClose={close} />
  }
}

/**
 * What both menus need besides their subject. The place is that of the long press, and is
 * undefined where the press gave none.
 */
interface MenuProps extends Pick<Props, 'close' | 'onSheet'> {
  at: Point | undefined
}

function FriendActionSheet({ username, at, close, onSheet }: MenuProps & { username: string }) {
  const tr = useTr()
  // Takes the distinct name and not the plain display name of the rows, as this menu can block or
  // delete the person.
  const name = useContactNameResolver(useIm().ctl).distinctNameOf(username)
  const { onBlock, onDeleteFriend } = useFriendActions(username)
  // Opens the remark sheet for the same person in place of this menu.
  const remark = () => onSheet({ kind: 'remark', username })
  return (
    <ActionMenu
      title={name}
      at={at}
      close={close}
      groups={[
        [{ icon: 'pencil', label: tr('设置备注'), run: remark }],
        [
          { danger: true, icon: 'ban', label: tr('拉黑'), run: onBlock },
          { danger: true, icon: 'trash', label: tr('删除好友'), run: onDeleteFriend },
        ],
      ]}
    />
  )
}

/**
 * Both actions pass the whole bot record on, because the sheets that follow read its id or name
 * from it and don't look it up again.
 */
function BotActionSheet({ bot, at, close, onSheet }: MenuProps & { bot: BotAccount }) {
  const tr = useTr()
  return (
    <ActionMenu
      title={bot.name}
      at={at}
      close={close}
      groups={[
        [
          { icon: 'pencil', label: tr('改名'), run: () => onSheet({ kind: 'rename', bot }) },
          { icon: 'robot', label: tr('机器人管理'), run: () => onSheet({ kind: 'manage', bot }) },
        ],
      ]}
    />
  )
}
