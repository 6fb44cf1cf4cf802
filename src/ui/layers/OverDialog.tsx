import { type ReactNode, useRef } from 'react'
import styles from './OverDialog.module.css'
import { OverPage } from './OverPage.tsx'
import { useDialog } from './useDialog.ts'

interface Props {
  /** Names the page for assistive technology. */
  label: string
  close: () => void
  children: ReactNode
}

/** A page over whatever opened it, which waits until it is closed. */
export const OverDialog = (props: Props) => (
  <OverPage>
    <Dialog {...props} />
  </OverPage>
)

function Dialog({ label, close, children }: Props) {
  const page = useRef<HTMLDivElement>(null)
  useDialog(page, close)
  return (
    <div ref={page} role="dialog" aria-modal="true" aria-label={label} tabIndex={-1} className={styles.page}>
      {children}
    </div>
  )
}
