import { useSyncExternalStore } from 'react'
import type { MeetingRecorder, MeetingView } from './MeetingRecorder.ts'

export type MeetingHandle = MeetingView &
  Pick<MeetingRecorder, 'cancel' | 'finish' | 'retryFailed' | 'start' | 'stopForExit'>

/** How it stands with a meeting, and what can be done with it. */
export function useMeetingRecorder(recorder: MeetingRecorder): MeetingHandle {
  const view = useSyncExternalStore(recorder.subscribe, recorder.snapshot)
  const { start, finish, cancel, stopForExit, retryFailed } = recorder
  return { ...view, start, finish, cancel, stopForExit, retryFailed }
}
