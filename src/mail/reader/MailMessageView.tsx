/*
 * Lays out one mail: subject, people and time, a warning when replies go elsewhere, the body, then
 * the attachments. A body with HTML that isn't empty goes to the frame, any other is shown as
 * plain text. The view keeps no state of its own; which attachment is being fetched comes from the
 * parent, and saving is reported back to it by index.
 */
import { DriveFileTile } from '#drive/screen/DriveTile.tsx'
import { MiddleCut } from '#drive/screen/MiddleCut.tsx'
import { useTr } from '#i18n/locale.ts'
import { attachmentSizeText } from '#shared/text/sizes.ts'
import { textPieces } from '#shared/text/textPieces.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { mailAddressText, mailPersonName } from '../engine/mailAddressText.ts'
import type { MailAddress, MailAttachment, MailMessage } from '../engine/mailRecords.ts'
import { MailBodyFrame } from './MailBodyFrame.tsx'
import styles from './MailMessageView.module.css'
import { replyToTargets } from './mailTexts.ts'

interface Props {
  message: MailMessage
  /** The attachment that is being fetched. */
  fetching: number | undefined
  /**
   * Receives the attachment's own index, not its position in the list on screen.
   */
  onSave: (index: number) => void
}

/** The head, the body and the attachments of a mail. */
export function MailMessageView({ message, fetching, onSave }: Props) {
  const tr = useTr()
  const { attachments, cc, date, from, html, subject, text, to } = message
  // Addresses a reply would go to that differ from the sender; an empty list leaves the warning
  // out.
  const elsewhere = replyToTargets(message)
  return (
    <article className={styles.message}>
      <h2 className={styles.subject}>{subject || tr('(无主题)')}</h2>
      <dl className={styles.facts}>
        <dt>{tr('发件人')}</dt>
        <dd className={styles.senders}>
          {from.slice(0, mostSenders).map((sender) => (
            <Sender key={sender.address} sender={sender} />
          ))}
          {from.length === 0 && '—'}
        </dd>
        <Fact name={tr('收件人')} value={people(to)} />
        {cc.length > 0 && <Fact name={tr('抄送')} value={people(cc)} />}
        <Fact name={tr('时间')} value={date ? new Date(date).toLocaleString('zh-CN') : '—'} />
      </dl>
      {elsewhere.length > 0 && (
        <Notice tone="warning">
          <span className={styles.warning}>
            {tr('注意:回复会发给')} {elsewhere.join(', ')} {tr('(与发件人不同)')}
          </span>
        </Notice>
      )}
      {html?.html ? <MailBodyFrame body={html} /> : <pre className={styles.text}>{textPieces(text)}</pre>}
      {attachments.length > 0 && (
        <section>
          <h3 className={styles.head}>
            {tr('附件')} ({attachments.length})
          </h3>
          <div className={styles.files}>
            {attachments.map((attachment) => (
              <Attachment
                key={`${attachment.index} ${attachment.filename}`}
                attachment={attachment}
                fetching={fetching}
                onSave={onSave}
              />
            ))}
          </div>
        </section>
      )}
    </article>
  )
}

/**
 * Bounds the lines of the head, however many senders a mail claims: of 12, the first 10 are drawn.
 * Recipients aren't cut. It may stand below its use because it is read at rendering, when the
 * module has already run.
 */
const mostSenders = 10

/** Anybody can call themselves anything: the address tells who it is, and is always in sight. */
function Sender({ sender }: { sender: MailAddress }) {
  // An empty name leaves the address alone. The name stands in a bdi element, so that
  // right-to-left letters in it can't change the order in which the address beside it is shown.
  const name = mailPersonName(sender)
  return (
    <div>
      {name && <bdi className={styles.name}>{name}</bdi>}
      {sender.address}
    </div>
  )
}

/**
 * An empty list joins to an empty string, which the dash then replaces.
 */
const people = (addresses: readonly MailAddress[]) => addresses.map(mailAddressText).join(', ') || '—'

/**
 * A fragment and not an element of its own, so that both parts stay direct children of the dl.
 */
const Fact = ({ name, value }: { name: string; value: string }) => (
  <>
    <dt>{name}</dt>
    <dd>{value}</dd>
  </>
)

interface AttachmentProps extends Pick<Props, 'fetching' | 'onSave'> {
  attachment: MailAttachment
}

/**
 * One row for a file. While a fetch runs, the buttons of all rows are disabled, so a second one
 * can't be started from here. The label with the file's name tells the buttons apart for screen
 * readers; it is dropped during the fetch, so that the visible progress text is read out instead.
 */
function Attachment({ attachment: { filename: name, index, size }, fetching, onSave }: AttachmentProps) {
  const tr = useTr()
  // Indexes may be 0, so fetching is compared with the index here and with undefined below, never
  // tested for truth. With fetching = 0, the row of index 0 shows the progress text and the others
  // keep theirs.
  const isFetched = fetching === index
  return (
    <Row
      leading={<DriveFileTile name={name} />}
      title={<MiddleCut name={name} />}
      note={attachmentSizeText(size)}
      action={
        <span className={styles.save}>
          <Button
            size="small"
            disabled={fetching !== undefined}
            aria-label={isFetched ? undefined : `${tr('保存')} ${name}`}
            onClick={() => onSave(index)}
          >
            {tr(isFetched ? '读取中…' : '保存')}
          </Button>
        </span>
      }
    />
  )
}
