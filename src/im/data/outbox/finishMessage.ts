import { mentionable, mentionRoster } from '#composer/mentions/mentionPeople.ts'
import { tr } from '#i18n/locale.ts'
import { type Clock, inTime } from '#platform/clock.ts'
import { aiConsentAccepted, aiConsentStore } from '#shared/account/aiConsent.ts'
import { colleagueOfAccount, isGroupChat } from '#shared/im/conversationIds.ts'
import { mentionedAccounts, mentionsAgent, mentionsForOthers, type Person } from '#shared/im/mentions.ts'
import { isVoiceFileBody } from '#shared/im/voiceWakeHints.ts'
import type { Group } from '../groups/Group.ts'
import type { GroupAgent } from '../groups/groupRecord.ts'
import type { Messaging } from '../Messaging.ts'
import type { MessagingSignIn } from '../MessagingSignIn.ts'
import type { Surroundings } from '../surroundings.ts'
import type { Threads } from '../threads/Threads.ts'
import { withdrawnIn, withoutWithdrawn } from '../threads/withdrawn.ts'
import type { QueuedArgs, SendQueueEntry } from './queuedMessages.ts'

const mostMentions = 20
/** Whoever has waited longer may have missed what was withdrawn. */
const lateMs = 1000
const newsWithinMs = 5000

export interface FinishParts {
  signIn: MessagingSignIn
  surroundings: Surroundings
  threads: Threads
  groupOf(conv: string): Pick<Group, 'loadRoster' | 'snapshot'>
}

/** Everybody whom words in a group may mention, by all names that the user knows; nothing until they are loaded. */
export function peopleOfGroup(
  { groupOf, signIn, surroundings }: Omit<FinishParts, 'threads'>,
  conv: string,
): readonly Person[] | undefined {
  const { info } = groupOf(conv).snapshot()
  return info && mentionable(mentionRoster(info, surroundings.peopleNames(signIn.ctl)))
}

/** Whether an AI colleague of the group is mentioned, or woken by a voice, as far as its people are loaded. */
export function reachesGroupAgent(parts: Omit<FinishParts, 'threads'>, conv: string, body: string): boolean {
  const { info } = parts.groupOf(conv).snapshot()
  if (!info) return false
  const isColleague = ({ colleagueId }: GroupAgent) => !colleagueId.startsWith('bot:')
  if (isVoiceFileBody(body)) return info.voiceAutoAgent && info.agents.some(isColleague)
  return mentionsAgent(body, peopleOfGroup(parts, conv) ?? [])
}

/** What a group reads of the user's words, such as its announcement. Its people are loaded by then. */
export const textForGroup = (
  { groups, signIn, surroundings }: Pick<Messaging, 'groups' | 'signIn' | 'surroundings'>,
  conv: string,
  text: string,
) => mentionsForOthers(text, peopleOfGroup({ groupOf: groups.of, signIn, surroundings }, conv) ?? [])

/**
 * What a message says by the time it leaves: whom it mentions, and what of its quote wasn't withdrawn since. Nothing
 * while neither can be told, and a reason if it mustn't leave.
 */
export async function finishMessage(
  parts: FinishParts,
  entry: SendQueueEntry,
): Promise<QueuedArgs | string | undefined> {
  const args = await withoutWithdrawnQuote(parts, entry)
  if (!args) return undefined
  const { body = '', type, voice } = args
  const mayMention = type === undefined && body.includes('@')
  const mayWake = voice !== undefined && !aiConsentAccepted()
  if (!isGroupChat(entry.convKey) || !(mayMention || mayWake)) return args
  const group = parts.groupOf(entry.convKey)
  // An AI colleague may have joined since it was loaded.
  if (!group.snapshot().info || !aiConsentAccepted())
    await inTime(parts.surroundings.clock, newsWithinMs, group.loadRoster(), false)
  const people = peopleOfGroup(parts, entry.convKey)
  // The relay says itself that somebody isn't in the group any more.
  if (!people) return group.snapshot().isGone ? args : undefined
  if (reachesGroupAgent(parts, entry.convKey, entry.localBody ?? body)) {
    const isAgreedTo = await hasAgreed(parts.surroundings.clock)
    if (!isAgreedTo) return isAgreedTo === false ? tr('这条消息会发给 AI，需要你先同意') : undefined
  }
  if (!mayMention) return args
  return {
    ...args,
    body: mentionsForOthers(body, people),
    mentions: mentionedMembers(body, people, parts.signIn.me),
  }
}

/** Whoever has agreed on another device, or to newer words, is known to the relay alone. Nothing while that is silent. */
async function hasAgreed(clock: Clock) {
  if (aiConsentAccepted()) return true
  const refreshing = aiConsentStore.refresh().then(() => true)
  if (!(await inTime(clock, newsWithinMs, refreshing, false))) return undefined
  return aiConsentAccepted() || aiConsentStore.snapshot().server?.accepted === true
}

/** The people whom the relay tells that they are mentioned. */
const mentionedMembers = (text: string, people: readonly Person[], me: string) =>
  mentionedAccounts(text, people)
    .filter((account) => account !== me && colleagueOfAccount(account) === undefined)
    .slice(0, mostMentions)

async function withoutWithdrawnQuote(
  { surroundings: { clock }, threads }: FinishParts,
  { args, convKey, queuedAt }: SendQueueEntry,
): Promise<QueuedArgs | undefined> {
  const { privateDelivery, quote } = args
  const answered = privateDelivery?.body.quote
  if (!quote && !answered) return args
  const thread = threads.of(convKey)
  const looking = clock.now() - queuedAt > lateMs ? threads.catchUp(convKey) : undefined
  const isKnown = () => !thread.snapshot().hasFailed
  if (looking && !(await inTime(clock, newsWithinMs, looking.then(isKnown), false))) return undefined
  const { rows } = thread.snapshot()
  if (quote) return { ...args, quote: withoutWithdrawn(quote, rows) }
  if (!privateDelivery || !answered || !withdrawnIn(rows).has(answered.seq)) return args
  const body = { ...privateDelivery.body, quote: { seq: answered.seq } }
  return { ...args, privateDelivery: { ...privateDelivery, body } }
}
