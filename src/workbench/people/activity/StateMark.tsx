/*
 * Draws the state of a tool call as a spinner or an icon, with the translated word for screen
 * readers.
 */
import { Icon } from '#ui/icons/Icon.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import styles from './StateMark.module.css'
import { workStatusLabel } from './workStatus.ts'

/** How a tool call stands: whatever neither runs nor failed is done. */
export function StateMark({ status }: { status: string }) {
  const tr = useWorkbenchTr()
  // Narrowed once, so the icon, the data attribute and the spoken label agree: "denied", for one,
  // is shown as done.
  const state = status === 'running' || status === 'error' ? status : 'done'
  return (
    <span className={styles.mark} data-state={state} role="img" aria-label={workStatusLabel(state, tr)}>
      {state === 'running' ? (
        <Spinner size={12} />
      ) : (
        <Icon name={state === 'error' ? 'close' : 'check'} size={16} />
      )}
    </span>
  )
}
