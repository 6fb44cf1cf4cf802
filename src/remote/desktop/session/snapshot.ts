import type { SystemAudioState } from '../protocol/controlChannel.ts'
import type {
  CaptureSize,
  DesktopText,
  RemoteDesktopFrameRate,
  RemoteDesktopQuality,
  RemoteDisplay,
} from '../protocol/remoteDesktop.ts'
import type { RemoteRoute } from '../protocol/statistics.ts'

/** What is known of a computer's desktop while it is looked at. Its texts are Chinese; whoever shows them translates. */
export interface RemoteDesktopSnapshot {
  phase: 'checking' | 'connecting' | 'connected' | 'reconnecting' | 'error' | 'closed'
  /** How it stands, or what went wrong. */
  message: DesktopText
  displays: readonly RemoteDisplay[]
  displayId?: string
  /** "win32", "darwin", … */
  platform?: string
  supportsDisplaySwitch: boolean
  supportsQualitySwitch: boolean
  supportsFrameRateSwitch: boolean
  relayNode?: string
  /** Whether the picture can take the way over a relay. */
  relayAvailable: boolean
  quality: RemoteDesktopQuality
  /** The most pictures a second that the computer sends. */
  frameRate: RemoteDesktopFrameRate
  capture?: CaptureSize
  /** How many ms an answer of the computer takes. */
  latency?: number
  route: RemoteRoute
  /** Pictures a second that really arrive. */
  receivedFrameRate?: number
  /** Which of the automatic reconnections this is; 0 when somebody asked for the connection. */
  attempt: number
  /** What is being changed. As long as one of these is there, nobody knows what the computer shows: it takes no input. */
  switchingDisplayId?: string
  switchingQuality?: RemoteDesktopQuality
  switchingFrameRate?: RemoteDesktopFrameRate
  /** What became of the last change, if it is not certain to be done. */
  displayError?: DesktopText
  qualityError?: DesktopText
  frameRateError?: DesktopText
  /** What the computer said last of its sound. */
  systemAudio?: SystemAudioState
}

/** Before anything is known. */
export const initialRemoteDesktopSnapshot: RemoteDesktopSnapshot = {
  phase: 'checking',
  message: '正在检查电脑…',
  displays: [],
  supportsDisplaySwitch: false,
  supportsQualitySwitch: false,
  supportsFrameRateSwitch: false,
  relayAvailable: false,
  quality: 'auto',
  frameRate: 30,
  route: 'unknown',
  attempt: 0,
}
