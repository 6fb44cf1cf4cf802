/*
 * Turns messages from the speech service and from the computer into captions, tool requests and
 * result cues. Both kinds take the same way through hear: parsed into an event, taken into the
 * words, then dispatched to handlers, several of which are the coordinator's own methods. What the
 * computer says before the service is ready is held back and replayed in order afterwards. The
 * ready message also starts the delivery check, if the service offers delivery, and tool requests
 * wait for it.
 */
import { tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
import { randomId } from '#platform/randomId.ts'
import { callServerFeatures } from '#shared/calls/callFeatures.ts'
import { joinParagraphs } from '#shared/text/whitespace.ts'
import { CallCoordinator } from '../../engine/CallCoordinator.ts'
import { parseCallEvent } from '../../engine/callEvent.ts'
import type { CallSocketProtocol } from '../../engine/callMessages.ts'
import { callQuestionPrompt } from '../../engine/callQuestion.ts'
import { callTranscriptText } from '../../engine/callTranscript.ts'
import type { CallCoordinatorIo } from '../../engine/coordinatorIo.ts'
import { type CallEventHandlers, dispatchCallEvent } from '../../engine/dispatchCallEvent.ts'
import type { VoiceCallDial } from '../VoiceCallDial.ts'
import type { CallComputer } from './CallComputer.ts'
import type { CallLease } from './CallLease.ts'
import { CallWords } from './CallWords.ts'
import type { CallLog } from './callLog.ts'
import type { CallSessionView, SessionSound } from './callParts.ts'
import { ResultCueTimer } from './ResultCueTimer.ts'

interface TalkParts {
  callId: string
  startedAt: number
  /** What the record names the other side. */
  peerName: string
  role: VoiceCallDial['role']
  clock: Clock
  computer: CallComputer
  lease: Pick<CallLease, 'deliver'>
  log: Pick<CallLog, 'trace'>
  isLive(): boolean
  /**
   * A function, as the sound is opened only after the talk has been built; undefined until then.
   */
  sound(): SessionSound | undefined
  send(message: CallSocketProtocol): void
  show(changes: Partial<CallSessionView>): void
  notify(notice: string): void
  setState: CallEventHandlers['setState']
  /** Something was said or corrected. */
  onWords(transcript: string): void
}

/** What is said in a call, and what is done for it on the computer. */
export class CallTalk {
  readonly #words: CallWords
  readonly #coordinator: CallCoordinator
  readonly #cue: ResultCueTimer
  readonly #handlers: CallEventHandlers
  #deliveryCheck: Promise<void> | undefined
  #hostTakesDelivery = false
  /** What the computer has said before the service listens; undefined from then on. */
  #early: Record<string, unknown>[] | undefined = []

  constructor(private readonly parts: TalkParts) {
    const { callId, clock, log, startedAt, show } = parts
    this.#words = new CallWords(startedAt, log.trace)
    this.#coordinator = new CallCoordinator(callId, this.#coordinatorIo())
    this.#cue = new ResultCueTimer(clock, (cue) => show({ cue }))
    // Comes last, because #eventHandlers reads #coordinator at once and takes methods from it.
    this.#handlers = this.#eventHandlers()
  }

  #coordinatorIo(): CallCoordinatorIo {
    const { computer, isLive, log, send } = this.parts
    return {
      live: isLive,
      signal: send,
      toolResult: (callId, text, status) => send({ t: 'toolResult', callId, text, status }),
      // A function and not a value, since the computer's answer arrives after the coordinator is
      // built.
      hostTakesDelivery: () => this.#hostTakesDelivery,
      prompt: (question, header) => callQuestionPrompt(question, this.#words.transcript, header),
      run: computer.run,
      abort: computer.abort,
      withdrawDelivery: computer.withdrawDelivery,
      ...(computer.insert && { legacyInsert: computer.insert }),
      newId: randomId,
      trace: log.trace,
      resultCue: (task, code) => {
        // Plays the cue as well as naming it; with no sound open, the screen isn't told of the
        // result either.
        const sound = this.parts.sound()?.cue()
        if (!sound) return
        this.#cue.tell(task)
        log.trace('cue.shown', { task, code, sound })
      },
    }
  }

  #eventHandlers(): CallEventHandlers {
    const { log, setState, show, sound } = this.parts
    const coordinator = this.#coordinator
    return {
      setState,
      sink: sound,
      setError: (message) => show({ error: tr(message || '通话出错') }),
      // How a request travels depends on what the computer takes.
      runTool: async (...question) => {
        // Passes at once while no check has been started; otherwise the request waits until the
        // computer's answer is known.
        await this.#deliveryCheck
        await coordinator.ask(...question)
      },
      runWithdraw: async (...request) => {
        await this.#deliveryCheck
        await coordinator.withdraw(...request)
      },
      onAck: coordinator.ack,
      onAnnounce: coordinator.announce,
      onRead: coordinator.read,
      onResultSpeaking: (task) => {
        // Only the task told of last matches; asking also takes its cue off the screen.
        if (this.#cue.isSpeaking(task)) log.trace('cue.cleared', { task, code: 'speaking' })
      },
    }
  }

  /** Takes in a message of the speech service. */
  hear(message: Record<string, unknown>) {
    const isReady = message.t === 'ready'
    // The features have to be known before the ready event is dispatched, and the held messages
    // follow only after that dispatch.
    if (isReady) this.#begin(message)
    const { clock, onWords, show } = this.parts
    const event = parseCallEvent(message)
    if (this.#words.hear(event, clock.now())) {
      show({ captions: this.#words.transcript })
      onWords(this.#transcript())
    }
    dispatchCallEvent(event, this.#handlers)
    if (isReady) this.#tellEarly()
  }

  /** A result of the computer that comes before the service listens is told as soon as it does. */
  hearComputer(message: Record<string, unknown>) {
    if (this.#early) this.#early.push(message)
    else this.hear(message)
  }

  #tellEarly() {
    const early = this.#early ?? []
    // Cleared before the replay: messages that come from now on go straight to hear, and a ready
    // among the held ones finds an empty list instead of starting the replay again.
    this.#early = undefined
    for (const message of early) this.hear(message)
  }

  /** The service tells what it can do. */
  #begin(message: object) {
    const { log, notify, role } = this.parts
    const features = callServerFeatures(message)
    log.trace('ready', { features: features.size })
    this.#coordinator.setFeatures(features)
    // Another ready doesn't start a second check; runTool and runWithdraw await this same promise.
    if (features.has('delivery')) this.#deliveryCheck ??= this.#checkDelivery()
    if (!role || features.has('code')) return
    log.trace('role.unsupported', { role })
    notify(tr('这条中继还没更新,通话里它可能把自己说成「同事」'))
  }

  async #checkDelivery() {
    const { computer, isLive, lease, log } = this.parts
    const { takes, code } = await computer.takesDelivery()
    // The call may end while the computer is answering, and the lease must then be left alone.
    if (!isLive()) return
    this.#hostTakesDelivery = takes
    log.trace('host.delivery', { delivery: Number(takes), code })
    // Asked after #hostTakesDelivery is set, because the coordinator is given that field through
    // its io; the lease is told only if the coordinator agrees.
    if (this.#coordinator.takesDelivery()) lease.deliver()
  }

  /** Somebody waits for an answer from the computer. */
  openCalls = () => this.#coordinator.openCalls()

  isUserSpeaking = () => this.#words.isUserSpeaking

  #transcript = () => callTranscriptText(this.#words.transcript, this.parts.peerName)

  /** Ends what is under way; the answer is what the call's record has to say. */
  hangUp(): string {
    // Taken before the coordinator hangs up, so that the record is read while its requests are
    // still as the call left them.
    const text = joinParagraphs([this.#transcript(), this.#coordinator.record()])
    this.#cue.clear()
    this.#coordinator.hangUp()
    return text
  }
}
