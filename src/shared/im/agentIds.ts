import { colleagueOfAccount } from './conversationIds.ts'
import type { ImConversation } from './conversations.ts'
import type { ImMessage } from './messages.ts'

const assistantPrefix = 'assistant:'

/** Whose assistant an AI is; nothing for an AI colleague. */
export const hostOfAssistant = (agentId: string | undefined) =>
  agentId?.startsWith(assistantPrefix) ? agentId.slice(assistantPrefix.length) : undefined

/** The AI of a private chat. */
export const partnerIdOf = (chat: Pick<ImConversation, 'assistantHostId' | 'colleagueId'> | undefined) =>
  chat?.assistantHostId === undefined ? chat?.colleagueId : assistantPrefix + chat.assistantHostId

/** Which AI wrote a message, in its private chat also without saying so; nothing for people and a group's own helper. */
export function writingAgent(
  { agent, agentId, bot, sender }: Pick<ImMessage, 'agent' | 'agentId' | 'bot' | 'sender'>,
  chat?: Pick<ImConversation, 'assistantHostId' | 'colleagueId'>,
): string | undefined {
  const ofAccount = colleagueOfAccount(sender)
  if (bot || !(agent || agentId || ofAccount)) return undefined
  return agentId || partnerIdOf(chat) || (ofAccount ?? sender)
}
