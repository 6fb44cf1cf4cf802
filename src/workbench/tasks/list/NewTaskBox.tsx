/*
 * Takes down a new task as text with optional attachments and submits it. Text, staged files and
 * the sending state live in the NewTask object, so the component renders them and passes input on.
 * Submitting goes through newTask.submit, whose result decides whether the dialog for creating the
 * task opens. Requests from elsewhere to start a new task arrive as a rising count in the
 * navigation store, and each new count is answered once by turning to the text field.
 */
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { AttachmentShelf } from '#composer/attachments/AttachmentShelf.tsx'
import { writeOn } from '#composer/composerText.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useWideLayout } from '#ui/panes/wideLayout.ts'
import { useStore } from '#ui/useStore.ts'
import { navigationOf } from '../../screen/Navigation.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { CreateTaskDialog } from '../dialogs/CreateTaskDialog.tsx'
import type { NewTask } from '../NewTask.ts'
import { AttachmentTools, fileTarget } from '../parts/AttachmentTools.tsx'
import { stagedTiles } from '../parts/StagedAttachments.ts'
import { tasksOf } from '../Tasks.ts'
import { useNewTask } from '../useNewTask.ts'
import styles from './NewTaskBox.module.css'

/** Which wish for a new task has had the field already. */
const answered = new WeakMap<Workbench, number>()

/** Where a task is written down. */
export function NewTaskBox({ workbench }: { workbench: Workbench }) {
  const newTask = useNewTask(workbench)
  // The key makes React build a fresh Box when the space changes, so an open dialog or a pending
  // frame of the one space doesn't carry over to the next.
  return <Box key={newTask.space} workbench={workbench} newTask={newTask} />
}

function Box({ workbench, newTask }: { workbench: Workbench; newTask: NewTask }) {
  const tr = useWorkbenchTr()
  const wide = useWideLayout()
  const asking = useOver()
  const { canRetry, isSending, text } = useStore(newTask)
  const view = useStore(newTask.files)
  // Any write in the task store blocks adding, not just the sending of this task. The text field
  // itself becomes read-only during sending alone, so one can go on typing while something else is
  // written.
  const isBusy = useStore(tasksOf(workbench), (tasks) => tasks.isBusy) || isSending
  const { times } = useStore(navigationOf(workbench).newTaskAsked)
  const field = useRef<HTMLTextAreaElement>(null)
  useEffect(() => {
    // The map sits outside the component, so a count survives unmounting. With 3 asked and 2
    // answered, the field is turned to and 3 is noted; when the box mounts again, 3 equals 3 and
    // the field is left alone. A workbench without an entry counts as 0.
    if (times === (answered.get(workbench) ?? 0)) return
    answered.set(workbench, times)
    // Waits for the next frame and reads the ref only then. The cleanup cancels the frame if the
    // box goes away before it.
    const frame = requestAnimationFrame(() => writeOn(field.current))
    return () => cancelAnimationFrame(frame)
  }, [times, workbench])

  const { isPicking, staged, uploading } = view
  // Attachments alone are enough for a task, and so is text alone; blank text without files isn't.
  // While files are being picked, adding waits.
  const canAdd = !isBusy && !isPicking && (!isBlank(text) || staged.length > 0)
  const submit = () => {
    if (newTask.submit()) asking.open(true)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // During input with an IME, Enter confirms a candidate and mustn't submit the half-written
    // text.
    if (event.key !== 'Enter' || isComposingKey(event.nativeEvent)) return
    const isPlain = !event.shiftKey && !event.altKey
    // In the wide layout plain Enter submits, and Shift+Enter or Alt+Enter is left to the field.
    // In the narrow one plain Enter is left to it too, as a line break. Ctrl or Cmd with Enter
    // submits in both.
    if (!event.metaKey && !event.ctrlKey && !(wide && isPlain)) return
    // Stands before the check of canAdd, so that Enter on an empty or busy box adds no line break
    // either.
    event.preventDefault()
    if (canAdd) submit()
  }
  return (
    <>
      <div className={styles.box} {...fileTarget(newTask.files, isBusy)}>
        <div className={styles.lines} data-text={text}>
          <textarea
            ref={field}
            rows={1}
            value={text}
            readOnly={isSending}
            aria-label={tr('新任务')}
            placeholder={tr('记一项任务…')}
            onChange={(event) => newTask.type(event.target.value)}
            onKeyDown={onKeyDown}
          />
        </div>
        {staged.length > 0 && (
          <AttachmentShelf
            items={stagedTiles(view)}
            busy={isBusy}
            onRemove={({ key }) => newTask.files.remove(key)}
            onClear={newTask.files.clear}
            onAdd={() => void newTask.files.pick()}
          />
        )}
        {uploading && (
          <p role="status" className={styles.upload}>
            {`${tr('正在上传')} ${uploading.name} · `}
            <span aria-live="off">{Math.round(uploading.percent)}%</span>
          </p>
        )}
        <div className={styles.tools}>
          <AttachmentTools files={newTask.files} disabled={isBusy} />
          <Button kind="primary" size="small" busy={isSending} disabled={!canAdd} onClick={submit}>
            {canRetry ? tr('重试') : tr('添加')}
          </Button>
        </div>
      </div>
      <Opened over={asking}>
        {(_, close) => <CreateTaskDialog workbench={workbench} newTask={newTask} close={close} />}
      </Opened>
    </>
  )
}
