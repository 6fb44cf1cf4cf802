import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { CallHistoryItem } from '../engine/callHistory.ts'

/** What a screen says when it starts a call. */
export interface VoiceCallDial {
  /** The cloud assistant's side of the controller, for a call through it. */
  callHost?: Awaited<ReturnType<MultiNodeController['callScope']>>
  cloudCalls?: boolean
  /** The computer that has the session. */
  host: string
  sessionId: string
  cwd: string
  history: readonly CallHistoryItem[]
  name: string
  title?: string
  persona?: string
  /** An AI colleague, when absent. */
  role?: 'code' | 'assistant'
  world?: 'workspace'
  voiceId: string
  video?: boolean
}
