import type { Clock } from '#platform/clock.ts'
import type { CallSpool } from '../../audio/recording.ts'
import type { CallTranscript } from '../../engine/callTranscript.ts'
import type { CallSaveQueue } from '../../save/CallSaveQueue.ts'
import type { CallCameraState } from '../camera/callCamera.ts'
import type { CallPhoneParts, CallPhoneView } from '../phone/CallPhoneParts.ts'
import type { CallViewState } from '../view/callView.ts'
import type { CallSound, CallSoundOptions } from './CallSound.ts'
import type { VideoParts } from './SessionCamera.ts'

/** The sound of a call, whoever makes it. */
export type SessionSound = { [Name in keyof CallSound]: CallSound[Name] }

export type CallSocket = Pick<
  WebSocket,
  'bufferedAmount' | 'close' | 'onclose' | 'onmessage' | 'onopen' | 'readyState' | 'send'
>

/** What one call needs of the world around it. */
export interface CallParts {
  clock: Clock
  newId(): string
  connect(url: string): CallSocket
  createSpool(callId: string): CallSpool
  openSound(options: CallSoundOptions): SessionSound
  /** The phone itself plays the sound of calls. */
  hasNativeSound: boolean
  video: VideoParts
  /** What the phone does for a call with this person. */
  openPhone(options: Pick<ConstructorParameters<typeof CallPhoneParts>[0], 'peer' | 'trace'>): CallPhoneParts
  queue: Pick<CallSaveQueue, 'begin' | 'enqueue' | 'noteTranscript' | 'takeBack'>
  /** Calls back when the app goes out of sight; the answer ends that. */
  onHidden(listener: () => void): () => void
}

/** All that the screen of a call shows. */
export interface CallSessionView {
  state: CallViewState
  /** Since both could talk. */
  seconds: number
  level: number
  captions: CallTranscript
  error?: string | undefined
  notice?: string | undefined
  cue?: string | undefined
  isRecorded?: boolean
  /** Why it isn't, or no longer. */
  recordingNote?: string | undefined
  camera?: CallCameraState | undefined
  phone?: CallPhoneView
}
