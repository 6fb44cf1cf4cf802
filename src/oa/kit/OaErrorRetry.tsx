import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { useRetries } from '#ui/useRetries.ts'
import styles from './OaErrorRetry.module.css'

interface Props {
  error: string
  retry: () => void
  loading: boolean
  /** Trying again opens or saves something, which nobody may want any more. */
  byHand?: boolean
  /** What is said besides, such as when the rows below were loaded. */
  children?: ReactNode
}

/** Why something isn't up to date, with a way to try again. */
export function OaErrorRetry({ error, retry, loading, byHand = false, children }: Props) {
  const tr = useTr()
  useRetries(error !== '' && !byHand, retry)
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
