/*
 * Fills the action sheet for one pressed message. `actionsFor` settles once which actions are
 * offered, `MessageActs` carries them out, and `MessageActionSheet` lays them out in tiles, rows
 * and a second page. A chosen action or reaction closes the sheet first and acts afterwards. The
 * sheet also closes by itself when the message's media expire or when the message is withdrawn.
 */
import { useEffect, useState } from 'react'
import { QuoteThumb } from '#composer/quotes/QuoteThumb.tsx'
import { useTr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { formatChatTime } from '#shared/im/chatTimes.ts'
import { isGroupChat } from '#shared/im/conversationIds.ts'
import { parseFileBody } from '#shared/im/fileBodies.ts'
import { hasExpiredMedia, nextMediaExpiry } from '#shared/im/mediaExpiry.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { recordItemPreview } from '#shared/im/previews.ts'
import { quoteMediaOf } from '#shared/im/quoteMedia.ts'
import { mediaPreviewShape } from '#shared/media/mediaPreviewShape.ts'
import { attachmentSizeText } from '#shared/text/sizes.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { useStore } from '#ui/useStore.ts'
import { useToday } from '#ui/useToday.ts'
import { quickReactions } from '../../data/live/Reactions.ts'
import { useIm } from '../../Im.ts'
import { useThread, useVisit } from '../ChatContext.ts'
import type { LayerProps } from '../layers/ChatLayersHost.tsx'
import { useWriterName } from '../rows/useWriterName.ts'
import styles from './MessageActionSheet.module.css'
import { MessageActionSheet } from './MessageActionSheet.tsx'
import { MessageActs } from './MessageActs.ts'
import { actionsFor, type OfferedAction } from './messageActions.ts'
import { wordsOf } from './messageWords.ts'

/**
 * The longest delay in milliseconds that a browser timer takes, about 24.8 days; a longer one
 * overflows and fires at once.
 */
const longestTimer = 2 ** 31 - 1

/** The sheet that a long press on a message opens. */
export function MessageActions({ layer: { beside, link, message, words }, onClose }: LayerProps<'actions'>) {
  const tr = useTr()
  const im = useIm()
  const visit = useVisit()
  // Made once for each mounted sheet, so the actions keep the message, words and link they began
  // with even if the props change later.
  const [acts] = useState(() => new MessageActs(im, visit, message, words, link))
  // What was offered stays so under the finger; whether it is still allowed, the relay decides.
  const [offered] = useState(() =>
    actionsFor({
      message,
      conv: visit.conv,
      me: im.messaging.signIn.me,
      now: systemClock.now(),
      sentAt: im.messaging.outbox.sentAt(message.id),
      isGroup: isGroupChat(visit.conv),
      hasWords: words !== undefined,
      hasLink: link !== undefined,
    }),
  )
  // Closes the sheet when the media run out, so that no action is offered on a file that has gone.
  // An expiry 40 days ahead is cut to the longest timer. What `after` returns becomes the cleanup
  // of the effect, which runs when the message changes or the sheet is unmounted.
  useEffect(() => {
    const expiry = nextMediaExpiry(message)
    if (expiry !== undefined)
      return systemClock.after(Math.min(longestTimer, expiry - systemClock.now()), onClose)
  }, [message])
  // Looks the message up in the thread again, because the `message` of the layer is the one from
  // the moment of the press. A message the thread doesn't find doesn't count as withdrawn.
  const isWithdrawn = useStore(useThread(), () => visit.thread.find(message.seq)?.type === 'revoked')
  useEffect(() => {
    if (isWithdrawn) onClose()
  }, [isWithdrawn])

  // Closing comes first because several actions open a layer of their own. The action therefore
  // runs without this sheet and mustn't rely on its state. `action.run` is the name of a member of
  // `MessageActs`, so renaming one there has to be matched in what `actionsFor` returns.
  const run = (action: OfferedAction) => {
    onClose()
    void acts[action.run]()
  }
  // Used for the second, further and managing actions. The key is the name of the member to run,
  // so one list can't hold the same action twice.
  const rowOf = (action: OfferedAction) => (
    <button
      key={action.run}
      type="button"
      className={styles.row}
      data-danger={action.danger || undefined}
      data-once
      onClick={() => run(action)}
    >
      <Icon name={action.icon} size={18} full />
      <span className={styles.label}>{tr(action.label)}</span>
    </button>
  )
  return (
    <MessageActionSheet
      beside={beside}
      onClose={onClose}
      context={<PressedMessage message={message} />}
      reactions={
        <div className={styles.reactions}>
          {quickReactions.map((emoji) => (
            <button
              key={emoji}
              type="button"
              data-once
              aria-label={`${tr('回应')} ${emoji}`}
              onClick={() => {
                onClose()
                acts.react(emoji)
              }}
            >
              {emoji}
            </button>
          ))}
        </div>
      }
      primary={offered.first.map((action) => (
        <button key={action.run} type="button" className={styles.tile} onClick={() => run(action)}>
          <Icon name={action.icon} size={22} full />
          {tr(action.label)}
        </button>
      ))}
      secondary={offered.second.map(rowOf)}
    >
      {offered.more.map(rowOf)}
      <div className={styles.managing}>{offered.managing.map(rowOf)}</div>
    </MessageActionSheet>
  )
}

/** Shows which message is meant. */
function PressedMessage({ message }: { message: ImMessage }) {
  const tr = useTr()
  const { ctl } = useIm()
  const today = useToday()
  const name = useWriterName(message)
  const { at, body, type } = message
  const isExpired = hasExpiredMedia(message)
  // The body is parsed only while the file still exists. An expired one thus has neither thumbnail
  // nor size, and the line below says that it has expired.
  const file = type === 'file' && !isExpired ? parseFileBody(body, tr) : undefined
  const card = file && mediaPreviewShape(quoteMediaOf(file))
  // Stands in when there is no file name to show, which includes a file whose body can't be
  // parsed.
  const words = type === 'code' ? wordsOf(message) : recordItemPreview(message, tr)
  return (
    <div className={styles.context}>
      <span className={styles.meta}>
        <b>{name}</b>
        {formatChatTime(at, false, today)}
      </span>
      {card && <QuoteThumb ctl={ctl} card={card} />}
      <span className={styles.words}>{isExpired ? tr('文件已过期') : (file?.name ?? words)}</span>
      {file && <span className={styles.size}>{attachmentSizeText(file.size)}</span>}
    </div>
  )
}
