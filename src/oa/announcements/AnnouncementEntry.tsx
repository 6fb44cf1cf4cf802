/*
 * Draws one announcement as a card: a head that folds and unfolds it and, while it is open, the
 * text with a foot below. It decides nothing about the announcement itself; what it shows comes in
 * as props, and each tap goes out through a callback. The text is watched for being seen while it
 * is unread, uncovered and without a read error, so after a failure `onRetryRead` has to clear the
 * error before `onSeen` can come again.
 */
import { useId } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { useTimeZone } from '#ui/useToday.ts'
import { oaPersonName } from '../approvals/approvalTexts.ts'
import { AnnouncementBody } from './AnnouncementBody.tsx'
import styles from './AnnouncementEntry.module.css'
import {
  announcementReadSummary,
  announcementTime,
  type OaAnnouncement,
  oaLocaleTag,
} from './announcement.ts'

interface Props {
  announcement: OaAnnouncement
  isOpen: boolean
  /** Something lies over the list, so that nobody can read it. */
  isCovered: boolean
  /**
   * Its wording isn't shown, as the notice has a fixed text. What counts is whether it is there,
   * because that also stops the watching.
   */
  readError: string | undefined
  onToggle: () => void
  /**
   * May come more than once for the same text, for instance when the page is seen again, so the
   * receiver has to put up with repeats.
   */
  onSeen: () => void
  onRetryRead: () => void
  onReaders: () => void
  /** Only for those who may change it. */
  onManage?: () => void
}

export function AnnouncementEntry(props: Props) {
  const { announcement, isCovered, isOpen, onManage, onReaders, onRetryRead, onSeen, onToggle } = props
  const tr = useTr()
  const locale = useLocale()
  const timeZone = useTimeZone()
  const { author, body, createdAt, isUnread, title, updatedAt } = announcement
  // The menu buttons of all cards share one label; described by this title, each tells which
  // announcement it belongs to.
  const titleId = useId()
  const summary = announcementReadSummary(announcement, tr)
  // The full time of the last change, shown as the tooltip of the "已编辑" mark. A row without a
  // usable `updatedAt` carries `createdAt` there and so gets no mark.
  const edited = new Date(updatedAt).toLocaleString(oaLocaleTag(locale), { timeZone })
  // The data attributes below use `|| undefined` to be absent when false. React would otherwise
  // write them out as "false", and a selector for the bare attribute would match.
  return (
    <Card>
      <article className={styles.entry} data-open={isOpen || undefined} data-unread={isUnread || undefined}>
        <div className={styles.head}>
          <button type="button" className={styles.title} aria-expanded={isOpen} onClick={onToggle}>
            <span id={titleId} className={styles.name}>
              {title}
            </span>
            <span className={styles.about}>
              <span>{oaPersonName(author)}</span>
              <time>{announcementTime(createdAt, locale, timeZone)}</time>
              {updatedAt > createdAt && <span title={edited}>{tr('已编辑')}</span>}
              <span>{summary}</span>
              {isUnread && <strong>{tr('未读')}</strong>}
            </span>
          </button>
          {onManage && (
            <IconButton
              icon="dots"
              tone="dim"
              label={tr('公告管理')}
              aria-describedby={titleId}
              onClick={onManage}
            />
          )}
        </div>
        {isOpen && (
          <>
            <AnnouncementBody
              text={body}
              enabled={isUnread && !isCovered && !props.readError}
              onSeen={onSeen}
            />
            {props.readError && (
              <div className={styles.trouble}>
                <Notice tone="danger">
                  <span className={styles.reason}>{tr('已读记录失败，请重试')}</span>
                  <Button kind="text" size="small" onClick={onRetryRead}>
                    {tr('重试')}
                  </Button>
                </Notice>
              </div>
            )}
            <div className={styles.foot}>
              <Button kind="text" size="small" onClick={onReaders}>
                {tr('查看阅读情况')} <span className={styles.count}>{summary}</span>
              </Button>
              <Button kind="text" size="small" onClick={onToggle}>
                {tr('收起')}
              </Button>
            </div>
          </>
        )}
      </article>
    </Card>
  )
}
