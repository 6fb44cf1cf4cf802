/*
 * Shows the mails of the open folder as rows to tap, and when there are none tells loading,
 * failure and an empty folder apart. Mails take precedence over the state: while there are some
 * they stay in view, and an error only adds a notice below them. Refreshing and loading more are
 * asked of the OpenFolder, whose store brings the result back here.
 */
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { EmptyState } from '#ui/kit/EmptyState.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { useStore } from '#ui/useStore.ts'
import { useToday } from '#ui/useToday.ts'
import type { MailMessageSummary } from '../engine/mailRecords.ts'
import { formatMailTime, mailSenderName } from '../reader/mailTexts.ts'
import styles from './MailRows.module.css'
import { messageKey, type OpenFolder } from './OpenFolder.ts'
import { Trouble, Waiting } from './States.tsx'

interface Props {
  folder: OpenFolder
  onOpen: (row: MailMessageSummary) => void
  /** Missing where servers can't be entered by hand. */
  onSetServers: (() => void) | undefined
}

/** The mails of a folder, or why there are none. */
export function MailRows({ folder, onOpen, onSetServers }: Props) {
  const tr = useTr()
  const { error, isSyncing, messages, state } = useStore(folder)
  if (messages.length > 0) {
    return (
      <div className={styles.mails}>
        <Card>
          {messages.map((message) => (
            <MailRow key={messageKey(message)} message={message} onOpen={onOpen} />
          ))}
        </Card>
        <More folder={folder} />
        {error && <Notice tone="warning">{error}</Notice>}
      </div>
    )
  }
  // isSyncing only picks the wording; it is the state that decides whether to wait.
  if (state === 'loading') return <Waiting>{tr(isSyncing ? '正在同步收件箱…' : '正在读取邮件…')}</Waiting>
  // With no rows to keep, the error takes the whole place and offers a retry, and also the server
  // form where onSetServers is given.
  if (state === 'error') {
    return (
      <Trouble title={tr('读不到邮件列表')} error={error} onRetry={() => void folder.refresh()}>
        {onSetServers && <Button onClick={onSetServers}>{tr('设置收发服务器')}</Button>}
      </Trouble>
    )
  }
  // What is left is a folder that was neither loading nor failing and has no mails, so the text
  // says how to fetch some.
  const text = (
    <>
      {tr(folder.mailbox === 'INBOX' ? '收件箱还没有邮件' : '这个文件夹还没有邮件')}
      <br />
      {tr('下拉或点「同步」让当前手机收取邮件。')}
    </>
  )
  return <EmptyState scene="message" text={text} />
}

function MailRow({ message, onOpen }: { message: MailMessageSummary; onOpen: Props['onOpen'] }) {
  const tr = useTr()
  const today = useToday()
  // sentAt may be missing, and the row then shows internalDate. An empty subject gets a
  // placeholder, while an empty snippet leaves its line out.
  const { from, internalDate, sentAt, snippet, subject, unread } = message
  return (
    <button
      type="button"
      className={styles.mail}
      data-unread={unread || undefined}
      onClick={() => onOpen(message)}
    >
      <span className={styles.head}>
        {unread && <i role="img" aria-label={tr('未读')} />}
        <span className={styles.sender}>{mailSenderName(from)}</span>
        <time className={styles.time}>{formatMailTime(sentAt ?? internalDate, today)}</time>
      </span>
      <span className={styles.subject}>{subject || tr('(无主题)')}</span>
      {snippet && <span className={styles.snippet}>{snippet}</span>}
    </button>
  )
}

/** Leads to older mail, on the phone or at the server. */
function More({ folder }: { folder: OpenFolder }) {
  const tr = useTr()
  const { cursor, isLoadingMore, isSyncing } = useStore(folder)
  // Without a cursor there is nothing older to ask for, so no button is shown.
  if (!cursor) return null
  // A sync blocks the button only when the next mails would come from the server. With isSyncing
  // true, the cursor 'remote' disables it and any other leaves it usable, unless a load is already
  // under way.
  const isTaken = isLoadingMore || (isSyncing && cursor === 'remote')
  return (
    <Button kind="text" disabled={isTaken} onClick={() => void folder.loadMore()}>
      {tr(isLoadingMore ? '正在加载…' : '加载更多')}
    </Button>
  )
}
