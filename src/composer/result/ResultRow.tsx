import type { KeyboardEvent, RefObject } from 'react'
import { flushSync } from 'react-dom'
import { useTr } from '#i18n/locale.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { AutoGrowField } from '../AutoGrowField.tsx'
import { ComposerRow, ComposerSendButton, ComposerStopButton } from '../ComposerCard.tsx'
import { ComposerEditor } from '../ComposerEditor.tsx'
import { type ComposerField, getComposerSelection, getComposerText, writeOn } from '../composerText.ts'
import { isSendKey } from '../sendMode.ts'
import { VoiceModeToggle } from '../talk/VoiceModeToggle.tsx'
import { PlusButton } from '../tray/PlusButton.tsx'
import { useComposition } from '../useComposition.ts'
import type { ResultComposerProps } from './resultComposerProps.ts'
import { VoiceNoteBar } from './VoiceNoteBar.tsx'

interface Props extends ResultComposerProps {
  field: RefObject<ComposerField | null>
  enterSends: boolean
  /** Whether there is a way from the field to talking, and back. */
  canTalk: boolean
  voiceMode: boolean
  onVoiceMode: (on: boolean) => void
  tray: boolean
  onTray: (open: boolean) => void
  /** A recording that nobody has sent yet. */
  onRecording: (recording: File) => void
}

/** The field, or what one talks into, with its buttons. */
export function ResultRow(props: Props) {
  const { draft, busy, stop, canSend, attachments, attachmentsEnabled } = props
  const { field, enterSends, canTalk, voiceMode, onVoiceMode, tray, onTray } = props
  const tr = useTr()
  const composition = useComposition()
  const running = busy && stop !== undefined
  const hasContent = !isBlank(draft) || attachments.length > 0 || canSend
  const sends = !running && !tray && !voiceMode && !enterSends && hasContent

  const onKeyDown = (event: KeyboardEvent) => {
    if (!isSendKey(enterSends, event.nativeEvent, composition.takes(event))) return
    event.preventDefault()
    if (!busy) props.send()
  }
  const toggleVoice = (on: boolean) => {
    if (busy) return
    onTray(false)
    flushSync(() => onVoiceMode(on))
    if (!on) writeOn(field.current)
  }
  return (
    <ComposerRow>
      {canTalk && (
        <VoiceModeToggle voiceMode={voiceMode} onToggle={toggleVoice} icon="voiceWave" iconSize={22} />
      )}
      {voiceMode ? (
        <VoiceNoteBar busy={busy} onSend={props.record} onKeep={props.onRecording} onError={props.fail} />
      ) : (
        <AutoGrowField value={draft} textareaRef={field}>
          <ComposerEditor
            inputRef={field}
            value={draft}
            placeholder={props.placeholder ?? tr('发表评论…')}
            disabled={busy}
            attached={attachments.length > 0}
            enterKeyHint={enterSends ? 'send' : 'enter'}
            onDraft={(element) => {
              if (!busy) props.edit(getComposerText(element), getComposerSelection(element).start)
            }}
            onSelect={(element) => {
              const { start, end } = getComposerSelection(element)
              props.select(start, end)
            }}
            onKeyDown={onKeyDown}
            {...composition.handlers}
          />
        </AutoGrowField>
      )}
      {running && <ComposerStopButton onPress={stop} />}
      {sends && <ComposerSendButton disabled={!canSend} onPress={props.send} />}
      {attachmentsEnabled && !running && !sends && (
        <PlusButton open={tray && !busy} onToggle={() => busy || onTray(!tray)} />
      )}
    </ComposerRow>
  )
}
