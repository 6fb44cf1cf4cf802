/*
 * Renders a one-line form that completes a task with an optional remark. The words live in the
 * kept notes under a key made from the task id, so the field shows that draft and holds no state
 * of its own. Submitting sends them with the task's revision; once the write succeeds, the draft
 * is dropped and the task may be closed.
 */
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useStore } from '#ui/useStore.ts'
import { completionOf, keepWords, keptNotesOf } from '../../discussion/KeptNotes.ts'
import { peopleOf } from '../../people/People.ts'
import type { WorkbenchTask } from '../../records/task.ts'
import { navigationOf } from '../../screen/Navigation.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { tasksOf } from '../Tasks.ts'
import styles from './CompletionForm.module.css'
import { isWritingNote } from './TaskNote.ts'

interface Props {
  workbench: Workbench
  task: WorkbenchTask
}

/** Lets the user say that their part is done, and how it went. */
export function CompletionForm({ workbench, task: { id, revision } }: Props) {
  const tr = useWorkbenchTr()
  const notes = keptNotesOf(workbench)
  const key = completionOf(id)
  const text = useStore(notes, ({ drafts }) => drafts.get(key)?.draft ?? '')
  const isBusy = useStore(tasksOf(workbench), (view) => view.isBusy)
  const complete = async () => {
    const said = peopleOf(workbench).forOthers(text.trim())
    // When `said` is empty, spreading it adds nothing, so the operation carries no `text` key at
    // all.
    const order = { op: 'complete', id, revision, ...(said && { text: said }) } as const
    // A failed write ends here: the draft stays in the field and the task stays open for another
    // attempt.
    if (!(await tasksOf(workbench).writeTaskOp(order))) return
    notes.drop(key)
    // A slow answer takes no note away that was begun meanwhile.
    if (!isWritingNote(workbench, id)) navigationOf(workbench).closeTask(id)
  }
  return (
    <form
      className={styles.form}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        if (!isBusy) void complete()
      }}
    >
      <input
        value={text}
        readOnly={isBusy}
        aria-label={tr('完成回复')}
        placeholder={tr('完成回复（可选）')}
        autoComplete="off"
        onChange={(event) => keepWords(workbench, key, event.target.value)}
      />
      <Button ref={ignoreEarlyTaps} type="submit" kind="primary" disabled={isBusy}>
        {tr('完成', 'Complete')}
      </Button>
    </form>
  )
}
