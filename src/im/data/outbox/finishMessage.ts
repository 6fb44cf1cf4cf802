import { mentionable, mentionRoster } from '#composer/mentions/mentionPeople.ts'
import { inTime } from '#platform/clock.ts'
import { colleagueOfAccount, isGroupChat } from '#shared/im/conversationIds.ts'
import { mentionedAccounts, mentionsForOthers, type Person } from '#shared/im/mentions.ts'
import type { Group } from '../groups/Group.ts'
import type { Messaging } from '../Messaging.ts'
import type { MessagingSignIn } from '../MessagingSignIn.ts'
import type { Surroundings } from '../surroundings.ts'
import type { Threads } from '../threads/Threads.ts'
import { withdrawnIn, withoutWithdrawn } from '../threads/withdrawn.ts'
import type { QueuedArgs, SendQueueEntry } from './queuedMessages.ts'

const mostMentions = 20
/** Whoever has waited longer may have missed what was withdrawn. */
const lateMs = 1000
const withdrawalsWithinMs = 5000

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

/** What a group reads of the user's words, such as its announcement. Its people are loaded by then. */
export const textForGroup = (
  { groups, signIn, surroundings }: Pick<Messaging, 'groups' | 'signIn' | 'surroundings'>,
  conv: string,
  text: string,
) => mentionsForOthers(text, peopleOfGroup({ groupOf: groups.of, signIn, surroundings }, conv) ?? [])

/**
 * What a message says by the time it leaves: whom it mentions, and what of its quote wasn't withdrawn since. Nothing
 * while neither can be told.
 */
export async function finishMessage(
  parts: FinishParts,
  entry: SendQueueEntry,
): Promise<QueuedArgs | undefined> {
  const args = await withoutWithdrawnQuote(parts, entry)
  if (!args) return undefined
  const { body = '', type } = args
  if (!isGroupChat(entry.convKey) || type !== undefined || !body.includes('@')) return args
  const group = parts.groupOf(entry.convKey)
  if (!group.snapshot().info) await group.loadRoster()
  const people = peopleOfGroup(parts, entry.convKey)
  if (people)
    return {
      ...args,
      body: mentionsForOthers(body, people),
      mentions: mentionedMembers(body, people, parts.signIn.me),
    }
  // The relay says itself that somebody isn't in the group any more.
  return group.snapshot().isGone ? args : undefined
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
  if (looking && !(await inTime(clock, withdrawalsWithinMs, looking.then(isKnown), false))) return undefined
  const { rows } = thread.snapshot()
  if (quote) return { ...args, quote: withoutWithdrawn(quote, rows) }
  if (!privateDelivery || !answered || !withdrawnIn(rows).has(answered.seq)) return args
  const body = { ...privateDelivery.body, quote: { seq: answered.seq } }
  return { ...args, privateDelivery: { ...privateDelivery, body } }
}
