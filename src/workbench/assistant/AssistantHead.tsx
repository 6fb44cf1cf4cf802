/*
 * Draws the top of the assistant's sheet: the mascot, a title with the space, a subtitle and a row
 * of figures. The figures come from a message's snapshot and aren't counted here, so there is no
 * row until a message carries one. Open tasks and results are shown even at 0, approvals and
 * running agents only above it.
 */
import { IconButton } from '#ui/kit/IconButton.tsx'
import { useStore } from '#ui/useStore.ts'
import { Pulse } from '../people/Pulse.tsx'
import { spacesOf } from '../spaces/Spaces.ts'
import { hubSpaceName } from '../spaces/spaceIcons.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import type { Workbench } from '../Workbench.ts'
import { AssistantMascot } from './AssistantMascot.tsx'
import styles from './AssistantSheet.module.css'
import type { AssistantThread } from './AssistantThread.ts'

interface Props {
  workbench: Workbench
  thread: AssistantThread
  isBouncing: boolean
  /**
   * Can be reached only while there are messages, as the eraser is hidden otherwise.
   */
  onClear: () => void
  onClose: () => void
}

/** What the conversation is about, and how things stood at the last answer. */
export function AssistantHead({ workbench, thread, isBouncing, onClear, onClose }: Props) {
  const tr = useWorkbenchTr()
  const { messages, startedAt } = useStore(thread)
  // Undefined when the active id isn't among the spaces, for instance while that list is empty.
  const space = useStore(spacesOf(workbench), ({ activeId, spaces }) =>
    spaces.find(({ id }) => id === activeId),
  )
  // Messages without a snapshot are passed over, so one at the end doesn't empty the row. The
  // subtitle takes its model label from this same message, which needn't be the newest.
  const latest = messages.findLast(({ snapshot }) => snapshot)
  const { snapshot } = latest ?? {}
  // The space in the store wins, so its present name is shown; the name in the snapshot only fills
  // in, and without either the name is empty.
  const spaceName = hubSpaceName(space ?? { name: snapshot?.spaceName ?? '' }, tr)
  // Waiting goes first: with a question under way the mascot thinks even if `isBouncing` is true.
  const mood = startedAt !== undefined ? 'thinking' : isBouncing ? 'happy' : 'idle'
  return (
    <>
      <header className={styles.head}>
        <AssistantMascot mood={mood} size={32} />
        <div className={styles.titles}>
          <h2 className={styles.title}>
            <span>{tr('工作台小助手', 'Workbench Buddy')}</span>
            <span className={styles.space} title={spaceName}>
              {spaceName}
            </span>
          </h2>
          <p className={styles.subtitle}>
            {latest?.modelLabel ?? tr('查进度，也能以你的身份代办任务、指派、评论与审批')}
          </p>
        </div>
        {messages.length > 0 && (
          <IconButton icon="eraser" label={tr('清空对话')} data-once onClick={onClear} />
        )}
        <IconButton icon="close" label={tr('关闭小助手')} title={tr('关闭')} onClick={onClose} />
      </header>
      {snapshot && (
        <ul className={styles.snapshot} aria-label={tr('实时快照范围')}>
          <li>{tr('进行中 ') + snapshot.openTasks}</li>
          {snapshot.awaitingApprovals > 0 && (
            <li data-tone="waiting">{tr('待审批 ') + snapshot.awaitingApprovals}</li>
          )}
          <li>{tr('成果 ') + snapshot.results}</li>
          {snapshot.runningAgents > 0 && (
            <li data-tone="live">
              <Pulse />
              {tr('干活中 ') + snapshot.runningAgents}
            </li>
          )}
        </ul>
      )}
    </>
  )
}
