import { useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react'
import { MeetingRecorder, type MeetingView } from './MeetingRecorder.ts'
import type { MeetingOwner } from './meetingCapture.ts'

interface Options extends MeetingOwner {
  /** A meeting that the page doesn't live to finish comes back where it is recorded under the same key. */
  keepAs?: string
}

export interface MeetingHandle extends MeetingView {
  start: () => Promise<void>
  finish: () => void
  cancel: () => void
  /** Ends the recording for good, and still brings the last hour to the computer. */
  stopForExit: () => void
  retryFailed: () => void
}

/** Records a meeting while the component is there. */
export function useMeetingRecorder({ keepAs, ...owner }: Options): MeetingHandle {
  const [recorder] = useState(() => new MeetingRecorder())
  const view = useSyncExternalStore(recorder.subscribe, recorder.snapshot)
  const resolveDir = useEffectEvent(() => owner.resolveDir())
  const upload = useEffectEvent<MeetingOwner['upload']>((file, dir) => owner.upload(file, dir))
  const onComplete = useEffectEvent<MeetingOwner['onComplete']>((report) => owner.onComplete(report))
  const onError = useEffectEvent((error: Error) => owner.onError?.(error))
  useEffect(
    () =>
      recorder.attach(
        {
          resolveDir: () => resolveDir(),
          upload: (file, dir) => upload(file, dir),
          onComplete: (report) => onComplete(report),
          onError: (error) => onError(error),
        },
        keepAs,
      ),
    [recorder, keepAs],
  )
  const { start, finish, cancel, stopForExit, retryFailed } = recorder
  return { ...view, start, finish, cancel, stopForExit, retryFailed }
}
