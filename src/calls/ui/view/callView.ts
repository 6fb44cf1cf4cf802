import type { ReactNode } from 'react'
import { elapsedClockLabel } from '#shared/text/clockText.ts'
import type { Translate } from '#shared/text/translate.ts'
import type { CallTranscript } from '../../engine/callTranscript.ts'
import type { CallCameraState } from '../camera/callCamera.ts'

export type CallViewState = 'connecting' | 'listening' | 'thinking' | 'speaking' | 'ended'

/** What a call's screen draws and reports; the call itself goes on elsewhere. */
export interface VoiceCallViewProps {
  state: CallViewState
  name: string
  title?: string | undefined
  /** How long both have been talking. */
  seconds: number
  /** How loud it is right now, from 0 to 1: the assistant while it speaks, else the user. */
  level: number
  error?: string | undefined
  notice?: string | undefined
  captions: CallTranscript
  /** Tells for a moment that a task has its result. */
  cue?: string | undefined
  /** What else there is to say of the call, such as that nothing is recorded. */
  note?: string | undefined
  minimized: boolean
  /** Offers to let the minimised call float over other apps. */
  overlayPrompt?: boolean
  /** In a video call, until it ends. */
  camera?: CallCameraState | undefined
  /** Further buttons beside the one that hangs up. */
  extraActions?: ReactNode
  onMinimize: () => void
  onRestore: () => void
  /** Also closes a call that has ended. */
  onHangUp: () => void
  onOverlayOpen?: () => void
  onOverlayLater?: () => void
  onCameraToggle?: () => void
  onCameraFlip?: () => void
}

/** "00:07"; hours go on as minutes. */
export const formatCallClock = elapsedClockLabel

const stateTexts: Record<CallViewState, string> = {
  connecting: '正在接通…',
  listening: '在听…',
  thinking: '在查…',
  speaking: '在说…',
  ended: '通话已结束',
}

export const callStatus = ({ error, state }: Pick<VoiceCallViewProps, 'error' | 'state'>, tr: Translate) =>
  error || tr(stateTexts[state])

/** Once both are talking, a screen reader that told whose turn it is would talk over them: they hear that. */
export const callStatusLive = ({
  captions,
  error,
  state,
}: Pick<VoiceCallViewProps, 'captions' | 'error' | 'state'>) =>
  captions.turns.length > 0 && !error && (state === 'listening' || state === 'speaking') ? 'off' : undefined

/** It has ended, or failed: all that is left to do is to close it. */
export const isCallOver = ({ error, state }: Pick<VoiceCallViewProps, 'error' | 'state'>) =>
  state === 'ended' || Boolean(error)
