import type { CallVideo } from '../camera/CallVideo.ts'
import type { CallCameraState, CallVideoCapability, CallVideoSocket } from '../camera/callCamera.ts'

/** The video of a call, whoever makes it. */
export type RunningVideo = { [Name in keyof CallVideo]: CallVideo[Name] }

export interface VideoParts {
  /** Finds out what the phone can send; as still pictures for voices that take only those. */
  probe: typeof CallVideo.probe
  open(
    socket: CallVideoSocket,
    report: (state: CallCameraState) => void,
    capability: CallVideoCapability,
  ): RunningVideo
}

export const cameraAtFirst: CallCameraState = { phase: 'waiting', facing: 'user' }

/** The camera of a video call. It waits for the microphone, and once hidden it stays off until the user wants it. */
export class SessionCamera {
  #video: RunningVideo | undefined
  #state = cameraAtFirst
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

  /** One that is off stays off. */
  flip() {
    const { phase, facing } = this.#state
    const other = facing === 'user' ? 'environment' : 'user'
    if (phase === 'off') this.#video?.turnTo(other)
    else void this.#video?.open(other)
  }

  end = () => this.#video?.dispose()
}
