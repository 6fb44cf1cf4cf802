import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver, useOrgDirectory } from '#people/contacts/useContacts.ts'
import { groupNotes } from '#people/faces/groups/groupNotes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { useStore } from '#ui/useStore.ts'
import { messagingFor } from '../Messaging.ts'

/** Tells the user's groups from others of the same name. */
export function useGroupNotes(ctl: MultiNodeController) {
  const tr = useTr()
  const { chats, signIn } = useController(ctl, messagingFor)
  const { orgs } = useOrgDirectory(ctl)
  const { displayNameOf } = useContactNameResolver(ctl)
  const rows = useStore(chats, ({ rows }) => rows)
  return groupNotes(rows, { displayNameOf, me: signIn.me, orgs, tr })
}
