/*
 * Renders a foldable block with the comments on an approval and a field to write another. The
 * draft belongs to the caller: typing goes out through `write` and comes back as `draft`, while
 * sending and deleting go out as actions through `act`. The only state kept here is whether the
 * block is unfolded.
 */
import { useState } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { TextArea } from '#ui/kit/TextField.tsx'
import type { OaApprovalComment } from '../approval.ts'
import type { OaApprovalAction } from '../approvalActions.ts'
import { approvalTimeText, oaPersonName } from '../approvalTexts.ts'
import styles from './ApprovalComments.module.css'
import { commentLimit, lengthOf, listedComments } from './OpenApproval.ts'

interface Props {
  comments: readonly OaApprovalComment[]
  draft: string
  write: (text: string) => void
  /**
   * Stops sending and deleting, while `readOnly` stops typing. They are apart because
   * ApprovalDetail also sets this one after a failed load, when the user may still go on writing.
   */
  disabled: boolean
  readOnly: boolean
  act: (action: OaApprovalAction) => void
}

/** What is said about an approval beside the decisions. */
export function ApprovalComments({ comments, draft, write, disabled, readOnly, act }: Props) {
  const tr = useTr()
  // The draft is looked at once, at mount: text kept from earlier unfolds the block, but sending
  // or emptying it later doesn't fold it up again.
  const [isOpen, setIsOpen] = useState(draft !== '')
  // From the limit on, the list may be cut short, so the count gets a plus: 199 comments show as
  // (199), 200 as (200+).
  const isFull = comments.length >= listedComments
  const length = lengthOf(draft)
  // Emptiness is judged without the outer spaces, length with them, though the trimmed text is
  // what gets sent. 1000 letters and a trailing space count as 1001 and keep the button off.
  const canSend = draft.trim() !== '' && length <= commentLimit
  return (
    <>
      <button type="button" className={styles.fold} aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        <span>
          {tr('评论')}
          {comments.length > 0 && ` (${comments.length}${isFull ? '+' : ''})`}
        </span>
        <Icon name={isOpen ? 'chevronUp' : 'chevronDown'} size={16} />
      </button>
      {isOpen && (
        <div className={styles.talk}>
          <p className={styles.note}>{tr('评论不会代替审批意见，也不会提交审批决定。')}</p>
          {isFull && (
            <p className={styles.note}>{tr('服务端最多返回最早 200 条评论；这里也保留本次刚发送的评论。')}</p>
          )}
          {comments.map((comment) => (
            <Comment
              key={comment.id}
              comment={comment}
              disabled={disabled}
              remove={() => act({ kind: 'deleteComment', id: comment.id })}
            />
          ))}
          <TextArea
            label={tr('写评论…')}
            labelHidden
            placeholder={tr('写评论…')}
            value={draft}
            readOnly={readOnly}
            onChange={write}
          />
          <div className={styles.send}>
            <span className={styles.count} data-over={length > commentLimit || undefined}>
              {length}/{commentLimit}
            </span>
            <Button
              size="small"
              disabled={disabled || !canSend}
              onClick={() => act({ kind: 'comment', body: draft.trim() })}
            >
              {tr('发送评论')}
            </Button>
          </div>
        </div>
      )}
    </>
  )
}

interface CommentProps {
  comment: OaApprovalComment
  disabled: boolean
  remove: () => void
}

/**
 * A system record gets a tag and no delete button, even where `canDelete` is true.
 */
function Comment({ comment, disabled, remove }: CommentProps) {
  const tr = useTr()
  const locale = useLocale()
  const { author, body, canDelete, createdAt, isSystem } = comment
  return (
    <div>
      <p className={styles.about}>
        <span className={styles.author}>{oaPersonName(author)}</span>
        {isSystem && <Tag>{tr('系统记录')}</Tag>}
        <time>{approvalTimeText(createdAt, locale)}</time>
        {canDelete && !isSystem && (
          <span className={styles.remove}>
            <IconButton icon="trash" label={tr('删除评论')} disabled={disabled} onClick={remove} />
          </span>
        )}
      </p>
      <p className={styles.body} dir="auto">
        {body}
      </p>
    </div>
  )
}
