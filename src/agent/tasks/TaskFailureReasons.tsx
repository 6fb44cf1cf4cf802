/*
 * Shows a failed task's summary, with the reason underneath when unfolded. It starts with the text
 * that came with the task; if that was cut short, a button fetches the full reason from the
 * computer, one page per press, through AssistantWork. Pages add up in local state until no
 * further offset comes.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { translateTaskErrorLines } from '#shared/tasks/errorLines.ts'
import {
  appendTaskErrorPage,
  taskErrorMessage,
  taskErrorSummary,
  taskErrorText,
} from '#shared/tasks/taskErrors.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import type { AssistantWork } from './AssistantWork.ts'
import type { ListedTask } from './readWork.ts'
import styles from './work.module.css'

/** Why a task failed; a long reason is read page by page. */
export function TaskFailureReasons({ work, task }: { work: AssistantWork; task: ListedTask }) {
  const tr = useTr()
  // Undefined until a first page has arrived; till then the task's own text is shown.
  const [text, setText] = useState<string>()
  // Where the next page starts: 0 at first, then what the last page gave, and null once there is
  // no more, which also removes the button.
  const [next, setNext] = useState<number | null>(0)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')

  const read = async () => {
    if (next === null) return
    setBusy(true)
    setError('')
    try {
      const page = await work.readError(task.id, next)
      setText((before) => appendTaskErrorPage(before, task, page, tr))
      setNext(page.nextOffset ?? null)
    } catch (failure) {
      // Text and offset are untouched by a failure, so what was read stays visible and another
      // press asks for the same page.
      const { message } = taskErrorMessage({ error: failure instanceof Error ? failure.message : failure })
      setError(`${tr('完整原因暂时读不到，请重试')}：${tr(message)}`)
    }
    setBusy(false)
  }
  return (
    <details className={styles.failure}>
      <summary>
        <Icon name="warn" size={14} full />
        {tr(taskErrorSummary(task))}
      </summary>
      <p className={styles.reason}>
        {text === undefined ? taskErrorText(task, tr) : translateTaskErrorLines(text, tr)}
      </p>
      {error && (
        <p role="alert" className={styles.warning}>
          {error}
        </p>
      )}
      {task.userErrorTruncated && next !== null && (
        <Button size="small" busy={busy} onClick={() => void read()}>
          {tr(busy ? '读取中…' : text === undefined ? '展开全部原因' : '继续读取原因')}
        </Button>
      )}
    </details>
  )
}
