import { useEffect, useEffectEvent, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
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
  /** Its own task waits for an answer. */
  isAsked: boolean
  onEarChange: (isAtEar: boolean) => void
  onMinimize: () => void
  onRestore: () => void
  /** It is over, and shows until somebody closes it. */
  onEnd: () => void
  onClose: () => void
}

/** One call from dialling to hanging up, on screen. */
export function VoiceCallSession(props: VoiceCallSessionProps) {
  const { ctl, minimized, isAsked, onEarChange, onMinimize, onRestore, onEnd, onClose, ...dial } = props
  const tr = useTr()
  const [session] = useState(() => new CallSession(ctl, dial, thisPhone))
  useEffect(session.start, [session])
  useEffect(() => (minimized ? session.minimize() : session.restore()), [session, minimized])
  const { phone, isRecorded, recordingNote, ...view } = useStore(session)
  const isOver = isCallOver(view)
  const isAtEar = phone?.speaker?.isAtEar === true
  useEffect(() => onEarChange(isAtEar), [isAtEar, onEarChange])
  const tellEnd = useEffectEvent(onEnd)
  useEffect(() => {
    if (isOver) tellEnd()
  }, [isOver])
  const recording = recordingNote ?? (isRecorded && !isOver && tr('正在录音，结束后保存到 AI 所在的电脑'))
  return (
    <VoiceCallView
      {...view}
      name={session.name}
      title={dial.title}
      minimized={minimized}
      note={[isAsked && !isOver && tr('有事等你答复，最小化通话后可见'), recording, phone?.note]
        .filter(Boolean)
        .join(' · ')}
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
