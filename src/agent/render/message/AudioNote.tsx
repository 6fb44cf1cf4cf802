/*
 * Shows the length of a spoken message and, once its transcription is completed, the words with
 * mail credential markers stripped.
 */
import { stripMailCredentialMarkers } from '#shared/mail/credentialRedaction.ts'
import type { AudioPart } from '#shared/transcript/sessionMessages.ts'
import { Icon } from '#ui/Icon.tsx'
import styles from './message.module.css'

/** Says that a message was spoken, and for how long. */
export function AudioNote({ audio: { durationMs = 0, transcription } }: { audio: AudioPart }) {
  // Rounded before it is split, so 65,400 ms become 65 seconds and read 1:05. A missing duration
  // reads 0:00.
  const seconds = Math.round(durationMs / 1000)
  const words = transcription?.status === 'completed' ? transcription.text : undefined
  return (
    <div className={styles.own}>
      <p className={styles.spoken}>
        <Icon name="voiceWave" size={18} full />
        {Math.floor(seconds / 60)}:{String(seconds % 60).padStart(2, '0')}
      </p>
      {words && stripMailCredentialMarkers(words)}
    </div>
  )
}
