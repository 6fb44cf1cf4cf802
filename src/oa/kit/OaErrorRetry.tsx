import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import styles from './OaErrorRetry.module.css'

interface Props {
  error: string
  retry: () => void
  loading: boolean
  /** What is said besides, such as when the rows below were loaded. */
  children?: ReactNode
}

/** Why something isn't up to date, with a way to try again. */
export function OaErrorRetry({ error, retry, loading, children }: Props) {
  const tr = useTr()
  if (!error) return null
  return (
    <Notice tone="danger">
      <span className={styles.text}>
        {error}
        {children}
      </span>
      <Button kind="text" size="small" busy={loading} onClick={retry}>
        {tr('重试')}
      </Button>
    </Notice>
  )
}
