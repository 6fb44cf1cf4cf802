/*
 * Turns a status into a spinner line over a skeleton while loading, or into an alert with the
 * reason and a retry button after a failure.
 */
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useRetries } from '#ui/useRetries.ts'
import styles from './RecipientPicker.module.css'
import type { Recipients } from './useRecipients.ts'

/** Tells why the list is empty, or not whole. */
export function RecipientStatus({ status }: { status: NonNullable<Recipients['status']> }) {
  const tr = useTr()
  // Called before the early return, since hooks must run in the same order at each render. The
  // kind is checked again inside because a loading status has no `retryUnasked`.
  useRetries(status.kind === 'failed', () => status.kind === 'failed' && status.retryUnasked())
  if (status.kind === 'loading')
    return (
      <>
        <p className={styles.status} role="status">
          <Spinner size={14} />
          {tr('正在加载会话和联系人…')}
        </p>
        <div aria-hidden="true">
          <ConversationSkeleton />
        </div>
      </>
    )
  // An empty reason is filtered out before joining, so the text then ends without a dangling "：".
  return (
    <div className={styles.status} role="alert">
      <span>{[tr('会话和联系人没读全'), status.reason].filter(Boolean).join('：')}</span>
      <Button size="small" onClick={status.retry}>
        {tr('重试')}
      </Button>
    </div>
  )
}
