import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { formatClock } from '#shared/text/clockText.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Slider } from '#ui/kit/Slider.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { SpeedButton } from './SpeedButton.tsx'
import styles from './sound.module.css'
import { useSoundTrack } from './useSoundTrack.ts'

export const playbackRates = [0.75, 1, 1.25, 1.5, 2] as const

interface Props {
  /** The address that plays; nothing when there is none. */
  resolve: () => Promise<string | undefined>
  /** Plays as soon as it is shown, if the phone lets it. */
  startsAtOnce?: boolean
  /** It was heard to its end. */
  onEnd?: () => void
  /** The sound couldn't be had just now ("missing"), or can't be played here ("broken"). */
  onUnplayable?: (why: 'missing' | 'broken') => void
  labels?: Partial<Record<'play' | 'pause' | 'progress' | 'speed' | 'loading', string>>
}

/** Plays a sound file, which it fetches at the first tap. */
export function AudioPlayer({ resolve, startsAtOnce = false, onEnd, onUnplayable, labels = {} }: Props) {
  const tr = useTr()
  const [isUnplayable, setIsUnplayable] = useState(false)
  const [track, view] = useSoundTrack({
    rates: playbackRates,
    load: async () => {
      const address = await resolve()
      if (!address) throw new Error(tr('音频加载失败'))
      return address
    },
    onEnd: () => onEnd?.(),
    onUnplayable(why) {
      setIsUnplayable(why === 'broken')
      onUnplayable?.(why)
    },
  })
  useEffect(() => {
    if (startsAtOnce) void track.toggle()
  }, [track, startsAtOnce])
  const { isPlaying, isLoading, position, duration, rate } = view
  const shownLabel = isPlaying ? (labels.pause ?? tr('暂停')) : (labels.play ?? tr('播放'))
  const length = duration > 0 ? formatClock(duration * 1000) : isLoading ? labels.loading : undefined
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keeps taps from the card around it
    // biome-ignore lint/a11y/useKeyWithClickEvents: nothing to press
    <div className={styles.row} data-file onClick={(event) => event.stopPropagation()}>
      <button
        type="button"
        className={styles.play}
        aria-label={shownLabel}
        disabled={isLoading || isUnplayable}
        onClick={track.toggle}
      >
        {isLoading ? <Spinner size={16} /> : <Icon name={isPlaying ? 'pause' : 'play'} size={16} full />}
      </button>
      <Slider
        label={labels.progress ?? tr('播放进度')}
        value={Math.min(position, duration)}
        min={0}
        max={duration}
        step={0.01}
        valueText={formatClock(position * 1000)}
        disabled={duration === 0}
        onChange={track.seek}
      />
      <span className={styles.time}>
        {formatClock(position * 1000)}/{length ?? '--:--'}
      </span>
      <SpeedButton rate={rate} label={labels.speed} onPress={track.nextRate} />
    </div>
  )
}
