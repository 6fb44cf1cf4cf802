import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useStore } from '#ui/useStore.ts'
import { OaErrorRetry } from '../kit/OaErrorRetry.tsx'
import type { Organisation } from '../Organisation.ts'
import styles from './people.module.css'

interface Props {
  organisation: Organisation
  header?: ReactNode
  /** Drawn as soon as the members are known. */
  children: ReactNode
}

/** A page about members, who may still be on their way or have been loaded before something failed. */
export function DirectoryFrame({ organisation, header, children }: Props) {
  const tr = useTr()
  const { error, isLoading, isReady } = useStore(organisation, ({ detail }) => detail)
  return (
    <div className={styles.page} aria-busy={isLoading || undefined}>
      {header}
      <div className={styles.content}>
        {error && (
          <div className={styles.trouble}>
            <OaErrorRetry error={error} retry={() => void organisation.reloadRole()} loading={isLoading}>
              {isReady && <span className={styles.old}>{tr('正在显示上次加载的信息')}</span>}
            </OaErrorRetry>
          </div>
        )}
        {isReady ? children : !error && <p className={styles.state}>{tr('正在加载成员…')}</p>}
      </div>
    </div>
  )
}
