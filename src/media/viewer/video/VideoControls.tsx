/*
 * Draws the play button and the timeline of a video from the state of its playback. Presses and
 * slider moves go to the playback, whose changes come back through the store and render the bar
 * again.
 */
import { useTr } from '#i18n/locale.ts'
import { formatPlayTime } from '#shared/text/playTime.ts'
import { Slider } from '#ui/kit/Slider.tsx'
import { useStore } from '#ui/useStore.ts'
import controls from '../controls/controls.module.css'
import { OverButton } from '../controls/OverButton.tsx'
import type { VideoPlayback } from './VideoPlayback.ts'
import styles from './video.module.css'

export function VideoControls({ playback }: { playback: VideoPlayback }) {
  const tr = useTr()
  // A duration of 0 means unknown: the slider then ends at 0.1 so that its range isn't empty. A
  // known one is rounded up to a step, 12.34 to 12.4.
  const { playing, position, duration } = useStore(playback)
  const [now, all] = [position, duration].map((seconds) => formatPlayTime(seconds * 1000))
  return (
    <div className={`${controls.bar} ${controls.foot}`}>
      <OverButton
        icon={playing ? 'pause' : 'play'}
        label={playing ? tr('暂停') : tr('播放')}
        onClick={playback.toggle}
      />
      <span className={styles.timeline}>
        <span>{now}</span>
        <Slider
          label={tr('播放进度')}
          value={Math.min(position, duration || position)}
          min={0}
          max={Math.max(Math.ceil(duration * 10) / 10, 0.1)}
          step={0.1}
          valueText={`${now} / ${all}`}
          onChange={playback.seek}
        />
        <span>{all}</span>
      </span>
    </div>
  )
}
