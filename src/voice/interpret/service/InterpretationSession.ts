import { tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
import { filledText, isCount, isRecord, readRows } from '#shared/records.ts'
import { base64ToBytes } from '#shared/text/base64.ts'
import { directionOf, isCaptionsOnly, type LanguagePair } from '../languagePairs.ts'
import { type CaptionLine, Captions } from './Captions.ts'
import { readPair } from './capabilities.ts'
import { connectionLost, InterpretationError, InterpretationStaleError, queuedTooLong } from './failures.ts'
import { PacedSender } from './PacedSender.ts'
import { type SpeechOutput, TranslatedSpeech } from './TranslatedSpeech.ts'

const connectLimitMs = 30_000
const releaseLimitMs = 30_000
const endLimitMs = 15_000
const watchEveryMs = 500

/** A microphone that is on. */
export interface InterpreterMicrophone {
  stop(): void
  /** Stops once everything that was said has been handed on. */
  stopAndDrain?(): Promise<void>
}

/** Opens the microphone: each piece is base64 of mono 16-bit sound at 16 kHz. It tells when it is lost. */
export type MicrophoneStarter = (
  onFrame: (frame: string) => void,
  onError: (error: Error) => void,
) => Promise<InterpreterMicrophone>

/** A direction, with the voice that the translation is given; without one the service chooses. */
export type InterpretationConfiguration = LanguagePair & { readonly speakerId?: string }

/** What becomes of a session. Exactly one of the last four ends it, unless its own signal does. */
export interface SessionListener {
  line(line: CaptionLine): void
  /** The whole translation, to be heard again. */
  audio(clip: Blob): void
  receipt(credits: number): void
  /** All is said, heard and paid. */
  settled(): void
  /** It is over, and nobody knows what it cost. */
  unconfirmed(): void
  /** It is over and cost nothing. */
  cancelled(): void
  failed(error: unknown): void
}

export interface SessionOptions {
  /** Ends the session without another word. */
  signal: AbortSignal
  /** The speaker has finished. */
  release: AbortSignal
  /** The translation is heard only when the speaker has finished. */
  halfDuplex?: boolean
}

/** What a session needs of the world around it. */
export interface SessionParts {
  clock: Clock
  /** Whether the same person is still signed in to the same relay. */
  isCurrent(): boolean
  startMicrophone: MicrophoneStarter
  openOutput(): SpeechOutput
  /** Where the service waits for this session, and for no other. */
  fetchAddress(signal: AbortSignal): Promise<string>
  connect(address: string): WebSocket
}

/** Somebody speaks, and is interpreted. */
export class InterpretationSession {
  readonly #captions = new Captions()
  readonly #sender: PacedSender
  readonly #speech: TranslatedSpeech | undefined
  readonly #closing = new AbortController()
  #microphone: InterpreterMicrophone | undefined
  #cancelLimit = () => {}
  #beReady = () => {}
  #isConfigured = false
  #isStarted = false
  #isReleased = false
  #isDraining = false
  #hasHeard = false
  /** The service has said its last word; the translation may still be playing. */
  #hasEnded = false

  constructor(
    private readonly configuration: InterpretationConfiguration,
    private readonly options: SessionOptions,
    private readonly listener: SessionListener,
    private readonly parts: SessionParts,
  ) {
    const { clock } = parts
    this.#sender = new PacedSender(clock)
    if (!isCaptionsOnly(configuration))
      this.#speech = new TranslatedSpeech(parts.openOutput(), clock, options.halfDuplex === true)
  }

  /** Aborts when the session is closed. */
  get closed() {
    return this.#closing.signal
  }

  get #isOver() {
    return this.#hasEnded || this.closed.aborted
  }

  /** Resolves when the service listens. What goes wrong until then fails it, and the listener hears nothing of that. */
  async start(): Promise<void> {
    const { signal, release } = this.options
    const ready = new Promise<void>((resolve) => {
      this.#beReady = resolve
    })
    this.#limit(connectLimitMs, this.#loseConnection)
    signal.addEventListener('abort', () => this.#close(), { signal: this.closed })
    release.addEventListener('abort', this.#release, { signal: this.closed })
    if (release.aborted) this.#release()
    try {
      await this.#step(() => this.#openMicrophone())
      await this.#step(() => this.#speech?.whenAudible())
      const address = await this.#step(() => this.parts.fetchAddress(this.closed))
      await this.#step(() => {
        this.#connect(address)
        return ready
      })
      this.#isStarted = true
    } catch (error) {
      this.#close(error)
      throw error
    }
  }

  /** The speaker has finished: the rest is sent, translated and heard. */
  #release = () => {
    if (this.#isReleased || this.#isOver) return
    this.#isReleased = true
    this.#limit(releaseLimitMs, this.#loseConnection)
    void this.#finishSpeaking()
  }

  /** One step of the start. It counts only if the session is still on, and still its owner's. */
  async #step<Result>(take: () => Result | Promise<Result>): Promise<Result> {
    const { closed } = this
    const expectWanted = () => {
      closed.throwIfAborted()
      if (!this.parts.isCurrent()) throw new InterpretationStaleError()
    }
    expectWanted()
    const over = new Promise<never>((_, reject) => {
      closed.addEventListener('abort', () => reject(closed.reason), { once: true })
    })
    const result = await Promise.race([over, (async () => take())()])
    expectWanted()
    return result
  }

  async #openMicrophone() {
    const microphone = await this.parts.startMicrophone(this.#hear, this.#fail)
    if (this.#isReleased || this.#isOver) microphone.stop()
    else this.#microphone = microphone
  }

  #hear = (frame: string) => {
    if (this.#isOver || (this.#isReleased && !this.#isDraining)) return
    const pcm = base64ToBytes(frame)
    if (pcm.length === 0) return
    if (pcm.length % 2 || !this.#sender.push(pcm)) return this.#fail(queuedTooLong())
    this.#hasHeard = true
  }

  async #finishSpeaking() {
    const microphone = this.#microphone
    if (microphone?.stopAndDrain) {
      this.#isDraining = true
      try {
        await microphone.stopAndDrain()
      } catch (error) {
        return this.#fail(error)
      } finally {
        this.#isDraining = false
      }
    }
    microphone?.stop()
    if (this.#isOver) return
    if (!this.#sender.isOpen && !this.#hasHeard) return this.#end(() => this.listener.cancelled())
    this.#speech?.release()
    this.#limit(releaseLimitMs, this.#loseConnection)
    this.#sender.finish(() => {
      this.#say({ t: 'end' })
      this.#limit(endLimitMs, this.#lineBroke)
    })
  }

  // The line to the service

  #socket: WebSocket | undefined

  #connect(address: string) {
    const { closed } = this
    const socket = this.parts.connect(address)
    this.#socket = socket
    socket.binaryType = 'arraybuffer'
    socket.addEventListener('message', ({ data }) => this.#take(data), { signal: closed })
    for (const event of ['close', 'error'])
      socket.addEventListener(event, this.#lineBroke, { signal: closed })
    const stopWatching = this.parts.clock.every(watchEveryMs, () => {
      if (!this.#isOver && !this.parts.isCurrent()) this.#fail(new InterpretationStaleError())
    })
    closed.addEventListener('abort', () => {
      stopWatching()
      socket.close()
    })
  }

  #say(message: object) {
    this.#socket?.send(JSON.stringify(message))
  }

  #take(data: unknown) {
    if (this.#isOver) return
    try {
      if (data instanceof ArrayBuffer) this.#speech?.hear(new Uint8Array(data))
      else this.#read(JSON.parse(String(data)))
    } catch (error) {
      this.#fail(error)
    }
  }

  #read(message: unknown) {
    if (!isRecord(message)) return
    const { code, credits } = message
    switch (message.t) {
      case 'configure':
        return this.#configure(message)
      case 'ready':
        return this.#listen()
      case 'subtitle': {
        const line = this.#captions.read(message.event, message.text)
        return line && this.listener.line(line)
      }
      case 'cancelled':
        return this.#end(() => this.listener.cancelled())
      case 'usage_unconfirmed':
        return this.#end(() => this.listener.unconfirmed())
      case 'error': {
        if (code === 'missing_provider_usage') return this.#end(() => this.listener.unconfirmed())
        if (isCount(credits)) this.listener.receipt(credits)
        const text = filledText(message.message) ?? filledText(code)
        return this.#fail(text ? new InterpretationError(text) : connectionLost())
      }
      case 'ended':
        if (!isCount(credits)) throw connectionLost()
        return this.#settle(credits)
    }
  }

  /** The service says what it offers at this moment; what was chosen may be gone. */
  #configure({ publicVoices, captionPairs }: Record<string, unknown>) {
    if (this.#isConfigured) return
    this.#isConfigured = true
    const { source, target, speakerId, mode = 's2s' } = this.configuration
    if (speakerId && !readRows(publicVoices, filledText).includes(speakerId))
      throw new InterpretationError(tr('此节点未开通所选音色。'))
    if (isCaptionsOnly(this.configuration) && !directionOf(readRows(captionPairs, readPair), source, target))
      throw new InterpretationError(tr('当前节点不支持此字幕方向。'))
    this.#say({ ...this.configuration, mode, t: 'start' })
  }

  #listen() {
    if (this.#sender.isOpen || !this.#socket) return
    if (!this.#isReleased) this.#cancelLimit()
    this.#sender.open(this.#socket)
    this.#beReady()
  }

  // How it ends

  #settle(credits: number) {
    const { listener } = this
    const speech = this.#speech
    listener.receipt(credits)
    if (this.options.halfDuplex && speech?.isSilent && this.#captions.hasTranslation)
      throw new InterpretationError(tr('未收到译文语音，请重试。'))
    const clip = speech?.clip()
    if (clip) listener.audio(clip)
    this.#hasEnded = true
    this.#microphone?.stop()
    speech?.release()
    this.#limit(speech?.remainingMs ?? 0, () => this.#end(() => listener.settled()))
  }

  /** Before the speaker had finished that is a failure; afterwards all may have been done, and paid for. */
  #lineBroke = () => {
    if (this.#hasEnded) return
    if (!this.#isReleased) return this.#loseConnection()
    const { hasSent } = this.#sender
    this.#end(() => (hasSent ? this.listener.unconfirmed() : this.listener.cancelled()))
  }

  #loseConnection = () => this.#fail(connectionLost())

  #fail = (error: unknown) => {
    if (this.closed.aborted) return
    this.#close(error)
    if (this.#isStarted) this.listener.failed(error)
  }

  #end(tell: () => void) {
    if (this.closed.aborted) return
    this.#close()
    tell()
  }

  #limit(ms: number, action: () => void) {
    this.#cancelLimit()
    this.#cancelLimit = this.parts.clock.after(ms, action)
  }

  #close(reason: unknown = new DOMException('Session closed', 'AbortError')) {
    if (this.closed.aborted) return
    this.#cancelLimit()
    this.#microphone?.stop()
    this.#sender.close()
    this.#speech?.close()
    this.#closing.abort(reason)
  }
}
