/*
 * Picks what the add button offers from the open view: posting in moments, people, groups and bots
 * elsewhere. Friends and bots open in layers owned by this component, whereas a group is started
 * in the creation store, whose sheets GroupCreation draws.
 */
import { useTr } from '#i18n/locale.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { MenuButton, type MenuItem } from '#ui/kit/Menu.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useStillWanted } from '#ui/layers/useStillWanted.ts'
import { useIm } from '../../Im.ts'
import type { HomeView } from '../../places/Places.ts'
import { BotManager } from '../BotManager.ts'
import { AddFriendSheet } from './AddFriendSheet.tsx'
import { GroupCreation } from './GroupCreation.tsx'

/** What can be added to the view that is open. */
export function PlusMenu({ view, wide }: { view: HomeView; wide: boolean }) {
  const tr = useTr()
  const { messaging, places } = useIm()
  const addingFriend = useOver()
  const managingBots = useOver()
  const beginWish = useStillWanted()
  const startGroup = () => {
    // Both are taken at the moment of the tap. startGroupCreation gets a function to ask later,
    // which agrees only while the wish still stands and the user is still at the same place.
    const [isWanted, isStillHere] = [beginWish(), places.remember()]
    void messaging.groups.creation.startGroupCreation(() => isWanted() && isStillHere())
  }
  const people: MenuItem[] = [
    { icon: 'userPlus', label: tr('添加好友'), onSelect: () => addingFriend.open(true) },
    { icon: 'users', label: tr('发起群聊'), onSelect: startGroup },
    { icon: 'robot', label: tr('管理机器人'), onSelect: () => managingBots.open(true) },
  ]
  // The const assertion keeps the icon a literal, as a plain string wouldn't fit the icon type
  // when spread below.
  const post = { icon: 'camera', label: tr('发朋友圈') } as const
  const write = () => places.openPage({ kind: 'compose' })
  // Has to stay below the hooks, since React needs the same ones at every render while view and
  // wide may change. This branch also leaves the layers below unmounted.
  if (view === 'moments' && wide) return <IconButton {...post} onClick={write} />
  const moments: MenuItem[] = [{ ...post, onSelect: write }]
  return (
    <>
      <MenuButton icon="plus" label={tr('添加')} items={view === 'moments' ? moments : people} />
      <Opened over={addingFriend}>{(_, close) => <AddFriendSheet close={close} />}</Opened>
      <Opened over={managingBots}>{(_, close) => <BotManager onClose={close} />}</Opened>
      <GroupCreation />
    </>
  )
}
