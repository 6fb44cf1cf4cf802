/*
 * Puts one hosted chat on the screen: header, thread and composer, with three sheets that open
 * over them. The sheets' states live at the top, and the header only gets callbacks to open two of
 * them; the memories are reached from within the list of chats. Thread and composer share one
 * scroll position. Where the list of chats already stands beside the screen, the header drops its
 * buttons for it.
 */
import { type ReactNode, useContext, useEffect, useState } from 'react'
import { ConversationFrame } from '#agent/chat/ConversationFrame.tsx'
import { ChatCtlContext } from '#agent/render/contexts.ts'
import { modelButtonLabel } from '#hosts/models/modelButtonLabel.ts'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Chip } from '#ui/kit/Chip.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Strip } from '#ui/kit/Strip.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { SplitParallelContext } from '#ui/panes/SplitParallelContext.ts'
import { ThreadPosition } from '#ui/thread/ThreadPosition.ts'
import { useStore } from '#ui/useStore.ts'
import { AutoReadToggle } from '#voice/speech/AutoReadControls.tsx'
import { chosenTopChatModel, topChatModels } from '../chosenTopChatModel.ts'
import type { HostedChat } from '../HostedChat.ts'
import { ChatListSheet } from './ChatListSheet.tsx'
import { ChatMemoriesSheet } from './ChatMemoriesSheet.tsx'
import styles from './HostedChatScreen.module.css'
import { HostedComposer } from './HostedComposer.tsx'
import { HostedModelSheet } from './HostedModelSheet.tsx'
import { HostedThread } from './HostedThread.tsx'

interface Props {
  ctl: MultiNodeController
  chat: HostedChat
  /** The tab bar, while it belongs under the composer. */
  bottom: ReactNode
}

/** The chat in sight, with the ways to the others. */
export function HostedChatScreen({ ctl, chat, bottom }: Props) {
  // Made in the initializer of the state, so one object lasts as long as the screen does. It has
  // to be the same for both children: the composer calls scrollToBottom on it and the thread is
  // what moves.
  const [position] = useState(() => new ThreadPosition(() => performance.now()))
  const listing = useOver()
  const remembering = useOver()
  const choosingModel = useOver()
  const isBesideList = useContext(SplitParallelContext)
  // Once the list stands beside the chat, an open sheet with the same list would show it twice, so
  // it is cleared. The sheets for memories and models stay as they are.
  useEffect(() => {
    if (isBesideList) listing.clear()
  }, [listing, isBesideList])
  // The context carries the controller down to parts that get no ctl of their own, such as
  // HostedPictures, which asks it for the relay's address.
  return (
    <ChatCtlContext value={ctl}>
      <ConversationFrame>
        <Header
          ctl={ctl}
          chat={chat}
          onList={() => listing.open(true)}
          onModels={() => choosingModel.open(true)}
        />
        <HostedThread chat={chat} position={position} />
        <HostedComposer chat={chat} position={position} bottom={bottom} />
        <Opened over={listing}>
          {(_, close) => (
            <ChatListSheet chat={chat} onMemories={() => remembering.open(true)} close={close} />
          )}
        </Opened>
        <Opened over={remembering}>{(_, close) => <ChatMemoriesSheet ctl={ctl} close={close} />}</Opened>
        <Opened over={choosingModel}>
          {(_, close) => <HostedModelSheet ctl={ctl} chat={chat} close={close} />}
        </Opened>
      </ConversationFrame>
    </ChatCtlContext>
  )
}

interface HeaderProps extends Pick<Props, 'ctl' | 'chat'> {
  onList: () => void
  onModels: () => void
}

function Header({ ctl, chat, onList, onModels }: HeaderProps) {
  const tr = useTr()
  const title = useStore(chat, ({ title }) => title)
  // Beside the list, its column already has the name of the section and the button for a new chat.
  // So the header leaves out its own buttons and calls an untitled chat a new chat instead of
  // repeating the section's name.
  const isBesideList = useContext(SplitParallelContext)
  return (
    <PageHeader
      title={title || tr(isBesideList ? '新聊天' : '纯聊天')}
      actions={
        <>
          <AutoReadToggle />
          {!isBesideList && (
            <>
              <IconButton icon="menu" label={tr('对话列表')} onClick={onList} />
              <IconButton icon="plus" label={tr('新聊天')} onClick={chat.newTopChat} />
            </>
          )}
        </>
      }
    >
      <div className={styles.controls}>
        <Strip>
          <ModelChip ctl={ctl} chat={chat} onPress={onModels} />
        </Strip>
      </div>
    </PageHeader>
  )
}

/**
 * Reads from two sources: the chat store tells which model was chosen, the controller which ones
 * there are. The label is worked out from both, so it follows a change in either.
 */
function ModelChip({ ctl, chat, onPress }: Pick<Props, 'ctl' | 'chat'> & { onPress: () => void }) {
  const tr = useTr()
  const chosen = useStore(chat, ({ model }) => model)
  const label = useController(ctl, () => {
    const hosted = topChatModels(ctl)
    const id = chosenTopChatModel(ctl, chosen)
    // With no models there is nothing to name, so even a chosen id gives way to the words about
    // loading.
    return hosted.length > 0
      ? modelButtonLabel({ hosted, withheld: ctl.hostedWithheld }, id, tr)
      : tr('模型列表加载中…')
  })
  return (
    <Chip chevron aria-haspopup="dialog" title={label} onClick={onPress}>
      <span className={styles.model}>{label}</span>
    </Chip>
  )
}
