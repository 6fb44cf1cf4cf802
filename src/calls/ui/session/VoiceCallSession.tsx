import { useEffect, useEffectEvent, useState } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useStore } from '#ui/useStore.ts'
import { SpeakerButton } from '../phone/SpeakerButton.tsx'
import type { VoiceCallDial } from '../VoiceCallDial.ts'
import { isCallOver } from '../view/callView.ts'
import { VoiceCallView } from '../view/VoiceCallView.tsx'
import { CallSession } from './CallSession.ts'
import { thisPhone } from './thisPhone.ts'

export interface VoiceCallSessionProps extends VoiceCallDial {
  /** The controller that started the call. */
  ctl: MultiNodeController
  minimized: boolean
  onMinimize: () => void
  onRestore: () => void
  /** It is over, and shows until somebody closes it. */
  onEnd: () => void
  onClose: () => void
}

/** One call from dialling to hanging up, on screen. */
export function VoiceCallSession(props: VoiceCallSessionProps) {
  const { ctl, minimized, onMinimize, onRestore, onEnd, onClose, ...dial } = props
  const [session] = useState(() => new CallSession(ctl, dial, thisPhone))
  useEffect(session.start, [session])
  useEffect(() => (minimized ? session.minimize() : session.restore()), [session, minimized])
  const { phone, recordingNote, ...view } = useStore(session)
  const isOver = isCallOver(view)
  const tellEnd = useEffectEvent(onEnd)
  useEffect(() => {
    if (isOver) tellEnd()
  }, [isOver])
  return (
    <VoiceCallView
      {...view}
      name={session.name}
      title={dial.title}
      minimized={minimized}
      note={[recordingNote, phone?.note].filter(Boolean).join(' · ')}
      overlayPrompt={phone?.offersOverlay ?? false}
      extraActions={
        phone?.speaker && (
          <SpeakerButton
            speaker={phone.speaker}
            onPicture={view.camera !== undefined}
            onToggle={session.toggleSpeaker}
          />
        )
      }
      onMinimize={onMinimize}
      onRestore={onRestore}
      onHangUp={() => {
        session.hangUp()
        onClose()
      }}
      onOverlayOpen={session.openOverlaySettings}
      onOverlayLater={session.snoozeOverlay}
      onCameraToggle={session.toggleCamera}
      onCameraFlip={session.flipCamera}
    />
  )
}
