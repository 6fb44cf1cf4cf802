import { createContext, useContext } from 'react'
import { isGroupChat } from '#shared/im/conversationIds.ts'
import { useStore } from '#ui/useStore.ts'
import type { ImGroupInfo } from '../data/groups/groupRecord.ts'
import { useIm } from '../Im.ts'
import type { ChatVisit } from './ChatVisit.ts'

export const ChatContext = createContext<ChatVisit | undefined>(undefined)

/** The chat around a component. It stays the same object, so reading it redraws nothing. */
export const useVisit = () => useContext(ChatContext)!

export const useConv = () => useStore(useVisit(), ({ conv }) => conv)

/** The chat's row in the list, which tells of its people and settings; a new chat has none. */
export function useConversation() {
  const conv = useConv()
  const { chats } = useIm().messaging
  return useStore(chats, () => chats.find(conv))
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
export function useComposer() {
  const visit = useVisit()
  useConv()
  return visit.composer
}
