import type { TodoItem } from '#shared/transcript/sessionMessages.ts'
import styles from './tools.module.css'

/**
 * Partial on purpose of the lookup below: a status without an entry gets the hollow circle.
 */
const marks: Partial<Record<TodoItem['status'], string>> = { completed: '✓', in_progress: '●' }

export const PlanItems = ({ todos }: { todos: readonly TodoItem[] }) => (
  <ul className={styles.plan}>
    {todos.map(({ content, status }, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: computers may give two items the same id
      <li key={index} data-status={status}>
        <span className={styles.mark}>{marks[status] ?? '○'}</span>
        {String(content)}
      </li>
    ))}
  </ul>
)
