/*
 * Draws the chat in sight from top to bottom: messages, what is going on, the queue, then
 * troubles. Each section subscribes to just the fields of the chat store that it needs. The reply
 * being written isn't among the stored messages; it is put together from two strings in the store
 * and shown after them. A key that changes with the chat gives the messages a fresh start and
 * sends the thread to its end.
 */
import { useEffect, useState } from 'react'
import { ChatThread } from '#agent/chat/thread/ChatThread.tsx'
import { LatestMessages } from '#agent/chat/thread/LatestMessages.tsx'
import { StatusLine } from '#agent/render/message/Notes.tsx'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { EmptyState } from '#ui/kit/EmptyState.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import type { ThreadPosition } from '#ui/thread/ThreadPosition.ts'
import { useStore } from '#ui/useStore.ts'
import type { HostedChat } from '../HostedChat.ts'
import type { TopChatMessage } from '../records.ts'
import { HostedMessage } from './HostedMessage.tsx'
import styles from './HostedThread.module.css'
import { QueuedRow } from './QueuedRow.tsx'

interface Props {
  chat: HostedChat
  position: ThreadPosition
}

/** The chat in sight, from its oldest message that is shown to what went wrong last. */
export function HostedThread({ chat, position }: Props) {
  const key = useChatKey(chat)
  // Runs on the first drawing and whenever the key changes, not when messages arrive.
  useEffect(() => position.scrollToBottom(), [position, key])
  return (
    <ChatThread position={position}>
      <Messages key={key} chat={chat} position={position} />
      <Progress chat={chat} />
      <Queue chat={chat} />
      <Troubles chat={chat} />
    </ChatThread>
  )
}

/** Another one for each chat. */
function useChatKey(chat: HostedChat) {
  const inSight = useStore(chat, () => chat.inSight)
  // Keeps the chat last seen together with a counter. Going from one chat to another and back
  // gives 0, 1, 2, so even a return gets a new key and no state is carried over from the earlier
  // visit.
  const [shown, setShown] = useState({ inSight, key: 0 })
  if (shown.inSight === inSight) return shown.key
  const key = shown.key + 1
  // Set while drawing, which React allows for a component's own state: it runs the component again
  // at once. That run finds inSight equal and returns above; without that check it would never
  // end.
  setShown({ inSight, key })
  return key
}

function Messages({ chat, position }: Props) {
  const messages = useStore(chat, ({ messages }) => messages)
  const isLoading = useStore(chat, ({ isLoading }) => isLoading)
  const live = useLiveMessage(chat)
  // A reply that has begun is enough to show the thread, even with no stored message. The skeleton
  // and the introduction are only for a chat with neither.
  if (messages.length === 0 && !live)
    return isLoading ? <ConversationSkeleton transcript /> : <Introduction />
  // The live message is told by identity, so the very object made above has to reach render.
  return (
    <LatestMessages
      messages={messages}
      live={live}
      position={position}
      render={(message) => <HostedMessage chat={chat} message={message} live={message === live} />}
    />
  )
}

/** The reply as far as it has come. */
function useLiveMessage(chat: HostedChat): TopChatMessage | undefined {
  const thoughts = useStore(chat, ({ liveReasoning }) => liveReasoning)
  const text = useStore(chat, ({ liveText }) => liveText)
  // Nothing until the first thought or word has come; Progress covers that time.
  if (!thoughts && !text) return undefined
  // Both parts are there even if one is empty, since the reply's drawing leaves out empty ones.
  // The id stays the same while the text grows.
  return {
    id: 'live',
    role: 'assistant',
    content: [
      { type: 'thinking', text: thoughts },
      { type: 'text', text },
    ],
  }
}

function Introduction() {
  const tr = useTr()
  return (
    <EmptyState
      scene="message"
      text={
        <>
          <span className={styles.lead}>{tr('随便聊点什么。')}</span>
          {tr('发图片我能看懂;说「画一张…」我能生成图片(付费)。')}
          <span className={styles.aside}>{tr('在云端为你服务,电脑不在线也能聊。')}</span>
        </>
      }
    />
  )
}

/** Says what is being done while the reply itself doesn't show it. */
function Progress({ chat }: Pick<Props, 'chat'>) {
  const tr = useTr()
  const tool = useStore(chat, ({ tool }) => tool)
  // The selector gives a mere yes or no, so its result stays the same while the text grows.
  const isSilent = useStore(
    chat,
    ({ isRunning, liveText, liveReasoning }) => isRunning && !liveText && !liveReasoning,
  )
  // A tool goes first, even if part of the reply is already there. Whatever isn't 'drawing' gets
  // the general words.
  if (tool) return <StatusLine busy>{tr(tool === 'drawing' ? '正在画图…' : '正在使用工具…')}</StatusLine>
  return isSilent && <StatusLine busy>{tr('正在输入…')}</StatusLine>
}

function Queue({ chat }: Pick<Props, 'chat'>) {
  const queued = useStore(chat, ({ queued }) => queued)
  return queued.map((entry) => <QueuedRow key={entry.id} chat={chat} entry={entry} />)
}

/**
 * The two are independent and can show together, the banner above the error.
 */
function Troubles({ chat }: Pick<Props, 'chat'>) {
  const banner = useStore(chat, ({ banner }) => banner)
  const error = useStore(chat, ({ error }) => error)
  return (
    <>
      {banner && <Notice>{banner}</Notice>}
      {error && (
        <Notice tone="danger">
          <Icon name="warn" size={16} full />
          {error}
        </Notice>
      )}
    </>
  )
}
