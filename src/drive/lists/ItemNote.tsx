import { useTr } from '#i18n/locale.ts'
import { useGroupNotes } from '#im/data/chats/useGroupNotes.ts'
import { messagingFor } from '#im/data/Messaging.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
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
  const { id, ownerName, rows, updatedAt } = item
  const groups = (item.conv ? [item.conv] : groupsWith(id, lists)).filter((group) => group !== conv)
  const note = [
    ownerName,
    cloudRelativeTime(updatedAt, today),
    rows === undefined ? '' : counted(rows, tr('行')),
  ]
    .filter(Boolean)
    .join(' · ')
  return groups.length > 0 ? <GroupNames ctl={ctl} groups={groups} note={note} /> : note
}

interface OpenItem extends Pick<Props, 'conv' | 'ctl'> {
  id: string
  lists: CloudList | undefined
}

/** What does so while it is open: who reads along, or whose it is. Nothing for the user's own. */
export function openItemNote({ conv, ctl, id, lists }: OpenItem) {
  const groups = new Set([...(conv === undefined ? [] : [conv]), ...groupsWith(id, lists)])
  const lender = lists?.sharedIn.find((item) => item.id === id)?.ownerName ?? ''
  return groups.size > 0 ? <GroupNames ctl={ctl} groups={[...groups]} note={lender} /> : lender
}

const groupsWith = (id: string, lists: Props['lists']) =>
  (lists?.inGroups ?? []).flatMap((item) => (item.id === id && item.conv) || [])

interface GroupNamesProps extends Pick<Props, 'ctl'> {
  groups: readonly string[]
  /** What comes after them. */
  note: string
}

function GroupNames({ ctl, groups, note }: GroupNamesProps) {
  const notes = useGroupNotes(ctl)
  const chats = useStore(messagingFor(ctl).chats, ({ rows }) => rows)
  const names = chats
    .filter(({ id }) => groups.includes(id))
    .flatMap(({ id, title }) => [title, notes.get(id)])
  return [...names, note].filter(Boolean).join(' · ')
}
