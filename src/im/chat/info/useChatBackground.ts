import { useSyncExternalStore } from 'react'
import { keyValue } from '#platform/keyValue.ts'
import { newChatWith } from '#shared/im/conversationIds.ts'
import { useConv, useConversation } from '../ChatContext.ts'
import { peerOf } from '../chatKind.ts'
import { type ChatBackground, ChatBackgrounds } from './chatBackground.ts'

const backgrounds = new ChatBackgrounds(keyValue)

/** What lies behind the thread of the open chat, and how to choose it: false when that couldn't be kept. */
export function useChatBackground() {
  const conv = useConv()
  const peer = peerOf(conv, useConversation())
  // It was chosen before the first message, which gave the chat its id.
  const before = newChatWith(peer)
  const background = useSyncExternalStore(
    backgrounds.subscribe,
    () => backgrounds.of(conv) ?? (peer ? backgrounds.of(before) : undefined),
  )
  const choose = (next: ChatBackground | undefined) => {
    const isKept = backgrounds.choose(conv, next)
    if (isKept && peer && before !== conv) backgrounds.choose(before, undefined)
    return isKept
  }
  return [background, choose] as const
}
