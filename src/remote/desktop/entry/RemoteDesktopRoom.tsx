import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { openRooms, type RoomPlace } from '#ui/rooms.ts'
import { RemoteDesktopOverlay } from './RemoteDesktopOverlay.tsx'

interface Props {
  ctl: MultiNodeController
  place: Extract<RoomPlace, { room: 'remoteDesktop' }>
}

/** It covers the whole screen and slides neither in nor out, so it closes at once. */
export const RemoteDesktopRoom = ({ ctl, place: { room, ...computer } }: Props) => (
  <RemoteDesktopOverlay ctl={ctl} {...computer} onClose={() => openRooms.close({ room, ...computer })} />
)
