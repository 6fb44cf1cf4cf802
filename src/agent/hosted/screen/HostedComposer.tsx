import {
  type ClipboardEvent,
  type KeyboardEvent,
  type ReactNode,
  useContext,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { Dock, DockCard } from '#agent/chat/dock/Dock.tsx'
import { DockFooter } from '#agent/chat/dock/DockFooter.tsx'
import { DockNote } from '#agent/chat/dock/DockNote.tsx'
import { draftTile } from '#agent/chat/dock/draftTiles.ts'
import type { ComposerDraft } from '#agent/chat/sending/ComposerDraft.ts'
import { AutoGrowField } from '#composer/AutoGrowField.tsx'
import { AttachmentShelf } from '#composer/attachments/AttachmentShelf.tsx'
import type { AttachmentTileItem } from '#composer/attachments/attachmentTiles.ts'
import { ImageSourceSheet } from '#composer/attachments/ImageSourceSheet.tsx'
import { isImageFile } from '#composer/attachments/takeFiles.ts'
import { useFileDrop } from '#composer/attachments/useFileDrop.ts'
import { ComposerCard, ComposerRow, ComposerSendButton, ComposerStopButton } from '#composer/ComposerCard.tsx'
import { ComposerEditor } from '#composer/ComposerEditor.tsx'
import { type ComposerField, getComposerText } from '#composer/composerText.ts'
import { preventButtonFocusSteal } from '#composer/preventButtonFocusSteal.ts'
import { isSendKey, useEnterSends } from '#composer/sendMode.ts'
import { useComposition } from '#composer/useComposition.ts'
import { useLineBreak } from '#composer/useLineBreak.ts'
import { useTr } from '#i18n/locale.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { getKeyboardState, subscribeKeyboardState } from '#ui/keyboard.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { useComposerUnderlay } from '#ui/thread/composerUnderlay.ts'
import type { ThreadPosition } from '#ui/thread/ThreadPosition.ts'
import { useStore } from '#ui/useStore.ts'
import type { HostedChat } from '../HostedChat.ts'

interface Props {
  chat: HostedChat
  position: ThreadPosition
  /** The tab bar, while it belongs under the composer. */
  bottom: ReactNode
}

/** Where messages are written, with the tabs on the same card. */
export function HostedComposer({ chat, position, bottom }: Props) {
  const tr = useTr()
  const shown = useContext(PaneActiveContext)
  const underlay = useComposerUnderlay(Boolean(bottom) && shown)
  const isKeyboardUp = useSyncExternalStore(subscribeKeyboardState, () => getKeyboardState().open)
  const isRunning = useStore(chat, ({ isRunning }) => isRunning)
  const notice = useStore(chat, ({ notice }) => notice)
  const composer = useStore(chat, ({ composer }) => composer)
  const { areImagesUnsafe, isUnsafe } = useStore(composer)
  const dock = useRef<HTMLDivElement>(null)
  const addImages = (files: readonly File[]) => void chat.pasteTopChatImages(files.filter(isImageFile))
  useFileDrop({ dock, conversation: '.agent-chat', disabled: false, onFiles: addImages })

  const warning =
    (isUnsafe && tr('手机存不下这份草稿，离开对话前请先发送')) ||
    (areImagesUnsafe && tr('图片草稿超过本地保存预算，离开对话前请先发送'))
  const isJoined = Boolean(notice || warning) || (Boolean(bottom) && !isKeyboardUp)
  return (
    <Dock ref={dock}>
      <DockCard joined={isJoined}>
        {notice && <DockNote>{notice}</DockNote>}
        {warning && <DockNote alarming>{warning}</DockNote>}
        <ComposerCard cardRef={underlay} joined={isJoined}>
          <Draft chat={chat} composer={composer} position={position} onImages={addImages} />
        </ComposerCard>
        {bottom}
      </DockCard>
      {shown && <DockFooter isWorking={isRunning}>{isRunning ? tr('正在工作') : tr('随时提问')}</DockFooter>}
    </Dock>
  )
}

interface DraftProps extends Pick<Props, 'chat' | 'position'> {
  composer: ComposerDraft
  onImages: (files: readonly File[]) => void
}

function Draft({ chat, composer, position, onImages }: DraftProps) {
  const tr = useTr()
  const { text, attachments } = useStore(composer)
  const isRunning = useStore(chat, ({ isRunning }) => isRunning)
  const field = useRef<ComposerField>(null)
  const enterSends = useEnterSends()
  const composition = useComposition()
  const [isAdding, setIsAdding] = useState(false)

  const hasContent = !isBlank(text) || attachments.length > 0
  const send = () => {
    if (!hasContent) return
    position.scrollToBottom()
    void chat.sendTopChatMessage()
  }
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
  const add = () => setIsAdding(true)
  const remove = (gone: readonly AttachmentTileItem[]) => {
    const keys = gone.map(({ key }) => key)
    composer.detach(
      attachments.filter((item) => keys.includes(draftTile(item).key)).map(({ image }) => image),
    )
  }
  const tiles = attachments.map(draftTile)
  return (
    <>
      <AttachmentShelf
        items={tiles}
        onRemove={(tile) => remove([tile])}
        onClear={() => remove(tiles)}
        onAdd={add}
      />
      <ComposerRow>
        <IconButton
          icon="plus"
          size={22}
          label={tr('添加图片')}
          aria-haspopup="dialog"
          onMouseDown={preventButtonFocusSteal}
          onClick={add}
        />
        <AutoGrowField value={text} textareaRef={field}>
          <ComposerEditor
            inputRef={field}
            value={text}
            placeholder={isRunning ? tr('运行中，可继续输入排队') : tr('输入消息,或说「画一张…」')}
            attached={attachments.length > 0}
            enterKeyHint={enterSends ? 'send' : 'enter'}
            onDraft={(element) => composer.write(getComposerText(element))}
            onKeyDown={pressed}
            onPaste={pasted}
            {...composition.handlers}
          />
        </AutoGrowField>
        {isRunning && <ComposerStopButton onPress={() => void chat.stopTopChatRun()} />}
        <ComposerSendButton
          label={isRunning ? tr('加入队列') : undefined}
          disabled={!hasContent}
          onPress={send}
        />
      </ComposerRow>
      {isAdding && (
        <ImageSourceSheet
          onPhoto={onImages}
          onAlbum={() => void chat.pickTopChatImages()}
          close={() => setIsAdding(false)}
        />
      )}
    </>
  )
}
