/*
 * Runs one voice call, with video if dialled so, and publishes what the screen shows through
 * Store. Setting up goes in a fixed order: lease, briefing, camera probe, socket, sound,
 * microphone; a call that ends during one of the awaited steps goes no further. Socket messages
 * pass the camera's hooks and then go to CallTalk, whose replies leave through #send. Once setting
 * up is under way, a hang-up, an error, a lost lease and a closed socket all end in hangUp, which
 * takes effect only once and hands the record to the save queue or drops it.
 */
import { tr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { callStartFeatures } from '#shared/calls/callFeatures.ts'
import { parseJson } from '#shared/json.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import type { RecordingResult } from '../../audio/recording.ts'
import { recordingStopText } from '../../audio/recordingStopText.ts'
import { translateStopText } from '../../audio/translateStopText.ts'
import { type CallSocketProtocol, callHotwords } from '../../engine/callMessages.ts'
import type { CallSetup } from '../../engine/callSetup.ts'
import { callSaveDecision, emptyCallTranscript } from '../../engine/callTranscript.ts'
import { callSaveAccount } from '../../save/callSaveAccount.ts'
import type { CallVideoCapability } from '../camera/callCamera.ts'
import type { CallPhoneParts } from '../phone/CallPhoneParts.ts'
import type { VoiceCallDial } from '../VoiceCallDial.ts'
import type { CallViewState } from '../view/callView.ts'
import { briefCall, briefingNotice } from './briefCall.ts'
import { CallComputer } from './CallComputer.ts'
import { CallLease } from './CallLease.ts'
import { CallTalk } from './CallTalk.ts'
import { CallLog } from './callLog.ts'
import { callMicrophoneError } from './callMicrophoneError.ts'
import type { CallParts, CallSessionView, CallSocket, SessionSound } from './callParts.ts'
import { callPeerName, shownPeerName } from './callPeer.ts'
import { cameraAtFirst, SessionCamera } from './SessionCamera.ts'
import { SoundWatch } from './SoundWatch.ts'
import { voiceOfCall } from './voiceOfCall.ts'

/**
 * The readyState of a WebSocket that is open; #send drops messages in other states.
 */
const socketOpen = 1

const messageOf = (error: unknown) => tr(errorMessage(error))

/** One call from dialling to hanging up. When its socket or its lease is lost it ends; nothing is resumed. */
export class CallSession extends Store<CallSessionView> {
  /** What the screen calls the other side. */
  readonly name: string
  readonly #callId: string
  readonly #startedAt: number
  readonly #peerName: string
  /** The cloud assistant's side of the controller, in a call through it. */
  readonly #road: MultiNodeController
  readonly #log: CallLog
  readonly #computer: CallComputer
  readonly #lease: CallLease
  readonly #talk: CallTalk
  readonly #camera: SessionCamera | undefined
  readonly #notices = new Set<string>()
  /**
   * Undo steps that hangUp runs; whatever this class subscribes to directly has to be pushed here,
   * or it outlives the call.
   */
  readonly #stops: (() => void)[] = []
  #socket: CallSocket | undefined
  #sound: SessionSound | undefined
  #phone: CallPhoneParts | undefined
  #soundWatch: SoundWatch | undefined
  #hasBegun = false
  #isLive = true
  /** Without it nobody has talked, whatever the service may have said. */
  #hasMicrophone = false
  #recordingFailure: string | undefined
  #account = ''
  /**
   * Set at the first state that differs from connecting. While undefined, a broken line counts as
   * a call that never came about.
   */
  #liveSince: number | undefined
  #stay = () => {}

  constructor(
    private readonly ctl: MultiNodeController,
    private readonly dial: VoiceCallDial,
    private readonly parts: CallParts,
  ) {
    super({
      state: 'connecting',
      seconds: 0,
      level: 0,
      captions: emptyCallTranscript,
      camera: dial.video ? cameraAtFirst : undefined,
    })
    const { clock, hasNativeSound, newId } = parts
    this.#callId = newId()
    this.#startedAt = clock.now()
    this.name = shownPeerName(dial)
    this.#peerName = callPeerName(dial)
    this.#road = dial.callHost ?? ctl
    this.#log = new CallLog({
      clock,
      startedAt: this.#startedAt,
      write: this.#write,
      send: this.#send,
      tellsService: hasNativeSound,
    })
    this.#computer = new CallComputer(this.#road, dial, clock)
    const leased = { ...this.#computer.place, callId: this.#callId }
    this.#lease = new CallLease(this.#computer, leased, clock, this.#leaseLost)
    this.#talk = new CallTalk({
      callId: this.#callId,
      startedAt: this.#startedAt,
      peerName: this.#peerName,
      clock,
      computer: this.#computer,
      lease: this.#lease,
      log: this.#log,
      isLive: () => this.#isLive && this.#computer.isCurrent(),
      sound: () => this.#sound,
      send: this.#send,
      role: dial.role,
      show: (changes) => this.change(changes),
      notify: this.#notify,
      setState: this.#setState,
      onWords: (text) => parts.queue.noteTranscript(this.#account, this.#callId, text),
    })
    if (dial.video) this.#camera = new SessionCamera((camera) => this.change({ camera }))
  }

  /** The call lasts as long as its screen, which may be taken down and put up again at once; the answer ends it. */
  readonly start = () => {
    this.#stay()
    if (!this.#hasBegun) void this.#begin()
    this.#hasBegun = true
    return () => {
      // The hang-up waits for one turn of the clock, so a screen that is put up again at once
      // cancels it through #stay, and #hasBegun keeps that second start from dialling again.
      this.#stay = this.parts.clock.after(0, this.hangUp)
    }
  }

  // Setting the call up

  async #begin() {
    const url = this.#road.voiceCallUrl()
    if (!url) {
      // Nothing has been opened yet, so the call is only marked as over; a later hangUp then
      // returns at once and saves nothing.
      this.#isLive = false
      return this.change({ error: tr('请先登录'), state: 'ended' })
    }
    const phone = this.parts.openPhone({ peer: this.name, trace: this.#log.trace })
    this.#phone = phone
    this.#stops.push(phone.subscribe(() => this.change({ phone: phone.snapshot() })))
    this.change({ phone: phone.snapshot() })
    // Errors of the steps in #connect land in #fail. The one #whileLive throws for an ended call
    // goes unseen, since #fail returns when the call is over.
    await this.#connect(url).catch(this.#fail)
  }

  async #connect(url: string) {
    const { clock, onHidden, video } = this.parts
    const { diagnose, elapsed, trace } = this.#log
    this.#stops.push(this.#computer.watch(this.#hearComputer), onHidden(this.hideCamera))
    // Starts before the lease is awaited, so that both run side by side; the result is used only
    // after the lease holds.
    const briefing = briefCall(this.dial, this.#computer, clock)
    await this.#whileLive(this.#protect())
    diagnose('connect.lease', elapsed())
    this.#lease.keepAlive()
    const setup = await this.#whileLive(briefing)
    diagnose('connect.brief', elapsed())
    trace('briefing', setup.trace)
    this.#notify(briefingNotice(setup))
    const voice = voiceOfCall(this.#road, this.dial)
    const takesStills = this.#road.seedVideoVoices.includes(voice)
    const capability = this.#camera && (await this.#whileLive(video.probe(takesStills)))
    // The greeting is sent when the socket opens; voice, briefing and codecs have to be settled by
    // then, which is why the probe comes first.
    const socket = this.#openSocket(url, () => this.#greet(voice, setup, capability))
    // Comes before #listen, because SessionCamera passes a waiting configuration to its video when
    // the microphone opens and needs the video to exist by then.
    if (capability) this.#camera?.begin(video, socket, capability)
    this.#openSound()
    await this.#listen()
  }

  /** What a step brings; nothing follows it when the call has ended meanwhile. */
  async #whileLive<T>(step: Promise<T>): Promise<T> {
    const result = await step
    if (!this.#goesOn()) throw new Error('the call has ended')
    return result
  }

  /** Whether there is still a call. It ends with the sign-in under which it began. */
  #goesOn() {
    // Asking has an effect: if the sign-in is no longer current, this hangs up before it answers
    // false.
    if (this.#isLive && !this.#computer.isCurrent()) this.hangUp()
    return this.#isLive
  }

  async #protect() {
    try {
      await this.#lease.begin()
    } catch (error) {
      const problem = this.dial.cloudCalls
        ? '无法连接云主机，请稍后重试。'
        : '无法确认所属电脑的通话保护。请确认电脑在线并更新到最新版本后重试。'
      throw new Error(`${tr(problem)} ${messageOf(error)}`)
    }
  }

  #leaseLost = () => {
    const problem = this.dial.cloudCalls
      ? '云主机连接已中断，通话已结束，正在尝试保存记录。'
      : '与所属电脑的通话连接已中断，通话已结束，正在尝试保存记录。'
    this.#fail(new Error(problem))
  }

  #openSocket(url: string, greet: () => void): CallSocket {
    const socket = this.parts.connect(url)
    this.#socket = socket
    socket.onopen = () => {
      if (!this.#goesOn()) return
      try {
        // Runs in an event handler, outside the promise chain of #connect, so its error has to be
        // brought to #fail here.
        greet()
      } catch (error) {
        this.#fail(error)
      }
    }
    socket.onmessage = ({ data }) => this.#hear(parseJson(String(data)))
    // A clean close is an ordinary end without an error. If the close that hangUp itself asks for
    // is reported here, it changes nothing, as the call is over by then.
    socket.onclose = ({ wasClean }) => (wasClean ? this.hangUp() : this.#breakOff())
    return socket
  }

  /** The line is gone. What the service has said of it before stays. */
  #breakOff() {
    if (this.snapshot().error) return this.hangUp()
    const hasBegun = this.#liveSince !== undefined
    this.#fail(new Error(hasBegun ? '通话连接已中断，通话已结束，正在尝试保存记录。' : '无法建立通话'))
  }

  #greet(picked: string, { instructions, history }: CallSetup, capability: CallVideoCapability | undefined) {
    const { name, role, title } = this.dial
    this.#log.diagnose('connect.ws', this.#log.elapsed())
    // Time has passed since the voice was picked, so it is put to voiceOfCall again as the wanted
    // one; if the answer differs, the call fails rather than go on in another voice.
    const voice = voiceOfCall(this.#road, { ...this.dial, voiceId: picked })
    if (voice !== picked) throw new Error('通话音色已不可用')
    const codecs = capability?.codecs ?? []
    // With no codecs or no history, the length 0 is spread, which adds nothing: the message then
    // has no video or history key at all.
    this.#send({
      t: 'start',
      voice,
      ...(codecs.length && { video: { source: 'camera', codecs } }),
      instructions,
      ...(history.length && { history }),
      ...callHotwords(name, title),
      ...callStartFeatures(role),
    })
    this.#log.greeted()
  }

  #openSound() {
    const { clock, createSpool, hasNativeSound, openSound, queue } = this.parts
    const { host, sessionId, callHost } = this.dial
    const { diagnose, trace } = this.#log
    const spool = createSpool(this.#callId)
    spool.onStopped((stop) => this.change({ recordingNote: translateStopText(recordingStopText(stop), tr) }))
    this.#account = callSaveAccount(this.ctl)
    // The queue learns of the call before any sound is recorded. #save comes back to this entry
    // under the same callId, by enqueue or takeBack.
    queue.begin(this.ctl, {
      callId: this.#callId,
      host,
      sessionId,
      peerName: this.#peerName,
      startedAt: this.#startedAt,
      spool,
      world: this.#computer.place.world,
      cloud: callHost?.boundCloud,
    })
    diagnose('native.available', Number(hasNativeSound))
    const sound = openSound({
      spool,
      onFrame: (d) => this.#send({ t: 'audio', d }),
      onPlayed: () => this.#send({ t: 'sinkIdle' }),
      onSilenced: (error) => this.#fail(callMicrophoneError(error, '麦克风已中断')),
      onUnrecorded: this.#noteUnrecorded,
      onEvent: diagnose,
      onMicrophoneEvent: (event, value) => trace(event, { value }),
    })
    this.#sound = sound
    this.#soundWatch = new SoundWatch({
      sound,
      clock,
      log: this.#log,
      talk: this.#talk,
      isAssistantSpeaking: () => this.snapshot().state === 'speaking',
      showLevel: (level) => this.change({ level }),
    })
  }

  async #listen() {
    const sound = this.#sound!
    await sound.listen().catch((error: unknown) => {
      throw callMicrophoneError(error, '拿不到麦克风')
    })
    // The call may have ended while the microphone was opening; the screen, camera and phone must
    // not be told of it then.
    if (!this.#goesOn()) return
    this.#hasMicrophone = true
    this.change({ isRecorded: true })
    this.#log.diagnose('mic.open', Number(sound.cancelsEcho()))
    this.#camera?.microphoneOpen()
    this.#phone?.microphoneOpen()
  }

  #noteUnrecorded = (error: unknown) => {
    if (!this.#isLive) return
    this.#recordingFailure ??= errorMessage(error)
    this.change({ recordingNote: `${tr('本次通话未录音：')}${tr(this.#recordingFailure)}` })
  }

  // What happens during the call

  #hear = (message: unknown) => {
    if (!this.#goesOn() || !isRecord(message)) return
    if (message.t === 'videoReady') this.#camera?.configured(message)
    if (message.t === 'videoError') {
      this.#camera?.fail(filledText(message.message) ?? '视频连接失败，语音通话仍在继续')
    }
    if (message.t === 'ready') {
      this.#camera?.serviceReady()
      this.#log.diagnose('connect.ready', this.#log.elapsed())
    }
    this.#talk.hear(message)
  }

  #hearComputer = (message: Record<string, unknown>) => {
    if (this.#goesOn()) this.#talk.hearComputer(message)
  }

  #setState = (state: CallViewState) => {
    if (state === 'ended') return this.hangUp()
    if (state === this.snapshot().state) return
    this.change({ state })
    this.#soundWatch?.stateChanged()
    // Later changes, such as to speaking, stop here, so that the seconds are started once and the
    // phone is told of the connection once.
    if (this.#liveSince !== undefined) return
    const { clock } = this.parts
    const since = clock.now()
    this.#liveSince = since
    this.#phone?.connected()
    this.#stops.push(
      clock.every(1000, () => {
        // Worked out from the start and not counted up, so a late tick loses nothing: 3,700 ms
        // after the start it shows 3.
        if (this.#goesOn()) this.change({ seconds: Math.floor((clock.now() - since) / 1000) })
      }),
    )
  }

  #notify = (notice: string | undefined) => {
    // The set drops repeats and keeps the order: A, B and A again show as A · B.
    if (notice) this.change({ notice: [...this.#notices.add(notice)].join(' · ') })
  }

  #send = (message: CallSocketProtocol) => {
    if (this.#socket?.readyState === socketOpen) this.#socket.send(JSON.stringify(message))
  }

  #write = (line: string) => {
    console.info(line)
    this.#sound?.log(line)
  }

  // What the user does

  minimize = () => {
    this.hideCamera()
    this.#phone?.minimized()
  }

  restore = () => this.#phone?.restored()

  hideCamera = () => this.#camera?.hide()
  toggleCamera = () => this.#camera?.toggle()
  flipCamera = () => this.#camera?.flip()
  toggleSpeaker = () => this.#phone?.toggleSpeaker()
  openOverlaySettings = () => this.#phone?.openOverlaySettings()
  snoozeOverlay = () => this.#phone?.snoozeOverlay()

  // The end

  #fail = (error: unknown) => {
    // An error after the end is swallowed. Otherwise it is put in the view before hangUp, whose
    // own change leaves the error field alone.
    if (!this.#goesOn()) return
    this.change({ error: messageOf(error) || tr('无法建立通话') })
    this.hangUp()
  }

  hangUp = () => {
    if (!this.#isLive) return
    // Comes first, so that whatever is called back while things are taken down finds the call over
    // and can't hang up again.
    this.#isLive = false
    for (const stop of this.#stops) stop()
    this.#camera?.end()
    this.#soundWatch?.end()
    // The recording may still be in the making when this returns; the promise goes on to #save
    // unawaited, and is undefined if no sound was opened.
    const recording = this.#sound?.end()
    const text = this.#talk.hangUp()
    this.#save(this.#hasMicrophone ? text : '', recording)
    // Must come before close, since #send lets messages through only on an open socket.
    this.#send({ t: 'stop' })
    this.#socket?.close()
    this.#phone?.hangUp()
    this.change({ state: 'ended', level: 0, camera: undefined })
  }

  #save(transcript: string, recording: Promise<RecordingResult | undefined> | undefined) {
    const { clock, queue } = this.parts
    const callId = this.#callId
    // The sound may have been opened without the microphone ever following; a recording from such
    // a call doesn't count.
    const hasRecording = recording !== undefined && this.#hasMicrophone
    if (!callSaveDecision({ saved: false, transcript, hasRecording }).save) {
      void this.#lease.end()
      void queue.takeBack(callId)
      return
    }
    // The lease isn't ended on this path but handed over, while a call that isn't saved ends it
    // above.
    this.#lease.handOver()
    // wallMs counts from dialling, not from #liveSince: dialled at 10,000 and hung up at 75,000 it
    // is 65,000, the time spent connecting included.
    queue.enqueue(this.ctl, {
      callId,
      transcript,
      wallMs: clock.now() - this.#startedAt,
      recording: recording ?? Promise.resolve(undefined),
      recordingFailure: this.#recordingFailure,
    })
  }
}
