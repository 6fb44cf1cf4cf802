/*
 * Draws the bar over a remote desktop: closing, the latency and a toggle for the controls. Whether
 * they are hidden is decided by the owner, which learns of clicks through the callbacks.
 */
import type { Ref } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import { useRemoteTr } from '../../remoteTr.ts'
import styles from './DesktopHeader.module.css'
import { keepFocus } from './keepFocus.ts'

interface Props {
  ref: Ref<HTMLElement>
  closeButton: Ref<HTMLButtonElement>
  latency: number | undefined
  controlsHidden: boolean
  onToggleControls: () => void
  onClose: () => void
}

/**
 * Both ends of the middle range count as fair: 99 ms is good, 100 and 200 are fair, 201 is poor.
 * Before the first measurement the tone is unknown.
 */
const toneOf = (latency: number | undefined) => {
  if (latency === undefined) return 'unknown'
  return latency < 100 ? 'good' : latency <= 200 ? 'fair' : 'poor'
}

export function DesktopHeader({ ref, closeButton, latency, controlsHidden, ...props }: Props) {
  const { onToggleControls, onClose } = props
  const tr = useRemoteTr()
  // The toggle stays when the controls are hidden, or they could not be brought back. The close
  // button is then unmounted, so its ref is empty.
  return (
    <header ref={ref} className={styles.header}>
      {!controlsHidden && (
        <>
          <button
            ref={closeButton}
            type="button"
            className={styles.button}
            aria-label={tr('关闭远程桌面')}
            onClick={onClose}
          >
            <Icon name="close" size={18} full />
          </button>
          <span className={styles.latency} data-tone={toneOf(latency)}>
            {latency ?? '—'} ms
          </span>
        </>
      )}
      <button
        type="button"
        className={styles.button}
        aria-label={controlsHidden ? tr('展开工具栏') : tr('收起工具栏')}
        onMouseDown={keepFocus}
        onClick={onToggleControls}
      >
        <Icon name={controlsHidden ? 'chevronDown' : 'chevronUp'} size={18} full />
      </button>
    </header>
  )
}
