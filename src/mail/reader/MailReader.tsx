/*
 * Shows one mail from its OpenMail store, with buttons to answer it. Opening the page starts the
 * reading, and the store's changes choose what is drawn: the message as soon as there is one, even
 * while a fresh copy is still read, else the list row with a waiting line, else the error with a
 * button to try again. An error beside a message becomes a notice under it, so a failed refresh or
 * attachment doesn't take the text away. Answers are built from the loaded message and handed up
 * through onAnswer.
 */
import { useEffect } from 'react'
import { downloads } from '#files/phone/Downloads.ts'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { EmptyState } from '#ui/kit/EmptyState.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { useStore } from '#ui/useStore.ts'
import { useToday } from '#ui/useToday.ts'
import { MailPageHeader } from '../compose/MailPageHeader.tsx'
import { type AnswerKind, startReply } from '../compose/startReply.ts'
import type { MailDraftText, MailMessageSummary } from '../engine/mailRecords.ts'
import { MailMessageView } from './MailMessageView.tsx'
import styles from './MailReader.module.css'
import { mailboxLabel } from './mailboxLabel.ts'
import { formatMailTime, mailSenderName } from './mailTexts.ts'
import type { OpenMail } from './OpenMail.ts'

interface Props {
  mail: OpenMail
  /** Its row in the list, to show something at once. */
  row?: MailMessageSummary | undefined
  /**
   * Also what cancelling the wait for the text does.
   */
  onBack: () => void
  /** Begins an answer, which leaves from the account of the mail. */
  onAnswer: (begun: MailDraftText) => void
}

/**
 * Buttons appear in this order. The labels are keys that go through tr when drawn, and "as const"
 * keeps each kind a literal, which answer needs for its AnswerKind.
 */
const answers = [
  { kind: 'reply', icon: 'reply', label: '回复' },
  { kind: 'replyAll', icon: 'replyAll', label: '回复全部' },
  { kind: 'forward', icon: 'forward', label: '转发' },
] as const

/** The page of one mail. */
export function MailReader({ mail, row, onBack, onAnswer }: Props) {
  const tr = useTr()
  const { error, isLoading, message } = useStore(mail)
  // The lookup goes by account, mailbox, uidValidity, uid and index, so an attachment that an
  // earlier page of the same mail began to fetch shows as under way here too.
  const fetching = useStore(downloads, mail.fetching)
  const trouble = useStore(mail.trouble).text
  // open returns its own cleanup, which React runs when the page goes or another mail comes. After
  // that, late answers to the old reading are dropped.
  useEffect(mail.open, [mail])
  const answer = (kind: AnswerKind) => {
    // Without a message there is nothing to quote or address; the buttons are disabled for as
    // long.
    if (message) onAnswer(startReply(message, kind, mail.account.email))
  }
  return (
    <div className={styles.page}>
      <div className={styles.scroll}>
        <MailPageHeader
          title={mailboxLabel(mail.place.mailbox, tr)}
          back={tr('邮箱')}
          returns
          onBack={onBack}
        />
        <div className={styles.content}>
          {message ? (
            <>
              <MailMessageView
                key={JSON.stringify([mail.account.id, message.mailbox, message.uidValidity, message.uid])}
                message={message}
                fetching={fetching}
                onSave={(index) => void mail.saveMailAttachment(index)}
              />
              {(error || trouble) && <Notice tone="danger">{error || trouble}</Notice>}
            </>
          ) : isLoading ? (
            <Waiting row={row} onCancel={onBack} />
          ) : (
            <div role="alert">
              <EmptyState
                scene="message"
                text={`${tr('读不到这封邮件')}\n${error}`}
                action={{ label: tr('重试'), onClick: () => void mail.load() }}
              />
            </div>
          )}
        </div>
      </div>
      <div className={styles.fade} />
      <div className={styles.answers}>
        {answers.map(({ kind, icon, label }) => (
          <button
            key={kind}
            type="button"
            className={styles.answer}
            disabled={!message}
            onClick={() => answer(kind)}
          >
            <Icon name={icon} size={18} full />
            {tr(label)}
          </button>
        ))}
      </div>
    </div>
  )
}

/** What the list knows of the mail, until its text is there. */
function Waiting({ row, onCancel }: { row: MailMessageSummary | undefined; onCancel: () => void }) {
  const tr = useTr()
  // Decides how the time is told: a mail of the same day shows only its clock time, an older one
  // its date.
  const today = useToday()
  return (
    <>
      {row && (
        <div className={styles.preview}>
          <h2 className={styles.subject}>{row.subject || tr('(无主题)')}</h2>
          <p>
            {mailSenderName(row.from)} · {formatMailTime(row.sentAt ?? row.internalDate, today)}
          </p>
          {row.snippet && <p>{row.snippet}</p>}
        </div>
      )}
      <div className={styles.waiting}>
        <span role="status">{tr('正在按需读取正文…')}</span>
        <span className={styles.dots} aria-hidden="true">
          <i />
          <i />
          <i />
        </span>
      </div>
      <Button onClick={onCancel}>{tr('取消读取')}</Button>
    </>
  )
}
