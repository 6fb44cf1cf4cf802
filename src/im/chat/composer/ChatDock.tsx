/*
 * Lays out the bottom of a chat and decides which of its inputs is in use: the text field, the
 * voice bar, the tray for attachments or the sticker drawer. The draft, the field's ref and the
 * conversation come from the chat's context and are shared with the field, the tray and the
 * sheets, while the drawer and the ChatVoice are made here once per mount. The handlers keep tray
 * and drawer from being open together, and they render synchronously where the field must exist
 * before it can take the focus. Sheets and pasted tables open over the chat and write their result
 * back into the same draft.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useFileDrop } from '#composer/attachments/useFileDrop.ts'
import { ComposerCard, ComposerRow, ComposerSendButton } from '#composer/ComposerCard.tsx'
import { writeOn } from '#composer/composerText.ts'
import { useMentions } from '#composer/mentions/useMentions.tsx'
import { preventButtonFocusSteal } from '#composer/preventButtonFocusSteal.ts'
import { useEnterSends } from '#composer/sendMode.ts'
import type { PastedTable } from '#composer/tables/pastedTable.ts'
import { VoiceModeToggle } from '#composer/talk/VoiceModeToggle.tsx'
import { useComposerVoiceMode } from '#composer/talk/voiceMode.ts'
import { PlusButton } from '#composer/tray/PlusButton.tsx'
import { useTr } from '#i18n/locale.ts'
import { voiceDrafts } from '#media/audio/recorder/voiceDrafts.ts'
import { earlierChatRecordingKey, recordingKey } from '#media/audio/recordingKey.ts'
import { systemClock } from '#platform/clock.ts'
import { randomId } from '#platform/randomId.ts'
import { isGroupChat } from '#shared/im/conversationIds.ts'
import { hasTouchKeyboard } from '#ui/keyboard/touchKeyboard.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { onDemand } from '#ui/onDemand.tsx'
import { useComposerUnderlay } from '#ui/thread/composerUnderlay.ts'
import { useStore } from '#ui/useStore.ts'
import { submitComposer } from '../../data/send/submitComposer.ts'
import { useIm } from '../../Im.ts'
import { useComposerDraft, useConv, useConversation, useVisit } from '../ChatContext.ts'
import type { ChatVisit } from '../ChatVisit.ts'
import { directPeer } from '../chatKind.ts'
import styles from './ChatDock.module.css'
import { ChatField } from './ChatField.tsx'
import { ChatTalkField, WaitingRecordings } from './ChatTalkField.tsx'
import { ChatTray, type TraySheet } from './ChatTray.tsx'
import { ChatVoice } from './ChatVoice.ts'
import { ComposerTray } from './ComposerTray.tsx'
import { DraftWarning } from './DraftWarning.tsx'
import { placeDrawer } from './drawer/placeDrawer.ts'
import { StickerDrawer } from './drawer/StickerDrawer.ts'
import { StickerDrawerPane } from './drawer/StickerDrawerPane.tsx'
import { useSkills } from './useSkills.ts'

/**
 * Loaded by a dynamic import, so the code of the sheet isn't part of what the chat needs to start.
 */
const PastedTableSheet = onDemand(
  async () => (await import('#composer/tables/PastedTableSheet.tsx')).PastedTableSheet,
)
const TraySheets = onDemand(async () => (await import('./TraySheets.tsx')).TraySheets)

/**
 * Recordings are filed under the peer of a direct chat, and under the conversation where there is
 * no peer. A direct chat's recordings are thus found again even if its conversation id changes.
 */
const voiceOf = (visit: ChatVisit, peer: string) =>
  new ChatVoice({
    key: recordingKey(visit.messaging.signIn.me, 'im', peer || visit.conv),
    earlierKey: earlierChatRecordingKey(visit.messaging.signIn.me, peer || visit.conv),
    drafts: voiceDrafts,
    newId: randomId,
    // visit.conv is read when a recording is sent, not when the ChatVoice is made.
    send: (recording) => visit.messaging.sending.sendVoiceRecording(visit.conv, recording),
  })

interface Props {
  /** Strips of the page, over everything else in the card. */
  above?: ReactNode
  /** What stands in place of the field, where nothing can be written. */
  children?: ReactNode
}

/** What stands at the bottom of a chat: the composer, and the drawer that takes the keyboard's place. */
export function ChatDock({ above, children }: Props) {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  const visit = useVisit()
  const conv = useConv()
  const row = useConversation()
  const composer = useComposerDraft()
  // Spaces and line breaks alone count as no text, so they don't bring up the send button.
  const hasText = useStore(composer, ({ text }) => text.trim() !== '')
  const hasFiles = useStore(composer, ({ files }) => files.length > 0)
  const enterSends = useEnterSends()
  const [isTalking, setIsTalking] = useComposerVoiceMode('im')
  const [isTrayOpen, setIsTrayOpen] = useState(false)
  const sending = useOver<TraySheet>()
  const pasting = useOver<PastedTable>()
  // Held in state without a setter: the drawer must stay the same object over all renders, because
  // the effects below and StickerDrawerPane work on its state.
  const [drawer] = useState(() => new StickerDrawer(systemClock, hasTouchKeyboard))
  // The peer is taken from the first render. A row that changes later doesn't move the recordings
  // to another key while the chat is on the page.
  const [voice] = useState(() => voiceOf(visit, directPeer(visit.conv, row)))
  const isDrawerOpen = useStore(drawer, ({ state }) => state === 'open')
  const dock = useRef<HTMLDivElement>(null)
  const underlay = useComposerUnderlay()
  const mentions = useMentions({
    ctl,
    me: messaging.signIn.me,
    people: isGroupChat(conv) ? messaging.groups.of(conv) : undefined,
    draft: composer,
    field: visit.field,
  })
  // With children in place of the field, skills, file drop, tray, waiting recordings and send
  // button are switched off, and an open drawer is closed.
  const isReplaced = Boolean(children)
  const skills = useSkills(!isTalking && !isReplaced)
  useFileDrop({
    dock,
    conversation: '.im-thread-page',
    disabled: isReplaced,
    onFiles: composer.addToAttachmentTray,
  })

  // start returns its own cleanup, which the effect hands on to React. On leaving, it takes the
  // waiting recordings off the view and revokes their object URLs; the stored drafts stay for the
  // next visit.
  useEffect(() => voice.start(), [voice])
  useEffect(() => {
    const page = dock.current?.closest<HTMLElement>('.im-thread-page')
    if (!page) return
    // A function and not a list, so that the refs are read when the elements are asked for, not
    // when the effect runs.
    const above = () => [dock.current, visit.scroller.current]
    return placeDrawer({ drawer, page, above, onResize: () => visit.position.rearranged() })
  }, [drawer, visit])
  useEffect(() => {
    if (isReplaced) drawer.close()
  }, [drawer, isReplaced])

  const focusField = () => writeOn(visit.field.current)
  const closeTray = () => setIsTrayOpen(false)
  const send = () => void submitComposer(messaging, visit.conv)
  // Switches between speaking and typing. The tray closes either way; turning to speech also
  // closes the drawer, turning back exchanges it for the keyboard.
  const talk = (on: boolean) => {
    closeTray()
    if (on) drawer.close()
    else drawer.closeStickerDrawerToKeyboard()
    // The field isn't mounted while the voice bar stands in its place. Without flushSync,
    // focusField would run before React has put it back and would find no field to focus.
    flushSync(() => setIsTalking(on))
    if (!on) focusField()
  }
  // Opening the tray ends voice mode, but unlike talk(false) it doesn't focus the field, which
  // would call up the keyboard beside the tray.
  const toggleTray = () => {
    drawer.close()
    setIsTalking(false)
    setIsTrayOpen(!isTrayOpen)
  }
  // With the drawer open this leads back to typing; otherwise it opens the drawer and leaves voice
  // mode. The tray closes in both cases.
  const toggleDrawer = () => {
    closeTray()
    if (isDrawerOpen) {
      drawer.closeStickerDrawerToKeyboard()
      return focusField()
    }
    // Brings the field back before the next lines blur or focus it, since in voice mode it isn't
    // mounted.
    flushSync(() => setIsTalking(false))
    // Without a keyboard on the screen somebody goes on typing beside the drawer.
    if (hasTouchKeyboard()) visit.field.current?.blur()
    else focusField()
    drawer.openStickerDrawer()
  }
  // Decides between send and plus at the end of the row when Enter makes a line break. Text alone
  // gives send, but not in voice mode; an attached file gives send even there; an open tray keeps
  // the plus, which is needed to close it. When Enter sends, the plus stays, and a send button
  // appears in ComposerTray as long as there is no text.
  const sends = !enterSends && !isTrayOpen && ((hasText && !isTalking) || hasFiles)
  const sendButton = <ComposerSendButton onPress={send} />
  const field = (
    <ComposerRow>
      <VoiceModeToggle voiceMode={isTalking} icon="voiceWave" iconSize={22} onToggle={talk} />
      {isTalking ? (
        <ChatTalkField voice={voice} />
      ) : (
        <ChatField
          skills={skills}
          onEdit={mentions.edited}
          onFocus={drawer.closeStickerDrawerToKeyboard}
          onSend={send}
          onTable={pasting.open}
        />
      )}
      <IconButton
        icon={isDrawerOpen ? 'keyboard' : 'smile'}
        size={24}
        label={tr(isDrawerOpen ? '切换到键盘' : '表情')}
        aria-expanded={isDrawerOpen}
        data-opens-drawer
        onMouseDown={preventButtonFocusSteal}
        onClick={toggleDrawer}
      />
      {sends ? (
        sendButton
      ) : (
        <PlusButton open={isTrayOpen} title={tr('发送图片或文件')} onToggle={toggleTray} />
      )}
    </ComposerRow>
  )
  return (
    <>
      <div
        ref={(element) => {
          // The element serves two users: the dock ref for file drop and drawer, and underlay. The
          // result of underlay is returned so that React can run it as the ref's cleanup if it is
          // a function.
          dock.current = element
          return underlay(element)
        }}
        className={`im-composer ${styles.dock}`}
      >
        <ComposerCard
          tray={
            <>
              {above}
              {skills.panel}
              <ChatTray open={isTrayOpen && !isReplaced} onClose={closeTray} onSheet={sending.open} />
            </>
          }
        >
          <DraftWarning voice={voice} />
          {!isReplaced && <WaitingRecordings voice={voice} />}
          <ComposerTray onAdd={() => setIsTrayOpen(true)}>
            {enterSends && !hasText && !isReplaced && sendButton}
          </ComposerTray>
          {children || field}
        </ComposerCard>
      </div>
      <StickerDrawerPane
        drawer={drawer}
        onEmoji={(emoji) => composer.write(composer.snapshot().text + emoji)}
        onSticker={({ file, id }) => {
          // A sticker goes out at once as a message of its own and leaves the draft as it is,
          // whereas an emoji is added to the end of the draft.
          drawer.close()
          void messaging.sending.sendChatMessage(visit.conv, { type: 'file', fileId: file, sticker: { id } })
        }}
      />
      {mentions.menu}
      <Opened over={sending}>{(sheet, close) => <TraySheets sheet={sheet} onClose={close} />}</Opened>
      <Opened over={pasting}>
        {(table, close) => (
          <PastedTableSheet
            ctl={ctl}
            table={table}
            conv={isGroupChat(visit.conv) ? visit.conv : undefined}
            onPicture={(picture) => composer.addToAttachmentTray([picture])}
            onText={(text) => composer.write(composer.snapshot().text + text)}
            onAnnounce={(news) =>
              composer.write([composer.snapshot().text, news].filter((text) => text !== '').join('\n'))
            }
            close={close}
          />
        )}
      </Opened>
    </>
  )
}
