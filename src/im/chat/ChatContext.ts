import { createContext, useContext } from 'react'
import { isGroupChat } from '#shared/im/conversationIds.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import { useStore } from '#ui/useStore.ts'
import type { ImGroupInfo } from '../data/groups/groupRecord.ts'
import { useIm } from '../Im.ts'
import type { ChatVisit } from './ChatVisit.ts'
import { type ChatKind, chatKindOf } from './chatKind.ts'

export const ChatContext = createContext<ChatVisit | undefined>(undefined)
/** The chat's id, told once for all its messages. */
export const ConvContext = createContext('')

/** The chat around a component. It stays the same object, so reading it redraws nothing. */
export const useVisit = () => useContext(ChatContext)!

export const useConv = () => useContext(ConvContext)

type Row = ImConversation | undefined

/**
 * The chat's row in the list, which tells of its people and settings; a new chat has none. It changes with every
 * message: what is drawn for each of them picks only what it needs.
 */
export function useConversation(): Row
export function useConversation<Part>(pick: (row: Row) => Part): Part
export function useConversation(pick: (row: Row) => unknown = (row) => row) {
  const conv = useConv()
  const { chats } = useIm().messaging
  return useStore(chats, () => pick(chats.find(conv)))
}

export function useChatKind(): ChatKind {
  const conv = useConv()
  return useConversation((row) => chatKindOf(conv, row))
}

const noGroup: { subscribe: () => () => void; snapshot: () => { info?: ImGroupInfo } } = {
  subscribe: () => () => {},
  snapshot: () => ({}),
}

/** Something of the open group's record; nothing in other chats. */
export function useGroupInfo<Part>(pick: (info: ImGroupInfo) => Part): Part | undefined {
  const conv = useConv()
  const { groups } = useIm().messaging
  return useStore<{ info?: ImGroupInfo | undefined }, Part | undefined>(
    isGroupChat(conv) ? groups.of(conv) : noGroup,
    ({ info }) => info && pick(info),
  )
}

/** Its messages. */
export function useThread() {
  const visit = useVisit()
  useConv()
  return visit.thread
}

/** What is being written there. */
export function useComposerDraft() {
  const visit = useVisit()
  useConv()
  return visit.composer
}
