import { stopTracks } from '#media/audio/microphone/openMicrophone.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { errorMessage } from '#relay/errors.ts'
import type { CallVideoMessages } from '../../engine/callMessages.ts'
import type {
  CallCameraState,
  CallVideoCapability,
  CallVideoConfig,
  CallVideoSocket,
  CameraFacing,
  StartEncoder,
} from './callCamera.ts'
import { openCamera } from './openCamera.ts'
import { probeCallVideo } from './probeCallVideo.ts'
import { readVideoConfig } from './readVideoConfig.ts'
import { startFrameEncoder } from './startFrameEncoder.ts'
import { startStillVp8 } from './startStillVp8.ts'

const confirmedWithinMs = 10_000
const congestedBytes = 262_144
const socketOpen = 1

/** What belongs to the platform; a test brings its own. */
export interface CameraPlatform {
  clock: Clock
  isPageVisible: () => boolean
  openCamera: (facing: CameraFacing, config: CallVideoConfig) => Promise<MediaStream>
  encoder: (config: CallVideoConfig, capability: CallVideoCapability) => StartEncoder
}

const phone: CameraPlatform = {
  clock: systemClock,
  isPageVisible: () => document.visibilityState === 'visible',
  openCamera,
  encoder: ({ codec }, { fallback }) =>
    codec === 'vp8' && fallback ? startStillVp8(fallback) : startFrameEncoder,
}

/** The camera of one call. Whatever happens to it, the call goes on. */
export class CallVideo {
  static probe = (jpegMode = false): Promise<CallVideoCapability> => probeCallVideo(jpegMode)

  /** Raised by each stop: what an earlier start still brings is dropped. */
  #generation = 0
  #hasEnded = false
  /** The camera opens by itself, until somebody or something has turned it off. */
  #opensItself = true
  #disarm: (() => void) | undefined
  #config: CallVideoConfig | undefined
  #stream: MediaStream | undefined
  #stopEncoder: (() => void) | undefined
  #facing: CameraFacing = 'user'

  constructor(
    private readonly socket: CallVideoSocket,
    private readonly report: (state: CallCameraState) => void,
    private readonly capability: CallVideoCapability,
    private readonly platform = phone,
  ) {}

  /** The service is ready and hears the user: it must soon say how it wants the video. */
  audioReady() {
    if (this.#hasEnded || this.#config || this.#disarm || !this.capability.codecs.length) return
    this.#disarm = this.platform.clock.after(confirmedWithinMs, () =>
      this.fail('中继未确认视频，语音通话仍在继续'),
    )
  }

  /** The service's "videoReady", which says how it wants the video. */
  ready(message: unknown) {
    if (this.#hasEnded || this.#config) return
    this.#disarm?.()
    const config = readVideoConfig(message, this.capability.codecs)
    if (!config) return this.fail('视频参数无效，已使用语音通话')
    this.#config = config
    if (this.#opensItself && this.platform.isPageVisible()) void this.open(this.#facing)
    else this.stop()
  }

  async open(facing: CameraFacing) {
    const { platform } = this
    const config = this.#config
    if (this.#hasEnded || !config || !platform.isPageVisible()) return
    this.#release()
    const generation = this.#generation
    const isCurrent = () => generation === this.#generation
    this.#facing = facing
    this.#tell({ phase: 'opening' })
    try {
      const stream = await platform.openCamera(facing, config)
      if (!isCurrent()) return stopTracks(stream)
      this.#stream = stream
      const [track] = stream.getVideoTracks()
      if (track?.readyState !== 'live') throw new Error('摄像头已停止')
      track.addEventListener('ended', () => isCurrent() && this.stop('摄像头已停止'))
      this.#send({ t: 'videoState', source: 'camera', enabled: true })
      const stopEncoder = await platform.encoder(config, this.capability)(stream, config, {
        send: (isKey, data) => isCurrent() && this.#sendFrame(isKey, data),
        onStop: (message) => isCurrent() && this.stop(message),
      })
      if (!isCurrent()) return stopEncoder()
      this.#stopEncoder = stopEncoder
      this.#tell({ phase: 'on', stream })
    } catch (error) {
      if (isCurrent()) this.stop(errorMessage(error))
    }
  }

  /** Turns the camera off; the message says why, when it wasn't the user. */
  stop(message?: string) {
    this.#release()
    if (!this.#hasEnded) this.#tell({ phase: this.#config ? 'off' : 'waiting', ...(message && { message }) })
  }

  /** That one opens next. */
  turnTo(facing: CameraFacing) {
    this.#facing = facing
    this.stop()
  }

  /** There will be no video in this call. */
  fail(message: string) {
    if (this.#hasEnded) return
    this.dispose()
    this.#tell({ phase: 'unavailable', message })
  }

  dispose() {
    this.#hasEnded = true
    this.#disarm?.()
    this.#release()
  }

  #release() {
    this.#opensItself = false
    this.#generation++
    this.#stopEncoder?.()
    this.#stopEncoder = undefined
    if (!this.#stream) return
    stopTracks(this.#stream)
    this.#stream = undefined
    this.#send({ t: 'videoState', source: 'camera', enabled: false })
  }

  #sendFrame(key: boolean, d: string) {
    if (this.socket.bufferedAmount > congestedBytes) return this.stop('网络拥堵，已关闭画面')
    const codec = this.#config?.codec === 'jpeg' ? ({ codec: 'jpeg' } as const) : undefined
    this.#send({ t: 'videoFrame', source: 'camera', ...codec, key, d })
  }

  #send(message: CallVideoMessages) {
    if (this.socket.readyState === socketOpen) this.socket.send(JSON.stringify(message))
  }

  #tell(state: Omit<CallCameraState, 'facing'>) {
    this.report({ facing: this.#facing, ...state })
  }
}
