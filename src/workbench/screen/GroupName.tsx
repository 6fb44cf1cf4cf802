import { messagingFor } from '#im/data/Messaging.ts'
import { useContactNameResolver, useOrgDirectory } from '#people/contacts/useContacts.ts'
import { groupNotes } from '#people/faces/groups/groupNotes.ts'
import { useStore } from '#ui/useStore.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import type { Workbench } from '../Workbench.ts'

interface Props {
  workbench: Workbench
  /** Its title when the workbench was opened. */
  title: string
}

/** Whose workbench it is: what is written there goes to all of that group, and most workbenches are called the same. */
export function GroupName({ workbench: { conv, signIn }, title }: Props) {
  const tr = useWorkbenchTr()
  const { ctl, me } = signIn
  const { orgs } = useOrgDirectory(ctl)
  const { displayNameOf } = useContactNameResolver(ctl)
  const chats = useStore(messagingFor(ctl).chats, ({ rows }) => rows)
  const now = chats.find(({ id }) => id === conv)?.title || title
  return [now, groupNotes(chats, { displayNameOf, me, orgs, tr }).get(conv)].filter(Boolean).join(' · ')
}
