/*
 * Draws one member with face, name, mark and the label of their grant, and hands a press to
 * `onOpen`. Whether the member is an `agent` decides nearly everything: an agent brings its own
 * name, avatar and distinction by colleague id, while the others are looked up among the contacts
 * by username.
 */
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { AgentAvatar, useColleagueAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import type { CardMember } from '../../data/live/cards/agentGroupCard.ts'
import { mentionGrantLabel } from '../../data/live/cards/mentionGrants.ts'
import { useIm } from '../../Im.ts'
import { AgentBadge } from '../AgentBadge.tsx'
import { useAgentDistinction } from '../group/useAgentNotes.ts'
import styles from './ColleagueGroupSheet.module.css'

const faceSize = 32

/** One member of the group; the press leads to what they may do. */
export function MentionRosterRow({ member, onOpen }: { member: CardMember; onOpen: () => void }) {
  const tr = useTr()
  const { ctl } = useIm()
  const { displayNameOf, distinctionOf } = useContactNameResolver(ctl)
  const agentDistinctionOf = useAgentDistinction()
  const { agent, colleagueId, kind, username } = member
  // Hooks must run in the same order on each render, so this one is called for people too, with
  // undefined instead of an id.
  const avatar = useColleagueAvatar(agent ? colleagueId : undefined)
  // An agent's username is shown as it is; the contact resolver is asked only about the others.
  const name = agent ? username : displayNameOf(username)
  // Any other kind gets no tag, as nothing certain can be said of it. Agents carry their badge
  // instead.
  const mark = kind === 'bot' ? '机器人' : kind === 'human' ? '人类' : undefined
  return (
    <Row
      leading={
        agent ? (
          <AgentAvatar name={name} avatar={avatar} size={faceSize} />
        ) : (
          <ImAvatar
            ctl={ctl}
            username={username}
            name={name}
            size={faceSize}
            bot={kind === 'bot'}
            cachedOnly
          />
        )
      }
      title={
        <span className={styles.member}>
          <span>{name}</span>
          {agent ? <AgentBadge /> : mark && <Tag tone="bare">{tr(mark)}</Tag>}
        </span>
      }
      note={agent ? agentDistinctionOf(colleagueId) : distinctionOf(username)}
      value={mentionGrantLabel(member, tr)}
      onClick={onOpen}
    />
  )
}
