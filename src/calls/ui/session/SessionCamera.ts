import type {
  CallCameraState,
  CallVideoCapability,
  CallVideoSocket,
  CameraFacing,
} from '../camera/callCamera.ts'

/** The video of one call, as `CallVideo` runs it. */
export interface RunningVideo {
  /** The service and the microphone are there. */
  audioReady(): void
  /** The service's "videoReady", unread. */
  ready(config: unknown): void
  open(facing: CameraFacing): Promise<void> | void
  stop(): void
  fail(message: string): void
  dispose(): void
}

export interface VideoParts {
  /** Finds out what the phone can send; as still pictures for voices that take only those. */
  probe(asStills: boolean): Promise<CallVideoCapability>
  open(
    socket: CallVideoSocket,
    report: (state: CallCameraState) => void,
    capability: CallVideoCapability,
  ): RunningVideo
}

/** The camera of a video call. It waits for the microphone, and once hidden it stays off until the user wants it. */
export class SessionCamera {
  #video: RunningVideo | undefined
  #state: CallCameraState = { phase: 'waiting', facing: 'user' }
  #config: unknown
  #isServiceReady = false
  #hasMicrophone = false
  #wasHidden = false

  constructor(private readonly show: (state: CallCameraState) => void) {}

  begin(parts: VideoParts, socket: CallVideoSocket, capability: CallVideoCapability) {
    const report = (state: CallCameraState) => {
      this.#state = state
      this.show(state)
    }
    this.#video = parts.open(socket, report, capability)
    if (this.#wasHidden) this.#video.stop()
    if (capability.message) this.#video.fail(capability.message)
  }

  serviceReady() {
    this.#isServiceReady = true
    if (this.#hasMicrophone) this.#video?.audioReady()
  }

  configured(config: unknown) {
    if (this.#hasMicrophone) this.#video?.ready(config)
    else this.#config = config
  }

  microphoneOpen() {
    this.#hasMicrophone = true
    if (this.#config !== undefined) this.#video?.ready(this.#config)
    else if (this.#isServiceReady) this.#video?.audioReady()
  }

  fail = (message: string) => this.#video?.fail(message)

  hide() {
    this.#wasHidden = true
    this.#video?.stop()
  }

  toggle() {
    const { phase, facing } = this.#state
    if (phase === 'off') void this.#video?.open(facing)
    else this.#video?.stop()
  }

  flip = () => void this.#video?.open(this.#state.facing === 'user' ? 'environment' : 'user')

  end = () => this.#video?.dispose()
}
