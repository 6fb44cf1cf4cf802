import { vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostWatchHandlers } from '#relay/socket/HostNotices.ts'
import { createMemorySpool } from '../../audio/memorySpool.ts'
import type { CallCameraState } from '../camera/callCamera.ts'
import { CallPhoneParts } from '../phone/CallPhoneParts.ts'
import type { VoiceCallDial } from '../VoiceCallDial.ts'
import { CallSession } from './CallSession.ts'
import type { CallSoundOptions } from './CallSound.ts'
import type { CallSocket, SessionSound } from './callParts.ts'
import type { RunningVideo } from './SessionCamera.ts'

type Message = { t: string } & Record<string, unknown>

/** The speech service's end of a call. */
class TestSocket implements CallSocket {
  readonly sent: Message[] = []
  readyState: CallSocket['readyState'] = 0
  bufferedAmount = 0
  onopen: CallSocket['onopen'] = null
  onmessage: CallSocket['onmessage'] = null
  onclose: CallSocket['onclose'] = null

  send = (data: unknown) => void this.sent.push(JSON.parse(String(data)))

  open() {
    this.readyState = 1
    this.#tell('onopen')
  }

  say = (...messages: Message[]) => {
    for (const message of messages) this.#tell('onmessage', { data: JSON.stringify(message) })
  }

  close = () => this.#end(true)

  breakOff = () => this.#end(false)

  #end(wasClean: boolean) {
    if (this.readyState > 1) return
    this.readyState = 3
    this.#tell('onclose', { wasClean })
  }

  #tell = (name: 'onclose' | 'onmessage' | 'onopen', event: object = {}) =>
    this[name]?.call(this as never, event as never)
}

interface Setup extends Partial<VoiceCallDial> {
  /** What the computer answers, by method; an error is a refusal. */
  answers?: Record<string, unknown>
  /** Opens the microphone, or refuses to. */
  microphone?: (clock: ManualClock) => Promise<void>
}

/** A call whose surroundings do what a test says. Time stands still until the test moves it. */
export function dialTestCall({ answers = {}, microphone = async () => {}, ...dial }: Setup = {}) {
  const clock = new ManualClock()
  const reach = testReach()
  const orders: [method: string, params: Record<string, unknown>][] = []
  const runs: {
    params: Record<string, unknown>
    tell: (event: unknown) => void
    end: (result: unknown) => void
  }[] = []
  let watching: HostWatchHandlers | undefined
  const ctl = {
    ...reach.ctl,
    hosts: [{ device: 'pc', version: '3.0.9', online: true }],
    seedVideoVoices: [],
    vessoExtraVoices: [] as string[],
    voiceCallVideo: true,
    getSessionModel: () => undefined,
    voiceCallUrl: () => 'wss://relay.example.org/v1/voice/call?token=token',
    async command(method: string, params: Record<string, unknown>) {
      orders.push([method, params])
      const answer = answers[method]
      if (answer instanceof Error) throw answer
      return answer
    },
    runOn: (_host: string, params: Record<string, unknown>, tell: (event: unknown) => void) =>
      new Promise((end) => runs.push({ params, tell, end })),
    abortOn: vi.fn(),
    watchHost(_host: string, handlers: HostWatchHandlers) {
      watching = handlers
      return () => {
        watching = undefined
      }
    },
  }
  const socket = new TestSocket()
  let options: CallSoundOptions | undefined
  const sound = {
    listen: () => microphone(clock),
    push: vi.fn(),
    flush: vi.fn(),
    playing: vi.fn(() => false),
    outputLevel: () => 0.5,
    microphoneLevel: () => 0.2,
    cancelsEcho: () => true,
    cue: () => 'chime' as const,
    startTone: vi.fn(),
    stopTone: vi.fn(),
    log: vi.fn(),
    end: vi.fn(async () => undefined),
  } satisfies SessionSound
  const video = {
    audioReady: vi.fn(),
    ready: vi.fn(),
    open: vi.fn(),
    turnTo: vi.fn(),
    stop: vi.fn(),
    fail: vi.fn(),
    dispose: vi.fn(),
  } satisfies RunningVideo
  const queue = { begin: vi.fn(), enqueue: vi.fn(), noteTranscript: vi.fn(), takeBack: vi.fn(async () => {}) }
  let showCamera = (_: CallCameraState) => {}
  const session = new CallSession(
    ctl as unknown as MultiNodeController,
    { host: 'pc', sessionId: 's1', cwd: '/shop', history: [], name: '小满', voiceId: '', ...dial },
    {
      clock,
      newId: () => 'call-1',
      connect: () => socket,
      createSpool: () => createMemorySpool(),
      openSound(given) {
        options = given
        return sound
      },
      hasNativeSound: true,
      video: {
        probe: async () => ({ codecs: ['vp8'] }),
        open: (_, report) => {
          showCamera = report
          return video
        },
      },
      openPhone: (options) =>
        new CallPhoneParts({
          ...options,
          clock,
          store: memoryKeyValue(),
          phone: undefined,
          onActiveChange: () => () => {},
        }),
      queue,
      onHidden: () => () => {},
    },
  )
  const leave = session.start()
  return {
    session,
    ctl,
    clock,
    socket,
    sound,
    video,
    queue,
    orders,
    runs,
    leave,
    go: reach.go,
    microphone: () => options!,
    /** The camera is like that now. */
    show: (state: CallCameraState) => showCamera(state),
    /** What the computer was told of the lease. */
    lease: () => orders.flatMap(([method, { action }]) => (method === 'call.lease' ? [action] : [])),
    notice: (notice: object) => watching?.call?.({ type: 'call-announce', ...notice } as never),
    /** Up to the moment when both can talk. */
    async connect(features = ['withdraw', 'covered', 'delivery', 'code']) {
      await settled()
      socket.open()
      socket.say({ t: 'ready', features })
      await settled()
    },
  }
}
