import { Button } from '#ui/kit/Button.tsx'
import { copyAndToast } from '#ui/layers/toast.ts'
import { useStore } from '#ui/useStore.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import type { Workbench } from '../Workbench.ts'
import { completionOf, keptNotesOf } from './KeptNotes.ts'
import styles from './WordsLeft.module.css'

/** What somebody was writing about a task or result that takes no words any more; it stands nowhere else. */
export function WordsLeft({ workbench, id }: { workbench: Workbench; id: string }) {
  const tr = useWorkbenchTr()
  const words = useStore(keptNotesOf(workbench), ({ drafts }) =>
    [id, completionOf(id)].flatMap((name) => drafts.get(name)?.draft || []).join('\n'),
  )
  if (!words) return null
  return (
    <div className={styles.left}>
      <q className={styles.words}>{words}</q>
      <Button size="small" icon="copy" onClick={() => void copyAndToast(words)}>
        {tr('复制')}
      </Button>
    </div>
  )
}
