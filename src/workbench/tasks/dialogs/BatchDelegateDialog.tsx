/*
 * Shows the chosen tasks in a sheet and hands them all to one AI colleague, with an optional note.
 * The selection and the colleague live in the batch store and the words in the kept notes, so the
 * dialog holds no state of its own and works everything out anew at each render. Pressing the
 * button first asks about finished work that might be lost, then calls the store; errors and the
 * busy state come back through the tasks store.
 */
import { unitLimitCounter } from '#shared/text/codePoints.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import { countNote } from '#ui/kit/countNote.ts'
import { Notice } from '#ui/kit/Notice.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { TextArea } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { keepWords, keptNotesOf } from '../../discussion/KeptNotes.ts'
import { peopleOf } from '../../people/People.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { batchHandOverOf, batchNote, batchOf, hasDonePart } from '../BatchHandOver.ts'
import { taskText } from '../parts/taskText.ts'
import { useFinishedQuestion } from '../parts/useFinishedQuestion.ts'
import { tasksOf } from '../Tasks.ts'
import { taskLegs } from '../taskLegs.ts'
import styles from './dialogs.module.css'
import { MemberChips } from './MemberChips.tsx'

/**
 * The limit shown by the counter below the field. Beyond it the button is disabled, while the
 * words themselves are kept uncut.
 */
const longestNote = 2000

/** Asks which colleague gets the chosen tasks. */
export function BatchDelegateDialog({ workbench, close }: { workbench: Workbench; close: Close }) {
  const tr = useWorkbenchTr()
  const batch = batchHandOverOf(workbench)
  const { colleague, selected } = useStore(batch)
  // Read from the kept notes, where each change is written under the same key, so the words don't
  // depend on this dialog staying mounted. No draft counts as an empty note.
  const note = useStore(keptNotesOf(workbench), ({ drafts }) => drafts.get(batchNote)?.draft ?? '')
  const count = unitLimitCounter(note, longestNote)
  const tasks = tasksOf(workbench)
  const { error, isBusy } = useStore(tasks)
  const open = useStore(tasks.open, (view) => view.rows)
  const members = useStore(peopleOf(workbench), (view) => view.members)
  // Worked out from the selection and the open tasks together at each render, so the list, the
  // number on the button and what is handed over agree.
  const chosen = batchOf(selected, open)
  const n = chosen.length
  const colleagues = members.filter(({ kind }) => kind === 'ai')
  // The stored colleague may have left the group or may have finished a part of a chosen task.
  // Either way no chip is shown as chosen and the button stays disabled until another is picked.
  const isEligible = colleagues.some(({ id }) => id === colleague) && !hasDonePart(chosen, colleague)
  const mayLoseFinished = useFinishedQuestion(workbench)
  const handOver = async () => {
    // `chosen` is the list from the render in which the button was pressed, so the question and
    // the handing over concern the same tasks even if the list changes meanwhile. A refusal leaves
    // everything as it was.
    if (await mayLoseFinished(chosen, tr('重新指派'))) await batch.handOver(chosen)
  }
  return (
    <Sheet
      title={tr('批量委派给 AI 同事')}
      close={close}
      mayClose={() => !isBusy}
      actions={
        <>
          <Button size="tall" disabled={isBusy} onClick={close}>
            {tr('取消')}
          </Button>
          <Button
            kind="primary"
            size="tall"
            busy={isBusy}
            disabled={!isEligible || n === 0 || count.over}
            onClick={() => void handOver()}
          >
            {fillPlaceholders(tr('委派 {n} 项任务'), { n })}
          </Button>
        </>
      }
    >
      <h3 className={styles.heading}>{fillPlaceholders(tr('已选 {n} 项任务'), { n })}</h3>
      <ol className={styles.tasks}>
        {chosen.map((task) => (
          <li key={task.id}>
            <span>{taskText(task, tr)}</span>
            {taskLegs(task).some(({ done }) => !done) && <Tag>{tr('重新指派')}</Tag>}
          </li>
        ))}
      </ol>
      <h3 className={styles.heading}>{tr('指定一位 AI 同事统筹执行')}</h3>
      {colleagues.length === 0 ? (
        <p className={styles.hint}>
          {tr('本群还没有可委派的 AI 同事，先邀请 AI 同事入群后再使用批量委派。')}
        </p>
      ) : (
        <MemberChips
          workbench={workbench}
          label={tr('选择一位 AI 同事')}
          members={colleagues}
          single
          disabled={isBusy}
          isChosen={({ id }) => isEligible && id === colleague}
          isFixed={({ id }) => hasDonePart(chosen, id)}
          noteOf={({ id }) => (hasDonePart(chosen, id) ? tr('已完成其中项') : '')}
          onToggle={({ id }) => batch.choose(id)}
        />
      )}
      <p className={styles.hint}>
        {fillPlaceholders(tr('这 {n} 项任务会一次性交给同一位 AI 同事，由它自我规划顺序并逐项完成结单。'), {
          n,
        })}
      </p>
      <h3 className={styles.heading}>{tr('补充说明（可选）')}</h3>
      <TextArea
        label={tr('补充说明（可选）')}
        labelHidden
        rows={2}
        value={note}
        readOnly={isBusy}
        placeholder={tr('例如：先处理第 1 项再做其余，或统一输出格式…')}
        {...countNote(count)}
        onChange={(text) => keepWords(workbench, batchNote, text)}
      />
      {error && <Notice tone="danger">{error}</Notice>}
    </Sheet>
  )
}
