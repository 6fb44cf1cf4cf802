import { useLayoutEffect, useRef } from 'react'
import { Badge, BadgeDot } from './Badge.tsx'
import { showInStrip } from './showInStrip.ts'
import styles from './ViewSwitcher.module.css'

interface Props<Id extends string> {
  /** Names the group for assistive technology. */
  label: string
  views: readonly {
    id: Id
    label: string
    count?: number
    /** Says what is new there, also where that has no number. */
    news?: string
  }[]
  current: Id
  onChange: (id: Id) => void
}

/** Stands in a large page header in place of its title. */
export function ViewSwitcher<Id extends string>({ label, views, current, onChange }: Props<Id>) {
  const open = useRef<HTMLButtonElement>(null)
  useLayoutEffect(() => {
    if (open.current) showInStrip(open.current)
  }, [current])
  return (
    <nav className={styles.views} aria-label={label}>
      {views.map((view) => (
        <button
          key={view.id}
          ref={view.id === current ? open : undefined}
          type="button"
          className={styles.view}
          aria-current={view.id === current ? 'page' : undefined}
          onClick={() => onChange(view.id)}
        >
          {view.label}
          {view.count ? (
            <Badge count={view.count} label={view.news} />
          ) : (
            view.news && <BadgeDot label={view.news} />
          )}
        </button>
      ))}
    </nav>
  )
}
