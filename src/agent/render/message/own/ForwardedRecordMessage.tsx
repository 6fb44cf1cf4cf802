/*
 * Draws a parsed private chat message as separate messages at the user's side: its items first,
 * then its notes, then one stack with files and videos. An item is a bubble of words, or a record
 * card with its quote in a bubble above. The receipt comes from the context and is shown once, at
 * the end.
 */
import { type ReactNode, useContext } from 'react'
import { AttachmentCardStack } from '#agent/render/attachments/AttachmentCardStack.tsx'
import { ChatCtlContext, ReceiptStateContext } from '#agent/render/contexts.ts'
import { PrivateQuoteBar } from '#composer/quotes/PrivateQuoteBar.tsx'
import { useTr } from '#i18n/locale.ts'
import { chatPicture } from '#media/cards/chatPictures.ts'
import type { PrivateMessage as Message } from '#shared/transcript/envelopes/privateChat.ts'
import type { ChatQuote, ChatRecordItem } from '#shared/transcript/forwards/chatRecords.ts'
import { imRecordItemText } from '#shared/transcript/readableText.ts'
import { LongText } from '#ui/texts/LongText.tsx'
import { MessageReceipt } from '../MessageReceipt.tsx'
import styles from '../message.module.css'
import { PrivateImRecordCard } from '../PrivateImRecordCard.tsx'
import { quotedWords } from '../quoteLine.ts'
import { OwnBubble } from './OwnBubble.tsx'
import { OwnMessage } from './OwnMessage.tsx'

interface Props {
  message: Message
  /** The line under each message, which works on its text. */
  footer?: (text: string) => ReactNode
}

/** What the user wrote to the assistant in a private chat. */
export function ForwardedRecordMessage({ message, footer }: Props) {
  const tr = useTr()
  // Read before the provider below sets the context to undefined, so that what is drawn inside
  // finds no receipt to repeat under each piece.
  const receipt = useContext(ReceiptStateContext)
  const { items, notes, files, videos } = message
  // Notes take the shape of items, so one path draws both. Two items, one of them blank, and one
  // note with words give two messages.
  const said = [...items, ...notes.map(({ text }): ChatRecordItem => ({ body: text }))].filter(isSeen)
  // With nothing said, the footer is still drawn once with an empty text, so a message of files
  // alone has its line too.
  return (
    <ReceiptStateContext value={undefined}>
      <p className={styles.facts}>{tr('来自 IM 私聊')}</p>
      {said.map((item, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a message stay as they are
        <OwnMessage key={index}>
          <PrivateItem item={item} />
          {footer?.(imRecordItemText(item))}
        </OwnMessage>
      ))}
      <AttachmentCardStack entries={[...files, ...videos]} />
      {!said.length && footer?.('')}
      {receipt && (
        <p className={styles.facts}>
          <MessageReceipt state={receipt} />
        </p>
      )}
    </ReceiptStateContext>
  )
}

/**
 * A blank body is enough to be seen if a quote or a record comes with it.
 */
const isSeen = ({ body, quote, record }: ChatRecordItem) => Boolean(body.trim() || quote || record)

/** A record that nobody could read is still one. */
const isRawRecord = (body: string) => body.includes('【转发聊天记录：') && body.includes('【记录结束】')

function PrivateItem({ item: { body, quote, record } }: { item: ChatRecordItem }) {
  const tr = useTr()
  const quoted = quote && <PrivateQuote quote={quote} />
  // Both marks must be there: a text with only the opening one is drawn as plain words. For an
  // unread record the card gets undefined and has just the raw body to go by.
  if (record || isRawRecord(body)) {
    return (
      <>
        {quoted && <OwnBubble>{quoted}</OwnBubble>}
        <PrivateImRecordCard record={record} raw={body} />
      </>
    )
  }
  return (
    <OwnBubble>
      {quoted}
      {body.trim() && (
        <div className={styles.plain} dir="auto">
          <LongText text={body} tr={tr} />
        </div>
      )}
    </OwnBubble>
  )
}

function PrivateQuote({ quote }: { quote: ChatQuote }) {
  const ctl = useContext(ChatCtlContext)
  const { media, text } = quote
  // Without media the quoted text is shortened to one line; with media it is passed on unchanged.
  return (
    <div className={styles.privateQuote}>
      <PrivateQuoteBar
        quote={{ ...quote, text: media ? text : quotedWords(text) }}
        pictureOf={ctl && ((fileId, name) => chatPicture(ctl, fileId, name))}
      />
    </div>
  )
}
