/*
 * Picks the face that suits a forward target: a folder, a group's faces, a colleague, an assistant
 * or a person. RecipientFace tests the target's fields in a fixed order and the first match wins;
 * the group and colleague cases go to components of their own, which use hooks that the early
 * returns would otherwise make conditional.
 */
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { AgentAvatar, AssistantAvatar, useColleagueAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import { GroupAvatar } from '#people/faces/groups/GroupAvatar.tsx'
import { groupFacesOf } from '#people/faces/groups/groupFaces.ts'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import { IconFace } from '#ui/kit/Avatar.tsx'
import type { RecipientTarget } from './recipients.ts'

interface Props {
  ctl: MultiNodeController
  target: RecipientTarget
  size: number
}

export function RecipientFace({ ctl, target, size }: Props) {
  const { ai, avatar, kind, name, row, to = '' } = target
  if (kind === 'self') return <IconFace icon="folder" size={size} />
  if (row) return <RecipientGroupFace ctl={ctl} row={row} size={size} />
  if (ai && 'colleagueId' in ai)
    return <ColleagueFace id={ai.colleagueId} name={name} avatar={avatar} size={size} />
  if (ai) return <AssistantAvatar name={name} avatar={avatar} size={size} />
  // What is left is a person or a bot, shown by username; a target without one passes an empty
  // string.
  return <ImAvatar ctl={ctl} username={to} name={name} bot={kind === 'bot'} size={size} />
}

function RecipientGroupFace({
  ctl,
  row,
  size,
}: {
  ctl: MultiNodeController
  row: ImConversation
  size: number
}) {
  const tr = useTr()
  const { displayNameOf } = useContactNameResolver(ctl)
  const faces = groupFacesOf(row, displayNameOf, tr)
  // A group for which no faces can be made still gets an icon.
  if (faces.length === 0) return <IconFace icon="users" size={size} />
  return <GroupAvatar ctl={ctl} conv={row.id} faces={faces} facesVer={row.facesVer} size={size} />
}

interface ColleagueFaceProps {
  id: string
  name: string
  avatar: string | undefined
  size: number
}

export function ColleagueFace({ avatar, id, name, size }: ColleagueFaceProps) {
  const known = useColleagueAvatar(id)
  // The avatar passed in wins; an empty string counts as none, so the looked-up one is used then
  // too.
  return <AgentAvatar name={name} avatar={avatar || known} size={size} />
}
