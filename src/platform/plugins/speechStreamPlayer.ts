import type { PluginListenerHandle } from '@capacitor/core'
import { isIos, nativePlugin } from '../native.ts'

/** Has texts spoken by the relay and plays them one after the other, also behind a locked screen. */
export interface SpeechStreamPlayerPlugin {
  /** Settles once the piece was taken; `seq` counts from 0. */
  append(piece: {
    base: string
    token: string
    text: string
    voice?: string
    seq: number
    rate: number
  }): Promise<unknown>
  /** All pieces have been appended. */
  finish(pieces: { total: number }): Promise<unknown>
  stop(): Promise<unknown>
  addListener(event: 'playing' | 'ended', listener: () => void): Promise<PluginListenerHandle>
  addListener(
    event: 'error',
    listener: (failure: { message?: string }) => void,
  ): Promise<PluginListenerHandle>
}

export const speechStreamPlayer = () =>
  isIos ? nativePlugin<SpeechStreamPlayerPlugin>('SpeechStreamPlayer') : undefined
