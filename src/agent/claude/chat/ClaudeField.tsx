import { type ClipboardEvent, type KeyboardEvent, type RefObject, useState } from 'react'
import { draftTile } from '#agent/chat/dock/draftTiles.ts'
import { AutoGrowField } from '#composer/AutoGrowField.tsx'
import { AttachmentShelf } from '#composer/attachments/AttachmentShelf.tsx'
import type { AttachmentTileItem } from '#composer/attachments/attachmentTiles.ts'
import { ImageSourceSheet } from '#composer/attachments/ImageSourceSheet.tsx'
import { isImageFile } from '#composer/attachments/takeFiles.ts'
import { ComposerRow, ComposerSendButton, ComposerStopButton } from '#composer/ComposerCard.tsx'
import { ComposerEditor } from '#composer/ComposerEditor.tsx'
import { type ComposerField, getComposerText } from '#composer/composerText.ts'
import { preventButtonFocusSteal } from '#composer/preventButtonFocusSteal.ts'
import { isSendKey, useEnterSends } from '#composer/sendMode.ts'
import { useComposition } from '#composer/useComposition.ts'
import { useLineBreak } from '#composer/useLineBreak.ts'
import { useTr } from '#i18n/locale.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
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
  const { text, attachments } = useStore(draft)
  const isNew = useStore(chat, ({ id }) => id === undefined)
  const running = useStore(chat.run, ({ running }) => running)
  const enterSends = useEnterSends()
  const composition = useComposition()
  const [isAdding, setIsAdding] = useState(false)
  const hasContent = !isBlank(text) || attachments.length > 0
  const isFull = attachments.length >= claudeMaxImagesPerSend
  const send = () => void chat.send()

  useLineBreak(field, true, () => {
    if (enterSends) send()
    return enterSends
  })
  const pressed = (event: KeyboardEvent) => {
    if (!isSendKey(enterSends, event.nativeEvent, composition.takes(event))) return
    event.preventDefault()
    send()
  }
  const pasted = (event: ClipboardEvent) => {
    const files = [...event.clipboardData.files].filter(isImageFile)
    if (!files.length) return
    event.preventDefault()
    onImages(files)
  }
  const remove = (gone: readonly AttachmentTileItem[]) => {
    const keys = gone.map(({ key }) => key)
    draft.detach(attachments.filter((item) => keys.includes(draftTile(item).key)).map(({ image }) => image))
  }
  const tiles = attachments.map(draftTile)
  const usual = isNew ? '开始一个 Claude Desktop 对话…' : '继续这个 Claude 对话…'
  return (
    <>
      <AttachmentShelf
        items={tiles}
        onRemove={(tile) => remove([tile])}
        onClear={() => remove(tiles)}
        onAdd={() => setIsAdding(!isFull)}
      />
      <ComposerRow>
        <IconButton
          icon="camera"
          size={22}
          label={tr('拍照或从相册选图')}
          aria-haspopup="dialog"
          disabled={isFull}
          onMouseDown={preventButtonFocusSteal}
          onClick={() => setIsAdding(true)}
        />
        <AutoGrowField value={text} textareaRef={field}>
          <ComposerEditor
            inputRef={field}
            value={text}
            placeholder={tr(running ? '排队发送下一条…' : usual)}
            attached={attachments.length > 0}
            enterKeyHint={enterSends ? 'send' : 'enter'}
            onDraft={(element) => draft.write(getComposerText(element))}
            onKeyDown={pressed}
            onPaste={pasted}
            {...composition.handlers}
          />
        </AutoGrowField>
        {running && <ComposerStopButton onPress={chat.run.stop} />}
        {(!running || hasContent) && (
          <ComposerSendButton
            label={running ? tr('排队') : undefined}
            title={running ? tr('排队,等这轮跑完自动发送') : undefined}
            disabled={!hasContent}
            onPress={send}
          />
        )}
      </ComposerRow>
      {isAdding && (
        <ImageSourceSheet
          note={tr('最多 4 张，单张不超过 4MB')}
          onPhoto={onImages}
          onAlbum={onAlbum}
          close={() => setIsAdding(false)}
        />
      )}
    </>
  )
}
