import { useSyncExternalStore } from 'react'
import { keyValue } from '#platform/keyValue.ts'
import { newChatPeer, newChatWith } from '#shared/im/conversationIds.ts'
import { useIm } from '../../Im.ts'
import { useConv, useConversation } from '../ChatContext.ts'
import { directPeer } from '../chatKind.ts'
import { type ChatBackground, ChatBackgrounds } from './chatBackground.ts'

const backgrounds = new ChatBackgrounds(keyValue)

/** What lies behind the thread of the open chat, and how to choose it: false when that couldn't be kept. */
export function useChatBackground() {
  const { me } = useIm().messaging.signIn
  const conv = useConv()
  const peer = directPeer(conv, useConversation())
  // Until the first message gives the chat its id, everybody on this phone would call it the same.
  const before = `${newChatWith(peer)} ${me}`
  const id = newChatPeer(conv) === undefined ? conv : before
  const background = useSyncExternalStore(
    backgrounds.subscribe,
    () => backgrounds.of(id) ?? (peer ? backgrounds.of(before) : undefined),
  )
  const choose = (next: ChatBackground | undefined) => {
    const isKept = backgrounds.choose(id, next)
    if (isKept && peer && before !== id) backgrounds.choose(before, undefined)
    return isKept
  }
  return [background, choose] as const
}
