/*
 * Asks the relay what it interprets and starts sessions on the strength of that answer. A
 * successful capabilities() leaves behind the sign-in it was asked for, and start() refuses
 * without one, so the offer has to come first. Each session gets its surroundings from here: the
 * page's clock, output and socket, a microphone that waits its turn, and an address with a ticket.
 * All requests go through one method, which checks the sign-in both before asking and after the
 * answer.
 */
import { currentLocale, tr } from '#i18n/locale.ts'
import { type Clock, monotonicClock } from '#platform/clock.ts'
import { type LateController, type SignedIn, signedInTo } from '#relay/http/SignedIn.ts'
import { timedRequest } from '#relay/http/timedRequest.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { type InterpretationCapabilities, readCapabilities } from './capabilities.ts'
import { InterpretationError, InterpretationStaleError } from './failures.ts'
import {
  type InterpretationConfiguration,
  InterpretationSession,
  type MicrophoneStarter,
  type SessionListener,
  type SessionOptions,
} from './InterpretationSession.ts'
import { PcmStreamPlayer } from './PcmStreamPlayer.ts'
import type { SpeechOutput } from './TranslatedSpeech.ts'

const servicePath = '/v1/voice/interpretation'
const interpretationCapabilitiesPath = `${servicePath}/capabilities`

const requestLimitMs = 12_000

interface Parts {
  clock: Clock
  openOutput(): SpeechOutput
  connect(address: string): WebSocket
}

const thisPage: Parts = {
  clock: monotonicClock,
  openOutput: () => new PcmStreamPlayer(),
  connect: (address) => new WebSocket(address),
}

interface InterpreterController extends LateController {
  onLinkRestored(listener: () => void): () => void
}

/** Interprets for whoever is signed in. */
export const createInterpreterClient = (
  ctl: InterpreterController,
  startMicrophone: MicrophoneStarter,
  parts = thisPage,
) => new InterpreterClient(ctl, startMicrophone, parts)

export class InterpreterClient {
  /** For whom the relay has said what it offers. */
  #signIn: SignedIn | undefined
  #session: InterpretationSession | undefined
  /** The next microphone waits for the one before: the user may still be asked whether that may be used. */
  readonly #inTurn = oneAfterAnother()

  constructor(
    private readonly ctl: InterpreterController,
    private readonly startMicrophone: MicrophoneStarter,
    private readonly parts: Parts,
  ) {}

  /** Calls back when the relay can be reached again. */
  onLinkRestored = (listener: () => void) => this.ctl.onLinkRestored(listener)

  /** What the relay interprets at this moment, and for how much. */
  capabilities = async (signal: AbortSignal): Promise<InterpretationCapabilities> => {
    const signIn = signedInTo(this.ctl)
    // Forgotten before asking and set again only after a readable offer, so while a request runs,
    // or after it failed, start() throws InterpretationStaleError.
    this.#signIn = undefined
    const { reply, base } = await this.#ask(signIn, 'GET', interpretationCapabilitiesPath, signal)
    const capabilities = readCapabilities(reply, base)
    if (!capabilities) throw new InterpretationError(tr('无法获取同传报价。'))
    this.#signIn = signIn
    return capabilities
  }

  /** Begins to listen, and resolves when it does. One session at a time. */
  start = async (
    configuration: InterpretationConfiguration,
    listener: SessionListener,
    options: SessionOptions,
  ): Promise<void> => {
    const signIn = this.#signIn
    if (!signIn) throw new InterpretationStaleError()
    options.signal.throwIfAborted()
    // A finished session stays in the field; its aborted signal is what frees the place. A
    // translation that still plays after the service has ended keeps it taken.
    if (this.#session && !this.#session.closed.aborted)
      throw new InterpretationError(tr('麦克风正在使用，请稍后重试。'))
    // The type is written out because the closure below refers to session within its own
    // initializer. That closure runs only from session.start(), when the constant has its value.
    const session: InterpretationSession = new InterpretationSession(configuration, options, listener, {
      ...this.parts,
      isCurrent: signIn.isCurrent,
      startMicrophone: (...handlers) =>
        this.#inTurn(async () => {
          // The session may have closed while it waited its turn; then the microphone isn't opened
          // at all.
          session.closed.throwIfAborted()
          return this.startMicrophone(...handlers)
        }),
      fetchAddress: (signal) => this.#fetchAddress(signIn, signal),
    })
    // Set before the first await, so a second start() during this one already finds the place
    // taken.
    this.#session = session
    await session.start()
  }

  async #fetchAddress(signIn: SignedIn, signal: AbortSignal) {
    const { reply, base } = await this.#ask(signIn, 'POST', `${servicePath}/ticket`, signal)
    const ticket = filledText(reply.ticket)
    // A plain Error, which failureText shows to the user as a lost connection.
    if (!ticket) throw new Error('Invalid interpretation ticket')
    // Replacing only the leading http turns https into wss as well.
    const address = new URL(servicePath, base.replace(/^http/, 'ws'))
    address.searchParams.set('ticket', ticket)
    return address.href
  }

  /** The service stands at the root of the relay's address, beside whatever path that has. */
  async #ask(signIn: SignedIn, method: string, path: string, cancelled: AbortSignal) {
    // The token is read anew for each request, so one that was renewed since the offer is used.
    const auth = signIn.isCurrent() ? this.ctl.httpAuth() : null
    if (!auth) throw new InterpretationStaleError()
    const { base, token } = auth
    const headers = { authorization: `Bearer ${token}`, 'accept-language': currentLocale() }
    const ask = async (signal: AbortSignal) => {
      const response = await fetch(new URL(path, base), { method, headers, redirect: 'error', signal })
      // A body that isn't JSON becomes an empty reply, so the status can still be reported. The
      // catch swallows an abort too, which is why the signal is checked right after.
      const body: unknown = await response.json().catch(() => undefined)
      signal.throwIfAborted()
      return { ok: response.ok, status: response.status, reply: isRecord(body) ? body : {} }
    }
    const answer = await timedRequest(this.parts.clock, requestLimitMs, ask, cancelled)
    // The account may have changed while the answer was on its way; then even a good one is
    // dropped.
    if (!signIn.isCurrent()) throw new InterpretationStaleError()
    const { ok, status, reply } = answer
    if (ok) return { reply, base }
    const reason = filledText(reply.error)
    const text = `${tr('同传服务暂不可用')} (HTTP ${status})`
    throw new InterpretationError(reason ? `${text} · ${reason}` : text)
  }
}
