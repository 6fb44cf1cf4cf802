import { useTr } from '#i18n/locale.ts'
import styles from './sound.module.css'

interface Props {
  rate: number
  /** In place of "playback speed". */
  label?: string | undefined
  disabled?: boolean
  onPress: () => void
}

/** Shows how fast a recording plays; each press takes the next speed. */
export function SpeedButton({ rate, label, disabled, onPress }: Props) {
  const tr = useTr()
  return (
    <button
      type="button"
      className={styles.speed}
      aria-label={`${label ?? tr('播放速度')} ${rate}×`}
      disabled={disabled}
      onPointerDown={(event) => event.stopPropagation()}
      onClick={(event) => {
        event.stopPropagation()
        onPress()
      }}
    >
      {rate}×
    </button>
  )
}
