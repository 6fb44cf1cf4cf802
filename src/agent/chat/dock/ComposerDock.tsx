import { type ReactNode, type RefObject, useRef, useState, useSyncExternalStore } from 'react'
import { flushSync } from 'react-dom'
import { useNextMessageSuggestion } from '#agent/suggestions/useNextMessageSuggestion.ts'
import { isImageFile } from '#composer/attachments/takeFiles.ts'
import { useFileDrop } from '#composer/attachments/useFileDrop.ts'
import { ComposerCard } from '#composer/ComposerCard.tsx'
import { type ComposerField, writeOn } from '#composer/composerText.ts'
import { NextSentenceSuggestion } from '#composer/suggestion/NextSentenceSuggestion.tsx'
import type { PastedTable } from '#composer/tables/pastedTable.ts'
import { VoiceModeToggle } from '#composer/talk/VoiceModeToggle.tsx'
import { useComposerVoiceMode } from '#composer/talk/voiceMode.ts'
import { useTr } from '#i18n/locale.ts'
import { LocationPicker } from '#location/picker/LocationPicker.tsx'
import { MeetingRecorderBar } from '#media/audio/meeting/MeetingRecorderBar.tsx'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { validateLocation } from '#shared/text/locationBlocks.ts'
import { getKeyboardState, subscribeKeyboardState } from '#ui/keyboard.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { onDemand } from '#ui/onDemand.tsx'
import { useComposerUnderlay } from '#ui/thread/composerUnderlay.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { useAssistantCalls } from '../calls/useAssistantCalls.ts'
import { AssistantRequest } from './AssistantRequest.tsx'
import { AssistantTalkField } from './AssistantTalkField.tsx'
import { ComposerNotices } from './ComposerNotices.tsx'
import { Dock, DockCard } from './Dock.tsx'
import { DraftTray } from './DraftTray.tsx'
import { MessageField } from './MessageField.tsx'
import { OvertakenAnswers, useOvertakenAnswers } from './OvertakenAnswers.tsx'
import { RunFooter } from './RunFooter.tsx'
import { SlashMenu, useSlashMenu } from './SlashMenu.tsx'
import { useMeeting } from './useMeeting.ts'
import { VoiceDraftPreview } from './VoiceDraftPreview.tsx'

const SketchDialog = onDemand(async () => (await import('#composer/sketch/SketchDialog.tsx')).SketchDialog)
const CallVoiceSheet = onDemand(async () => (await import('../calls/CallVoiceSheet.tsx')).CallVoiceSheet)
const PastedTableSheet = onDemand(
  async () => (await import('#composer/tables/PastedTableSheet.tsx')).PastedTableSheet,
)

interface Props {
  ctl: MultiNodeController
  chat: ConversationCoordinator
  field: RefObject<ComposerField | null>
  /** Nothing can be written just now. */
  disabled?: boolean
  paused?: boolean
  /** The tab bar, while it belongs under the composer. */
  bottom?: ReactNode
}

/** The one thing that floats at the bottom: what the assistant asks, the composer and the tabs, on one card. */
export function ComposerDock({ ctl, chat, field, disabled, paused, bottom }: Props) {
  const tr = useTr()
  const underlay = useComposerUnderlay(Boolean(bottom) && !paused)
  const isKeyboardUp = useSyncExternalStore(subscribeKeyboardState, () => getKeyboardState().open)
  const hasRequest = useStore(chat.run, ({ asks }) => Boolean(asks.permission || asks.question))
  const hasNotice = useStore(chat.notices, ({ composer, progress, screen }) =>
    Boolean(composer || progress || screen),
  )
  const hasWarning = useStore(chat.draft, ({ isUnsafe, areImagesUnsafe, sendWhenUploaded, files }) =>
    Boolean(isUnsafe || areImagesUnsafe || sendWhenUploaded || files?.some(({ error }) => error)),
  )
  const hasRecording = useStore(chat.voice, ({ draft }) => draft !== undefined)
  const menu = useSlashMenu(chat)
  const { draft, pictures, binding } = chat
  const [voiceMode, setVoiceMode] = useComposerVoiceMode('ai')
  const [talking, setTalking] = useState<'recording' | 'sending'>()
  const [isTrayOpen, setIsTrayOpen] = useState(false)
  const sketching = useOver()
  const placing = useOver()
  const pasting = useOver<PastedTable>()
  const calls = useAssistantCalls(ctl, chat, disabled === true || paused === true)
  const { meeting, cancel: cancelMeeting } = useMeeting(chat)
  const closeTray = () => setIsTrayOpen(false)
  const toggleVoice = (on: boolean) => {
    closeTray()
    flushSync(() => setVoiceMode(on))
    if (!on) writeOn(field.current)
  }
  /** Pictures are part of the message; other files go ahead of it. */
  const addFiles = (files: readonly File[]) => {
    void pictures.add(files.filter(isImageFile))
    draft.addFiles(files.filter((file) => !isImageFile(file)))
  }
  const overtaken = useOvertakenAnswers(chat)
  const dock = useRef<HTMLDivElement>(null)
  useFileDrop({ dock, conversation: '.agent-chat', disabled: disabled === true, onFiles: addFiles })
  const canType = !disabled && !paused && !voiceMode && !hasRecording && meeting.state === 'idle'
  const next = useNextMessageSuggestion({ ctl, chat, field, canType })
  const isJoined =
    hasRequest ||
    hasNotice ||
    hasWarning ||
    overtaken.length > 0 ||
    Boolean(menu ?? next.suggestion) ||
    (Boolean(bottom) && !isKeyboardUp)
  return (
    <Dock ref={dock}>
      <DockCard joined={isJoined}>
        {menu && !disabled && <SlashMenu chat={chat} menu={menu} />}
        <ComposerNotices chat={chat} />
        <OvertakenAnswers ids={overtaken} />
        <AssistantRequest chat={chat} field={field} />
        {next.suggestion && <NextSentenceSuggestion text={next.suggestion} onAccept={next.accept} />}
        <ComposerCard
          cardRef={underlay}
          joined={isJoined}
          tray={
            <DraftTray
              chat={chat}
              calls={calls}
              field={field}
              open={isTrayOpen && !disabled}
              onClose={closeTray}
              onSketch={() => sketching.open(true)}
              onPlace={() => placing.open(true)}
              onMeeting={binding.world === 'workspace' ? () => void meeting.start() : undefined}
            />
          }
        >
          {meeting.state !== 'idle' ? (
            <MeetingRecorderBar meeting={meeting} onCancel={() => void cancelMeeting()} />
          ) : hasRecording && talking !== 'sending' ? (
            <VoiceDraftPreview chat={chat} disabled={disabled} />
          ) : (
            <MessageField
              ctl={ctl}
              chat={chat}
              field={field}
              disabled={disabled}
              paused={paused}
              isTrayOpen={isTrayOpen}
              onTray={setIsTrayOpen}
              voiceToggle={
                <VoiceModeToggle
                  voiceMode={voiceMode}
                  icon="voiceWave"
                  iconSize={22}
                  onToggle={toggleVoice}
                />
              }
              talk={voiceMode && <AssistantTalkField chat={chat} disabled={disabled} onBusy={setTalking} />}
              onFiles={addFiles}
              onTable={pasting.open}
            />
          )}
        </ComposerCard>
        {bottom}
      </DockCard>
      {!paused && <RunFooter chat={chat} isTalking={voiceMode} isRecording={talking === 'recording'} />}
      <Opened over={sketching}>
        {(_, close) => (
          <SketchDialog
            draftKey={`${binding.account}|${binding.imageDraftKey}`}
            onClose={close}
            onConfirm={async (image) => {
              const refusal = await pictures.addDraftImage(image)
              if (refusal) throw new Error(refusal)
              close()
            }}
          />
        )}
      </Opened>
      <Opened over={placing}>
        {(_, close) => (
          <LocationPicker
            ctl={ctl}
            confirmLabel={tr('添加位置')}
            includeThumbnail={false}
            onCancel={close}
            onPick={(place) => {
              draft.point(validateLocation(place))
              close()
            }}
          />
        )}
      </Opened>
      <Opened over={calls.choosing}>
        {({ video }, close) => (
          <CallVoiceSheet
            {...calls.voices}
            video={video}
            onDial={(voice) => void calls.dial(voice, video)}
            onClose={close}
          />
        )}
      </Opened>
      <Opened over={pasting}>
        {(table, close) => (
          <PastedTableSheet
            ctl={ctl}
            table={table}
            onPicture={(picture) => void pictures.add([picture])}
            onText={(text) => draft.write(draft.snapshot().text + text)}
            close={close}
          />
        )}
      </Opened>
    </Dock>
  )
}
