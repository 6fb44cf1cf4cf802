import type { ReactNode } from 'react'
import { useDismissal } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './PromptSheet.module.css'
import { useTurn } from './useTurn.ts'

interface Props {
  title: string
  description: string
  hint?: ReactNode
  dismiss: () => void
  /** Buttons, one below the other. */
  children: ReactNode
}

/** A sheet that asks for something once, at the start of the app. Where there are several, they come in turn. */
export function PromptSheet({ title, description, hint, dismiss, children }: Props) {
  const close = useDismissal(dismiss)
  if (!useTurn()) return null
  return (
    <Sheet title={title} close={close} unasked>
      <p className={styles.description}>{description}</p>
      {hint && <p className={styles.hint}>{hint}</p>}
      <div className={styles.buttons}>{children}</div>
    </Sheet>
  )
}
