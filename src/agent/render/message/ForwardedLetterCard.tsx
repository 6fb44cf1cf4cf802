/*
 * Shows what was forwarded under a line that names its origin. A forward with a record lists that
 * record's messages; any other shows its sender and body. Both forms fold long content, and each
 * keeps its own open state, so a card starts folded whenever it is mounted.
 */
import { useState } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { counted, type Translate } from '#shared/text/translate.ts'
import { type Forward, isAttachmentOnlyForward } from '#shared/transcript/forwards/forwards.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import styles from './record.module.css'

const forwardedPreviewLines = 3
const longestBody = 240
const mostLines = 6

/** A chat message, or several of them, that somebody has passed on to the assistant. */
export function ForwardedLetterCard({ letter }: { letter: Forward }) {
  const tr = useTr()
  const { record, originKind, originName, sender } = letter
  const origin = forwardOriginLabel(letter, tr)
  // In a private chat the origin line already names the person, so a sender of the same name isn't
  // repeated.
  const isKnownSender = originKind === 'dm' && sender === originName
  return (
    <section className={styles.record} aria-label={record ? `${origin} · ${record.title}` : origin}>
      <p className={styles.origin}>
        <Icon name="forward" size={14} />
        {origin}
      </p>
      {record ? (
        <RecordLines record={record} />
      ) : (
        <>
          {!isKnownSender && <p className={styles.sender}>{sender}</p>}
          <Body text={isAttachmentOnlyForward(letter) ? '' : letter.body} />
        </>
      )}
    </section>
  )
}

function forwardOriginLabel({ originKind, originName: name, origin }: Forward, tr: Translate) {
  // The kind 'other' has its own wording with the origin in it; the remaining kinds are named as a
  // private chat or a group.
  if (originKind === 'other') return fillPlaceholders(tr('转发自 {origin}'), { origin })
  return fillPlaceholders(tr(originKind === 'dm' ? '转发自 私聊「{name}」' : '转发自 群「{name}」'), { name })
}

function RecordLines({ record: { title, count, items } }: { record: NonNullable<Forward['record']> }) {
  const tr = useTr()
  const [isOpen, setIsOpen] = useState(false)
  // A record is long by its number of messages or by a single one with a line break or over 240
  // characters. Five short messages show three until opened; two with one long text show both,
  // each styled as a line.
  const isLong =
    items.length > forwardedPreviewLines ||
    items.some(({ text }) => text.includes('\n') || text.length > longestBody)
  const shown = isOpen ? items : items.slice(0, forwardedPreviewLines)
  // Uses the record's own count, not the number of items listed here.
  const total = `${tr('聊天记录')} · ${counted(count, tr('条'))}`
  return (
    <>
      <h3>{title}</h3>
      {shown.map(({ who, text }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the messages of a record stay as they are
        <p key={index} className={isLong && !isOpen ? styles.line : styles.raw}>
          {who && `${who}: `}
          {text}
        </p>
      ))}
      {isLong ? (
        <button type="button" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
          {total}
          <span className={styles.toggle}>
            {isOpen ? tr('收起') : tr('展开')}
            <Icon name={isOpen ? 'chevronDown' : 'chevronRight'} size={14} />
          </span>
        </button>
      ) : (
        <p className={styles.total}>{total}</p>
      )}
    </>
  )
}

function Body({ text }: { text: string }) {
  const tr = useTr()
  const [isOpen, setIsOpen] = useState(false)
  // Exactly 240 characters on six lines still count as short; one more of either folds the text.
  // The full text stays in the page, and the data-folded attribute is left off entirely when
  // nothing is folded.
  const isLong = text.length > longestBody || text.split('\n').length > mostLines
  if (!text) return null
  return (
    <>
      <p className={styles.raw} data-folded={(isLong && !isOpen) || undefined}>
        {text}
      </p>
      {isLong && (
        <button type="button" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
          <span className={styles.toggle}>{isOpen ? tr('收起') : tr('展开全文')}</span>
        </button>
      )}
    </>
  )
}
