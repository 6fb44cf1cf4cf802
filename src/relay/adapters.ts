import { type Clock, systemClock } from '#platform/clock.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { ReadingChoice } from './http/ReadingChoice.ts'
import type { AiUse } from './link.ts'
import type { OutgoingFrame, RelayFrame } from './socket/frames.ts'

export interface RelaySocket {
  readonly readyState: number
  send(text: string): void
  close(): void
  addEventListener(type: 'open' | 'close', listener: () => void): void
  addEventListener(type: 'message', listener: (event: { data: unknown }) => void): void
}

/** Makes bytes playable by the platform's audio player. */
interface PlayableUrl {
  create(bytes: Uint8Array<ArrayBuffer>, mediaType: string): string
  revoke(url: string): void
}

/** Remote assistance between friends, carried by the relay's socket in frames of its own. */
export interface FriendRemoteLink {
  handle(frame: RelayFrame): Promise<boolean>
  command(sessionId: string, method: string, params: object): Promise<unknown>
  /** Ends that session, or every one. */
  close(sessionId?: string): void
}

export interface FriendRemoteSocket {
  /** Fails when the socket isn't open. */
  send(frame: OutgoingFrame): void
  onEnd(sessionId: string): void
}

/** What surrounds a controller. */
export interface ControllerAdapters {
  WebSocket?: new (url: string) => RelaySocket
  fetch: typeof fetch
  clock: Clock
  /** A number from 0 up to 1. */
  random(): number
  /** Shared by controllers that serve the same ears. */
  reading: ReadingChoice
  setTtsPlaybackRate(rate: number): void
  playableUrl: PlayableUrl
  /** Settles once AI may be used this way; fails when the user declines. */
  aiGate(use: AiUse): Promise<unknown>
  friendRemote?: (socket: FriendRemoteSocket) => FriendRemoteLink
}

const objectUrl: PlayableUrl = {
  create: (bytes, mediaType) => URL.createObjectURL(new Blob([bytes], { type: mediaType })),
  revoke: (url) => URL.revokeObjectURL(url),
}

const dataUrl: PlayableUrl = {
  create: (bytes, mediaType) => `data:${mediaType};base64,${bytesToBase64(bytes)}`,
  revoke: () => {},
}

export const withDefaults = (adapters: Partial<ControllerAdapters>): ControllerAdapters => ({
  WebSocket: globalThis.WebSocket,
  fetch: (input, init) => fetch(input, init),
  clock: systemClock,
  random: Math.random,
  reading: new ReadingChoice(),
  setTtsPlaybackRate: () => {},
  playableUrl: typeof URL.createObjectURL === 'function' ? objectUrl : dataUrl,
  aiGate: async () => {},
  ...adapters,
})
