import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Checkbox } from '#ui/kit/Checkbox.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useNow } from '#ui/useNow.ts'
import { useStore } from '#ui/useStore.ts'
import { useVisiblePolling } from '#ui/useVisiblePolling.ts'
import { formatDueTime, type GroupTodo, isTodoLate, repeatLabels } from '../../data/groups/GroupTodos.ts'
import { useIm } from '../../Im.ts'
import { useConv } from '../ChatContext.ts'
import type { LayerProps } from '../layers/ChatLayersHost.tsx'
import { GoneNotice } from './GoneNotice.tsx'
import { TodoForm } from './TodoForm.tsx'
import styles from './TodoSheet.module.css'
import { useGroup } from './useGroup.ts'
import { useReminded } from './useReminded.ts'

/**
 * How often the rows get a new time, so that a to-do can turn late while the sheet stays open.
 */
const tickMs = 30_000
/** Nothing else tells that the relay answers again. */
const retryMs = 4000

/** What the group has to do. */
export function TodoSheet({ onClose }: LayerProps<'todos'>) {
  const tr = useTr()
  const { messaging } = useIm()
  const { group, info, isGone } = useGroup()
  const todos = messaging.todos.of(useConv())
  const { isLoaded, rows } = useStore(todos)
  const [showsDone, setShowsDone] = useState(false)
  const now = useNow(tickMs)
  // The two polls stop independently, each once its own data is there, and both stop when the
  // group is gone.
  useVisiblePolling(group.loadRoster, retryMs, !info && !isGone)
  useVisiblePolling(todos.loadGroupTodos, retryMs, !isLoaded && !isGone)
  const open = rows.filter(({ done }) => !done)
  const done = rows.filter((todo) => todo.done)
  // The count waits for the list, since a 0 before that would read as nothing to do. Places run on
  // from the open rows into the done ones: after three open rows the first done one has place 3.
  return (
    <Sheet
      title={tr('群待办')}
      note={isLoaded && `· ${open.length} ${tr('项未完成')}`}
      close={onClose}
      foot={<TodoForm todos={todos} />}
    >
      {isGone && <GoneNotice />}
      {!isGone && open.length === 0 && (
        <p className={styles.none}>{tr(isLoaded ? '还没有待办 —— 群里谁都能加' : '加载中…')}</p>
      )}
      {open.map((todo, place) => (
        <TodoRow key={todo.id} todo={todo} now={now} place={place} />
      ))}
      {done.length > 0 && (
        <button
          type="button"
          className={styles.fold}
          aria-expanded={showsDone}
          onClick={() => setShowsDone(!showsDone)}
        >
          {tr('已完成')} ({done.length})
          <Icon name={showsDone ? 'chevronUp' : 'chevronDown'} size={14} />
        </button>
      )}
      {showsDone &&
        done.map((todo, place) => (
          <TodoRow key={todo.id} todo={todo} now={now} place={open.length + place} />
        ))}
    </Sheet>
  )
}

function TodoRow({ todo, now, place }: { todo: GroupTodo; now: number; place: number }) {
  const tr = useTr()
  const todos = useIm().messaging.todos.of(useConv())
  const about = useAbout(todo, now)
  const confirm = useConfirm()
  const { done, id, repeat, text } = todo
  /** What was asked for and isn't answered yet. */
  const [asked, setAsked] = useState<'delete' | 'done' | 'open'>()
  const run = async (wish: typeof asked, request: Promise<unknown>) => {
    setAsked(wish)
    await request
    setAsked(undefined)
  }
  const tick = async (isDone: boolean) => {
    // Just ticking off a repeating to-do ends something; taking a tick back, or ticking a single
    // one, asks no question.
    const isLast = isDone && repeat !== ''
    const question = {
      title: text,
      message: tr('这是重复的待办，完成后不再提醒。'),
      confirmText: tr('标记完成'),
    }
    // A question that is declined leaves the wish unset, so the box stays as it was.
    if (!isLast || (await confirm(question))) await run(isDone ? 'done' : 'open', todos.setDone(id, isDone))
  }
  const remove = async () => {
    // It goes for the whole group, with its reminders.
    const question = {
      title: text,
      message: tr('删除后不可恢复。'),
      confirmText: tr('删除'),
      danger: true,
    }
    // A done to-do goes without a question.
    if (done || (await confirm(question))) await run('delete', todos.remove(id))
  }
  return (
    // One that moves up as another goes takes no tap that was meant for that one.
    <div key={place} ref={ignoreEarlyTaps} className={styles.row} data-done={done || undefined}>
      <Checkbox
        checked={asked === 'done' || (done && asked !== 'open')}
        label={tr(done ? '撤回完成' : '标记完成')}
        about={text}
        onChange={(isDone) => void tick(isDone)}
      />
      <div className={styles.words}>
        <p className={styles.text}>{text}</p>
        <p className={styles.about} data-late={isTodoLate(todo, now) || undefined}>
          {about}
        </p>
      </div>
      <IconButton
        icon="trash"
        size={18}
        tone="dim"
        label={tr('删除')}
        aria-description={text}
        data-once
        disabled={asked === 'delete'}
        onClick={() => void remove()}
      />
    </div>
  )
}

function useAbout(
  { byAgent, byName, done, doneByName, dueAt, firedAt, remind, repeat }: GroupTodo,
  now: number,
) {
  const tr = useTr()
  const nameOf = useReminded()
  // For a done one it matters who did it; where that is empty, its author stands in.
  if (done) return nameOf(doneByName || byName)
  const parts = [byAgent ? byName : nameOf(byName || '?')]
  if (byAgent) parts.push(tr('AI同事'))
  // A repeating to-do can have fired and be due again. Fired Monday at nine and due Tuesday at
  // nine, it shows both times; a single one, or one whose due time hasn't moved past the firing,
  // shows the first alone.
  if (firedAt) {
    parts.push(`${tr('已过期')} ${formatDueTime(firedAt, now)}`)
    if (repeat && dueAt > firedAt) parts.push(`${tr('下次')} ${formatDueTime(dueAt, now)}`)
  } else if (dueAt) {
    parts.push(`${tr('到期')} ${formatDueTime(dueAt, now)}`)
    if (repeat) parts.push(tr(repeatLabels[repeat]))
  }
  // Without a due time there is no reminder, so nothing is said about mentions.
  if (dueAt) parts.push(remind.length ? remind.map((key) => `@${nameOf(key)}`).join(' ') : tr('不@人'))
  return parts.join(' · ')
}
