/*
 * Draws one session as a button with two lines, title and marks above, folder, message count and
 * time below, with its menu beside it. The card is memoized, yet useToday lives inside it, so its
 * time label can change while its props don't. Tap and long press share the button: onClick opens
 * the session, and the handlers from useRowMenu open the menu.
 */
import { memo } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { SessionJobState } from '#shared/tasks/teamProgress.ts'
import { counted } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { MenuItem } from '#ui/kit/Menu.tsx'
import { useToday } from '#ui/useToday.ts'
import { sessionFolderLabel, sessionTimeLabel } from './labels.ts'
import styles from './rows.module.css'
import type { SessionListRow } from './sessionListRow.ts'
import { useRowMenu } from './useRowMenu.tsx'
import { WorkMark } from './WorkMark.tsx'

interface Props {
  session: SessionListRow
  mark?: SessionJobState
  /** It is open beside the list. */
  isCurrent: boolean
  /**
   * Takes the session as an argument, so that one function can serve all rows. A new closure for
   * each row would differ at every drawing and defeat memo.
   */
  actions: (session: SessionListRow) => readonly MenuItem[]
  onOpen: (session: SessionListRow) => void
}

/** While one scrolls, the rows that stay are left alone. */
export const SessionCard = memo(({ session, mark, isCurrent, actions, onOpen }: Props) => {
  const tr = useTr()
  const today = useToday()
  const { folders, messageCount, pinnedAt, title, updatedAt } = session
  const { hold, menu, nameId } = useRowMenu({ label: tr('会话操作'), items: () => actions(session) })
  // Several folders are too much for one line, so three of them read as the word and "· 3"; their
  // paths are in the button's title.
  const folder = folders.length > 1 ? `${tr('项目文件夹')} · ${folders.length}` : sessionFolderLabel(session)
  return (
    <div className={styles.session} data-session data-current={isCurrent || undefined}>
      <button
        type="button"
        className={styles.open}
        title={folders.join('\n') || undefined}
        aria-current={isCurrent || undefined}
        onClick={() => onOpen(session)}
        {...hold}
      >
        <span className={styles.first}>
          {pinnedAt && <Pinned />}
          <span id={nameId} className={styles.title} data-news={(mark && mark !== 'running') || undefined}>
            {title.trim() || tr('未命名对话')}
          </span>
          <WorkMark state={mark} />
        </span>
        <span className={styles.second}>
          <span className={styles.folder}>{folder}</span>
          <span className={styles.meta}>{counted(messageCount, tr('条消息'))}</span>
          <span className={styles.meta}>{sessionTimeLabel(updatedAt, today)}</span>
        </span>
      </button>
      {menu}
    </div>
  )
})

/**
 * ProjectGroupHeader shows it too. The icon gets its spoken name from the span around it.
 */
export function Pinned() {
  const tr = useTr()
  return (
    <span className={styles.pin} role="img" aria-label={tr('已置顶')}>
      <Icon name="pin" size={16} />
    </span>
  )
}
