import { tellNews } from '#ui/tellNews.ts'
import styles from './TransferToast.module.css'

/** How a transfer goes, or how it ended, over the buttons of the page. */
export const TransferToast = ({ text, percent }: { text: string; percent?: number }) => (
  <div ref={tellNews} className={styles.toast} role="status">
    <span className={styles.line}>
      <span className={styles.text}>{text}</span>
      {percent !== undefined && <b aria-live="off">{percent}%</b>}
    </span>
    {percent !== undefined && <progress className={styles.bar} value={percent} max={100} aria-label={text} />}
  </div>
)
