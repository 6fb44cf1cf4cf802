/*
 * Finds which AI of the open chat wrote a message, and gathers its picture and model. The id tells
 * whether it is an assistant on a device or a colleague, and that decides which source is asked
 * first. The group and the chat's own row fill in what is still missing.
 */
import { useColleagueAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import { hostOfAssistant, partnerIdOf, writingAgent } from '#shared/im/agentIds.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { useAssistantLook } from '../../people/useAssistantLook.ts'
import { useConversation, useGroupInfo } from '../ChatContext.ts'

export type Written = Pick<ImMessage, 'agent' | 'agentId' | 'bot' | 'sender'>

/** Which AI of the open chat wrote a message. */
export const useWritingAgent = (message: Written) => useConversation((row) => writingAgent(message, row))

export const useAgentInGroup = (agentId: string | undefined) =>
  useGroupInfo(({ agents }) => agents.find(({ colleagueId }) => colleagueId === agentId))

/** How an AI looks, and the model with which it works now, where the chat knows it. */
export function useAgentLook(agentId: string | undefined) {
  const device = hostOfAssistant(agentId)
  const assistant = useAssistantLook(device)
  // Hooks must run at every render, so for an assistant this one is called with undefined rather
  // than skipped.
  const colleagueAvatar = useColleagueAvatar(device === undefined ? agentId : undefined)
  const inGroup = useAgentInGroup(agentId)
  const ofPartner = useConversation((row) => {
    // The id is checked first, since two undefined ids would otherwise pass for a match.
    const isPartner = agentId !== undefined && partnerIdOf(row) === agentId
    return isPartner ? row?.currentModelLabel : undefined
  })
  // An empty picture gives way to the one from the group; for the model only a missing value does.
  return {
    isAssistant: device !== undefined,
    avatar: (assistant.avatar ?? colleagueAvatar) || inGroup?.avatar,
    model: assistant.model ?? inGroup?.currentModelLabel ?? ofPartner,
  }
}
