/*
 * Shows the sync state as a button, and a tap on it retries.
 */
import { showToast } from '#ui/layers/toast.ts'
import { useStore } from '#ui/useStore.ts'
import { notebookTr, useNotebookTr } from '../notebookTr.ts'
import { syncText } from '../screen/syncText.ts'
import type { Notebook } from '../store/Notebook.ts'
import styles from './SyncButton.module.css'

/** How the notebook stands with the relay; a tap tells what is wrong and tries again. */
export function SyncButton({ notebook }: { notebook: Notebook }) {
  const tr = useNotebookTr()
  const { status, error } = useStore(notebook, ({ sync }) => sync)
  const text = syncText(status, tr)
  // Tells the known error before the retry, as that may take a while.
  async function sync() {
    if (error) showToast(notebookTr(error))
    await notebook.retry()
    // Read afresh from the store, for error above is still the one of the render. It is told only
    // if it differs, so the same message doesn't come twice.
    const { error: now } = notebook.snapshot().sync
    if (now && now !== error) showToast(notebookTr(now))
  }
  return (
    <button
      type="button"
      className={styles.sync}
      data-status={status}
      title={error ? tr(error) : text || tr('点击同步')}
      aria-label={text || tr('点击同步')}
      data-once
      onClick={() => void sync()}
    >
      <span className={styles.text}>{text}</span>
    </button>
  )
}
