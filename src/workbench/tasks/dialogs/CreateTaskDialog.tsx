/*
 * Asks for the last details of a task whose text and files are already in `NewTask`: whether a
 * result is required, and who gets it. The assignees start as those named in the text and follow
 * it until somebody picks by hand; from then on the picked list counts. Confirming closes the
 * sheet and passes both answers to `newTask.create`. The radio group at the end keeps no state and
 * reports each choice to the dialog.
 */
import { useId, useState } from 'react'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { peopleOf } from '../../people/People.ts'
import type { ParticipantRef } from '../../records/fields.ts'
import { useWorkbenchTr, type WorkbenchTranslate } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import type { NewTask } from '../NewTask.ts'
import { attachmentCount, taskText } from '../parts/taskText.ts'
import { tasksOf } from '../Tasks.ts'
import { parseTaskMentions } from '../taskTexts.ts'
import styles from './dialogs.module.css'
import { includesMember, MemberChips, stillMembers, toggleMember } from './MemberChips.tsx'

interface Props {
  workbench: Workbench
  newTask: NewTask
  close: Close
}

/**
 * The number appears only from two people on: 3 gives '添加并指派（3人）', 1 gives '添加并指派', and 0 the
 * plain '确认添加'.
 */
function confirmLabel(count: number, tr: WorkbenchTranslate) {
  if (count > 1) return fillPlaceholders(tr('添加并指派（{n}人）'), { n: count })
  return count === 1 ? tr('添加并指派') : tr('确认添加')
}

/** Asks how a new task is to be done, and by whom. */
export function CreateTaskDialog({ workbench, newTask, close }: Props) {
  const tr = useWorkbenchTr()
  const [needsResult, setNeedsResult] = useState(false)
  // Undefined means that nobody has picked yet, which is not the same as an empty list. The first
  // toggle starts from the assignees shown, so those named in the text aren't lost by it.
  const [chosen, choose] = useState<readonly ParticipantRef[]>()
  const text = useStore(newTask, (view) => view.text)
  const { staged } = useStore(newTask.files)
  const isBusy = useStore(tasksOf(workbench), (view) => view.isBusy)
  const people = peopleOf(workbench)
  const members = useStore(people, (view) => view.members)
  // Matters only while no members are there: it decides between the loading line, the button to
  // try again and, once ready, no section at all.
  const status = useStore(people, (view) => view.status)
  // Those whom the text names may become known only now.
  const named = parseTaskMentions(text, members).map(({ id, kind }) => ({ kind, id }))
  // `??` lets an empty pick stand, where `||` would do no better but a check of the length would
  // bring back the named. Whoever is no longer a member is dropped here, so the label, the chips
  // and the created task share one list.
  const assignees = stillMembers(chosen ?? named, members)
  const attachments = staged.map(({ item }) => item)
  // Closes first and doesn't wait for the creation, so the sheet never shows its outcome. The
  // answers are those of the current render and remain valid after closing.
  const create = () => {
    close()
    void newTask.create({ needsResult, assignees })
  }
  return (
    <Sheet
      title={tr('添加任务')}
      close={close}
      actions={
        <>
          <Button size="tall" disabled={isBusy} onClick={close}>
            {tr('取消')}
          </Button>
          <Button kind="primary" size="tall" disabled={isBusy} onClick={create}>
            {confirmLabel(assignees.length, tr)}
          </Button>
        </>
      }
    >
      <div className={styles.preview}>
        {taskText({ text, attachments }, tr)}
        {attachments.length > 0 && <small>{attachmentCount(attachments, tr)}</small>}
      </div>
      <h3 className={styles.heading}>{tr('交付要求')}</h3>
      <Requirement needsResult={needsResult} onChange={setNeedsResult} />
      {(members.length > 0 || status !== 'ready') && (
        <h3 className={styles.heading}>{tr('指派给（可选 · 支持多人并行）')}</h3>
      )}
      {members.length === 0 && status === 'loading' && (
        <p role="status" className={styles.hint}>
          {tr('正在加载群成员…')}
        </p>
      )}
      {members.length === 0 && status === 'error' && (
        <Button icon="refresh" onClick={() => void people.retry()}>
          {tr('重新加载成员')}
        </Button>
      )}
      {members.length > 0 && (
        <MemberChips
          workbench={workbench}
          label={tr('指派给', 'Assign to')}
          members={members}
          isChosen={(member) => includesMember(assignees, member)}
          onToggle={(member) => choose(toggleMember(assignees, member))}
          nobody={{
            label: tr('暂不指派'),
            isChosen: assignees.length === 0,
            // An empty list and not undefined: resetting to undefined would assign those whom the
            // text names again.
            onChoose: () => choose([]),
          }}
        />
      )}
      {assignees.length > 1 && (
        <p className={styles.hint}>
          {fillPlaceholders(tr('已选 {n} 位成员并行执行，全员完成后自动结单'), { n: assignees.length })}
        </p>
      )}
    </Sheet>
  )
}

/**
 * Value, label and hint of each option. The label is also the key in the list, so the labels have
 * to differ.
 */
const requirements = [
  [false, '无需交付成果', '文字回复即可结单，任务里口头要求也能添成果'],
  [true, '需交付成果', '系统校验必须产出并关联成果卡才算完成'],
] as const

interface RequirementProps {
  needsResult: boolean
  onChange: (needsResult: boolean) => void
}

/**
 * Controlled from outside: the marked option follows `needsResult` alone, so a caller that ignored
 * `onChange` would see no change.
 */
function Requirement({ needsResult, onChange }: RequirementProps) {
  const tr = useWorkbenchTr()
  // Radio buttons with the same name exclude each other; an id of its own keeps this group apart
  // from others on the page.
  const name = useId()
  return (
    <div role="radiogroup" aria-label={tr('交付要求')} className={styles.options}>
      {requirements.map(([value, label, hint]) => (
        <label key={label} className={styles.option}>
          <input
            type="radio"
            name={name}
            checked={needsResult === value}
            aria-label={tr(label)}
            aria-description={tr(hint)}
            onChange={() => onChange(value)}
          />
          <b>{tr(label)}</b>
          <small>{tr(hint)}</small>
        </label>
      ))}
    </div>
  )
}
