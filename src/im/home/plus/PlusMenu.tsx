import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { MenuButton, type MenuItem } from '#ui/kit/Menu.tsx'
import { useIm } from '../../Im.ts'
import type { HomeView } from '../../places/Places.ts'
import { pageOf } from '../../places/pages.ts'
import { AddFriendSheet } from './AddFriendSheet.tsx'
import { GroupCreation } from './GroupCreation.tsx'

/** What can be added to the view that is open. */
export function PlusMenu({ view }: { view: HomeView }) {
  const tr = useTr()
  const { messaging, places } = useIm()
  const [isAddingFriend, setAddingFriend] = useState(false)
  const people: MenuItem[] = [
    { icon: 'userPlus', label: tr('添加好友'), onSelect: () => setAddingFriend(true) },
    { icon: 'users', label: tr('发起群聊'), onSelect: messaging.groups.creation.startGroupCreation },
  ]
  const post = { icon: 'camera', label: tr('发朋友圈') } as const
  const write = () => places.openPage({ kind: 'compose' })
  const moments: MenuItem[] = pageOf('compose') ? [{ ...post, onSelect: write }] : []
  return (
    <>
      <MenuButton icon="plus" label={tr('添加')} items={view === 'moments' ? moments : people} />
      {isAddingFriend && <AddFriendSheet close={() => setAddingFriend(false)} />}
      <GroupCreation />
    </>
  )
}
