/*
 * Turns untyped answers of the relay, or stored copies of them, into profiles with known fields.
 * readProfile is the way in and hands rows to readOrg and readCommonGroup; each of the three gives
 * undefined when the identifying text is missing and fills gaps in the rest. The type Friendship
 * and the check at run time come from one list, so they can't drift apart.
 */
import { definedFields } from '#shared/definedFields.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'

export interface ProfileOrg {
  /** Its id. */
  org: string
  orgName: string
  realName?: string
  department?: string
  jobTitle?: string
}

export interface CommonGroup {
  /** The conversation. */
  id: string
  title: string
  memberCount: number
}

const friendships = ['self', 'accepted', 'pending-out', 'pending-in', 'none'] as const
export type Friendship = (typeof friendships)[number]

/** What the user may see of a person or a bot. */
export interface ImProfile {
  /** As the relay writes it, which may differ from what was asked for. */
  username: string
  /**
   * The value 'bot' makes ProfilePage show the page of a bot.
   */
  kind?: string
  /** Whose bot it is. */
  owner?: string
  self: boolean
  friendship: Friendship
  blocked: boolean
  remark: string
  nickname: string
  gender: string
  region: string
  bio: string
  /** Those that the user shares with them. */
  orgs: readonly ProfileOrg[]
  /**
   * Undefined when the relay sent no list, which differs from an empty one.
   */
  commonGroups?: readonly CommonGroup[]
}

function readOrg(value: unknown): ProfileOrg | undefined {
  const org = isRecord(value) && filledText(value.org)
  if (!org) return undefined
  return definedFields({
    org,
    orgName: givenName(value.orgName) ?? '',
    realName: givenName(value.realName),
    department: givenName(value.department),
    jobTitle: givenName(value.jobTitle),
  })
}

export function readCommonGroup(value: unknown): CommonGroup | undefined {
  const id = isRecord(value) && filledText(value.id)
  if (!id) return undefined
  // A group without a title or count is kept, with an empty title and 0 members.
  return { id, title: givenName(value.title) ?? '', memberCount: finiteNumber(value.memberCount) ?? 0 }
}

export function readProfile(value: unknown): ImProfile | undefined {
  const username = isRecord(value) && filledText(value.username)
  // PersonProfile takes undefined for a failed request, so nothing without a username gets stored.
  if (!username) return undefined
  const text = (name: string) => givenName(value[name]) ?? ''
  // Doubtful values fall to the weaker reading: an unknown friendship becomes 'none', and self and
  // blocked hold only for true itself, so 1 or 'true' count as false.
  return definedFields({
    username,
    kind: filledText(value.kind),
    owner: filledText(value.owner),
    self: value.self === true,
    friendship: friendships.find((one) => one === value.friendship) ?? 'none',
    blocked: value.blocked === true,
    remark: text('remark'),
    nickname: text('nickname'),
    gender: text('gender'),
    region: text('region'),
    bio: text('bio'),
    orgs: readRows(value.orgs, readOrg),
    commonGroups: Array.isArray(value.commonGroups)
      ? readRows(value.commonGroups, readCommonGroup)
      : undefined,
  })
}

/**
 * The Record type demands a text for each state, so a new entry in friendships won't compile
 * without one.
 */
export const friendStateText: Record<Friendship, string> = {
  self: '这是你自己',
  accepted: '已是好友',
  'pending-out': '好友申请已发出,等待对方验证',
  'pending-in': '对方申请加你为好友 —— 去通讯录处理',
  none: '还不是好友',
}
