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
  list: Pick<PagesView<unknown>, 'rows' | 'isLoaded' | 'isLoading' | 'error'>
  onRetry: () => void
  scene: Scene
  /** What stands there when there is nothing. */
  empty: ReactNode
  /** At most one button below that. */
  action?: { label: string; onClick: () => void }
  /** Stands there until the first answer. */
  waiting?: ReactNode
  /** The rows. */
  children: ReactNode
}

/** A list that may still be on its way, have nothing, or have failed; rows that are known stay in sight beside an error. */
export function Listed({ list, onRetry, scene, empty, action, waiting, children }: Props) {
  const tr = useTr()
  const { rows, isLoaded, isLoading, error } = list
  useRetries(error !== '', onRetry)
  if (rows.length > 0) {
    return (
      <>
        {children}
        {error && (
          <div role="alert" className={styles.trouble}>
            <span>{error}</span>
            <Button kind="text" size="small" busy={isLoading} onClick={onRetry}>
              {tr('重试')}
            </Button>
          </div>
        )}
      </>
    )
  }
  if (error) return <ErrorState scene={scene} message={error} busy={isLoading} onRetry={onRetry} />
  if (!isLoaded) return waiting ?? <ConversationSkeleton />
  return <EmptyState scene={scene} text={empty} action={action} />
}
