/*
 * Picks the face for a participant by kind: AI colleagues get their agent avatar, others an IM
 * avatar if the roster gives a username, else a plain one made from the name.
 */
import { AgentAvatar, useColleagueAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import { Avatar } from '#ui/kit/Avatar.tsx'
import type { ParticipantRef } from '../records/fields.ts'
import type { Workbench } from '../Workbench.ts'
import type { GroupRosterEntry } from './groupRosterLoader.ts'
import { findRosterMember } from './mentionIdentity.ts'

const sizes = { lg: 40, md: 28, sm: 22, xs: 20 } as const

interface Props {
  workbench: Workbench
  participant: ParticipantRef & { name?: string }
  members: readonly GroupRosterEntry[]
  size?: keyof typeof sizes
}

/** The face of somebody in a workbench, who may have left the group. */
export function ParticipantAvatar({ workbench, participant, members, size = 'md' }: Props) {
  const member = findRosterMember(members, participant)
  // Called for every kind, since hooks must run on each render; the result is used only for an AI
  // colleague whose roster entry has no avatar.
  const known = useColleagueAvatar(participant.kind === 'ai' ? participant.id : '')
  // With || an empty name is passed over as well, down to the question mark.
  const name = member?.name || participant.name || '?'
  const px = sizes[size]
  if (participant.kind === 'ai') return <AgentAvatar name={name} avatar={member?.avatar ?? known} size={px} />
  const isBot = participant.kind === 'bot'
  if (!member?.username) return <Avatar name={name} size={px} squared={isBot} />
  const { ctl } = workbench.signIn
  return <ImAvatar ctl={ctl} username={member.username} name={name} bot={isBot} size={px} />
}
