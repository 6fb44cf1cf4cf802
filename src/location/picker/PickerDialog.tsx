/*
 * Wraps its children in a modal dialog and gives its element and `onClose` to the hook for focus;
 * `tabIndex={-1}` lets scripts focus the element without making it a stop for the Tab key.
 */
import { type ReactNode, useRef } from 'react'
import { useOverlayOpen } from '#ui/back.ts'
import { useModalFocus } from '#ui/modalFocus.ts'
import { useDuoNavigationModal } from '#ui/screen/modalCount.ts'
import styles from './LocationPicker.module.css'

interface Props {
  label: string
  onClose: () => void
  children: ReactNode
}

/** Takes the keyboard along to the page that lies over everything. */
export function PickerDialog({ label, onClose, children }: Props) {
  const page = useRef<HTMLDivElement>(null)
  useModalFocus(page, onClose)
  useOverlayOpen()
  useDuoNavigationModal()
  return (
    <div ref={page} role="dialog" aria-modal="true" aria-label={label} tabIndex={-1} className={styles.page}>
      {children}
    </div>
  )
}
