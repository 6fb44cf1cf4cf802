import type { OaPerson } from '#shared/office/members.ts'
import { Avatar, IconFace } from '#ui/kit/Avatar.tsx'
import { oaPersonName } from '../approvals/approvalTexts.ts'

/** Somebody in an organisation; AI colleagues show as such. */
export const PersonFace = ({ person, size }: { person: OaPerson; size: number }) =>
  person.agent ? (
    <IconFace icon="robot" size={size} />
  ) : (
    <Avatar name={oaPersonName(person)} account={person.username} size={size} />
  )
