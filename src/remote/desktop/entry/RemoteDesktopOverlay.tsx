/*
 * Puts a computer's desktop over the app and ties a DesktopTarget to the life of that view. The
 * outer component decides whether there is an entry and for which computer; the entry makes the
 * target, gives its commands to the view and listens for the friend ending the assistance.
 */
import { useContext, useEffect, useEffectEvent, useState } from 'react'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { assistancesFor } from '../../assist/assistances.ts'
import { useRemoteTr } from '../../remoteTr.ts'
import type { NamedComputer } from '../view/desktopText.ts'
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
  // Another host or assistance gives another key, so React builds a new entry. Without that, the
  // useState in it would keep the target of the computer before.
  const target = JSON.stringify([props.hostId, props.assistanceId])
  return isShown && <RemoteDesktopEntry key={target} {...props} />
}

/** A friend's computer is called after the friend: the name that it bears could claim anything. */
function useNamedComputer({ ctl, hostLabel, assistanceId }: Props): NamedComputer {
  const tr = useRemoteTr()
  const assistanceOf = useController(ctl, assistancesFor)
  const { displayNameOf } = useContactNameResolver(ctl)
  if (assistanceId === undefined) return { name: hostLabel, isFriends: false }
  const { session } = assistanceOf(assistanceId).snapshot()
  const friend = session && displayNameOf(session.ownerUsername)
  // Until the session and a name for its owner are known, a general wording stands in.
  const name = friend ? fillPlaceholders(tr('{name} 的电脑'), { name: friend }) : tr('对方的电脑')
  return { name, isFriends: true }
}

function RemoteDesktopEntry(props: Props) {
  const { ctl, hostId, hostLabel, assistanceId, onClose } = props
  const computer = useNamedComputer(props)
  const [target] = useState(() => new DesktopTarget(ctl, hostId, assistanceId))
  // Calls the newest onClose without being a dependency of the effect, so a new callback from the
  // caller doesn't end one showing and start another.
  const ended = useEffectEvent(onClose)
  useEffect(() => target.show(() => ended()), [target])
  const { screen, fullscreen, notice, setFullscreen } = useLandscape()
  return (
    <RemoteDesktopView
      hostLabel={hostLabel}
      computer={computer}
      command={target.command}
      onBack={target.onBack}
      isAssisting={target.isAssisting}
      screen={screen}
      fullscreen={fullscreen}
      fullscreenNotice={notice}
      onFullscreenChange={setFullscreen}
      onClose={() => {
        // Ending comes first: it marks the target as over, so a closing record that arrives
        // afterwards can't call onClose a second time.
        target.end()
        onClose()
      }}
    />
  )
}
