/*
 * Finds voice messages in a group that none of the user's AI colleagues took up and whose senders
 * may wake none of them. The work has two steps: voiceWakeCandidates narrows the messages to the
 * newest open one of each member, and unwokenVoiceHints holds these against the cards of the owned
 * colleagues. In between the caller has to gather the cards, keyed by colleague id. Accounts are
 * compared in normalized form throughout, and neither step changes its input.
 */
import { normalizeAccount, sameAccount } from '../account/names.ts'
import { parseJson } from '../json.ts'
import { isRecord } from '../records.ts'

export interface GroupAgent {
  colleagueId?: string
  name?: string
  title?: string
  avatar?: string
  owner?: string
}

export interface GroupMessage {
  seq: number
  /** The server doesn't have it yet. */
  local?: unknown
  type?: string
  body?: unknown
  sender?: string
  agent?: unknown
  agentId?: string
  senderBot?: unknown
  bot?: unknown
  quote?: { seq?: number; sender?: string }
}

/** Who may call an AI colleague in a group without asking its owner. */
export interface AgentCard {
  /** The colleague is the user's own. */
  mine?: unknown
  members?: readonly { username?: string; agent?: unknown; policy?: string; quota?: number }[]
  defaultPolicy?: string
}

export interface VoiceWakeHint {
  seq: number
  sender: string
  /** How many of the group's colleagues the user owns. */
  ownedCount: number
  /** The colleague, when there is only one. */
  singleAgent?: Pick<GroupAgent, 'colleagueId' | 'name' | 'title' | 'avatar'>
}

interface OwnedColleaguesInput {
  me: string | undefined
  agents: readonly GroupAgent[]
  /** Specialists that answer nobody but their owner. */
  personalOnlyAgentIds: Iterable<string>
}

interface CandidatesInput extends OwnedColleaguesInput {
  members: readonly { username: string; kind?: string }[]
  messages: readonly GroupMessage[]
  /** What the colleagues are working on. */
  agentLive: readonly { triggerSeq?: number; colleagueId?: string; name?: string }[]
}

/** The user's own AI colleagues in a group. */
export function ownedColleagues({ me, agents, personalOnlyAgentIds }: OwnedColleaguesInput): GroupAgent[] {
  // Starting from the specialists lets one set shut them out and drop repeats as well. An id is
  // added only once it is accepted, so an entry with another owner doesn't block a later one of
  // the user's.
  const seen = new Set(personalOnlyAgentIds)
  return agents.filter(({ colleagueId, owner }) => {
    if (!colleagueId || seen.has(colleagueId) || colleagueId.startsWith('bot:')) return false
    if (!sameAccount(owner, me)) return false
    seen.add(colleagueId)
    return true
  })
}

export function isVoiceFileBody(body: unknown): boolean {
  const file = typeof body === 'string' && body.startsWith('{') ? parseJson(body) : undefined
  return isRecord(file) && typeof file.fileId === 'string' && file.fileId !== '' && file.voice === true
}

/** The newest voice message of each member that none of the user's colleagues has taken up. */
export function voiceWakeCandidates(input: CandidatesInput): GroupMessage[] {
  const { me, members, agents, messages, agentLive } = input
  const owned = ownedColleagues(input)
  if (owned.length === 0) return []
  const ids = new Set(owned.map(({ colleagueId }) => colleagueId))
  // Names serve only where an entry carries no id. Empty ones are left out, because a missing
  // sender is looked up as an empty string and would match them.
  const names = new Set(owned.flatMap(({ name }) => name || []))
  const agentNames = new Set(agents.flatMap(({ name }) => name || []))
  const people = new Set(
    members.filter(({ kind }) => kind !== 'bot').map(({ username }) => normalizeAccount(username)),
  )

  // Only places above 0 take part, so that 0 can mean "none" below: no answer yet, no place in a
  // quote, no message of this sender so far.
  const stored = messages.filter(({ local, seq }) => !local && Number.isFinite(seq) && seq > 0)
  const bySeq = new Map(stored.map((message) => [message.seq, message]))
  // An id decides alone where there is one. A name counts only together with the agent mark, so a
  // person who has the name of a colleague isn't taken for it.
  const isOwnAnswer = ({ agent, agentId, sender }: GroupMessage) =>
    agentId ? ids.has(agentId) : Boolean(agent) && names.has(sender ?? '')
  // One answer settles everything before it, whoever asked: with an answer at 2, voice message 1
  // is out and 3 stays open.
  const lastAnswer = stored.reduce(
    (last, message) => (isOwnAnswer(message) ? Math.max(last, message.seq) : last),
    0,
  )
  const triggered = new Set(
    agentLive
      .filter(({ colleagueId, name }) => (colleagueId ? ids.has(colleagueId) : names.has(name ?? '')))
      .map(({ triggerSeq }) => triggerSeq),
  )
  // A message that quotes a colleague, the user's or another's, is already meant for somebody. The
  // quoted message itself decides if it is in the list; only without it do the sender's prefix and
  // name in the quote count.
  const isToAgent = ({ quote }: GroupMessage) => {
    if (!quote) return false
    const quoted = bySeq.get(quote.seq ?? 0)
    if (quoted) return Boolean(quoted.agent || quoted.agentId)
    return quote.sender?.startsWith('agent:') || agentNames.has(quote.sender ?? '')
  }
  const isCandidate = (message: GroupMessage) =>
    message.seq > lastAnswer &&
    !triggered.has(message.seq) &&
    message.type === 'file' &&
    isVoiceFileBody(message.body) &&
    !(message.agent || message.senderBot || message.bot) &&
    !sameAccount(message.sender, me) &&
    people.has(normalizeAccount(message.sender)) &&
    !isToAgent(message)

  const newest = new Map<string, GroupMessage>()
  for (const message of stored.filter(isCandidate)) {
    const sender = normalizeAccount(message.sender)
    // Places are compared, not positions in the list, so the messages needn't be sorted. Bob's 1
    // and BOB's 3 share a key, and 3 remains.
    if (message.seq > (newest.get(sender)?.seq ?? 0)) newest.set(sender, message)
  }
  return [...newest.values()]
}

/**
 * The first entry of the sender that isn't an agent's decides, and the default policy counts only
 * if there is none. A quota lets the sender in while it is above 0, and a missing one counts as 0.
 */
export function memberMayWakeAgent({ members = [], defaultPolicy }: AgentCard, sender: string): boolean {
  const member = members.find(({ agent, username }) => !agent && sameAccount(username, sender))
  if (!member) return defaultPolicy === 'always'
  return member.policy === 'always' || (member.policy === 'quota' && (member.quota ?? 0) > 0)
}

/** Marks the messages whose senders may wake no colleague; nothing is decided until every card is there. */
export function unwokenVoiceHints({
  ownedAgents,
  candidates,
  cardsByColleagueId,
}: {
  ownedAgents: readonly GroupAgent[]
  candidates: readonly GroupMessage[]
  cardsByColleagueId: ReadonlyMap<string, AgentCard>
}): Map<number, VoiceWakeHint> {
  // A card that isn't there yet yields no element, so a list shorter than the colleagues tells
  // that one is lacking.
  const cards = ownedAgents.flatMap(({ colleagueId = '' }) => cardsByColleagueId.get(colleagueId) ?? [])
  // A card that isn't marked as the user's own stops the decision for all candidates, like a
  // missing one.
  if (cards.length < ownedAgents.length || cards.some(({ mine }) => mine !== true)) return new Map()
  const [agent, ...others] = ownedAgents
  // Without colleagues both lists are empty and pass the check above; then no card could let
  // anybody in, and each candidate would get a hint.
  if (!agent) return new Map()
  const { colleagueId, name, title, avatar } = agent
  const about = {
    ownedCount: ownedAgents.length,
    ...(others.length === 0 && { singleAgent: { colleagueId, name, title, avatar } }),
  }
  // The place of the message is the key, so a hint can be looked up for the message it belongs to.
  // One card that lets the sender in is enough to leave the message out.
  return new Map(
    candidates
      .filter(({ sender = '' }) => !cards.some((card) => memberMayWakeAgent(card, sender)))
      .map(({ seq, sender = '' }) => [seq, { seq, sender, ...about }]),
  )
}
