/*
 * Renders a set of people as checkboxes or radio buttons, and holds the list operations its
 * callers need. The component keeps no choice of its own: isChosen is asked on every render and
 * onToggle reports a click, so the caller owns the list. The helpers return a list without
 * changing the one they got, which lets them feed React state directly. They compare people
 * through isSame rather than by object identity, as the refs come from different records. With an
 * empty roster, stillMembers filters nothing, so a choice isn't lost while no members are known.
 */
import { useId } from 'react'
import { repeated } from '#shared/text/repeated.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { useStore } from '#ui/useStore.ts'
import { isSame } from '../../discussion/replyTarget.ts'
import type { GroupRosterEntry } from '../../people/groupRosterLoader.ts'
import { ParticipantAvatar } from '../../people/ParticipantAvatar.tsx'
import { peopleOf } from '../../people/People.ts'
import { RolePill } from '../../people/RolePill.tsx'
import type { ParticipantRef } from '../../records/fields.ts'
import type { Workbench } from '../../Workbench.ts'
import styles from './dialogs.module.css'

interface Props {
  workbench: Workbench
  /** Names the choice for assistive technology. */
  label: string
  members: readonly GroupRosterEntry[]
  /** Only one of them. */
  single?: boolean
  isChosen: (member: ParticipantRef) => boolean
  onToggle: (member: ParticipantRef) => void
  /** Stays as it is. */
  isFixed?: (member: ParticipantRef) => boolean
  /** How far somebody is, or why they can't be chosen. */
  noteOf?: (member: ParticipantRef) => string
  /** Stands for nobody, and takes the choice back. */
  nobody?: { label: string; isChosen: boolean; onChoose: () => void }
  disabled?: boolean
}

/** Members of the group, to be chosen from. */
export function MemberChips(props: Props) {
  const { workbench, label, members, single = false, disabled = false, nobody } = props
  // Everybody known to the workbench, for the avatars; members, in contrast, are those offered
  // here.
  const all = useStore(peopleOf(workbench), (view) => view.members)
  // Radio buttons exclude each other by their shared name. An id for each instance keeps two such
  // groups on one page apart.
  const name = useId()
  // Looked up among the offered members. A name found here gets its subtitle beside it, so that
  // two people of the same name can be told apart.
  const namesakes = repeated(members.map((member) => member.name))
  return (
    <fieldset aria-label={label} className={styles.chips}>
      {nobody && (
        <label className={styles.chip}>
          <input type="checkbox" checked={nobody.isChosen} disabled={disabled} onChange={nobody.onChoose} />
          <span>{nobody.label}</span>
        </label>
      )}
      {members.map((member) => {
        const { id, kind } = member
        // The callbacks get a bare kind and id, without name or subtitle, so what a caller stores
        // from onToggle is no more than a reference. Kind and id together also form the key of the
        // row.
        const person = { kind, id }
        const isChosen = props.isChosen(person)
        const note = props.noteOf?.(person)
        return (
          <label key={`${kind}:${id}`} className={styles.chip}>
            <input
              type={single ? 'radio' : 'checkbox'}
              name={single ? name : undefined}
              checked={isChosen}
              disabled={disabled || props.isFixed?.(person)}
              onChange={() => props.onToggle(person)}
            />
            <ParticipantAvatar workbench={workbench} participant={member} members={all} size="sm" />
            <span>
              {member.name} {namesakes.has(member.name) && <small>{member.subtitle}</small>}
            </span>
            <RolePill kind={kind} ai="AI" />
            {note && <small>{note}</small>}
            {isChosen && <Icon name="check" size={14} full />}
          </label>
        )
      })}
    </fieldset>
  )
}

/**
 * Compares by isSame, since a ref built here from kind and id is never the same object as the one
 * in a task.
 */
export const includesMember = (list: readonly ParticipantRef[], member: ParticipantRef) =>
  list.some((other) => isSame(other, member))

/** Without those who have left the group: nobody could take the choice of them back. */
export const stillMembers = (list: readonly ParticipantRef[], members: readonly ParticipantRef[]) =>
  members.length > 0 ? list.filter((one) => includesMember(members, one)) : list

/**
 * Somebody added goes to the end, so the list keeps the order of choosing: from [A, B], toggling A
 * gives [B], and toggling A again gives [B, A]. ParallelAssignDialog sends the first of its list
 * as the main assignee, so this order matters.
 */
export const toggleMember = (list: readonly ParticipantRef[], member: ParticipantRef) =>
  includesMember(list, member) ? list.filter((other) => !isSame(other, member)) : [...list, member]
