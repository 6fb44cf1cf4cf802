import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { PagesView } from '#shared/sync/Pages.ts'
import type { Scene } from '../panes/scenes/SceneArt.tsx'
import { useRetries } from '../useRetries.ts'
import { Button } from './Button.tsx'
import { EmptyState, ErrorState } from './EmptyState.tsx'
import styles from './Listed.module.css'
import { ConversationSkeleton } from './Skeleton.tsx'

interface Props {
  list: Pick<PagesView<unknown>, 'rows' | 'isLoaded' | 'isLoading' | 'error'> & { isNextMissing?: boolean }
  onRetry: () => void
  scene: Scene
  /** What stands there when there is nothing. */
  empty: ReactNode
  /** At most one button below that. */
  action?: { label: string; onClick: () => void }
  /** Beside an error it is said that what is in sight may be old. */
  saysOld?: boolean
  /** Stands there until the first answer. */
  waiting?: ReactNode
  /** The rows. */
  children: ReactNode
}

/**
 * A list that may still be on its way, have nothing, or have failed; rows that are known stay in sight below the error, or
 * above that of the next page.
 */
export function Listed({ list, onRetry, scene, empty, action, saysOld, waiting, children }: Props) {
  const tr = useTr()
  const { rows, isLoaded, isLoading, error, isNextMissing = false } = list
  useRetries(error !== '', onRetry)
  if (rows.length > 0) {
    const trouble = error && (
      <div role="alert" className={styles.trouble}>
        <span>
          {error}
          {saysOld && !isNextMissing && <small>{tr('正在显示上次加载的信息')}</small>}
        </span>
        <Button kind="text" size="small" busy={isLoading} onClick={onRetry}>
          {tr('重试')}
        </Button>
      </div>
    )
    return (
      <>
        {!isNextMissing && trouble}
        {children}
        {isNextMissing && trouble}
      </>
    )
  }
  if (error) return <ErrorState scene={scene} message={error} busy={isLoading} onRetry={onRetry} />
  if (!isLoaded) return waiting ?? <ConversationSkeleton />
  return <EmptyState scene={scene} text={empty} action={action} />
}
