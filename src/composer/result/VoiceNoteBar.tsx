import { useTr } from '#i18n/locale.ts'
import type { UnfinishedRecording } from '#media/audio/recorder/unfinishedRecordings.ts'
import { HoldToTalkBar } from '../talk/HoldToTalkBar.tsx'
import { useHeldRecording } from '../talk/useHeldRecording.ts'

interface Props {
  /** Nothing can be recorded now. */
  busy: boolean
  /** The user let go of it to send it. */
  onSend: (recording: File) => void
  /** It ended in another way. */
  onKeep: (recording: File) => void
  onError: (error: Error) => void
}

const fileOf = ({ blob, mediaType, extension }: UnfinishedRecording) =>
  new File([blob], `voice.${extension}`, { type: mediaType })

/** Records something that is sent as a file. */
export function VoiceNoteBar({ busy, onSend, onKeep, onError }: Props) {
  const tr = useTr()
  const take = (recording: UnfinishedRecording, sends: boolean) =>
    (sends ? onSend : onKeep)(fileOf(recording))
  const held = useHeldRecording({ onError, onRecorded: take, onLeft: take })
  return <HoldToTalkBar {...held} disabledLabel={busy ? tr('发送中…') : undefined} />
}
