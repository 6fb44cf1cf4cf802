import { useEffect } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { showToast } from '#ui/layers/toast.ts'
import styles from './Speak.module.css'
import { useReadAloud } from './useReadAloud.ts'

const labels = {
  idle: ['朗读', '朗读'],
  loading: ['朗读', '合成中…'],
  playing: ['停止朗读', '停止朗读'],
  buffering: ['停止朗读', '缓冲中…'],
} as const

interface Props {
  text: string
  /** Drawn with thin lines, as the buttons of one's own messages are. */
  quiet?: boolean
}

/** Reads a message aloud. It stands among the buttons under the message and looks like them. */
export function Speak({ text, quiet = false }: Props) {
  const tr = useTr()
  const { state, disabled, error, toggle } = useReadAloud(text)
  useEffect(() => (error === undefined ? undefined : showToast(error, 4000)), [error])
  if (disabled) return null
  const [label, title] = labels[state]
  const isWaiting = state === 'loading' || state === 'buffering'
  return (
    <button
      type="button"
      className={isWaiting ? styles.waiting : undefined}
      aria-label={tr(label)}
      title={error ?? tr(title)}
      data-once
      onClick={(event) => {
        event.stopPropagation()
        toggle()
      }}
    >
      <Icon
        name={isWaiting ? 'dots' : state === 'playing' ? 'stop' : 'speaker'}
        size={quiet ? 20 : 16}
        full={!quiet}
      />
    </button>
  )
}
