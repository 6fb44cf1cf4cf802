import type { MentionCandidate } from '#markdown/mentions/mentionCandidates.ts'
import { MentionPickerSheet } from '#people/picker/MentionPickerSheet.tsx'
import { useStore } from '#ui/useStore.ts'
import type { GroupRosterEntry } from '../people/groupRosterLoader.ts'
import { mentionIdentity } from '../people/mentionIdentity.ts'
import type { ParticipantRef } from '../records/fields.ts'
import type { Workbench } from '../Workbench.ts'
import type { MentionDraft } from './MentionDraft.ts'

export interface MentionPeople {
  /** Whoever has `self` isn't offered. */
  members: readonly GroupRosterEntry[]
  isLoading: boolean
  hasFailed: boolean
  retry: () => void
}

interface Props {
  workbench: Workbench
  draft: MentionDraft
  people: MentionPeople
  /** Nobody can be picked now. */
  disabled?: boolean
  /** The text has the focus again, with its caret here if a name was put in. */
  onDone: (caret?: number) => void
}

/** Asks whom an "@" means while one is being typed. */
export function MentionInput({ workbench, draft, people, disabled = false, onDone }: Props) {
  const { mention, mentionQuery } = useStore(draft)
  if (!mention || disabled) return null
  const { hasFailed, isLoading, members, retry } = people
  const accountOf = (username: string | null) => members.find((member) => member.username === username)
  const close = () => {
    draft.closePicker()
    onDone()
  }
  const personOf = ({ colleagueId, username }: MentionCandidate): ParticipantRef | undefined =>
    colleagueId ? { kind: 'ai', id: colleagueId } : accountOf(username)
  return (
    <MentionPickerSheet
      ctl={workbench.signIn.ctl}
      roster={isLoading && members.length === 0 ? undefined : rosterOf(members)}
      me={members.find(({ self }) => self)?.username ?? ''}
      query={mentionQuery}
      onQueryChange={draft.setMentionQuery}
      nameOf={(username) => accountOf(username)?.name ?? username}
      subtitleOf={({ colleagueId, username }) =>
        (colleagueId ? members.find(({ id }) => id === colleagueId) : accountOf(username))?.subtitle
      }
      loading={isLoading}
      error={hasFailed}
      onRetry={retry}
      onPick={(name, candidate) => {
        const person = personOf(candidate)
        const caret = person && draft.pick(name, { kind: person.kind, id: person.id })
        if (caret === undefined) close()
        else onDone(caret)
      }}
      onClose={close}
    />
  )
}

const rosterOf = (members: readonly GroupRosterEntry[]) => ({
  humans: members.flatMap((member) =>
    member.kind !== 'ai' && member.username ? { ...mentionIdentity(member), kind: member.kind } : [],
  ),
  agents: members.flatMap((member) => {
    const { avatar, id, kind, name, subtitle } = member
    return kind === 'ai' ? { colleagueId: id, name, title: subtitle, ...(avatar && { avatar }) } : []
  }),
})
