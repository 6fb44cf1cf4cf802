import { sameAccount } from '#shared/account/names.ts'
import { definedFields } from '#shared/definedFields.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'

const roles = ['owner', 'admin', 'member'] as const
export type GroupRole = (typeof roles)[number]

export interface GroupMember {
  username: string
  role: GroupRole
  joinedAt: number
  kind?: string
}

/** An AI colleague in a group; an id that begins with "bot:" is a bot's. */
export interface GroupAgent {
  colleagueId: string
  name: string
  title: string
  avatar: string
  /** The account that it works for. */
  owner: string
  currentModelLabel?: string
}

/** What a group is, beside its messages. */
export interface ImGroupInfo {
  conv: string
  title: string
  members: readonly GroupMember[]
  agents: readonly GroupAgent[]
  announcement: string
  /** Voice messages wake the members' own AI colleagues. */
  voiceAutoAgent: boolean
  /** When a temporary group ends; 0 for one that stays. */
  dissolveAt: number
  /** Empty for a group that belongs to no organisation. */
  orgId: string
}

function readMember(value: unknown): GroupMember | undefined {
  const username = isRecord(value) && filledText(value.username)
  if (!username) return undefined
  return definedFields({
    username,
    role: roles.find((role) => role === value.role) ?? 'member',
    joinedAt: finiteNumber(value.joinedAt) ?? 0,
    kind: filledText(value.kind),
  })
}

function readAgent(value: unknown): GroupAgent | undefined {
  const colleagueId = isRecord(value) && filledText(value.colleagueId)
  if (!colleagueId) return undefined
  return definedFields({
    colleagueId,
    name: givenName(value.name) ?? '',
    title: givenName(value.title) ?? '',
    avatar: filledText(value.avatar) ?? '',
    owner: filledText(value.owner) ?? '',
    currentModelLabel: filledText(value.currentModelLabel),
  })
}

/** The relay's record of a group; nothing when it tells of another one, or of no members. */
export function readGroupInfo(reply: unknown, conv: string): ImGroupInfo | undefined {
  if (!isRecord(reply) || !Array.isArray(reply.members) || (reply.conv ?? conv) !== conv) return undefined
  return {
    conv,
    title: givenName(reply.title) ?? '',
    members: readRows(reply.members, readMember),
    agents: readRows(reply.agents, readAgent),
    announcement: filledText(reply.announcement) ?? '',
    voiceAutoAgent: reply.voiceAutoAgent === true,
    dissolveAt: finiteNumber(reply.dissolveAt) ?? 0,
    orgId: filledText(reply.orgId) ?? '',
  }
}

export type GroupEvent =
  | { kind: 'title'; title: string }
  | { kind: 'announcement'; announcement: string }
  | { kind: 'voice'; enabled: boolean }
  | { kind: 'ends'; at: number }
  | { kind: 'role'; username: string; role: GroupRole }
  | { kind: 'transfer'; username: string; me: string }
  | { kind: 'kick'; username: string }
  | { kind: 'invite'; username: string; at: number }
  | { kind: 'agent-add'; agent: GroupAgent }
  | { kind: 'agent-remove'; colleagueId: string }

/** The phone's clock may be wrong by hours; who sets the end counts in days. */
const sameEndMs = 12 * 3_600_000

/** The group as it is after a change that the relay has taken. */
export function reduceGroupEvent(group: ImGroupInfo, event: GroupEvent): ImGroupInfo {
  const { agents, members } = group
  switch (event.kind) {
    case 'title':
      return { ...group, title: event.title }
    case 'announcement':
      return { ...group, announcement: event.announcement }
    case 'voice':
      return { ...group, voiceAutoAgent: event.enabled }
    case 'ends':
      return Math.abs(group.dissolveAt - event.at) < sameEndMs ? group : { ...group, dissolveAt: event.at }
    case 'role':
      return {
        ...group,
        members: withRoles(members, ({ username }) => sameAccount(username, event.username) && event.role),
      }
    case 'transfer': {
      const roleOf = ({ username }: GroupMember) =>
        (sameAccount(username, event.username) && 'owner') || (sameAccount(username, event.me) && 'member')
      return { ...group, members: withRoles(members, roleOf) }
    }
    case 'kick':
      return { ...group, members: members.filter(({ username }) => !sameAccount(username, event.username)) }
    case 'invite': {
      const { at, username } = event
      if (members.some((member) => sameAccount(member.username, username))) return group
      return { ...group, members: [...members, { username, role: 'member', joinedAt: at }] }
    }
    case 'agent-add':
      if (agents.some(({ colleagueId }) => colleagueId === event.agent.colleagueId)) return group
      return { ...group, agents: [...agents, event.agent] }
    case 'agent-remove':
      return { ...group, agents: agents.filter(({ colleagueId }) => colleagueId !== event.colleagueId) }
  }
}

const withRoles = (members: readonly GroupMember[], roleOf: (member: GroupMember) => GroupRole | false) =>
  members.map((member) => ({ ...member, role: roleOf(member) || member.role }))

/** What somebody is in the group; nothing for whoever isn't in it. */
export const groupRoleOf = ({ members }: Pick<ImGroupInfo, 'members'>, account: string) =>
  members.find(({ username }) => sameAccount(username, account))?.role
