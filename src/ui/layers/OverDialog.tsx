import { type ReactNode, useRef } from 'react'
import type { Close } from './Over.tsx'
import styles from './OverDialog.module.css'
import { OverPage } from './OverPage.tsx'
import { useDialog } from './useDialog.ts'

type Props = {
  /** Names the page for assistive technology. */
  label: string
  children: ReactNode
} & (
  | { close: Close; back?: never }
  /** What Back and Escape do, when that isn't simply to close it. */
  | { back: () => void; close?: never }
)

/** A page over whatever opened it, which waits until it is closed. */
export const OverDialog = (props: Props) => (
  <OverPage>
    <Dialog {...props} />
  </OverPage>
)

function Dialog({ label, children, ...props }: Props) {
  const page = useRef<HTMLDivElement>(null)
  useDialog(page, props.back ?? props.close)
  return (
    <div ref={page} role="dialog" aria-modal="true" aria-label={label} tabIndex={-1} className={styles.page}>
      {children}
    </div>
  )
}
