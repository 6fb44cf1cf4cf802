/*
 * Draws one queued message of a hosted chat as a bubble with its actions or, while the chat's
 * store has a draft for its id, as an editor. The row keeps no state of its own: presses and
 * typing go to `chat.rewriting`, and the row changes shape when the draft in the store appears or
 * goes.
 */
import { WaitingAction, WaitingBubble } from '#agent/chat/rows/WaitingBubble.tsx'
import { WaitingEditor } from '#agent/chat/rows/WaitingEditor.tsx'
import { useTr } from '#i18n/locale.ts'
import { useBackHandlerWhen } from '#ui/layers/back.ts'
import { useStore } from '#ui/useStore.ts'
import type { HostedChat } from '../HostedChat.ts'
import { draftFor } from '../HostedChatView.ts'
import type { TopChatQueued } from '../records.ts'

/** A message that goes out after the reply before it. */
export function QueuedRow({ chat, entry }: { chat: HostedChat; entry: TopChatQueued }) {
  const tr = useTr()
  const { rewriting } = chat
  const { id, text, imageCount } = entry
  // Compared with undefined below, not by truthiness, so a draft emptied to '' keeps the editor
  // open.
  const draft = useStore(chat, ({ queuedEdits }) => draftFor(queuedEdits, id))
  // Stands before the early return because hooks must run on each render; the condition goes in as
  // an argument instead.
  useBackHandlerWhen(draft !== undefined, () => {
    rewriting.closeQueuedEdit(id)
    return true
  })
  if (draft !== undefined) {
    return (
      <WaitingEditor
        text={text}
        draft={draft}
        imageCount={imageCount}
        onDraft={(draft) => rewriting.writeQueuedEdit(id, draft)}
        onSave={() => void rewriting.saveTopChatQueuedEdit(id)}
        onCancel={() => rewriting.closeQueuedEdit(id)}
      />
    )
  }
  return (
    <WaitingBubble id={id} text={text} imageCount={imageCount} queued>
      {tr('排队中')}
      <WaitingAction onPress={() => rewriting.editQueued(entry)}>{tr('编辑')}</WaitingAction>
      <WaitingAction onPress={() => void rewriting.cancelQueued(id)}>{tr('取消')}</WaitingAction>
      <WaitingAction
        title={tr('插队:停止当前运行,这条立即上屏')}
        onPress={() => void rewriting.jumpQueue(id)}
      >
        {tr('插队')}
      </WaitingAction>
    </WaitingBubble>
  )
}
