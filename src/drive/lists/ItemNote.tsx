import { useTr } from '#i18n/locale.ts'
import { messagingFor } from '#im/data/Messaging.ts'
import { useOrgDirectory } from '#people/contacts/useContacts.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { groupOrgName } from '#shared/im/groups.ts'
import { counted } from '#shared/text/translate.ts'
import { useStore } from '#ui/useStore.ts'
import { useToday } from '#ui/useToday.ts'
import type { CloudList, CloudListItem } from './cloudList.ts'
import { cloudRelativeTime } from './cloudRelativeTime.ts'

interface Props {
  ctl: MultiNodeController
  item: CloudListItem
  lists: Pick<CloudList, 'inGroups'> | undefined
  /** The group that is open. */
  conv: string | undefined
}

/** What tells it from others of the same title, or without any: first the groups that read what is written there. */
export function ItemNote({ conv, ctl, item, lists }: Props) {
  const tr = useTr()
  const today = useToday()
  const { ownerName, rows, updatedAt } = item
  const places = item.conv ? [item] : (lists?.inGroups ?? []).filter(({ id }) => id === item.id)
  const groups = places.flatMap((place) => place.conv ?? []).filter((group) => group !== conv)
  const note = [
    ownerName,
    cloudRelativeTime(updatedAt, today),
    rows === undefined ? '' : counted(rows, tr('行')),
  ]
  return (
    <>
      {groups.length > 0 && <Groups ctl={ctl} groups={groups} />}
      {note.filter(Boolean).join(' · ')}
    </>
  )
}

function Groups({ ctl, groups }: Pick<Props, 'ctl'> & { groups: readonly string[] }) {
  const { orgs } = useOrgDirectory(ctl)
  const chats = useStore(messagingFor(ctl).chats, ({ rows }) => rows)
  return chats
    .filter(({ id }) => groups.includes(id))
    .flatMap(({ orgId, title }) => [title, groupOrgName(orgId, orgs)])
    .map((name) => name && `${name} · `)
}
