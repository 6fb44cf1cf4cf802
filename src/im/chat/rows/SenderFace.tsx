import { AgentAvatar, useColleagueAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import type { ImMessage } from '#shared/im/messages.ts'
import { IconFace } from '#ui/kit/Avatar.tsx'
import { useIm } from '../../Im.ts'

const size = 36

/** Who wrote a message: a person, an AI colleague, or the group's own helper. */
export function SenderFace({ message, name }: { message: ImMessage; name: string }) {
  const { ctl } = useIm()
  const { agent, agentId, bot, sender, senderBot } = message
  const avatar = useColleagueAvatar(agentId)
  if (bot) return <IconFace icon="todo" size={size} />
  if (agent) return <AgentAvatar name={name} avatar={avatar} size={size} />
  return <ImAvatar ctl={ctl} username={sender} name={name} size={size} bot={senderBot} />
}
