/*
 * Picks the face for a message's writer. The checks run from the most special to the plainest: the
 * group's helper, the assistant, another AI, and last an account, which may itself be a bot.
 */
import { AgentAvatar, AssistantAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import type { ImMessage } from '#shared/im/messages.ts'
import { IconFace } from '#ui/kit/Avatar.tsx'
import { useIm } from '../../Im.ts'
import { useAgentLook, useWritingAgent } from './useAgent.ts'

const size = 36

/** Who wrote a message: a person, an AI, or the group's own helper. */
export function SenderFace({ message, name }: { message: ImMessage; name: string }) {
  const { ctl } = useIm()
  const { bot, sender, senderBot } = message
  const agentId = useWritingAgent(message)
  // Called for people too, with an undefined id, because hooks must run in the same order on each
  // render; the returns may only come after it.
  const { avatar, isAssistant } = useAgentLook(agentId)
  if (bot) return <IconFace icon="todo" size={size} />
  if (isAssistant) return <AssistantAvatar name={name} avatar={avatar} size={size} />
  if (agentId !== undefined) return <AgentAvatar name={name} avatar={avatar} size={size} />
  return <ImAvatar ctl={ctl} username={sender} name={name} size={size} bot={senderBot} />
}
