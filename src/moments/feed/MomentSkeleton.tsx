import { useTr } from '#i18n/locale.ts'
import { Skeleton } from '#ui/kit/Skeleton.tsx'
import styles from './feed.module.css'

/** Posts that are on their way. */
export function MomentSkeleton() {
  const tr = useTr()
  return (
    <div role="status" aria-label={tr('加载中…')} className={styles.waiting}>
      {['a', 'b', 'c'].map((key) => (
        <div key={key} className={styles.waitingPost}>
          <Skeleton width={40} height={40} shape="round" />
          <div className={styles.waitingLines}>
            <Skeleton width="38%" height={14} />
            <Skeleton width="82%" height={14} />
            <div className={styles.waitingTiles}>
              <Skeleton width={84} height={84} />
              <Skeleton width={84} height={84} />
              <Skeleton width={84} height={84} />
            </div>
          </div>
        </div>
      ))}
    </div>
  )
}
