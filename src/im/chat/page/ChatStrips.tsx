/*
 * Stacks the strips that stand above the composer. The gate passed in decides two of them: the
 * friend gate shows for 'friend', the running bots unless it is 'othersBot'. A hook decides on the
 * notice of a gone chat, and the last three are rendered in any case.
 */
import { isGroupChat } from '#shared/im/conversationIds.ts'
import { RunningBotsStrip } from '../../bots/RunningBotsStrip.tsx'
import { useConv, useConversation, useVisit } from '../ChatContext.ts'
import { directPeer } from '../chatKind.ts'
import { AgentBusyStrip } from '../colleagues/AgentBusyStrip.tsx'
import { BackgroundWorkStrip } from '../colleagues/BackgroundWork.tsx'
import { PrivateTaskReminders } from '../colleagues/PrivateTaskReminders.tsx'
import { GoneNotice } from '../group/GoneNotice.tsx'
import { useIsGone } from '../group/useIsGone.ts'
import { FriendGate } from './FriendGate.tsx'
import type { Gate } from './useGate.ts'

/** What one has to know before writing here. */
export const ChatStrips = ({ gate }: { gate: Gate }) => (
  <>
    {gate === 'friend' && <FriendGate />}
    {useIsGone() && <GoneNotice />}
    {gate !== 'othersBot' && <OwnBots />}
    <BackgroundWorkStrip />
    <AgentBusyStrip />
    <PrivateTaskReminders />
  </>
)

/** What the user's bots do here. */
function OwnBots() {
  const { layers } = useVisit()
  const conv = useConv()
  const peer = directPeer(conv, useConversation())
  const isGroup = isGroupChat(conv)
  // A chat with neither a direct peer nor a group id gets no strip. Only groups pass the callback,
  // which opens bot b as colleague bot:b.
  if (!peer && !isGroup) return null
  const openColleagueCard = (botId: string) => layers.show({ kind: 'colleague', colleagueId: `bot:${botId}` })
  return <RunningBotsStrip conv={conv} peer={peer} {...(isGroup && { onOpenBotCard: openColleagueCard })} />
}
