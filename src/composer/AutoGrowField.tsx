import type { ReactNode, RefObject } from 'react'
import styles from './AutoGrowField.module.css'
import type { ComposerField } from './composerText.ts'
import { useFittedHeight } from './useFittedHeight.ts'

interface Props {
  /** What the field holds. */
  value: string
  textareaRef: RefObject<ComposerField | null>
  children: ReactNode
}

/** Lets the field in it grow with its text, within the least and the greatest height of its style. */
export function AutoGrowField({ value, textareaRef, children }: Props) {
  useFittedHeight(textareaRef, value)
  return <div className={styles.entry}>{children}</div>
}
