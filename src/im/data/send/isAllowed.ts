import { aiConsentAccepted, ensureAiConsent } from '#shared/account/aiConsent.ts'
import { isGroupChat } from '#shared/im/conversationIds.ts'
import type { Messaging } from '../Messaging.ts'
import { reachesGroupAgent } from '../outbox/finishMessage.ts'

/**
 * An AI colleague hears only what the user has agreed to. Before the people of a group are loaded nothing is asked:
 * `finishMessage` decides then.
 */
export async function isAllowed(
  { groups, openChat, signIn, surroundings }: Messaging,
  conv: string,
  body: string,
) {
  if (aiConsentAccepted() || !isGroupChat(conv)) return true
  if (!reachesGroupAgent({ groupOf: groups.of, signIn, surroundings }, conv, body)) return true
  const { conv: open } = openChat.snapshot()
  return (await ensureAiConsent()) && openChat.snapshot().conv === open
}
