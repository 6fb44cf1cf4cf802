import { Badge } from './Badge.tsx'
import styles from './ViewSwitcher.module.css'

interface Props<Id extends string> {
  /** Names the group for assistive technology. */
  label: string
  views: readonly { id: Id; label: string; count?: number }[]
  current: Id
  onChange: (id: Id) => void
}

/** Stands in a large page header in place of its title. */
export function ViewSwitcher<Id extends string>({ label, views, current, onChange }: Props<Id>) {
  return (
    <nav className={styles.views} aria-label={label}>
      {views.map((view) => (
        <button
          key={view.id}
          type="button"
          className={styles.view}
          aria-current={view.id === current ? 'page' : undefined}
          onClick={() => onChange(view.id)}
        >
          {view.label}
          <Badge count={view.count ?? 0} />
        </button>
      ))}
    </nav>
  )
}
