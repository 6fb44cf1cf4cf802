import { inTime } from '#platform/clock.ts'
import { aiConsentAccepted, ensureAiConsent } from '#shared/account/aiConsent.ts'
import { isGroupChat } from '#shared/im/conversationIds.ts'
import { mentionsAgent } from '#shared/im/mentions.ts'
import { isVoiceFileBody } from '#shared/im/voiceWakeHints.ts'
import type { GroupAgent } from '../groups/groupRecord.ts'
import type { Messaging } from '../Messaging.ts'
import { peopleOfGroup } from '../outbox/finishMessage.ts'

const peopleWithinMs = 8000

/** An AI colleague hears only what the user has agreed to. Whoever has gone on to another chat isn't asked there. */
export async function isAllowed(messaging: Messaging, conv: string, body: string) {
  const isStillThere = sameChatOpen(messaging)
  if (aiConsentAccepted() || !(await reachesGroupAgent(messaging, conv, body))) return true
  return isStillThere() && (await ensureAiConsent()) && isStillThere()
}

function sameChatOpen({ openChat }: Messaging) {
  const { conv } = openChat.snapshot()
  return () => openChat.snapshot().conv === conv
}

/** Whether an AI colleague of the group is mentioned, or woken by a voice. Its people are waited for. */
async function reachesGroupAgent({ groups, signIn, surroundings }: Messaging, conv: string, body: string) {
  const isVoice = isVoiceFileBody(body)
  if (!isGroupChat(conv) || !(isVoice || body.includes('@'))) return false
  await inTime(surroundings.clock, peopleWithinMs, groups.of(conv).loadRoster(), false)
  const { info } = groups.of(conv).snapshot()
  const isColleague = ({ colleagueId }: GroupAgent) => !colleagueId.startsWith('bot:')
  if (isVoice) return info?.voiceAutoAgent === true && info.agents.some(isColleague)
  return mentionsAgent(body, peopleOfGroup({ groupOf: groups.of, signIn, surroundings }, conv) ?? [])
}
