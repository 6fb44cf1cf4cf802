/*
 * Fills the picture message field with the chat's draft, its wording and its buttons. The field
 * and the send button both end in the conversation's `send`; while a turn runs, the wording
 * presents the same press as queueing. Picture handling comes in from the parent.
 */
import type { RefObject } from 'react'
import { PictureMessageField } from '#agent/chat/dock/PictureMessageField.tsx'
import { isEmptyDraft } from '#agent/chat/sending/ComposerDraft.ts'
import { ComposerSendButton, ComposerStopButton } from '#composer/ComposerCard.tsx'
import type { ComposerField } from '#composer/composerText.ts'
import { useTr } from '#i18n/locale.ts'
import { useStore } from '#ui/useStore.ts'
import type { ClaudeConversation } from './ClaudeConversation.ts'
import { claudeMaxImagesPerSend } from './claudeImages.ts'

interface Props {
  chat: ClaudeConversation
  field: RefObject<ComposerField | null>
  onImages: (files: readonly File[]) => void
  onAlbum: () => void
}

/** Where a message to the agent is written. */
export function ClaudeField({ chat, field, onImages, onAlbum }: Props) {
  const tr = useTr()
  const draft = useStore(chat.outbox, ({ draft }) => draft)
  // Subscribes to the draft itself, since typing changes the draft and not the outbox that holds
  // it.
  const isEmpty = useStore(draft, isEmptyDraft)
  const isNew = useStore(chat, ({ id }) => id === undefined)
  // During a turn an empty draft leaves only the stop button, and a filled one adds the send
  // button beside it. At rest the send button stands alone, disabled while the draft is empty.
  const running = useStore(chat.run, ({ running }) => running)
  const usual = isNew ? '开始一个 Claude Desktop 对话…' : '继续这个 Claude 对话…'
  const send = () => void chat.send()
  return (
    <PictureMessageField
      draft={draft}
      field={field}
      placeholder={tr(running ? '排队发送下一条…' : usual)}
      add={{ icon: 'camera', label: tr('拍照或从相册选图') }}
      mostImages={claudeMaxImagesPerSend}
      sourceNote={tr('最多 4 张，单张不超过 4MB')}
      onSend={send}
      onImages={onImages}
      onAlbum={onAlbum}
    >
      {running && <ComposerStopButton onPress={chat.run.stop} />}
      {(!running || !isEmpty) && (
        <ComposerSendButton
          label={running ? tr('排队') : undefined}
          title={running ? tr('排队,等这轮跑完自动发送') : undefined}
          disabled={isEmpty}
          onPress={send}
        />
      )}
    </PictureMessageField>
  )
}
