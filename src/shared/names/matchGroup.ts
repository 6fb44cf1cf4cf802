/*
 * Decides whether a group answers a search, by its title or by its members, and tells what to
 * highlight. Members known here are matched locally and joined with those the relay found, which
 * are read from its reply by a separate parser. Needles must come in the compact form that
 * searchNeedle makes, since texts are compared in that form.
 */
import { sameAccount } from '../account/names.ts'
import { filledText, isRecord } from '../records.ts'
import { type ContactFields, contactLabel, matchesHanByPinyin } from './matchContact.ts'
import { findMatchRanges, type Range, searchNeedle } from './query.ts'

/** The members of a group that the relay found. */
export interface GroupMemberHits {
  members: readonly { account: string; name: string }[]
  /**
   * May exceed the number of members listed.
   */
  total: number
}

export interface GroupSearchInput {
  title: string
  members: readonly ContactFields[]
  /** When something last happened in it. */
  at: number
  memberHits?: GroupMemberHits
}

interface MemberHit {
  /** The account. */
  key: string
  name: string
  /**
   * Empty when the name answers by pinyin, or when the relay's hit doesn't contain the needle as
   * written.
   */
  ranges: readonly Range[]
}

export interface GroupMatch {
  name: string
  /** Present when the title answers. */
  nameRanges?: readonly Range[]
  members: readonly MemberHit[]
  memberTotal: number
}

/** Whether a group answers by its title or by somebody in it; the user doesn't count. */
export function matchGroup(group: GroupSearchInput, needle: string, me: string): GroupMatch | undefined {
  if (!needle) return undefined
  const nameRanges = findMatchRanges(group.title, needle)
  // A title read in pinyin answers with empty ranges, so test whether nameRanges is present, not
  // its length.
  const isTitleHit = nameRanges.length > 0 || matchesHanByPinyin(group.title, needle)
  const { members, total } = membersOf(group, needle, me)
  if (!isTitleHit && members.length === 0) return undefined
  return { name: group.title, ...(isTitleHit && { nameRanges }), members, memberTotal: total }
}

function membersOf(
  { members, memberHits }: GroupSearchInput,
  needle: string,
  me: string,
): { members: MemberHit[]; total: number } {
  const here = members.flatMap((member) =>
    sameAccount(member.account, me) ? [] : (matchMember(member, needle) ?? []),
  )
  if (!memberHits) return { members: here, total: here.length }
  // The relay's hits are kept without matching them again; ranges are computed for highlighting
  // only.
  const found = memberHits.members
    .filter(({ account }) => !sameAccount(account, me))
    .map(({ account, name }): MemberHit => {
      const shown = name || account
      return { key: account, name: shown, ranges: findMatchRanges(shown, needle) }
    })
  // Where both sides found the same account, the relay's entry stays and the local one is dropped.
  const known = new Set(found.map(({ key }) => key))
  const all = [...found, ...here.filter(({ key }) => !known.has(key))]
  // Local extras can outgrow the relay's count: a total of 2 with 2 found and 1 more here gives 3,
  // while a total of 5 stays 5.
  return { members: all, total: Math.max(Math.trunc(memberHits.total) || 0, all.length) }
}

function matchMember(member: ContactFields, needle: string): MemberHit | undefined {
  const label = contactLabel(member)
  // The first name that answers wins, written or in pinyin, so a label read in pinyin goes before
  // a remark that contains the needle literally.
  for (const name of [label, member.remark, member.realName, member.nickname]) {
    const ranges = findMatchRanges(name ?? '', needle)
    if (name && (ranges.length > 0 || matchesHanByPinyin(name, needle)))
      return { key: member.account, name, ranges }
  }
  return undefined
}

export const groupMatchesQuery = (group: GroupSearchInput, query: string, me: string) =>
  matchGroup(group, searchNeedle(query), me) !== undefined

/** The relay's search for members, by conversation. */
export function parseGroupMemberHits(reply: unknown): Map<string, GroupMemberHits> | undefined {
  // Undefined means an unusable reply; an empty map means that no group was found.
  if (!isRecord(reply) || !Array.isArray(reply.groups)) return undefined
  const hits = new Map<string, GroupMemberHits>()
  for (const group of reply.groups) {
    const conv = isRecord(group) && filledText(group.conv)
    if (!conv) continue
    const members = (Array.isArray(group.members) ? group.members : []).flatMap((member) => {
      const account = isRecord(member) && filledText(member.account)
      return account ? [{ account, name: filledText(member.name) ?? '' }] : []
    })
    const told = typeof group.memberTotal === 'number' ? Math.trunc(group.memberTotal) : 0
    // A missing or non-finite total falls back to the number of members read. If a conversation
    // occurs twice, the later entry replaces the earlier one.
    hits.set(conv, { members, total: Math.max(Number.isFinite(told) ? told : 0, members.length) })
  }
  return hits
}
