/*
 * Draws the top bar of the video viewer: closing, the name, saving, speed and sound. Speed and
 * sound are read from the playback and changed through it, while saving is left to the caller, who
 * reports its state in the props.
 */
import { useTr } from '#i18n/locale.ts'
import { useStore } from '#ui/useStore.ts'
import controls from '../controls/controls.module.css'
import { OverButton } from '../controls/OverButton.tsx'
import type { VideoPlayback } from './VideoPlayback.ts'
import styles from './video.module.css'

interface Props {
  name: string
  playback: VideoPlayback
  /**
   * This or any savePct disables the save button. The percentage comes first as its text, and 0
   * counts too, shown as "0%".
   */
  saving: boolean
  /** How far the caller's own saving has got. */
  savePct?: number
  onSave: () => void
  onClose: () => void
}

export function VideoHead({ name, playback, saving, savePct, onSave, onClose }: Props) {
  const tr = useTr()
  // Each press on the speed goes from 1 to 1.5 to 2 and back to 1.
  const { rate, muted } = useStore(playback)
  return (
    <div className={`${controls.bar} ${styles.head}`}>
      <OverButton icon="close" label={tr('关闭')} onClick={onClose} />
      <span className={styles.name}>{name}</span>
      <span className={controls.space} />
      <button
        type="button"
        className={`${controls.button} ${styles.word}`}
        disabled={saving || savePct !== undefined}
        onClick={onSave}
      >
        {savePct !== undefined ? `${savePct}%` : saving ? tr('保存中…') : tr('保存')}
      </button>
      <button
        type="button"
        className={`${controls.button} ${styles.word}`}
        aria-label={`${tr('播放速度')} ${rate}x`}
        onClick={playback.nextRate}
      >
        {rate}x
      </button>
      <OverButton
        icon={muted ? 'speakerOff' : 'speaker'}
        label={muted ? tr('开声音') : tr('静音')}
        onClick={playback.toggleSound}
      />
    </div>
  )
}
