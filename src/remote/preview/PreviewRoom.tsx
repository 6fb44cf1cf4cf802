import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import type { RoomPlace } from '#ui/rooms.ts'
import { PreviewScreen } from './PreviewScreen.tsx'

interface Props {
  ctl: MultiNodeController
  place: Extract<RoomPlace, { room: 'preview' }>
  onBack: () => void
}

/** Web pages of a computer, over the tabs. */
export function PreviewRoom({ ctl, place, onBack }: Props) {
  const { host: device, port, mode = 'preview' } = place
  const name = useController(ctl, (ctl) => ctl.hosts.find((host) => host.device === device)?.name ?? '')
  return (
    <PreviewScreen
      key={JSON.stringify([device, port, mode])}
      ctl={ctl}
      host={{ device, name }}
      initialPort={port}
      mode={mode}
      onBack={onBack}
    />
  )
}
