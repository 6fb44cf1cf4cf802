/*
 * Puts the list of chats into a sheet with buttons for the memories and for a new chat. Choosing a
 * chat closes the sheet through the list's onOpen, as does beginning a new one. The memories
 * button closes nothing itself and leaves that to the parent.
 */
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import type { HostedChat } from '../HostedChat.ts'
import { ChatList } from './ChatList.tsx'

interface Props {
  chat: HostedChat
  onMemories: () => void
  close: Close
}

/** Leads to another chat, or to a new one. */
export function ChatListSheet({ chat, onMemories, close }: Props) {
  const tr = useTr()
  // Closes first and then changes the chat.
  const begin = () => {
    close()
    chat.newTopChat()
  }
  return (
    <Sheet
      title={tr('对话列表')}
      close={close}
      actions={
        <>
          <Button size="tall" icon="sparkles" onClick={onMemories}>
            {tr('我的记忆')}
          </Button>
          <Button size="tall" kind="primary" icon="plus" onClick={begin}>
            {tr('新建对话')}
          </Button>
        </>
      }
    >
      <ChatList chat={chat} onOpen={close} />
    </Sheet>
  )
}
