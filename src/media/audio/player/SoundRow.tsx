import type { KeyboardEvent, ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { formatClock } from '#shared/text/clockText.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import type { SoundTrack, SoundView } from './SoundTrack.ts'
import styles from './sound.module.css'
import { useVoiceWaveScrub } from './useVoiceWaveScrub.ts'
import { VoiceWaveform } from './VoiceWaveform.tsx'

const keyStep = 5

interface Props {
  track: SoundTrack
  view: SoundView
  /** How loud it is, 0 to 255. */
  waveform: readonly number[]
  disabled?: boolean
  children?: ReactNode
}

/** Play button, wave and time. A tap anywhere plays or pauses, a drag along the wave goes to that place. */
export function SoundRow({ track, view, waveform, disabled = false, children }: Props) {
  const tr = useTr()
  const { isPlaying, isLoading, position, duration } = view
  const scrub = useVoiceWaveScrub(disabled, track.toggle, (fraction) => track.seek(fraction * duration))
  const onKey = (event: KeyboardEvent) => {
    const places: Record<string, number> = {
      ArrowLeft: position - keyStep,
      ArrowRight: position + keyStep,
      Home: 0,
      End: duration,
    }
    const place = places[event.key]
    if (place === undefined || disabled) return
    event.preventDefault()
    void track.seek(place)
  }
  return (
    <div className={styles.row} {...scrub}>
      <button
        type="button"
        className={styles.play}
        disabled={disabled}
        aria-label={tr(isPlaying ? '暂停语音' : '播放语音')}
      >
        {isLoading ? <Spinner size={16} /> : <Icon name={isPlaying ? 'pause' : 'play'} size={16} full />}
      </button>
      <span
        className={styles.wave}
        data-voice-wave
        role="slider"
        tabIndex={disabled ? -1 : 0}
        aria-label={tr('语音播放进度')}
        aria-valuemin={0}
        aria-valuemax={Math.round(duration)}
        aria-valuenow={Math.round(Math.min(position, duration))}
        aria-valuetext={formatClock(position * 1000)}
        onKeyDown={onKey}
      >
        <VoiceWaveform values={waveform} progress={duration > 0 ? position / duration : 0} />
      </span>
      <span className={styles.time}>{soundTimeText(view)}</span>
      {children}
    </div>
  )
}

/** What is left while it plays, else how long it is. */
function soundTimeText({ isPlaying, position, duration }: SoundView) {
  if (duration <= 0) return '—:—'
  const seconds = isPlaying ? Math.ceil(Math.max(0, duration - position)) : Math.max(1, Math.round(duration))
  return formatClock(seconds * 1000)
}
