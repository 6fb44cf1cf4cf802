/*
 * Holds the two sheets that open over the list: the menu for changing or deleting an announcement,
 * and the one that tells how many have read it. Both get the row as the list has it now and show
 * `Gone` once it is missing, so a sheet can stay open while its announcement disappears. Neither
 * asks the relay for anything; that is left to the callbacks.
 */
import { useTr } from '#i18n/locale.ts'
import type { PagesView } from '#shared/sync/Pages.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Row } from '#ui/kit/Row.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { oaPersonName } from '../approvals/approvalTexts.ts'
import styles from './AnnouncementSheets.module.css'
import { announcementReadSummary, type OaAnnouncement } from './announcement.ts'

/**
 * The note above the names says 20 as well, so both have to change together.
 */
const shownReaders = 20

interface ActionsProps {
  /** Missing once it is gone from the list. */
  announcement: OaAnnouncement | undefined
  /**
   * The two rows stay in sight but can't be used, for example while the list has an error.
   */
  disabled: boolean
  close: Close
  onEdit: () => void
  onDelete: () => void
}

export function ActionsSheet({ announcement, disabled, close, onEdit, onDelete }: ActionsProps) {
  const tr = useTr()
  return (
    <Sheet title={tr('公告管理')} subtitle={announcement?.title} close={close}>
      {!announcement ? (
        <Gone />
      ) : (
        <div className={styles.rows}>
          <Row icon="pencil" title={tr('编辑公告')} leads="nowhere" disabled={disabled} onClick={onEdit} />
          <Row
            icon="trash"
            title={tr('删除公告')}
            danger
            leads="nowhere"
            disabled={disabled}
            onClick={onDelete}
          />
        </div>
      )}
    </Sheet>
  )
}

/**
 * A component of its own, so that its hook is called properly although the sheets show it only at
 * times.
 */
const Gone = () => <Notice>{useTr()('公告不在当前列表，请刷新后重试。')}</Notice>

interface ReadersProps {
  announcement: OaAnnouncement | undefined
  isAdmin: boolean
  /**
   * An error is shown above the counts, not instead of them: the older row stays readable.
   */
  list: Pick<PagesView<unknown>, 'error' | 'isLoading'>
  close: Close
  onRefresh: () => void
}

/** Who has read an announcement. */
export function ReadersSheet({ announcement, isAdmin, list, close, onRefresh }: ReadersProps) {
  const tr = useTr()
  return (
    <Sheet
      title={tr('阅读情况')}
      close={close}
      actions={
        <Button size="tall" busy={list.isLoading} onClick={onRefresh}>
          {tr('刷新阅读情况')}
        </Button>
      }
    >
      <div className={styles.readers}>
        {list.error && <Notice tone="danger">{list.error}</Notice>}
        {announcement ? (
          <>
            <strong>{announcementReadSummary(announcement, tr)}</strong>
            <p className={styles.note}>
              {tr('按当前企业真人成员统计；打开正文时记录已读，不代表确认公告内容。')}
            </p>
            {isAdmin ? (
              <Unread announcement={announcement} />
            ) : (
              <p className={styles.note}>{tr('未读名单仅管理员可见')}</p>
            )}
          </>
        ) : (
          <Gone />
        )}
      </div>
    </Sheet>
  )
}

function Unread({ announcement: { unread, unreadTotal } }: { announcement: OaAnnouncement }) {
  const tr = useTr()
  // Both have to agree. An empty list with a total of 2, or with none, doesn't prove that everyone
  // has read it.
  const isEveryone = unread?.length === 0 && unreadTotal === 0
  // Reached by a missing list, and by an empty one whose total isn't 0.
  if (!unread || (unread.length === 0 && !isEveryone))
    return <p className={styles.note}>{tr('未读名单暂不可用')}</p>
  if (isEveryone) return <p>{tr('当前成员均已读')}</p>
  // The heading gives the relay's total, the list what it sent, cut at `shownReaders`: with 25
  // names and a total of 30 it says 30 above 20 people.
  return (
    <>
      <h3 className={styles.heading}>
        {tr('未读')}
        {unreadTotal !== undefined && ` · ${unreadTotal}`}
      </h3>
      <p className={styles.note}>{tr('最多显示 20 人，名单可能不完整。')}</p>
      <ul className={styles.people}>
        {unread.slice(0, shownReaders).map((person) => (
          <li key={person.username}>
            {oaPersonName(person)}
            {oaPersonName(person) !== person.username && <small>{person.username}</small>}
          </li>
        ))}
      </ul>
    </>
  )
}
