/*
 * Draws one app of a list as a row that opens it on a click, noting its description or why it
 * can't be used.
 */
import type { ReactNode } from 'react'
import { Row } from '#ui/kit/Row.tsx'
import { useMiniAppText } from '../miniAppText.ts'
import type { MiniAppListing } from '../records/listing.ts'
import styles from './lists.module.css'
import { MiniAppIcon } from './MiniAppIcon.tsx'

interface Props {
  app: MiniAppListing
  /** One that can't run is opened all the same: its start tells why. */
  onOpen: (app: MiniAppListing) => void
  /** A button behind the row. */
  action?: ReactNode
}

export function AppRow({ app, onOpen, action }: Props) {
  const tr = useMiniAppText()
  // Counts only for an app that isn't available; a banned one still marked available shows its
  // description.
  const gone = app.reviewStatus === 'banned' ? '小程序违规' : '暂不可用'
  // An available app with an empty description gets no note at all.
  const note = app.available ? app.description : tr(gone)
  return (
    <Row
      leading={<MiniAppIcon listing={app} />}
      title={<span className={styles.clipped}>{app.name}</span>}
      note={note && <span className={styles.clipped}>{note}</span>}
      leads="nowhere"
      action={action && <span className={styles.action}>{action}</span>}
      onClick={() => onOpen(app)}
    />
  )
}
