import { useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useVoiceRecorder } from '#media/audio/recorder/useVoiceRecorder.ts'
import { maxVoiceRecordingMs, type VoiceDraft } from '#media/audio/recorder/VoiceRecorder.ts'
import { HoldToTalkBar } from '../talk/HoldToTalkBar.tsx'

interface Props {
  /** Nothing can be recorded now. */
  busy: boolean
  /** The user let go of it to send it. */
  onSend: (recording: File) => void
  /** It ended in another way. */
  onKeep: (recording: File) => void
  onError: (error: Error) => void
}

const fileOf = ({ blob, mediaType, extension }: VoiceDraft) =>
  new File([blob], `voice.${extension}`, { type: mediaType })

/** Records something that is sent as a file. */
export function VoiceNoteBar({ busy, onSend, onKeep, onError }: Props) {
  const tr = useTr()
  const isSent = useRef(false)
  const recorder = useVoiceRecorder({
    onError,
    onDraft: (draft) => {
      const isLongest = draft.durationMs >= maxVoiceRecordingMs
      const give = isSent.current || isLongest ? onSend : onKeep
      give(fileOf(draft))
      recorder.reset()
    },
  })
  const { state, level, start, stop, cancel } = recorder
  return (
    <HoldToTalkBar
      recording={state === 'recording'}
      failed={state === 'error'}
      busy={state === 'stopping'}
      disabledLabel={busy ? tr('发送中…') : undefined}
      maxMs={maxVoiceRecordingMs}
      level={level}
      overlayScope="chat"
      onStart={() => {
        isSent.current = false
        void start()
      }}
      onSend={() => {
        isSent.current = true
        stop()
      }}
      onCancel={cancel}
      onInterrupt={cancel}
    />
  )
}
