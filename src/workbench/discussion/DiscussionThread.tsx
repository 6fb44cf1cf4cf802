/*
 * Renders a thread as rows, one for each comment, and leaves the decisions to the `uses` that its
 * owner passes down unchanged. Those say who can be answered, what people are called and what
 * stands around the text. Replies go back up through one callback, either with the bare comment
 * from a button or with a quoted passage from the text or its tools. Nothing here keeps state;
 * folding and loading belong to the components inside.
 */
import type { ReactNode } from 'react'
import { fillPlaceholders } from '#shared/text/translate.ts'
import type { GroupRosterEntry } from '../people/groupRosterLoader.ts'
import { findRosterMember, mentionIdentity } from '../people/mentionIdentity.ts'
import { ParticipantAvatar } from '../people/ParticipantAvatar.tsx'
import { RolePill } from '../people/RolePill.tsx'
import type { ResultComment } from '../records/comment.ts'
import { GroupMarkdown } from '../texts/GroupMarkdown.tsx'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import type { Workbench } from '../Workbench.ts'
import { CollapsibleBody } from './CollapsibleBody.tsx'
import { CommentAttachment } from './CommentAttachment.tsx'
import { CommentQuoteArea } from './CommentQuoteArea.tsx'
import { CommentTime } from './CommentTime.tsx'
import { CommentTools } from './CommentTools.tsx'
import styles from './DiscussionThread.module.css'
import type { ReplyTarget } from './replyTarget.ts'
import type { Thread, ThreadItem } from './threads.ts'

/** What a discussion adds to its comments, and how it goes on. */
export interface DiscussionUses {
  workbench: Workbench
  /** The result or task that is talked about. */
  cardId: string
  /**
   * Used for the avatars and for finding the people whom a text mentions.
   */
  members: readonly GroupRosterEntry[]
  /** Something is being sent or decided: nothing can be answered. */
  busy: boolean
  /**
   * Gets a comment as it is, or one with `quotedText` when a passage was quoted.
   */
  onReply: (target: ReplyTarget) => void
  /** Where not everything can be answered. */
  canReply?: (comment: ResultComment) => boolean
  /** As the group knows them; else they are called as the comment says. */
  nameOf?: (author: ResultComment['author']) => string
  /** Behind the name, such as the version that its writer saw. */
  tagsOf?: (comment: ResultComment) => ReactNode
  /** Before the button that answers it. */
  actionsOf?: (comment: ResultComment) => ReactNode
  /** Above the text, such as people whom it doesn't name. */
  aboveOf?: (comment: ResultComment) => ReactNode
  /** Below everything, such as the work that it has started. */
  belowOf?: (comment: ResultComment) => ReactNode
  /** A comment that stands out for a moment. */
  mark?: { id: string; kind: 'fresh' | 'hit' } | undefined
  datesWithYear?: boolean
}

/** Comments that answer each other, the newest on top. */
export function DiscussionThread({ thread, uses }: { thread: Thread; uses: DiscussionUses }) {
  const tr = useWorkbenchTr()
  const { items } = thread
  // Relies on a thread having at least one item, with the newest first; an empty one would throw
  // here.
  const newest = items[0]!.comment
  // Without `canReply` everything can be answered. The button below the thread answers its newest
  // comment, so that one decides whether it is shown. A thread with a single comment goes without
  // it, since the row has a button of its own.
  const canAnswer = uses.canReply?.(newest) ?? true
  return (
    <article className={styles.thread} data-has-replies={items.length > 1 || undefined}>
      {items.map((item, at) => (
        <ThreadRow
          key={item.comment.id}
          item={item}
          uses={uses}
          isFirst={at === 0}
          isLast={at === items.length - 1}
        />
      ))}
      {items.length > 1 && canAnswer && (
        <button
          type="button"
          className={styles.more}
          disabled={uses.busy}
          onClick={() => uses.onReply(newest)}
        >
          {tr('回复此线程…')}
        </button>
      )}
    </article>
  )
}

/**
 * In a thread of one comment the row is both first and last: it gets the larger avatar and isn't
 * marked as having a next one.
 */
interface RowProps {
  item: ThreadItem
  uses: DiscussionUses
  isFirst: boolean
  isLast: boolean
}

function ThreadRow({ item: { comment, parent }, uses, isFirst, isLast }: RowProps) {
  const tr = useWorkbenchTr()
  // Without `nameOf`, the name comes from the comment itself. The same function names the row, its
  // author and the author of the answered comment, so they agree.
  const { busy, mark, members, nameOf = ({ name }) => name, onReply, workbench } = uses
  const { author, createdAt, id, targetId } = comment
  // Decided for each comment. Where it is false, the button is missing and quoting is off; while
  // something is busy, the button stays but is disabled, and quoting is off too.
  const canReply = uses.canReply?.(comment) ?? true
  // Only the row whose id is in `mark` gets the mark, with its kind. Where `targetId` is set but
  // the parent isn't at hand, the line above the text speaks of an earlier comment instead of a
  // name.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a comment is no form.
    <div
      role="group"
      aria-label={nameOf(author)}
      className={styles.row}
      data-comment-id={id}
      data-has-next={!isLast || undefined}
      data-mark={mark?.id === id ? mark.kind : undefined}
    >
      <ParticipantAvatar
        workbench={workbench}
        participant={author}
        members={members}
        size={isFirst ? 'md' : 'sm'}
      />
      <div className={styles.body}>
        <header className={styles.head}>
          <span className={styles.name}>{nameOf(author)}</span>
          <RolePill kind={author.kind} />
          <CommentTime at={createdAt} withYear={uses.datesWithYear} />
          {uses.tagsOf?.(comment)}
          <span className={styles.actions}>
            {uses.actionsOf?.(comment)}
            {canReply && (
              <button
                type="button"
                className={styles.action}
                disabled={busy}
                onClick={() => onReply(comment)}
              >
                {tr('回复')}
              </button>
            )}
          </span>
        </header>
        {targetId && (
          <p className={styles.answered}>
            {parent
              ? fillPlaceholders(tr('回复{name}：'), { name: nameOf(parent.author) })
              : tr('回复较早的评论：')}
          </p>
        )}
        {uses.aboveOf?.(comment)}
        <CommentText comment={comment} uses={uses} onQuote={canReply && !busy ? onReply : undefined} />
        {uses.belowOf?.(comment)}
      </div>
    </div>
  )
}

/**
 * Without `onQuote` the text is still shown and can be copied; only the ways to quote it
 * disappear.
 */
interface TextProps {
  comment: ResultComment
  uses: DiscussionUses
  onQuote: ((target: ReplyTarget) => void) | undefined
}

function CommentText({ comment, uses: { cardId, members, workbench }, onQuote }: TextProps) {
  const { attachments, id, mentions, text } = comment
  // A mention that isn't found among the members adds nothing: of three mentions with one unknown,
  // two recipients are left. So the text must cope with names that have no recipient.
  const recipients = mentions
    .flatMap((mention) => findRosterMember(members, mention) ?? [])
    .map(mentionIdentity)
  // Text and files are independent: a comment with files only has no foldable body, and the tools
  // leave themselves out when the text is blank. The quote area lies inside the foldable body, so
  // its element holds the whole text even while that is folded.
  return (
    <>
      {text && (
        <CollapsibleBody>
          <CommentQuoteArea comment={comment} onQuote={onQuote}>
            <GroupMarkdown text={text} recipients={recipients} />
          </CommentQuoteArea>
        </CollapsibleBody>
      )}
      {attachments.length > 0 && (
        <div className={styles.files}>
          {attachments.map((file) => (
            <CommentAttachment
              key={file.fileId}
              workbench={workbench}
              cardId={cardId}
              commentId={id}
              file={file}
            />
          ))}
        </div>
      )}
      <CommentTools comment={comment} onQuote={onQuote} />
    </>
  )
}
