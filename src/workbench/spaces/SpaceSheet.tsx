/*
 * Lists the spaces of a group in a sheet and carries out what the user does with them. At most one
 * task is begun at a time: making and renaming put SpaceForm into the foot, while deleting puts a
 * question above the list. The changes go through `run`, which locks the sheet until the store has
 * answered and shows a failure as a notice. The list comes from the shared Spaces store, so a task
 * can lose its space while it is open, and what is shown is worked out anew on each render.
 */
import { useState } from 'react'
import { fillPlaceholders } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import type { WorkbenchSpace } from '../records/space.ts'
import { navigationOf } from '../screen/Navigation.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import type { Workbench } from '../Workbench.ts'
import { SpaceForm } from './SpaceForm.tsx'
import { SpaceMark } from './SpaceMark.tsx'
import styles from './SpaceSheet.module.css'
import { spacesOf } from './Spaces.ts'
import { hubSpaceName } from './spaceIcons.ts'

interface Props {
  workbench: Workbench
  /**
   * Has to be the very object from the store's list, since the rows are compared with it by
   * identity.
   */
  current: WorkbenchSpace | undefined
  close: Close
}

/** What somebody is about to do with the spaces, beside choosing one. */
type Task = { kind: 'create' } | { kind: 'rename' | 'delete'; space: WorkbenchSpace }

/** The spaces of a group: to choose, make, rename and delete. */
export function SpaceSheet({ workbench, current, close }: Props) {
  const tr = useWorkbenchTr()
  const navigation = navigationOf(workbench)
  const store = spacesOf(workbench)
  const spaces = useStore(store, (view) => view.spaces)
  // What was begun last, even if its space is gone by now; the rendering goes by `task` instead.
  const [begun, setTask] = useState<Task>()
  const [isBusy, setIsBusy] = useState(false)
  const [failure, setError] = useState('')
  /** As it is by now: what came into it since the question was asked would go along. */
  const doomed = begun?.kind === 'delete' ? spaces.find(({ id }) => id === begun.space.id) : undefined
  // Somebody else may have deleted it, or the user, though the answer got lost.
  const isGone = begun?.kind === 'delete' && !doomed
  // A deletion whose space has left the list counts as ended, and its error is hidden with it.
  // This also covers the user's own deletion, where the store may drop the space before `remove`
  // gets to begin().
  const task = isGone ? undefined : begun
  const error = isGone ? '' : failure

  // Without an argument it goes back to the plain list. The error is cleared each time, so that
  // one task's failure doesn't show up beside the next.
  const begin = (next?: Task) => {
    setTask(next)
    setError('')
  }
  const choose = (id: string) => {
    store.choose(id)
    close()
  }
  // Never rejects because of `work`, which is why the callers may drop its promise. An error's own
  // message is shown if it has one, otherwise the given text; the task stays begun, so the user
  // can try again.
  const run = async (work: () => Promise<void>, failure: string) => {
    setIsBusy(true)
    setError('')
    try {
      await work()
    } catch (error) {
      setError((error instanceof Error && error.message) || failure)
    }
    setIsBusy(false)
  }
  const save = (name: string, icon: string) =>
    run(async () => {
      // Taken before the request and compared after it: if the steps differ, the user has
      // navigated meanwhile, and choosing the new space would pull them away.
      const { steps } = navigation
      if (task?.kind === 'rename') await store.write({ op: 'rename', id: task.space.id, name, icon })
      else {
        // Without a new space in the answer there is nothing to enter, and the sheet just goes
        // back to its list.
        const made = await store.write({ op: 'create', name, icon })
        // Whoever was led elsewhere meanwhile stays there.
        if (made && navigation.steps === steps) return choose(made.id)
      }
      begin()
    }, tr('保存失败，请重试'))
  const remove = (space: WorkbenchSpace) =>
    run(async () => {
      await store.write({ op: 'delete', id: space.id })
      // The store gives up a deleted space by itself once it takes a list without it. If the
      // answer brought no list, that is still to come, and the open space would be one that no
      // longer exists.
      if (space.id === store.snapshot().activeId) store.choose('')
      begin()
    }, tr('删除失败，请重试'))

  // While a request runs, neither closing nor going back is let through, and the list is inert.
  // With a task begun, back leads to the list instead of out of the sheet. The question about a
  // deletion stands above the list, and the button for a new space stays in the foot; pressing it
  // replaces the question.
  return (
    <Sheet
      title={tr('群工作台')}
      subtitle={fillPlaceholders(tr('已绑定本群 · 共 {n} 个'), { n: spaces.length })}
      close={close}
      mayClose={() => !isBusy}
      back={task && (() => !isBusy && begin())}
      foot={
        task && task.kind !== 'delete' ? (
          <SpaceForm
            space={task.kind === 'rename' ? task.space : undefined}
            isBusy={isBusy}
            onSave={(name, icon) => void save(name, icon)}
            onCancel={() => begin()}
          />
        ) : (
          <Button size="tall" icon="plus" wide onClick={() => begin({ kind: 'create' })}>
            {tr('新建工作台')}
          </Button>
        )
      }
    >
      <div className={styles.above}>
        {error && <Notice tone="danger">{error}</Notice>}
        {doomed && (
          <div role="alertdialog" aria-label={tr('删除工作台')} className={styles.question}>
            <p>{deletionText(doomed, tr)}</p>
            <div className={styles.answers}>
              <Button disabled={isBusy} onClick={() => begin()}>
                {tr('取消')}
              </Button>
              <Button kind="danger" disabled={isBusy} data-once onClick={() => void remove(doomed)}>
                {tr(isBusy ? '删除中…' : '确认删除')}
              </Button>
            </div>
          </div>
        )}
      </div>
      <div role="listbox" aria-label={tr('切换工作台')} className={styles.spaces} inert={isBusy}>
        {spaces.map((space) => (
          <SpaceRow
            key={space.id}
            space={space}
            isCurrent={space === current}
            onChoose={() => choose(space.id)}
            onRename={() => begin({ kind: 'rename', space })}
            onDelete={space.isDefault ? undefined : () => begin({ kind: 'delete', space })}
          />
        ))}
      </div>
    </Sheet>
  )
}

interface RowProps {
  space: WorkbenchSpace
  isCurrent: boolean
  onChoose: () => void
  onRename: () => void
  /**
   * Left out for the default space, which can't be deleted; the row then holds an empty gap where
   * the bin would be.
   */
  onDelete?: () => void
}

/**
 * The pencil and the bin stand beside the option and not inside it: a button may not contain
 * another, and pressing them mustn't choose the space. Their labels include the name, so that they
 * can be told apart from those of other rows.
 */
function SpaceRow({ space, isCurrent, onChoose, onRename, onDelete }: RowProps) {
  const tr = useWorkbenchTr()
  const name = hubSpaceName(space, tr)
  const { icon, isDefault, openTaskCount, resultCount, runningCount } = space
  const counts = { results: resultCount, tasks: openTaskCount }
  return (
    <div className={styles.row} data-current={isCurrent || undefined}>
      <button
        type="button"
        role="option"
        aria-selected={isCurrent}
        className={styles.space}
        onClick={onChoose}
      >
        <SpaceMark icon={icon} />
        <span className={styles.words}>
          <span className={styles.first}>
            <span className={styles.name}>{name}</span>
            {isDefault && <Tag>{tr('默认')}</Tag>}
            {runningCount > 0 && (
              <Tag tone="ai">{fillPlaceholders(tr('执行中 {n}'), { n: runningCount })}</Tag>
            )}
          </span>
          <span className={styles.counts}>
            {fillPlaceholders(tr('{results} 成果 · {tasks} 任务'), counts)}
          </span>
        </span>
        {isCurrent && <Icon name="check" size={18} />}
      </button>
      <IconButton icon="pencil" size={16} label={`${tr('重命名')} ${name}`} onClick={onRename} />
      {onDelete ? (
        <IconButton icon="trash" size={16} label={`${tr('删除')} ${name}`} onClick={onDelete} />
      ) : (
        <span className={styles.gap} />
      )}
    </div>
  )
}

/**
 * Says what would be lost along with the space. With 1 result and 0 open tasks the sum is 1, so
 * both counts are named, the zero too; with 0 and 0 only the short warning follows the question.
 */
function deletionText(space: WorkbenchSpace, tr: ReturnType<typeof useWorkbenchTr>) {
  const { openTaskCount: tasks, resultCount: results } = space
  const question = fillPlaceholders(tr('确认删除「{name}」？'), { name: hubSpaceName(space, tr) })
  const outcome =
    results + tasks > 0
      ? fillPlaceholders(tr('内含 {results} 条成果和 {tasks} 项待办任务也会一并移除，不可恢复。'), {
          results,
          tasks,
        })
      : tr('删除后不可恢复。')
  return question + outcome
}
