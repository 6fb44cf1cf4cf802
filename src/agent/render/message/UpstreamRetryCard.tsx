import { type ReactNode, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import styles from './message.module.css'

export interface UpstreamRetry {
  running: boolean
  onRetry?: () => unknown
}

/** Goes on with a task that stopped because the model sent nothing. Once a run has started, it is done. */
export function UpstreamRetryCard({ running, onRetry, children }: UpstreamRetry & { children: ReactNode }) {
  const tr = useTr()
  const [state, setState] = useState<'idle' | 'pending' | 'started'>('idle')
  if (running && state === 'pending') setState('started')

  const retry = async () => {
    if (!onRetry || running || state !== 'idle') return
    setState('pending')
    try {
      await onRetry()
    } catch {
      // The conversation shows why; here the button comes back.
    }
    setState((now) => (now === 'pending' ? 'idle' : now))
  }

  return (
    <section className={styles.paused}>
      <div className={styles.pausedText}>
        <Icon name="warn" size={18} full />
        <div>{children}</div>
      </div>
      {onRetry && state !== 'started' && (
        <div aria-live="polite">
          <Button
            size="small"
            icon="refresh"
            busy={state === 'pending'}
            disabled={running}
            onClick={() => void retry()}
          >
            {state === 'pending' ? tr('正在继续…') : tr('继续')}
          </Button>
        </div>
      )}
    </section>
  )
}
