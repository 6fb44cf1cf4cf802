/*
 * Builds the line under a message from its sending state, receipt, time and file state. MetaLine
 * first boils the local states of one message or a whole pile down to a single one; while there is
 * one, receipt, time and file state stay away. A failure brings buttons for sending again and
 * deleting, which act through `messaging.sending` and the thread. Receipts differ by chat: a group
 * counts its readers, a direct chat marks only the user's newest message.
 */
import { useTr } from '#i18n/locale.ts'
import { FileStateLine } from '#media/cards/FileStateLine.tsx'
import type { Deck } from '#media/deck/Deck.ts'
import { wrapIndex } from '#media/deck/poses.ts'
import { formatChatTime } from '#shared/im/chatTimes.ts'
import { fileKindOf, type ImFileBody, parseFileBody } from '#shared/im/fileBodies.ts'
import { isMediaExpired } from '#shared/im/mediaExpiry.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { readReceiptCount } from '#shared/im/readReceipts.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useStore } from '#ui/useStore.ts'
import { useToday } from '#ui/useToday.ts'
import { resend } from '../../data/send/submitComposer.ts'
import { baseIdOf } from '../../data/threads/LocalRows.ts'
import { useIm } from '../../Im.ts'
import { useChatKind, useConv, useConversation, useThread, useVisit } from '../ChatContext.ts'
import { SelectionRangeMark } from '../selection/SelectionMarks.tsx'
import styles from './ImMessageRow.module.css'
import { ownEndOf } from './OwnEnd.ts'
import { useFileState } from './useFileState.ts'

/** Pictures in a folded stack, one of which shows. */
interface Pile {
  /**
   * Must hold at least one message, because FailedPile takes the shown one from it without a
   * check.
   */
  stack: readonly ImMessage[]
  /**
   * Tells which picture lies on top; the line only reads and follows it, it never turns the pile.
   */
  deck: Pick<Deck, 'snapshot' | 'subscribe'>
}

interface Props {
  message: ImMessage
  pile: Pile | undefined
  isOwn: boolean
  isSelecting: boolean
}

/** The line under a message: how far it has got, who has read it, and when it came. */
export function MetaLine({ message, pile, isOwn, isSelecting }: Props) {
  const tr = useTr()
  const today = useToday()
  const { at, seq, type } = message
  const states = (pile?.stack ?? [message]).map(({ local }) => local)
  // A failure outweighs everything else in the pile: 'sending', 'failed' and a sent picture
  // together give 'failed', while 'sending' and a sent one give 'sending'. Only when no picture
  // has a local state is this undefined, and then time and receipt appear.
  const local = states.find((state) => state === 'failed') ?? states.find(Boolean)
  // The body is read as a file only once sending is over, so a file on its way shows its sending
  // state and no place or saving progress.
  const file = type === 'file' && !local ? parseFileBody(message.body, tr) : undefined
  return (
    <div className={styles.stamp}>
      {local === 'sending' && tr('发送中…')}
      {local === 'failed' && (pile ? <FailedPile {...pile} /> : <Failed shown={message} stack={[message]} />)}
      {!local && isOwn && <Receipt message={message} isSelecting={isSelecting} />}
      {!local && <time>{formatChatTime(at, !isOwn, today)}</time>}
      {file &&
        (fileKindOf(file) === 'file' ? <FilePlace message={message} file={file} /> : <Saving file={file} />)}
      {!local && isSelecting && <SelectionRangeMark seq={seq} />}
    </div>
  )
}

function FilePlace({ message, file }: { message: ImMessage; file: ImFileBody }) {
  // Following the visit's clock makes the line go away when the file expires, even if the message
  // itself doesn't change.
  const { now } = useStore(useVisit().mediaClock)
  const { pct, state } = useFileState(message, file)
  return isMediaExpired(message, now) ? null : <FileStateLine state={state} pct={pct} />
}

/** How much has come of a picture, a video or a recording that the user keeps on the phone. */
function Saving({ file: { fileId } }: { file: ImFileBody }) {
  const tr = useTr()
  const { transfers } = useIm().messaging.sending
  // Undefined means that no transfer runs for this file, and nothing is drawn. A transfer at 0
  // does show, since the test below is against undefined and not for a truthy value.
  const pct = useStore(transfers, ({ running }) => running.get(fileId)?.pct)
  return (
    pct !== undefined && (
      <span role="status">
        {tr('保存中')} <span aria-live="off">{pct}%</span>
      </span>
    )
  )
}

function FailedPile({ deck, stack }: Pile) {
  // The deck's own `top` is no index into the stack until wrapIndex has brought it into the
  // stack's length. Following it keeps the delete button on the picture that shows after a swipe.
  const top = useStore(deck, ({ top }) => wrapIndex(top, stack.length))
  return <Failed shown={stack[top]!} stack={stack} />
}

/** Those that have failed are sent again together; only what shows is deleted. */
function Failed({ shown, stack }: { shown: ImMessage; stack: readonly ImMessage[] }) {
  const tr = useTr()
  const { messaging } = useIm()
  const visit = useVisit()
  const conv = useConv()
  const confirm = useConfirm()
  /** To an AI the text and all files go together, and so they are deleted. */
  const discard = async () => {
    const baseId = baseIdOf(shown.id)
    // Parts of one sending have ids with the same base. Those without a local state are already
    // sent and don't count, as discarding concerns only local rows.
    const isPart = ({ id, local }: ImMessage) => local !== undefined && baseIdOf(id) === baseId
    // A text with two files that all failed gives three parts, so the user is asked first. A
    // single part goes without a question, for nothing else is lost with it.
    const isWhole = visit.thread.snapshot().rows.filter(isPart).length === 1
    const question = {
      message: tr('这条消息的文字和附件会一起删除。'),
      confirmText: tr('删除'),
      danger: true,
    }
    if (isWhole || (await confirm(question))) await messaging.sending.discardLocalMessage(conv, shown)
  }
  return (
    <>
      {shown.type === 'file' && shown.error && <span className={styles.error}>{shown.error}</span>}
      <button
        type="button"
        className={styles.failed}
        data-once
        aria-label={tr('发送失败,点击重发')}
        onClick={() => {
          // A pile may mix sent, waiting and failed pictures, so each is checked; otherwise sent
          // ones would go out twice. The calls start one after another without waiting for an
          // earlier one to finish.
          for (const one of stack) if (one.local === 'failed') void resend(messaging, conv, one, confirm)
        }}
      >
        {tr('失败·点击重发')}
      </button>
      {shown.local && (
        <button
          ref={ignoreEarlyTaps}
          type="button"
          className={styles.act}
          aria-label={tr('删除这条')}
          onClick={() => void discard()}
        >
          {tr('删除')}
        </button>
      )}
    </>
  )
}

function Receipt({ message, isSelecting }: Pick<Props, 'isSelecting' | 'message'>) {
  const { me } = useIm().messaging.signIn
  const kind = useChatKind()
  const readSeq = useConversation((row) => row?.peerReadSeq)
  // Several rows may ask at once, so they share one store per thread, and each takes from it only
  // whether its own seq is the newest.
  const isNewest = useStore(ownEndOf(useThread(), me), ({ seq }) => seq === message.seq)
  if (kind === 'group') return isSelecting ? null : <Readers message={message} />
  // With peerReadSeq at 41, a newest message with seq 40 or 41 counts as read and one with 42 as
  // delivered. While peerReadSeq is unknown nothing is claimed, and a chat for file transfer has
  // no reader to tell of.
  return isNewest && readSeq !== undefined && kind !== 'fileTransfer' ? (
    <Delivery isRead={readSeq >= message.seq} />
  ) : null
}

function Delivery({ isRead }: { isRead: boolean }) {
  const tr = useTr()
  return <span>{tr(isRead ? '已读' : '已送达')}</span>
}

/** How many in a group have read it; a tap shows who. */
function Readers({ message: { at, seq } }: { message: ImMessage }) {
  const tr = useTr()
  const { messaging } = useIm()
  const { layers } = useVisit()
  const reads = messaging.reads.of(useConv())
  const count = useStore(reads, ({ receipts }) => {
    // The receipts reach only up to `through`. With `through` at 50, message 51 gives undefined
    // and shows '—', where a count would wrongly say that nobody has read it.
    if (!receipts || seq > receipts.through) return undefined
    const { read, total } = readReceiptCount(receipts.members, { at, seq })
    // A string such as '3/8' compares by its content; an object made here would be a new value on
    // each call.
    return `${read}/${total}`
  })
  return (
    <button
      type="button"
      className={styles.readers}
      aria-haspopup="dialog"
      aria-label={count ? undefined : tr('阅读情况')}
      onClick={() => {
        // The layer opens at once and the refresh runs behind it; new receipts arrive through the
        // store.
        layers.show({ kind: 'readers', message: { at, seq } })
        void reads.refreshGroupReads()
      }}
    >
      {count ? `${tr('已读')} ${count}` : '—'}
    </button>
  )
}
