import { useTr } from '#i18n/locale.ts'
import { readTodos } from '#shared/transcript/readMessage.ts'
import { Glyph } from '#ui/icons/Glyph.tsx'
import { PlanItems } from './PlanItems.tsx'
import styles from './tools.module.css'

/** What the assistant has set out to do, with a tick for what is done. */
export function PlanCard({ todos }: { todos: unknown }) {
  const tr = useTr()
  // Without items the head shows a notice and the body is left out.
  const items = readTodos(todos)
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
        <div className={styles.planBody}>
          <PlanItems todos={items} />
        </div>
      )}
    </section>
  )
}
