import { useState } from 'react'
import { backgroundEndNotice } from '#agent/render/message/backgroundEndNotice.ts'
import { machineNote } from '#agent/render/message/machineNote.ts'
import { DividerLine } from '#agent/render/message/Notes.tsx'
import { useTr } from '#i18n/locale.ts'
import type { AudioPart, ImagePart } from '#shared/transcript/sessionMessages.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import type { HostQueueItem, LocalQueueEntry } from '../model.ts'
import { WaitingAction, WaitingBubble } from './WaitingBubble.tsx'
import { WaitingEditor } from './WaitingEditor.tsx'
import { typedText } from './waiting.ts'

interface Props {
  chat: ConversationCoordinator
  /** What waits there, whichever device sent it. */
  onComputer: readonly HostQueueItem[]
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
}

const fromHost = ({ id, text, imageCount, deliveryWorld }: HostQueueItem): Queued => ({
  id,
  text,
  imageCount,
  isHost: true,
  isDelivered: deliveryWorld !== undefined,
})

const fromPhone = ({ id, text, images, audio }: LocalQueueEntry): Queued => ({
  id,
  text,
  imageCount: images.length,
  images,
  audio,
  isHost: false,
})

/** What waits for the end of the present turn, one message of it at a time open for changes. */
export function QueuedMessages({ chat, onComputer }: Props) {
  const [edited, setEdited] = useState<{ id: string; isHost: boolean; draft: string }>()
  const { entries } = useStore(chat.localQueue)
  return [...onComputer.map(fromHost), ...entries.map(fromPhone)].map((message) => {
    const { id, isHost, text, imageCount } = message
    if (edited?.id !== id || edited.isHost !== isHost) {
      const edit = () => setEdited({ id, isHost, draft: typedText(text) })
      return <QueuedMessage key={id} chat={chat} message={message} onEdit={edit} />
    }
    return (
      <WaitingEditor
        key={id}
        text={text}
        draft={edited.draft}
        imageCount={imageCount}
        onDraft={(draft) => setEdited({ ...edited, draft })}
        onCancel={() => setEdited(undefined)}
        onSave={() => {
          setEdited(undefined)
          void chat.saveQueuedEdit(edited)
        }}
      />
    )
  })
}

interface RowProps {
  chat: ConversationCoordinator
  message: Queued
  onEdit: () => void
}

function QueuedMessage({ chat, message, onEdit }: RowProps) {
  const tr = useTr()
  const { isHost, isDelivered, ...content } = message
  const { id, text, audio } = content
  const cancel = () => (isHost ? void chat.cancelHostQueued(id) : chat.cancelLocalQueued(id))
  const promote = () => void (isHost ? chat.promoteHostQueued(id) : chat.runQueuedNow(id))
  if (isDelivered) {
    return <WaitingBubble {...content}>{tr('已送达')}</WaitingBubble>
  }
  const notice = isHost && backgroundEndNotice(text, tr)
  if (notice) {
    return (
      <DividerLine>
        {notice} · {tr('等待告知主 Agent')}
      </DividerLine>
    )
  }
  const isTyped = !audio && !machineNote(text)
  return (
    <WaitingBubble {...content} queued>
      {tr('排队中')}
      {isTyped && <WaitingAction onPress={onEdit}>{tr('编辑')}</WaitingAction>}
      <WaitingAction onPress={cancel}>{tr('取消')}</WaitingAction>
      <WaitingAction title={tr('插队:停止当前运行,这条立即上屏')} onPress={promote}>
        {tr('停止并优先处理')}
      </WaitingAction>
    </WaitingBubble>
  )
}
