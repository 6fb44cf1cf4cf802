import { useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react'
import { VoiceRecorder, type VoiceRecorderNews, type VoiceRecorderView } from './VoiceRecorder.ts'

interface Options extends VoiceRecorderNews {
  /** Among the voice drafts: a recording that the page doesn't live to finish is found there under this key. */
  keepAs?: string
  bitsPerSecond?: number | undefined
}

interface VoiceRecorderHandle extends VoiceRecorderView {
  start: () => Promise<void>
  /** Ends the recording and keeps it as a draft. */
  stop: () => void
  /** Drops the recording, the draft or the error. */
  cancel: () => void
  reset: () => void
}

/** Records voice messages while the component is there. */
export function useVoiceRecorder({ keepAs, bitsPerSecond, ...news }: Options = {}): VoiceRecorderHandle {
  const [recorder] = useState(() => new VoiceRecorder(undefined, bitsPerSecond))
  const view = useSyncExternalStore(recorder.subscribe, recorder.snapshot)
  const onDraft = useEffectEvent<NonNullable<Options['onDraft']>>((draft) => news.onDraft?.(draft))
  const onError = useEffectEvent<NonNullable<Options['onError']>>((error) => news.onError?.(error))
  const onWarning = useEffectEvent(() => news.onWarning?.())
  const onLeft = useEffectEvent<NonNullable<Options['onLeft']>>((recording) => news.onLeft?.(recording))

  useEffect(
    () =>
      recorder.attach(
        {
          onDraft: (draft) => onDraft(draft),
          onError: (error) => onError(error),
          onWarning: () => onWarning(),
          onLeft: (recording) => onLeft(recording),
        },
        keepAs,
      ),
    [recorder, keepAs],
  )

  useEffect(() => {
    const stopWhenHidden = () => document.visibilityState === 'hidden' && recorder.stop()
    document.addEventListener('visibilitychange', stopWhenHidden)
    return () => document.removeEventListener('visibilitychange', stopWhenHidden)
  }, [recorder])

  const { start, stop, cancel } = recorder
  return { ...view, start, stop, cancel, reset: cancel }
}
