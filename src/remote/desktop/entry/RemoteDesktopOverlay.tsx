import { useContext, useEffect, useEffectEvent, useState } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { RemoteDesktopView } from '../view/RemoteDesktopView.tsx'
import { DesktopTarget } from './DesktopTarget.ts'
import { useLandscape } from './useLandscape.ts'

interface Props {
  ctl: MultiNodeController
  hostId: string
  hostLabel: string
  /** With it the computer is a friend's. */
  assistanceId?: string
  /** Called once, when the user leaves or the friend ends it. */
  onClose: () => void
}

/** A computer's desktop over the app, while the pane around the caller is shown. */
export function RemoteDesktopOverlay(props: Props) {
  const isShown = useContext(PaneActiveContext)
  const target = JSON.stringify([props.hostId, props.assistanceId])
  return isShown && <RemoteDesktopEntry key={target} {...props} />
}

function RemoteDesktopEntry({ ctl, hostId, hostLabel, assistanceId, onClose }: Props) {
  const [target] = useState(() => new DesktopTarget(ctl, hostId, assistanceId))
  const ended = useEffectEvent(onClose)
  useEffect(() => target.show(() => ended()), [target])
  const { screen, fullscreen, notice, setFullscreen } = useLandscape()
  return (
    <RemoteDesktopView
      hostLabel={hostLabel}
      command={target.command}
      onBack={target.onBack}
      screen={screen}
      fullscreen={fullscreen}
      fullscreenNotice={notice}
      onFullscreenChange={setFullscreen}
      onClose={() => {
        target.end()
        onClose()
      }}
    />
  )
}
