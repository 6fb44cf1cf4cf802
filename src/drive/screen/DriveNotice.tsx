import { useTr } from '#i18n/locale.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { tellOverDialogs } from '#ui/layers/coverForReaders.ts'
import { useStore } from '#ui/useStore.ts'
import type { DriveDesk } from '../files/DriveDesk.ts'
import styles from './DriveNotice.module.css'

/** How the last action went. What has failed of many things stands there until it was read. */
export function DriveNotice({ desk }: { desk: DriveDesk }) {
  const tr = useTr()
  const { isKept, notice } = useStore(desk)
  return (
    <div className={styles.place} role="status">
      {notice && (
        <div key={notice} ref={tellOverDialogs} className={styles.notice} data-kept={isKept || undefined}>
          <p>{notice}</p>
          {isKept && <IconButton icon="close" size={14} label={tr('关闭')} onClick={() => desk.say('')} />}
        </div>
      )}
    </div>
  )
}
