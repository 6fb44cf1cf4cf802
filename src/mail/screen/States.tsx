import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { EmptyState } from '#ui/kit/EmptyState.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import styles from './States.module.css'

/** Stands where something is about to be. */
export const Waiting = ({ children }: { children: ReactNode }) => (
  <div role="status" className={styles.waiting}>
    <Spinner size={18} />
    {children}
  </div>
)

interface TroubleProps {
  title: string
  error: string
  onRetry: () => void
  /** Another way out. */
  children?: ReactNode
}

/** Stands where something should be. */
export function Trouble({ title, error, onRetry, children }: TroubleProps) {
  const tr = useTr()
  const text = (
    <>
      {title}
      <br />
      {error}
    </>
  )
  return (
    <div role="alert" className={styles.trouble}>
      <EmptyState scene="message" text={text} action={{ label: tr('重试'), onClick: onRetry }} />
      {children}
    </div>
  )
}
