import type { ReactElement } from 'react'
import { backgroundEndNotice } from '#agent/render/message/backgroundEndNotice.ts'
import { machineCard } from '#agent/render/message/cardOfTurn.ts'
import { DividerLine } from '#agent/render/message/Notes.tsx'
import type { MessageEdit } from '#agent/render/message/own/messageEdits.ts'
import { editableText, resentText } from '#agent/render/message/own/resentText.ts'
import { useTr } from '#i18n/locale.ts'
import { markHopLimitExceeded, parseInboundEnvelope } from '#shared/transcript/envelopes/envelopes.ts'
import type { AudioPart, ImagePart } from '#shared/transcript/sessionMessages.ts'
import { tellNews } from '#ui/tellNews.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import type { HostQueueItem, LocalQueueEntry, PendingUserMessage } from '../model.ts'
import { WaitingAction, WaitingBubble } from './WaitingBubble.tsx'
import { WaitingEditor } from './WaitingEditor.tsx'

interface Props {
  chat: ConversationCoordinator
  /** What waits there, whichever device sent it. */
  onComputer: readonly (HostQueueItem & { isDelivered: boolean })[]
  /** What is on its way there, or back to this phone while it is being rewritten. */
  leaving: readonly PendingUserMessage[]
  leavingRow: (message: PendingUserMessage) => ReactElement
  /** What this phone sent, and so has the pictures of. */
  sent: readonly PendingUserMessage[]
}

/** A message that waits for its turn, on the computer or on this phone. */
interface Queued {
  id: string
  text: string
  imageCount: number
  images?: readonly ImagePart[]
  audio?: AudioPart
  isHost: boolean
  isDelivered?: boolean
  /** Somebody else wrote it. */
  isOthers?: boolean
  /** It was taken back: only the user sends it. */
  isAside?: boolean
  /** So many of its pictures are gone: it leaves only when the user says so. */
  lost?: number
}

const fromPhone = (message: LocalQueueEntry | PendingUserMessage): Queued => {
  const { id, text, images = [], imageRefs, audio } = message
  const imageCount = images.length || imageRefs?.length || 0
  const { lost, isAside }: Partial<LocalQueueEntry> = message
  return { id, text, imageCount, images, audio, isHost: false, lost, isAside }
}

/** What waits for the end of the present turn. */
export function QueuedMessages({ chat, onComputer, leaving, leavingRow, sent }: Props) {
  const { entries } = useStore(chat.localQueue)
  const { drafts } = useStore(chat.edits)
  const fromHost = (item: Props['onComputer'][number]): Queued => {
    const { id, text, imageCount, isDelivered, bgTaskId, groupTaskId } = item
    const { images, audio } = sent.find((message) => message.id === id) ?? {}
    const isOthers = Boolean(bgTaskId || groupTaskId)
    return { id, text, imageCount, images, audio, isDelivered, isOthers, isHost: true }
  }
  const row = (message: Queued) => {
    const edit = message.isDelivered ? undefined : drafts.get(message.id)
    return edit && edit.state !== 'saved' ? (
      <EditedMessage key={message.id} chat={chat} message={message} edit={edit} />
    ) : (
      <QueuedMessage key={message.id} chat={chat} message={message} edit={edit} />
    )
  }
  // In one list, for an editor stays open while its message comes back to this phone.
  return [
    ...onComputer.map(fromHost).map(row),
    ...leaving.map((message) => (drafts.has(message.id) ? row(fromPhone(message)) : leavingRow(message))),
    ...entries.map(fromPhone).map(row),
  ]
}

interface RowProps {
  chat: ConversationCoordinator
  message: Queued
}

/** As long as it is open, the message stays where it is. */
const EditedMessage = ({ chat, message, edit }: RowProps & { edit: MessageEdit }) => (
  <WaitingEditor
    text={message.text}
    draft={edit.text}
    imageCount={message.imageCount}
    onDraft={(text) => chat.edits.keep(message.id, { text, saved: edit.saved })}
    onCancel={() => chat.cancelQueuedEdit(message.id)}
    onSave={() => void chat.saveQueuedEdit(message.id)}
  />
)

/** While its edit is being stored it shows the new words, and can only be written anew: that may take a whole turn. */
function QueuedMessage({ chat, message, edit }: RowProps & { edit?: MessageEdit }) {
  const tr = useTr()
  const running = useStore(chat.run, ({ running }) => running)
  const { isHost, isDelivered, isOthers, isAside, lost, ...content } = message
  const { id, text, imageCount, audio } = content
  if (isDelivered) return <WaitingBubble {...content}>{tr('已送达')}</WaitingBubble>
  if (edit) {
    return (
      <WaitingBubble {...content} text={resentText(text, edit.text, false)} queued>
        {tr('排队中')}
        <WaitingAction onPress={() => chat.edits.keep(id, { text: edit.text, saved: edit.text })}>
          {tr('编辑')}
        </WaitingAction>
      </WaitingBubble>
    )
  }
  const cancel = () => (isHost ? void chat.cancelHostQueued(id) : chat.cancelLocalQueued(id))
  const promote = () => void (isHost ? chat.promoteHostQueued(id) : chat.runQueuedNow(id))
  const notice = isHost && backgroundEndNotice(text, tr)
  if (notice) {
    return (
      <DividerLine>
        {notice} · {tr('等待告知主 Agent')}
      </DividerLine>
    )
  }
  const isTyped = !audio && !isOthers && !machineCard(text, id)
  const typed = isTyped ? editableText(text, false, id) : undefined
  const rewrite = (text: string) => {
    chat.edits.keep(id, { text })
    if (isHost) void chat.keepQueuedHere(id)
  }
  const isEmptied = lost && !text && imageCount === 0
  const envelope = isHost ? parseInboundEnvelope(text) : undefined
  return (
    <WaitingBubble {...content} imageCount={imageCount || lost} queued>
      {lost || isAside ? (
        <span ref={tellNews}>{tr(lost ? '图片没有保存下来' : '未发送')}</span>
      ) : (
        tr('排队中')
      )}
      {typed !== undefined && <WaitingAction onPress={() => rewrite(typed)}>{tr('编辑')}</WaitingAction>}
      <WaitingAction onPress={cancel}>{tr('取消')}</WaitingAction>
      {isEmptied ? null : envelope && markHopLimitExceeded(envelope) ? (
        <WaitingAction title={tr('继续处理:解开按住,这条现在上屏,同事立即读')} onPress={promote}>
          {tr('继续处理')}
        </WaitingAction>
      ) : running ? (
        <WaitingAction title={tr('插队:停止当前运行,这条立即上屏')} onPress={promote}>
          {tr('停止并优先处理')}
        </WaitingAction>
      ) : (
        <WaitingAction onPress={promote}>{tr('现在发送')}</WaitingAction>
      )}
    </WaitingBubble>
  )
}
