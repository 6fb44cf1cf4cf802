/*
 * Offers the members of a workbench in a general picker sheet and turns the sheet's answer back
 * into one of them. `rosterOf` splits them into humans, found again by username, and agents, found
 * again by id; `memberOf` goes the other way with the same two keys. Both have to agree on these,
 * or a pick finds nobody. The query belongs to the caller and passes through untouched.
 */
import type { MentionCandidate } from '#markdown/mentions/mentionCandidates.ts'
import { MentionPickerSheet } from '#people/picker/MentionPickerSheet.tsx'
import type { GroupRosterEntry } from '../people/groupRosterLoader.ts'
import { mentionIdentity } from '../people/mentionIdentity.ts'
import type { ParticipantRef } from '../records/fields.ts'
import type { Workbench } from '../Workbench.ts'

export interface PickerPeople {
  /** Whoever has `self` isn't offered. */
  members: readonly GroupRosterEntry[]
  /**
   * With no members yet the sheet gets no roster at all; members that are already there stay on
   * offer during a reload.
   */
  isLoading: boolean
  hasFailed: boolean
  retry: () => void
}

interface Props {
  workbench: Workbench
  people: PickerPeople
  title?: string
  query: string
  onQueryChange: (query: string) => void
  /** Told who it is, and what to write behind an "@". */
  onPick: (person: ParticipantRef, name: string) => void
  onClose: () => void
}

/** Asks for one of those who take part in a workbench. */
export function MemberPicker({ workbench, people, title, onPick, onClose, ...query }: Props) {
  const { hasFailed, isLoading, members, retry } = people
  const memberOf = ({ colleagueId, username }: MentionCandidate) =>
    members.find((member) =>
      colleagueId ? member.kind === 'ai' && member.id === colleagueId : member.username === username,
    )
  const accountOf = (username: string | null) => members.find((member) => member.username === username)
  return (
    <MentionPickerSheet
      {...query}
      ctl={workbench.signIn.ctl}
      roster={isLoading && members.length === 0 ? undefined : rosterOf(members)}
      me={members.find(({ self }) => self)?.username ?? ''}
      title={title}
      nameOf={(username) => accountOf(username)?.name ?? username}
      subtitleOf={(candidate) => memberOf(candidate)?.subtitle}
      loading={isLoading}
      error={hasFailed}
      onRetry={retry}
      onPick={(name, candidate) => {
        // A candidate that fits no current member has no kind and id to hand on, so the picker
        // closes without a pick.
        const member = memberOf(candidate)
        if (member) onPick({ kind: member.kind, id: member.id }, name)
        else onClose()
      }}
      onClose={onClose}
    />
  )
}

/**
 * Whoever isn't an AI and has no username is left out: a pick couldn't be traced back to them.
 */
const rosterOf = (members: readonly GroupRosterEntry[]) => ({
  humans: members.flatMap((member) =>
    member.kind !== 'ai' && member.username ? { ...mentionIdentity(member), kind: member.kind } : [],
  ),
  agents: members.flatMap((member) => {
    const { avatar, id, kind, name, subtitle } = member
    return kind === 'ai' ? { colleagueId: id, name, title: subtitle, ...(avatar && { avatar }) } : []
  }),
})
