/*
 * Draws a forwarded chat record as a card that folds. Folded, it previews the first items as
 * single lines; open, it shows them all with sender and time. An item may hold a record itself,
 * which is drawn by the same card, so records nest to any depth. Without a parsed record the raw
 * text takes the place of the items.
 */
import { useState } from 'react'
import { type Locale, useLocale, useTr } from '#i18n/locale.ts'
import { counted } from '#shared/text/translate.ts'
import type { ChatRecord, ChatRecordItem } from '#shared/transcript/forwards/chatRecords.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import styles from './record.module.css'

const previewItems = 3

interface Props {
  record?: ChatRecord
  /** Shown when the record can't be read. */
  raw: string
}

/** Several chat messages that were sent on as one; the first of them until it is unfolded. */
export function PrivateImRecordCard({ record, raw }: Props) {
  const tr = useTr()
  const [isOpen, setIsOpen] = useState(false)
  const items = record?.items ?? []
  // Of five items, three are shown while folded; the button still counts all five.
  const shown = isOpen ? items : items.slice(0, previewItems)
  return (
    <section className={styles.record}>
      <h3>{record?.title || tr('聊天记录')}</h3>
      {record ? (
        shown.map((item, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the messages of a record stay as they are
          <Item key={index} item={item} isOpen={isOpen} />
        ))
      ) : (
        <p className={styles.raw} data-folded={!isOpen || undefined}>
          {raw}
        </p>
      )}
      <button type="button" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        {tr('聊天记录')}
        {record && ` · ${counted(items.length, tr('条'))}`}
        <span className={styles.toggle}>
          {isOpen ? tr('收起') : tr('展开')}
          <Icon name={isOpen ? 'chevronDown' : 'chevronRight'} size={14} />
        </span>
      </button>
    </section>
  )
}

function Item({ item: { sender, at, body, record }, isOpen }: { item: ChatRecordItem; isOpen: boolean }) {
  const locale = useLocale()
  // A nested record is only named by its title here. Its card is mounted just while the outer one
  // is open, so folding the outer card forgets what was unfolded inside.
  if (!isOpen) {
    return (
      <p className={styles.line}>
        {sender && `${sender}: `}
        {record?.title ?? body}
      </p>
    )
  }
  return (
    <div className={styles.item}>
      <p className={styles.sender}>{[sender, timeOf(at, locale)].filter(Boolean).join(' · ')}</p>
      {record ? <PrivateImRecordCard record={record} raw={body} /> : <p className={styles.raw}>{body}</p>}
    </div>
  )
}

function timeOf(at: number | undefined, locale: Locale) {
  // No time gives an invalid date and thus an empty string, which the caller filters out along
  // with a missing sender.
  const date = new Date(at ?? Number.NaN)
  return Number.isNaN(date.getTime())
    ? ''
    : date.toLocaleString(locale, { dateStyle: 'short', timeStyle: 'short' })
}
