/*
 * Lists the comments of an opened report in a card that can be folded. With a relay that has
 * pages, rows and count come from the comments store, and buttons load earlier or further ones.
 * Otherwise they come from the report itself, cut to a fixed number. Deleting is passed up to the
 * caller.
 */
import { useState } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { useStore } from '#ui/useStore.ts'
import { approvalTimeText, oaPersonName } from '../approvals/approvalTexts.ts'
import { OaErrorRetry } from '../kit/OaErrorRetry.tsx'
import type { OpenReport } from './OpenReport.ts'
import { PersonFace } from './PersonFace.tsx'
import styles from './ReportCommentList.module.css'
import type { OaReportComment } from './report.ts'

/** As many as a relay without pages sends. */
const mostOfOldRelay = 100

/**
 * Disabled stops only the delete buttons; folding and loading still work.
 */
interface Props {
  opened: OpenReport
  disabled: boolean
  onDelete: (id: string) => void
}

export function ReportCommentList({ opened, disabled, onDelete }: Props) {
  const tr = useTr()
  // Folding takes the rows away but leaves the loaded comments in their store, so unfolding needs
  // no request.
  const [isOpen, setIsOpen] = useState(true)
  // Both stores are listened to whichever one supplies the rows, because hooks have to run in the
  // same order on each render.
  const paged = useStore(opened.comments)
  const { report } = useStore(opened)
  // A getter that asks for the current abilities, so it is read anew on each render instead of
  // being kept in state.
  const { hasPages } = opened
  // In paged mode the rows are a window that may begin in the middle, which is why a button for
  // earlier ones appears once start is above 0.
  const rows = hasPages ? paged.rows : report.comments.slice(0, mostOfOldRelay)
  // The relay's count can exceed the rows: with 140 comments and 100 rows the heading says 140. An
  // unknown paged total is undefined; join turns it into an empty text, and trim removes the space
  // left before the label.
  const count = hasPages ? paged.total : (report.commentsCount ?? rows.length)
  // An error doesn't replace the rows: they stay, with a remark that they are from the last load.
  // The text for no comments needs an idle list without error, so it doesn't flash during a first
  // load or stand beside a failure.
  return (
    <Card>
      <div className={styles.comments}>
        <button
          type="button"
          className={styles.fold}
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        >
          {[count, tr('评论')].join(' ').trim()}
          <Icon name={isOpen ? 'chevronUp' : 'chevronDown'} size={16} />
        </button>
        {isOpen && (
          <>
            {hasPages && paged.start > 0 && (
              <Button
                kind="text"
                size="small"
                busy={paged.isLoading}
                onClick={() => void opened.comments.load('earlier')}
              >
                {tr('查看更早评论')}
              </Button>
            )}
            {rows.map((comment) => (
              <Comment
                key={comment.id}
                comment={comment}
                disabled={disabled}
                onDelete={() => onDelete(comment.id)}
              />
            ))}
            {rows.length === 0 && !paged.isLoading && !paged.error && (
              <p className={styles.note}>{tr('还没有评论')}</p>
            )}
            <OaErrorRetry
              error={paged.error}
              loading={paged.isLoading}
              retry={() => void opened.comments.load('refresh')}
            >
              {rows.length > 0 && <small>{tr('正在显示上次加载的信息')}</small>}
            </OaErrorRetry>
            {hasPages && paged.more && (
              <Button
                kind="text"
                size="small"
                busy={paged.isLoading}
                onClick={() => void opened.comments.load('more')}
              >
                {tr('加载更多评论')}
              </Button>
            )}
            {!hasPages && rows.length >= mostOfOldRelay && (
              <p className={styles.note}>{tr('此服务端仅返回前 100 条评论。')}</p>
            )}
          </>
        )}
      </div>
    </Card>
  )
}

interface CommentProps {
  comment: OaReportComment
  disabled: boolean
  /**
   * Already bound to the comment by the list, so it takes no id.
   */
  onDelete: () => void
}

/**
 * The user name stands beside the name only if there is a real name. The delete button depends on
 * canDelete of the comment, not on comparing the author with the user.
 */
function Comment({ comment: { author, body, canDelete, createdAt }, disabled, onDelete }: CommentProps) {
  const tr = useTr()
  // Taken from a hook rather than passed down, so the time is written in the user's current
  // language.
  const locale = useLocale()
  return (
    <div className={styles.comment}>
      <PersonFace person={author} size={32} />
      <div className={styles.main}>
        <p className={styles.about}>
          <span className={styles.name}>{oaPersonName(author)}</span>
          {author.realName && <span>{author.username}</span>}
          <time>{approvalTimeText(createdAt, locale)}</time>
          {canDelete && (
            <span className={styles.remove}>
              <IconButton
                // Another one moves there once this one is gone.
                ref={ignoreEarlyTaps}
                icon="trash"
                size={16}
                tone="faint"
                label={tr('删除评论')}
                disabled={disabled}
                onClick={onDelete}
              />
            </span>
          )}
        </p>
        <p className={styles.body} dir="auto">
          {body}
        </p>
      </div>
    </div>
  )
}
