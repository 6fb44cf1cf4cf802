import { useTr } from '#i18n/locale.ts'
import { tellNews } from '#ui/tellNews.ts'
import styles from './group.module.css'

/** Stands above what was being written for a group in which the user isn't any more. */
export function GoneNotice() {
  const tr = useTr()
  return (
    <p ref={tellNews} className={styles.gone} role="status">
      {tr('你已不在这个群')}
    </p>
  )
}
