/*
 * Draws a scrolling column: a header with two buttons, the list of chats, and a sheet of memories
 * that opens over it. Choosing and deleting chats is left wholly to the list, which reads the chat
 * store itself. The controller is only passed through to the sheet.
 */
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { toggleCompactHeader } from '#ui/kit/toggleCompactHeader.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import type { HostedChat } from '../HostedChat.ts'
import styles from './ChatColumn.module.css'
import { ChatList } from './ChatList.tsx'
import { ChatMemoriesSheet } from './ChatMemoriesSheet.tsx'

interface Props {
  ctl: MultiNodeController
  chat: HostedChat
}

/** The chats beside the one in sight, where there is room for both. */
export function ChatColumn({ ctl, chat }: Props) {
  const tr = useTr()
  const remembering = useOver()
  // chat.newTopChat is handed over detached from its object, so it has to keep working when it
  // isn't called as a method. The list gets no onOpen here, as nothing has to close when a chat is
  // chosen.
  return (
    <div
      className={styles.column}
      data-solid-headers
      onScroll={(event) => toggleCompactHeader(event.currentTarget)}
    >
      <PageHeader
        large
        title={tr('纯聊天')}
        actions={
          <>
            <IconButton icon="sparkles" label={tr('我的记忆')} onClick={() => remembering.open(true)} />
            <IconButton icon="plus" label={tr('新聊天')} onClick={chat.newTopChat} />
          </>
        }
      />
      <Section>
        <ChatList chat={chat} />
      </Section>
      <Opened over={remembering}>{(_, close) => <ChatMemoriesSheet ctl={ctl} close={close} />}</Opened>
    </div>
  )
}
