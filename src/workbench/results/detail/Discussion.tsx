/*
 * Shows the comments of a result as threads, or the hits of a search in their place. Both sources
 * offer the same view, so one path counts, filters and groups the comments whichever is current.
 * What a thread needs beyond its comments is gathered in `uses`: names, version tags, approvals
 * and the way from a hit to its place. Decisions and jumps go to `open`, replies and version
 * changes to the parent.
 */
import type { Ref } from 'react'
import { Button } from '#ui/kit/Button.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import { useStore } from '#ui/useStore.ts'
import { DiscussionThread, type DiscussionUses } from '../../discussion/DiscussionThread.tsx'
import { buildDiscussionThreads } from '../../discussion/threads.ts'
import { nameOf } from '../../people/mentionIdentity.ts'
import { peopleOf } from '../../people/People.ts'
import type { ResultComment } from '../../records/comment.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import { ApprovalRow } from './ApprovalRow.tsx'
import styles from './discussion.module.css'
import { MentionChips } from './MentionChips.tsx'
import type { OpenResult } from './OpenResult.ts'

interface Props {
  ref: Ref<HTMLElement>
  open: OpenResult
  onReply: DiscussionUses['onReply']
  onVersion: (revision: number) => void
}

/**
 * One waiting approval among several is enough, so a comment that is only partly decided still
 * counts.
 */
const awaits = ({ approvals }: ResultComment) => approvals.some(({ status }) => status === 'awaiting')

/** What is said about a result, or what of it was searched for. */
export function Discussion({ ref, open, onReply, onVersion }: Props) {
  const tr = useWorkbenchTr()
  const { hits } = useStore(open.search)
  // From here on everything speaks of the same source: the count, the waiting approvals, the texts
  // for an empty list and the button for older comments. Without hits that is the whole
  // discussion.
  const { comments, error, isLoading, more } = useStore(hits ?? open.discussion)
  const { mark, onlyAwaiting } = useStore(open)
  const isBusy = useStore(open.acts, (view) => view.isBusy)
  const members = useStore(peopleOf(open.workbench), (view) => view.members)
  // Counts approvals and not comments: one comment with two waiting approvals adds 2 to the number
  // on the chip.
  const awaiting = comments
    .flatMap(({ approvals }) => approvals)
    .filter(({ status }) => status === 'awaiting')
  // The wish to see only what waits stays stored in `open`, but has an effect only while something
  // waits. Once the last approval is decided the full list returns by itself, instead of an empty
  // one.
  const isFiltered = onlyAwaiting && awaiting.length > 0
  // Threads are built from all comments first and then kept or dropped whole. Of a thread with
  // five comments, one of them waiting, all five stay, so the reply keeps its context.
  const threads = buildDiscussionThreads(comments).filter(
    ({ items }) => !isFiltered || items.some(({ comment }) => awaits(comment)),
  )

  const uses: DiscussionUses = {
    workbench: open.workbench,
    cardId: open.id,
    members,
    busy: isBusy,
    onReply,
    nameOf: (author) => nameOf(members, author),
    tagsOf: ({ viewedRevision }) => (
      <button type="button" className={styles.version} onClick={() => onVersion(viewedRevision)}>
        {`V${viewedRevision}`}
      </button>
    ),
    // Only hits get the button that leads to their place in the discussion; otherwise this answers
    // undefined.
    actionsOf: (comment) =>
      hits && (
        <button type="button" className={styles.locate} onClick={() => void open.locate(comment)}>
          {tr('定位')}
        </button>
      ),
    aboveOf: (comment) => <MentionChips comment={comment} members={members} />,
    // The rows share one `busy`, because decisions run through `open.acts`, which drops a second
    // one while the first is under way.
    belowOf: ({ approvals }) =>
      approvals.map((approval) => (
        <ApprovalRow
          key={approval.taskId}
          workbench={open.workbench}
          approval={approval}
          members={members}
          busy={isBusy}
          onDecide={open.decide}
        />
      )),
    mark,
    datesWithYear: true,
  }
  return (
    <section ref={ref} className={styles.discussion} aria-label={tr('讨论')}>
      <header className={styles.head}>
        <h2 className={styles.title}>{tr('讨论')}</h2>
        {comments.length > 0 && <span className={styles.count}>{comments.length}</span>}
        {awaiting.length > 0 && (
          // biome-ignore lint/a11y/useSemanticElements: two switches are no form
          <div role="group" className={styles.filter} aria-label={tr('筛选评论')}>
            <Chip aria-current={!isFiltered || undefined} onClick={() => open.setOnlyAwaiting(false)}>
              {tr('全部')}
            </Chip>
            <Chip aria-current={isFiltered || undefined} onClick={() => open.setOnlyAwaiting(true)}>
              {!isFiltered && <span className={styles.dot} />}
              {`${tr('待审批')} ${awaiting.length}`}
            </Chip>
          </div>
        )}
      </header>
      {comments.length === 0 && !error && (
        <p className={styles.nothing}>
          {isLoading ? tr('读取讨论中…') : hits ? tr('没有匹配的评论') : tr('暂无评论')}
        </p>
      )}
      {threads.map((thread) => (
        <DiscussionThread key={thread.root.id} thread={thread} uses={uses} />
      ))}
      {more && (
        <Button size="pill" onClick={() => void (hits ?? open.discussion).readOlder()}>
          {tr('更多评论')}
        </Button>
      )}
    </section>
  )
}
