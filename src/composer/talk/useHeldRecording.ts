import { type ComponentProps, useRef } from 'react'
import type { UnfinishedRecording } from '#media/audio/recorder/unfinishedRecordings.ts'
import { useVoiceRecorder } from '#media/audio/recorder/useVoiceRecorder.ts'
import { maxVoiceRecordingMs, type VoiceDraft } from '#media/audio/recorder/VoiceRecorder.ts'
import type { HoldToTalkBar } from './HoldToTalkBar.tsx'

interface Options {
  /** Among the voice drafts: a recording that the page doesn't live to finish is found there under this key. */
  keepAs?: string
  bitsPerSecond?: number
  /** `sends`: it was let go of, or has reached its longest. Otherwise something else has ended it. */
  onRecorded: (recording: VoiceDraft, sends: boolean) => void
  /** Takes what was being said when the page went away. */
  onLeft?: (recording: UnfinishedRecording, sends: boolean) => void
  onError: (error: Error) => void
}

/** Records what is said while a `HoldToTalkBar` is held, which takes what this gives. */
export function useHeldRecording({ keepAs, bitsPerSecond, onRecorded, onLeft, onError }: Options) {
  const isLetGo = useRef(false)
  const { state, level, start, stop, cancel, reset } = useVoiceRecorder({
    ...(keepAs !== undefined && { keepAs }),
    bitsPerSecond,
    onError,
    onDraft(recording) {
      const sends = isLetGo.current || recording.durationMs >= maxVoiceRecordingMs
      isLetGo.current = false
      onRecorded(recording, sends)
      reset()
    },
    onLeft: (recording) => onLeft?.(recording, isLetGo.current),
  })
  return {
    recording: state === 'recording',
    failed: state === 'error',
    busy: state === 'stopping',
    maxMs: maxVoiceRecordingMs,
    level,
    onStart() {
      isLetGo.current = false
      void start()
    },
    onSend() {
      isLetGo.current = true
      stop()
    },
    onCancel: cancel,
    onInterrupt: stop,
  } satisfies ComponentProps<typeof HoldToTalkBar>
}
