import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useDismissal } from '#ui/layers/Over.tsx'
import { openRooms, type RoomPlace } from '#ui/rooms.ts'
import { RemoteDesktopOverlay } from './RemoteDesktopOverlay.tsx'

interface Props {
  ctl: MultiNodeController
  place: Extract<RoomPlace, { room: 'remoteDesktop' }>
}

/** It covers the whole screen and slides neither in nor out, so it closes at once. */
export function RemoteDesktopRoom({ ctl, place }: Props) {
  const { room, ...computer } = place
  const close = useDismissal(() => openRooms.close(place))
  return <RemoteDesktopOverlay ctl={ctl} {...computer} onClose={close} />
}
