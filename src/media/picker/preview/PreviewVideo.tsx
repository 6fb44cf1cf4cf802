/*
 * Shows a play button and the length over a video's picture, and swaps them for the player once
 * tapped. The state goes to 'playing' on a tap and to 'failed' when the player reports an error,
 * which brings the button back with a notice, so that another tap tries again.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { formatMediaDuration } from '#shared/text/playTime.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { Size } from '../../viewer/gestures/zoom.ts'
import { keepMouse } from './keepMouse.ts'
import { PlayingVideo } from './PlayingVideo.tsx'
import styles from './PreviewVideo.module.css'

interface Props {
  /** Empty when there is nothing to play. */
  src: string
  poster: string
  durationMs: number
  size: Size
  onPlay: () => void
}

/** Lies over the picture of a video and plays it on demand. */
export function PreviewVideo({ src, poster, durationMs, size, onPlay }: Props) {
  const tr = useTr()
  const [state, setState] = useState<'still' | 'playing' | 'failed'>('still')
  const play = () => {
    // Without a source the tap does nothing, and onPlay isn't told of it either.
    if (!src) return
    setState('playing')
    onPlay()
  }
  if (state === 'playing')
    return <PlayingVideo {...{ src, poster, size }} onError={() => setState('failed')} />
  return (
    <div className={styles.over}>
      <button ref={keepMouse} type="button" className={styles.play} aria-label={tr('播放')} onClick={play}>
        <Icon name="play" size={24} full />
      </button>
      <span className={styles.duration}>{formatMediaDuration(durationMs)}</span>
      {state === 'failed' && (
        <p role="alert" className={styles.note}>
          {tr('这段视频暂时不能在这里预览,可以直接选中发送')}
        </p>
      )}
    </div>
  )
}
