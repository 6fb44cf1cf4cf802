import { memo } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useStore } from '#ui/useStore.ts'
import type { AgentTaskStatus } from '../../data/live/tasks/agentTask.ts'
import type { BackgroundWorkGroup } from '../../data/live/tasks/backgroundWork.ts'
import { useVisit } from '../ChatContext.ts'
import { AgentTaskCards } from '../colleagues/AgentTaskCard.tsx'
import { ImMessageRow } from '../rows/ImMessageRow.tsx'
import styles from './ChatThread.module.css'
import type { ThreadItem } from './threadItems.ts'

interface Props extends ThreadItem {
  tasks: readonly AgentTaskStatus[] | undefined
  /** What the AI that wrote it does in the background. */
  work: BackgroundWorkGroup | undefined
  /** The Tab key comes in here. */
  isKeyEntry: boolean
}

/** A message with what belongs to it. Of thousands only those are drawn again that have changed. */
export const ThreadItemRow = memo(function ThreadItemRow(props: Props) {
  const { message, isFirstUnread, isKeyEntry, stack, tasks, work } = props
  const tr = useTr()
  const { seq } = message
  const isHighlighted = useStore(useVisit(), ({ highlighted }) => seq > 0 && highlighted === seq)
  return (
    <>
      {isFirstUnread && <div className={styles.divider}>{tr('以下是新消息')}</div>}
      <div className={styles.item} data-highlighted={isHighlighted || undefined}>
        <ImMessageRow message={message} {...(stack && { stack })} work={work} isKeyEntry={isKeyEntry} />
      </div>
      <AgentTaskCards tasks={tasks} />
    </>
  )
})
