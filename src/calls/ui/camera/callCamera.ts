import type { CallVideoCodec } from '../../engine/callMessages.ts'

/** What the phone can send, found out before the call's socket opens. */
export interface CallVideoCapability {
  codecs: readonly CallVideoCodec[]
  /** How VP8 is made where the platform has no encoder for it: from still pictures. */
  fallback?: 'ios' | 'canvas'
  /** Why there will be no video. */
  message?: string
}

/** What the speech service wants to get. */
export interface CallVideoConfig {
  codec: CallVideoCodec
  width: number
  height: number
  fps: number
}

export type CameraFacing = 'user' | 'environment'

export interface CallCameraState {
  phase: 'waiting' | 'opening' | 'on' | 'off' | 'unavailable'
  facing: CameraFacing
  message?: string
  /** The picture, while the camera is on. */
  stream?: MediaStream
}

/** The call's socket, as far as video needs it. */
export type CallVideoSocket = Pick<WebSocket, 'readyState' | 'bufferedAmount' | 'send'>

export interface EncoderEvents {
  /** One picture in base64, to be sent as it is. */
  send: (isKey: boolean, data: string) => void
  /** It has stopped by itself. */
  onStop: (message: string) => void
}

/** The answer stops it. */
export type StartEncoder = (
  stream: MediaStream,
  config: CallVideoConfig,
  events: EncoderEvents,
) => Promise<() => void>
