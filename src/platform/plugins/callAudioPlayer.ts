import type { PluginListenerHandle } from '@capacitor/core'
import { isIos, nativePlugin } from '../native.ts'

interface CallAudioSession {
  sessionId: string
}

interface PlaybackSettings extends CallAudioSession {
  sampleRate: number
  bufferSeconds: number
}

/** An iPhone's own sound for calls: the microphone doesn't hear what the loudspeaker plays. */
export interface CallAudioPlayerPlugin {
  prepare(settings: PlaybackSettings): Promise<unknown>
  start(settings: PlaybackSettings): Promise<unknown>
  /** Plays behind what was pushed before: `frames` samples, 32-bit numbers as base64. */
  push(chunk: CallAudioSession & { b64: string; frames: number }): Promise<unknown>
  /** Drops what hasn't been heard yet. */
  flush(session: CallAudioSession): Promise<unknown>
  activate(session: CallAudioSession): Promise<unknown>
  startCapture(session: CallAudioSession): Promise<{ actualAec?: unknown; inputRate?: unknown } | undefined>
  stopCapture(session: CallAudioSession): Promise<unknown>
  stop(session: CallAudioSession): Promise<unknown>
  log(line: CallAudioSession & { message: string }): Promise<unknown>
  addListener(
    event: 'state' | 'capture' | 'captureError',
    listener: (event: Record<string, unknown>) => void,
  ): Promise<PluginListenerHandle>
}

export const callAudioPlayer = () =>
  isIos ? nativePlugin<CallAudioPlayerPlugin>('CallAudioPlayer') : undefined
