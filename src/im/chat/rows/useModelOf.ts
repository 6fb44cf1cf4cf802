import type { ImMessage } from '#shared/im/messages.ts'
import { useConversation, useGroupInfo } from '../ChatContext.ts'

/** The model with which the AI that wrote a message works now, where the chat knows it. */
export function useModelOf({ agentId, sender }: ImMessage): string | undefined {
  const ofChat = useConversation((row) => row?.currentModelLabel)
  const id = agentId ?? sender.replace(/^agent:/, '')
  const inGroup = useGroupInfo(
    ({ agents }) => agents.find(({ colleagueId }) => colleagueId === id)?.currentModelLabel,
  )
  return inGroup ?? ofChat
}
