import { type ReactNode, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useDialog } from '#ui/layers/useDialog.ts'
import styles from './PickerFrame.module.css'

interface Props {
  /** Answers Back and Escape. */
  onBack: () => void
  /** It slides away and takes no more touches. */
  leaving?: boolean
  children: ReactNode
}

/** The whole screen, sliding up from its bottom edge. */
export function PickerFrame({ onBack, leaving = false, children }: Props) {
  const tr = useTr()
  const frame = useRef<HTMLDivElement>(null)
  useDialog(frame, onBack, { leavesBack: leaving })
  return (
    <div
      ref={frame}
      role="dialog"
      aria-modal="true"
      aria-label={tr('相册')}
      tabIndex={-1}
      className={styles.frame}
      data-leaving={leaving || undefined}
    >
      {children}
    </div>
  )
}
