import { type ReactNode, useEffect, useId, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { stripMailCredentialMarkers } from '#shared/mail/credentialRedaction.ts'
import type { AudioPart } from '#shared/transcript/sessionMessages.ts'
import { useSeenOnce } from '#ui/scroll/useSeenOnce.ts'
import { emptyWaveform } from '../recorder/RunningWaveform.ts'
import { SoundRow } from './SoundRow.tsx'
import { SpeedButton } from './SpeedButton.tsx'
import { SpokenWords } from './SpokenWords.tsx'
import styles from './sound.module.css'
import { useSoundTrack } from './useSoundTrack.ts'

const wideFromSeconds = 30

interface Props {
  audio: AudioPart
  /** Gives the address that plays the part's source. */
  resolveSource: (source: string) => Promise<string>
  /** Buttons that turn the message into a draft that waits to be sent. */
  draftActions?: ReactNode
  disabled?: boolean
}

/** A spoken message: its sound, and what was said in it. It stands on a bubble or a card of whoever draws it. */
export function VoiceMessageBubble({ audio, resolveSource, draftActions, disabled = false }: Props) {
  const tr = useTr()
  const wordsId = useId()
  const [isOpen, setIsOpen] = useState(false)
  const { durationMs, waveform = emptyWaveform, transcription } = audio
  const [track, view] = useSoundTrack({ durationMs, load: () => resolveSource(audio.source) })
  const element = useRef<HTMLDivElement>(null)
  const wasSeen = useSeenOnce(element)
  useEffect(() => {
    if (wasSeen) void track.prepare()
  }, [track, wasSeen])

  const words = transcription?.status === 'completed' ? (transcription.text ?? '') : undefined
  const failure = transcription?.status === 'failed' ? (transcription.error ?? tr('转写失败')) : undefined
  const isWaiting = transcription?.status === 'pending' || transcription?.status === 'running'
  const error = view.error && tr(view.error)
  return (
    <div
      ref={element}
      className={styles.message}
      data-draft={draftActions !== undefined || undefined}
      data-wide={isOpen || view.duration >= wideFromSeconds || undefined}
    >
      {draftActions !== undefined && <h3 className={styles.title}>{tr('待发送语音')}</h3>}
      <SoundRow track={track} view={view} waveform={waveform} disabled={disabled} />
      <div className={styles.second}>
        <SpeedButton rate={view.rate} onPress={track.nextRate} />
        {words !== undefined && (
          <button
            type="button"
            className={styles.link}
            aria-expanded={isOpen}
            aria-controls={wordsId}
            onClick={() => setIsOpen(!isOpen)}
          >
            {tr(isOpen ? '收起文字' : '查看文字')}
          </button>
        )}
        {draftActions}
      </div>
      {[error, failure].map(
        (text) =>
          text && (
            <p key={text} className={styles.error} role="alert">
              {text}
            </p>
          ),
      )}
      {isWaiting && (
        <p className={styles.status} role="status">
          {tr('转写中…')}
        </p>
      )}
      {words !== undefined && (
        <SpokenWords id={wordsId} open={isOpen} text={stripMailCredentialMarkers(words) || tr('暂无文字')} />
      )}
    </div>
  )
}

/** A spoken message that starts afresh with each recording. */
export const AudioMessagePlayer = (props: Props) => <VoiceMessageBubble key={props.audio.source} {...props} />
