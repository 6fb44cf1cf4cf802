/*
 * Draws what has been said about a task: a heading with its count, the threads and assignments in
 * the order of the blocks, then the notices for empty, failed and further reading. The blocks come
 * in ready made, while errors and loading are read from the discussion's list. What a thread needs
 * to know of this particular task travels in one object of callbacks and flags.
 */
import type { Ref } from 'react'
import { Button } from '#ui/kit/Button.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useStore } from '#ui/useStore.ts'
import { CommentTime } from '../../discussion/CommentTime.tsx'
import { DiscussionThread, type DiscussionUses } from '../../discussion/DiscussionThread.tsx'
import { peopleOf } from '../../people/People.ts'
import type { ResultComment } from '../../records/comment.ts'
import type { WorkbenchTask } from '../../records/task.ts'
import talk from '../../results/detail/discussion.module.css'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import { tasksOf } from '../Tasks.ts'
import { taskLegs } from '../taskLegs.ts'
import { FollowupCard } from './FollowupCard.tsx'
import { countSaid, type HistoryBlock } from './historyBlocks.ts'
import type { OpenTask } from './OpenTask.ts'
import { authorName, displayName } from './searchMatches.ts'
import styles from './TaskHistory.module.css'

interface Props {
  ref: Ref<HTMLElement>
  open: OpenTask
  task: WorkbenchTask
  blocks: readonly HistoryBlock[]
}

/** Whether anybody hears of an answer. */
function canReplyTo(task: WorkbenchTask, { author }: ResultComment) {
  const legs = taskLegs(task)
  // A finished task, or one with legs, takes an answer to any comment, whoever wrote it.
  if (task.done || legs.length > 0) return true
  // Otherwise only an AI author can be answered, and only while the task's work says so. Missing
  // work counts as no, so a human's comment on an unfinished task without legs can't be replied
  // to.
  return author.kind === 'ai' && task.work?.canAnswer === true
}

/** What is said about a task, and what has become of it. */
export function TaskHistory({ ref, open, task, blocks }: Props) {
  const tr = useWorkbenchTr()
  const { discussion, note, workbench } = open
  // Rows and an error can stand together: after a failed read, the blocks stay and the error with
  // its retry button follows them. The empty notice needs both no rows and no error.
  const { error, isLoaded, isLoading, more, rows } = useStore(discussion.list)
  const { mark } = useStore(open)
  // The flag belongs to the workbench's task store as a whole, not to this task, so the threads
  // can be busy without anything happening here.
  const isBusy = useStore(tasksOf(workbench), (view) => view.isBusy)
  // Its files go first, and whom it answers stays as it was.
  const isSending = useStore(note, (view) => view.isSending)
  const members = useStore(peopleOf(workbench), (view) => view.members)
  const count = countSaid(blocks)
  const legs = taskLegs(task)
  // The task and each of its legs may have a completing comment. If the task's is c9 and one leg's
  // is c7, both c7 and c9 get the tag.
  const completions = [task.completionId, ...legs.map(({ completionId }) => completionId)]

  const uses: DiscussionUses = {
    workbench,
    cardId: task.id,
    members,
    busy: isBusy || isSending,
    onReply: note.answer,
    canReply: (reply) => canReplyTo(task, reply),
    nameOf: (author) => authorName(members, author, tr),
    tagsOf: ({ id }) => completions.includes(id) && <Tag>{tr('完成回复')}</Tag>,
    // Cards follow the same test as the reply button, so a comment that can't be answered shows
    // none. Approvals without a workState are left out: of three approvals with one workState, one
    // card appears.
    belowOf: (reply) =>
      canReplyTo(task, reply) &&
      reply.approvals
        .filter(({ workState }) => workState)
        .map((approval) => (
          <FollowupCard key={approval.taskId} workbench={workbench} task={task} approval={approval} />
        )),
    mark,
  }
  return (
    <section ref={ref} className={talk.discussion} aria-label={tr('讨论与进度')}>
      <header className={talk.head}>
        <h2 className={talk.title}>{tr('讨论与进度')}</h2>
        {count > 0 && <span className={talk.count}>{count}</span>}
      </header>
      {blocks.map((block) =>
        block.kind === 'thread' ? (
          <DiscussionThread key={block.thread.root.id} thread={block.thread} uses={uses} />
        ) : (
          <p key={block.reply.id} className={styles.assigned} data-comment-id={block.reply.id}>
            <span>
              {`${tr('指派给', 'Assigned to')} ${displayName(members, block.assignee) ?? tr('原群成员')}`}
            </span>
            <CommentTime at={block.latestAt} />
          </p>
        ),
      )}
      {rows.length === 0 && !error && (
        <p className={talk.nothing}>
          {!isLoaded
            ? tr('加载中…')
            : legs.length > 0
              ? tr('暂无进展与讨论，后续进度与回复将显示在这里。')
              : tr('暂无进展与讨论，指派成员后可在此协作回复。')}
        </p>
      )}
      {error && (
        <p role="alert" className={styles.trouble}>
          {error}
          <Button kind="text" size="small" busy={isLoading} onClick={() => void discussion.read()}>
            {tr('重试')}
          </Button>
        </p>
      )}
      {more && (
        <Button size="pill" onClick={() => void discussion.readOlder()}>
          {tr('加载更多')}
        </Button>
      )}
    </section>
  )
}
