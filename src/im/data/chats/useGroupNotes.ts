import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver, useOrgDirectory } from '#people/contacts/useContacts.ts'
import { groupNotes } from '#people/faces/groups/groupNotes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import { useStore } from '#ui/useStore.ts'
import { messagingFor } from '../Messaging.ts'

type Notes = ReturnType<typeof groupNotes>
type Around = Omit<Parameters<typeof groupNotes>[1], 'me'>

const known = new WeakMap<readonly ImConversation[], Around & { notes: Notes }>()

/** Tells the user's groups from others of the same name. */
export function useGroupNotes(ctl: MultiNodeController) {
  const tr = useTr()
  const { chats, signIn } = useController(ctl, messagingFor)
  const { orgs } = useOrgDirectory(ctl)
  const { displayNameOf } = useContactNameResolver(ctl)
  const rows = useStore(chats, ({ rows }) => rows)
  const last = known.get(rows)
  // Every row of a list may ask for them.
  if (last && last.displayNameOf === displayNameOf && last.orgs === orgs && last.tr === tr) return last.notes
  const around = { displayNameOf, orgs, tr }
  const notes = groupNotes(rows, { ...around, me: signIn.me })
  known.set(rows, { ...around, notes })
  return notes
}
