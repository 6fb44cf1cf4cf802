/*
 * Draws the speaker's state as a call button. The texts are translated here, and a missing hint
 * stays missing. It keeps no state: a click goes to `onToggle`, and the new look arrives through
 * `speaker`.
 */
import { useTr } from '#i18n/locale.ts'
import { CallButton } from '../view/CallButton.tsx'
import type { SpeakerView } from './CallSpeaker.ts'

interface Props {
  speaker: SpeakerView
  /** Over the camera's picture. */
  onPicture?: boolean
  onToggle: () => void
}

/** Chooses whether a call is heard aloud. */
export function SpeakerButton({
  speaker: { isOn, label, action, hint },
  onPicture = false,
  onToggle,
}: Props) {
  const tr = useTr()
  return (
    <CallButton
      icon="speaker"
      label={tr(label)}
      action={tr(action)}
      hint={hint && tr(hint)}
      isLit={isOn}
      onPicture={onPicture}
      onClick={onToggle}
    />
  )
}
