import { useTr } from '#i18n/locale.ts'
import { isRecord } from '#shared/records.ts'
import { Glyph } from '#ui/Glyph.tsx'
import styles from './tools.module.css'

const marks: Record<string, string> = { completed: '✓', in_progress: '●' }

/** What the assistant has set out to do, with a tick for what is done. */
export function PlanCard({ todos }: { todos: unknown }) {
  const tr = useTr()
  const items = Array.isArray(todos) ? todos.filter(isRecord) : []
  const done = items.filter(({ status }) => status === 'completed').length
  return (
    <section className={styles.card}>
      <header className={styles.head}>
        <Glyph char="📋" />
        {tr('计划')}
        <span className={styles.args} data-words>
          {items.length ? `${done}/${items.length}` : tr('整理中…')}
        </span>
      </header>
      {items.length > 0 && (
        <ul className={styles.plan}>
          {items.map(({ id, content, status }) => (
            <li key={String(id)} data-status={status}>
              <span className={styles.mark}>{marks[String(status)] ?? '○'}</span>
              {String(content)}
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}
