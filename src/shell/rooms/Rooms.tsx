/*
 * Lays the opened rooms over the tabs as a stack of pages, and picks each room's screen from a
 * table by its name.
 */
import { type ComponentType, type ReactNode, useEffect } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { PageStack } from '#ui/panes/PageStack.tsx'
import { openRooms, type RoomPage } from '#ui/rooms.ts'
import { type RoomProps, roomScreens } from './screens.ts'

/** The tabs, under whatever room was opened from them. Rooms close with the sign-in. */
export function Rooms({ ctl, children }: { ctl: MultiNodeController; children: ReactNode }) {
  // `closeAll` is returned as the effect's cleanup, so it runs on unmounting, not now.
  useEffect(() => openRooms.closeAll, [])
  return (
    <PageStack
      list={children}
      pages={openRooms}
      render={(place, onBack) => <Room ctl={ctl} place={place} onBack={onBack} />}
    />
  )
}

function Room(props: { ctl: MultiNodeController; place: RoomPage; onBack: () => void }) {
  // TypeScript can't tell that the screen looked up matches this very place, hence the cast.
  const Screen = roomScreens[props.place.room] as ComponentType<RoomProps>
  return <Screen {...props} />
}
