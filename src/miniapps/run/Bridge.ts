/*
 * Serves one app's page over a message port. A message is dropped, refused or handed to
 * BridgeCalls, and its answer goes back under the same id. Bridge and calls share one abort
 * signal: once it has fired, nothing more is heard or posted.
 */
import { quietly } from '#shared/Listeners.ts'
import type { MiniAppRoomEvent } from '#shared/miniapps/relayEvents.ts'
import { isRecord } from '#shared/records.ts'
import { MiniAppError } from '../records/MiniAppError.ts'
import { BridgeCalls, type CallOptions, type Viewport } from './BridgeCalls.ts'
import { fitsAsJson } from './jsonSize.ts'

type MiniAppEvent =
  | { event: 'visibility'; data: boolean }
  | { event: 'room'; data: MiniAppRoomEvent }
  | { event: 'viewport'; data: Viewport }

/** What crosses the port: an app's requests, their answers, and what the phone tells by itself. */
type MiniAppBridgeMessage =
  | { id: string; method: string; params?: unknown }
  | { id: string; ok: true; result: unknown }
  | { id: string; ok: false; error: { code: string; message: string } }
  | MiniAppEvent

export interface BridgeOptions extends CallOptions {
  /** Ends the bridge. */
  signal: AbortSignal
  /** The app wants to be closed. */
  close: () => void
  /** The relay has ended the run. */
  onInvalidated: (error: MiniAppError) => void
}

const mostAtOnce = 8
const mostRequests = 20_000
const longestId = 100
/**
 * Measured over the whole message as JSON, with its id and method.
 */
const mostBytes = 270_000

const endingCodes = ['miniapp_banned', 'miniapp_withdrawn', 'session_expired']

/** The only way by which a running app reaches anything. Whatever comes over the port is taken for hostile. */
export class Bridge {
  #inFlight = 0
  /**
   * Holds accepted ids for the whole run, so an answer can't be mistaken for another's; its size
   * also counts towards `mostRequests`.
   */
  readonly #usedIds = new Set<string>()
  readonly #over = new AbortController()
  readonly #calls: BridgeCalls

  constructor(
    private readonly port: MessagePort,
    private readonly options: BridgeOptions,
  ) {
    this.#calls = new BridgeCalls(options, this.#over.signal)
    options.signal.addEventListener('abort', this.stop, { signal: this.#over.signal })
    // Setting `onmessage` also starts the port, which a listener added with `addEventListener`,
    // such as the run's flood watch, doesn't do.
    port.onmessage = ({ data }) => this.#heard(data)
    // A signal that has already fired sends no further event.
    if (options.signal.aborted) this.stop()
  }

  get saving() {
    return this.#calls.saving
  }

  event = (event: MiniAppEvent) => this.#post(event)

  stop = () => {
    if (this.#over.signal.aborted) return
    this.#over.abort()
    this.port.onmessage = null
    this.port.close()
  }

  #heard(message: unknown) {
    if (this.#over.signal.aborted || !isRecord(message)) return
    const { id, method, params } = message
    // Without a fresh, usable id no answer could be matched to its request, so there is none.
    if (typeof id !== 'string' || !id || id.length > longestId || this.#usedIds.has(id)) return
    if (typeof method !== 'string') return
    if (this.#inFlight >= mostAtOnce || this.#usedIds.size >= mostRequests)
      return this.#refuse(id, new MiniAppError('Too many requests', 'rate_limited'))
    if (!fitsAsJson(message, mostBytes))
      return this.#refuse(id, new MiniAppError('Request too large', 'too_large'))
    // Refused requests don't get this far, so the app may try again with the same id.
    this.#usedIds.add(id)
    if (method === 'close') return this.#close(id)
    void this.#serve(id, method, params)
  }

  #close(id: string) {
    // The answer has to go first, since nothing is posted after `stop`.
    this.#post({ id, ok: true, result: { ok: true } })
    this.stop()
    quietly(this.options.close)
  }

  async #serve(id: string, method: string, params: unknown) {
    // Runs before the first `await`, so a burst of messages is counted in full: with eight
    // unanswered, the ninth is refused.
    this.#inFlight++
    try {
      this.#post({ id, ok: true, result: await this.#calls.answer(method, params) })
    } catch (error) {
      // What went wrong inside the phone is none of the app's business.
      const told = error instanceof MiniAppError ? error : new MiniAppError('Request failed')
      // The app is told before the run ends, because that closes the port.
      this.#refuse(id, told)
      if (endingCodes.includes(told.code)) this.options.onInvalidated(told)
    } finally {
      this.#inFlight--
    }
  }

  #refuse(id: string, { code, message }: MiniAppError) {
    this.#post({ id, ok: false, error: { code, message } })
  }

  #post(message: MiniAppBridgeMessage) {
    if (this.#over.signal.aborted) return
    try {
      this.port.postMessage(message)
    } catch {
      // `postMessage` throws on a value that can't be cloned; the app would wait for that answer
      // in vain, so the bridge ends.
      this.stop()
    }
  }
}
