import { type ReactNode, useContext } from 'react'
import { useTr } from '#i18n/locale.ts'
import { PageTitleContext } from '../panes/PageTitleContext.ts'
import { IconButton } from './IconButton.tsx'
import styles from './PageHeader.module.css'
import { PaneHeader } from './PaneHeader.tsx'

interface Common {
  /** The second line. */
  note?: ReactNode
  /** Buttons at the right end. */
  actions?: ReactNode
}

/** The root of a tab; it turns compact below an element that `toggleCompactHeader` marked. */
type Large = Common & { large: true } & (
    | { title: ReactNode; views?: never }
    | { views: ReactNode; title?: never }
  )

type Pushed = Common & {
  large?: false
  title: ReactNode
  /** A face or picture before the title. */
  leading?: ReactNode
  onBack?: () => void
  /** Says where that leads, when it isn't simply back. */
  backLabel?: string
  /** In a second column the page is closed, not left. */
  closes?: boolean
  /** Further rows on the header's ground. */
  children?: ReactNode
}

/** A name goes as its letters do; a title that is put together keeps its order. */
const directionOf = (title: ReactNode) => (typeof title === 'string' ? 'auto' : undefined)

/** Sticks to the top of the list or page that holds it. */
export function PageHeader(props: Large | Pushed) {
  const tr = useTr()
  const titleId = useContext(PageTitleContext)
  const { note, actions } = props
  if (props.large) {
    return (
      <PaneHeader className={`${styles.header} ${styles.large}`}>
        <div className={styles.bar}>
          {props.views ?? (
            <h1 className={styles.title} dir={directionOf(props.title)}>
              {props.title}
            </h1>
          )}
          {actions && <div className={styles.actions}>{actions}</div>}
        </div>
        {note && <div className={styles.second}>{note}</div>}
      </PaneHeader>
    )
  }
  const { title, leading, onBack, closes, backLabel = tr(closes ? '关闭' : '返回'), children } = props
  return (
    <PaneHeader className={styles.header}>
      <div className={styles.bar} data-back={onBack !== undefined || undefined}>
        {onBack && <IconButton icon={closes ? 'close' : 'chevronLeft'} label={backLabel} onClick={onBack} />}
        {leading}
        <div className={styles.text}>
          <h1 id={titleId} className={styles.title} dir={directionOf(title)}>
            {title}
          </h1>
          {note && (
            <div className={styles.note} dir={directionOf(note)}>
              {note}
            </div>
          )}
        </div>
        {actions && <div className={styles.actions}>{actions}</div>}
      </div>
      {children}
    </PaneHeader>
  )
}
