import { definedFields } from '#shared/definedFields.ts'
import { agentAccount } from '#shared/im/conversationIds.ts'
import { filledText, finiteNumber, isRecord, readRows, textOf } from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import { type BotRuntime, readBotRuntime } from '../BotRuntimes.ts'
import type { MentionGrant } from './mentionGrants.ts'

/** Somebody in a group, and how often they may ask the colleague for help. */
export interface CardMember extends MentionGrant {
  /** The name of an AI colleague, else the account. */
  username: string
  agent?: true
  colleagueId?: string
  /** "human" or "bot". */
  kind?: string
  /** The owner has said so. */
  explicit?: true
}

export interface CardIntro {
  name: string
  title: string
  avatar: string
  hostOnline: boolean
  hostName: string
  owner: string
  model: string
  persona: string
  hostId?: string
  sessionId?: string
  kind?: string
  botRuntime?: BotRuntime
}

/** An AI colleague or a bot, as a group has it. */
export interface AgentGroupCard {
  mine: boolean
  intro: CardIntro
  /** Only its owner gets to see them. */
  members?: readonly CardMember[]
}

const onlyTrue = (value: unknown) => (value === true ? true : undefined)

/** Names a member towards the relay. */
export const memberRowKey = ({ agent, colleagueId, username }: CardMember) =>
  agent && colleagueId ? agentAccount(colleagueId) : username

function readMember(value: unknown): CardMember | undefined {
  const username = isRecord(value) && filledText(value.username)
  if (!username) return undefined
  return definedFields({
    username,
    agent: onlyTrue(value.agent),
    colleagueId: filledText(value.colleagueId),
    kind: filledText(value.kind),
    policy: textOf(value.policy),
    quota: finiteNumber(value.quota),
    explicit: onlyTrue(value.explicit),
  })
}

export function readAgentGroupCard(value: unknown): AgentGroupCard | undefined {
  if (!isRecord(value) || !isRecord(value.intro)) return undefined
  const { intro, members } = value
  const mine = value.mine === true
  return definedFields({
    mine,
    intro: definedFields({
      name: givenName(intro.name) ?? '',
      title: givenName(intro.title) ?? '',
      avatar: textOf(intro.avatar),
      hostOnline: intro.hostOnline === true,
      hostName: givenName(intro.hostName) ?? '',
      owner: textOf(intro.owner),
      model: textOf(intro.model),
      persona: textOf(intro.persona),
      hostId: filledText(intro.hostId),
      sessionId: filledText(intro.sessionId),
      kind: filledText(intro.kind),
      botRuntime: readBotRuntime(intro.botRuntime),
    }),
    members: mine && Array.isArray(members) ? uniqueMembers(readRows(members, readMember)) : undefined,
  })
}

const uniqueMembers = (members: readonly CardMember[]) => [
  ...new Map(members.map((member) => [memberRowKey(member), member])).values(),
]
