/*
 * Composes the line of text under an item from the titles and organization names of its groups,
 * followed by the item's own note, and renders anew when the chats change.
 */
import { useTr } from '#i18n/locale.ts'
import { messagingFor } from '#im/data/Messaging.ts'
import { useOrgDirectory } from '#people/contacts/useContacts.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { groupOrgName } from '#shared/im/groups.ts'
import { useStore } from '#ui/useStore.ts'
import { useToday } from '#ui/useToday.ts'
import type { CloudListItem } from './cloudList.ts'
import { itemNote } from './itemNote.ts'

interface Props {
  ctl: MultiNodeController
  item: CloudListItem
  /** In which it hangs. */
  groups: readonly string[]
}

/** Begins with the groups whose members all read what is written there. */
export function GroupItemNote({ ctl, groups, item }: Props) {
  const tr = useTr()
  const today = useToday()
  const { orgs } = useOrgDirectory(ctl)
  const chats = useStore(messagingFor(ctl).chats, ({ rows }) => rows)
  // Names follow the order of the chats, not of `groups`; a group that isn't among the loaded
  // chats is left out.
  const names = chats
    .filter(({ id }) => groups.includes(id))
    .flatMap(({ orgId, title }) => [title, groupOrgName(orgId, orgs)])
  // Empty parts are dropped first, so no separator stands alone.
  return [...names, itemNote(item, today, tr)].filter(Boolean).join(' · ')
}
