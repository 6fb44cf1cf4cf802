/*
 * Draws the card where a message is written, along with notes above the field, the tab bar below
 * it and a footer that tells whether a reply is being written. The text and pictures live in a
 * draft store that the chat store holds, so the code subscribes to the chat first and then to the
 * draft it names. Pictures come by drop, from the field or from the album, and all end up with the
 * chat. Sending goes through one function for both the button and the field.
 */
import { type ReactNode, useContext, useRef, useSyncExternalStore } from 'react'
import { Dock, DockCard } from '#agent/chat/dock/Dock.tsx'
import { DockFooter } from '#agent/chat/dock/DockFooter.tsx'
import { DockNote } from '#agent/chat/dock/DockNote.tsx'
import { draftWarning } from '#agent/chat/dock/draftWarning.ts'
import { PictureMessageField } from '#agent/chat/dock/PictureMessageField.tsx'
import { type ComposerDraft, isEmptyDraft } from '#agent/chat/sending/ComposerDraft.ts'
import { isImageFile } from '#composer/attachments/takeFiles.ts'
import { useFileDrop } from '#composer/attachments/useFileDrop.ts'
import { ComposerCard, ComposerSendButton, ComposerStopButton } from '#composer/ComposerCard.tsx'
import type { ComposerField } from '#composer/composerText.ts'
import { useTr } from '#i18n/locale.ts'
import { getKeyboardState, subscribeKeyboardState } from '#ui/keyboard.ts'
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
  // Only the active pane with a tab bar under its composer asks for the underlay.
  const underlay = useComposerUnderlay(Boolean(bottom) && shown)
  // The snapshot is just the open flag, so changes of the keyboard that leave it as it is cause no
  // new drawing.
  const isKeyboardUp = useSyncExternalStore(subscribeKeyboardState, () => getKeyboardState().open)
  const isRunning = useStore(chat, ({ isRunning }) => isRunning)
  const notice = useStore(chat, ({ notice }) => notice)
  const composer = useStore(chat, ({ composer }) => composer)
  // Subscribes to the draft itself. If the chat puts another draft in its place, the warning is
  // read from that one.
  const warning = useStore(composer, draftWarning)
  const dock = useRef<HTMLDivElement>(null)
  // Files that aren't images are dropped without a word. If none is left, the chat still gets an
  // empty list.
  const addImages = (files: readonly File[]) => void chat.pasteTopChatImages(files.filter(isImageFile))
  useFileDrop({ dock, conversation: '.agent-chat', disabled: false, onFiles: addImages })

  // The card is joined when something touches it above or below. With tabs, no notes and the
  // keyboard up it is false; one notice makes it true whatever the keyboard does.
  const isJoined = Boolean(notice || warning) || (Boolean(bottom) && !isKeyboardUp)
  return (
    <Dock ref={dock}>
      <DockCard joined={isJoined}>
        {notice && <DockNote>{notice}</DockNote>}
        {warning && <DockNote alarming>{tr(warning)}</DockNote>}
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
  const isEmpty = useStore(composer, isEmptyDraft)
  const isRunning = useStore(chat, ({ isRunning }) => isRunning)
  const field = useRef<ComposerField>(null)
  // Looks at the draft as it is now and not at isEmpty from the last drawing. The check is needed
  // here as well because the field's onSend doesn't pass through the disabled button.
  const send = () => {
    if (isEmptyDraft(composer.snapshot())) return
    position.scrollToBottom()
    void chat.sendTopChatMessage()
  }
  // While a reply is being written both buttons are there: one stops the run, the other sends as
  // usual under the label for queueing.
  return (
    <PictureMessageField
      draft={composer}
      field={field}
      placeholder={isRunning ? tr('运行中，可继续输入排队') : tr('输入消息,或说「画一张…」')}
      add={{ icon: 'plus', label: tr('添加图片') }}
      onSend={send}
      onImages={onImages}
      onAlbum={() => void chat.pickTopChatImages()}
    >
      {isRunning && <ComposerStopButton onPress={() => void chat.stopTopChatRun()} />}
      <ComposerSendButton label={isRunning ? tr('加入队列') : undefined} disabled={isEmpty} onPress={send} />
    </PictureMessageField>
  )
}
