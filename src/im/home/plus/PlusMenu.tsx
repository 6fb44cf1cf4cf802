import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { MenuButton, type MenuItem } from '#ui/kit/Menu.tsx'
import { useIm } from '../../Im.ts'
import type { HomeView } from '../../places/Places.ts'
import { BotManager } from '../BotManager.ts'
import { AddFriendSheet } from './AddFriendSheet.tsx'
import { GroupCreation } from './GroupCreation.tsx'

/** What can be added to the view that is open. */
export function PlusMenu({ view, wide }: { view: HomeView; wide: boolean }) {
  const tr = useTr()
  const { ctl, messaging, places } = useIm()
  const [sheet, setSheet] = useState<'friend' | 'bots'>()
  const close = () => {
    // The bots are among the contacts.
    if (sheet === 'bots') void contactsFor(ctl).loadContacts()
    setSheet(undefined)
  }
  const people: MenuItem[] = [
    { icon: 'userPlus', label: tr('添加好友'), onSelect: () => setSheet('friend') },
    { icon: 'users', label: tr('发起群聊'), onSelect: messaging.groups.creation.startGroupCreation },
    { icon: 'robot', label: tr('管理机器人'), onSelect: () => setSheet('bots') },
  ]
  const post = { icon: 'camera', label: tr('发朋友圈') } as const
  const write = () => places.openPage({ kind: 'compose' })
  if (view === 'moments' && wide) return <IconButton {...post} onClick={write} />
  const moments: MenuItem[] = [{ ...post, onSelect: write }]
  return (
    <>
      <MenuButton icon="plus" label={tr('添加')} items={view === 'moments' ? moments : people} />
      {sheet === 'friend' && <AddFriendSheet close={close} />}
      {sheet === 'bots' && <BotManager onClose={close} />}
      <GroupCreation />
    </>
  )
}
