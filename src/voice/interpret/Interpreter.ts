import { asides } from '#media/audio/microphone/asides.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { aiConsentAccepted, ensureAiConsent } from '#shared/account/aiConsent.ts'
import { Store } from '#shared/Store.ts'
import {
  directionOf,
  isCaptionsOnly,
  type LanguagePair,
  offeredLanguagePairs,
  supportsLanguagePair,
} from './languagePairs.ts'
import type { CaptionLine } from './service/Captions.ts'
import { failureText, InterpretationStaleError } from './service/failures.ts'
import type { InterpretationConfiguration, SessionListener } from './service/InterpretationSession.ts'
import type { InterpreterClient } from './service/InterpreterClient.ts'
import { type InterpreterSettings, keepSettings, readSettings, voicesFor } from './settings.ts'

/** Live, Chinese and English are told apart by themselves; in a talk each of two people holds a button. */
export type InterpreterMode = 'live' | 'talk'
export type Side = 'top' | 'bottom'

/** What one session has brought. */
export interface Turn {
  /** How many sessions there have been on this screen. */
  id: number
  mode: InterpreterMode
  pair: LanguagePair
  /** Who spoke. */
  side: Side
  lines: readonly CaptionLine[]
  /** The whole translation, as it was spoken. */
  audio?: Blob
  credits?: number
  /** Nobody knows what it cost. */
  isUnconfirmed?: boolean
}

interface InterpreterView {
  mode: InterpreterMode
  isLoading: boolean
  phase: 'idle' | 'connecting' | 'listening' | 'finishing'
  pairs: readonly LanguagePair[]
  voices: readonly string[]
  price: string
  settings: InterpreterSettings
  turns: readonly Turn[]
  /** The turn whose translation is heard again. */
  replayed: number | undefined
  failure: string | undefined
  /** The last session ended before anything was said. */
  isCancelled: boolean
}

const nothingOffered = { pairs: [], voices: [], price: '' }
const usualSettings: InterpreterSettings = { left: 'zh', right: 'en', leftVoice: '', rightVoice: '' }

/** The two languages of the mode; in a talk the one at the top comes first. */
export function activePair({ mode, pairs, settings }: InterpreterView): LanguagePair | undefined {
  if (mode === 'live') return directionOf(pairs, 'zhen', 'zhen')
  const { left: source, right: target } = settings
  return supportsLanguagePair(offeredLanguagePairs(pairs), source, target) ? { source, target } : undefined
}

export const canStart = (view: InterpreterView) => view.price !== '' && activePair(view) !== undefined

/** How somebody who sits there is interpreted, with the voice that the other one has chosen. */
export function directionFrom(view: InterpreterView, side: Side): InterpretationConfiguration | undefined {
  const { left, right, leftVoice, rightVoice } = view.settings
  if (view.mode === 'live') return activePair(view)
  const [source, target, voice] = side === 'top' ? [left, right, rightVoice] : [right, left, leftVoice]
  const pair = directionOf(view.pairs, source, target)
  const hasVoice = pair && !isCaptionsOnly(pair) && voicesFor(target, view.voices).includes(voice)
  return hasVoice ? { ...pair, speakerId: voice } : pair
}

type Host = Pick<InterpreterClient, 'capabilities' | 'onLinkRestored' | 'start'>

interface Session {
  key: string
  life: AbortController
  release: AbortController
  /** The service listens, which costs. */
  hasStarted: boolean
  listener: SessionListener
}

/** Everything on the interpreter's screen. What was said outlives that, for whoever comes back. */
export class Interpreter extends Store<InterpreterView> {
  #loading = new AbortController()
  #session: Session | undefined
  #sessions = 0
  /** Somebody is asked whether an AI may listen. */
  #wish: object | undefined
  #scope: string | undefined
  /** What the user has chosen here, also where it can't be kept. */
  #chosen: InterpreterSettings | undefined

  constructor(
    private readonly host: Host,
    private readonly store: KeyValueStore = keyValue,
  ) {
    super({
      mode: 'live',
      isLoading: true,
      phase: 'idle',
      ...nothingOffered,
      settings: usualSettings,
      turns: [],
      replayed: undefined,
      failure: undefined,
      isCancelled: false,
    })
    // A call goes on beside a live interpretation, but isn't meant while somebody holds a button.
    this.subscribe(() => {
      const { mode, phase } = this.snapshot()
      asides.tell(this, mode === 'talk' && ['connecting', 'listening'].includes(phase))
    })
  }

  /** Asks what the relay offers. A session that is still on ends. */
  load = async () => {
    this.close()
    const { signal } = this.#loading
    this.change({ ...nothingOffered, isLoading: true, failure: undefined, isCancelled: false })
    try {
      const { scope, ...offer } = await this.host.capabilities(signal)
      if (signal.aborted) return
      if (scope !== this.#scope) {
        this.#scope = scope
        this.#chosen = undefined
        this.change({ turns: [], replayed: undefined })
      }
      this.change({ ...offer, settings: this.#settingsFor(offer.pairs), isLoading: false })
    } catch (error) {
      if (!signal.aborted) this.change({ failure: failureText(error), isLoading: false })
    }
  }

  /** Has another try when nothing was offered for want of a connection; the answer ends that. */
  followLink = () =>
    this.host.onLinkRestored(() => {
      const { failure, isLoading, price } = this.snapshot()
      if (failure !== undefined && !isLoading && price === '') void this.load()
    })

  /** Nobody looks any more. */
  close = () => {
    this.#wish = undefined
    this.#loading.abort()
    this.#loading = new AbortController()
    this.#breakOff()
    this.change({ replayed: undefined })
  }

  /** Ends the session at once. What it costs is known only if the service has said so by then. */
  #breakOff() {
    if (!this.#session) return
    const { hasStarted, listener } = this.#session
    if (this.snapshot().turns.at(-1)?.credits !== undefined) listener.settled()
    else if (hasStarted) listener.unconfirmed()
    else listener.cancelled()
  }

  #settingsFor(pairs: readonly LanguagePair[]): InterpreterSettings {
    const offered = offeredLanguagePairs(pairs)
    const kept = this.#chosen ?? (this.#scope ? readSettings(this.store, this.#scope) : undefined)
    if (kept && supportsLanguagePair(offered, kept.left, kept.right)) return kept
    const [first] = offered
    return first ? { ...usualSettings, left: first.source, right: first.target } : usualSettings
  }

  choose = (changes: Partial<InterpreterSettings>) => {
    const settings = { ...this.snapshot().settings, ...changes }
    this.#chosen = settings
    if (this.#scope) keepSettings(this.store, this.#scope, settings)
    this.change({ settings })
  }

  setMode = (mode: InterpreterMode) => this.change({ mode, replayed: undefined })

  replay = (replayed: number | undefined) => this.change({ replayed })

  /** Begins to listen, once an AI may. The key says by what: only that ends it again. */
  begin = (key: string, side: Side = 'top') => {
    if (aiConsentAccepted()) this.#listen(key, side)
    else if (canStart(this.snapshot())) void this.#askFirst(key, side)
  }

  #listen(key: string, side: Side) {
    const view = this.snapshot()
    const { mode } = view
    const pair = directionFrom(view, side)
    if (this.#session || !pair || !canStart(view)) return
    const id = ++this.#sessions
    const listener = this.#listenerOf(id)
    const [life, release] = [new AbortController(), new AbortController()]
    const session: Session = { key, life, release, hasStarted: false, listener }
    this.#session = session
    this.change({
      phase: 'connecting',
      replayed: undefined,
      failure: undefined,
      isCancelled: false,
      turns: [...view.turns, { id, mode, pair, side, lines: [] }],
    })
    const isCurrent = () => this.#session === session
    const options = { signal: life.signal, release: release.signal, halfDuplex: mode === 'talk' }
    this.host.start(pair, listener, options).then(
      () => {
        session.hasStarted = true
        if (isCurrent() && !release.signal.aborted) this.change({ phase: 'listening' })
      },
      (error) => isCurrent() && listener.failed(error),
    )
  }

  /** Who held a button has let go of it by the time of the answer, and begins anew. */
  async #askFirst(key: string, side: Side) {
    const wish = {}
    this.#wish = wish
    const isAgreed = await ensureAiConsent()
    const isWanted = this.#wish === wish && key === liveKey && this.snapshot().mode === 'live'
    if (isAgreed && isWanted) this.#listen(key, side)
  }

  /** The speaker has finished, or leaves: without a key, whatever has begun the session. */
  finish = (key = this.#session?.key) => {
    this.#wish = undefined
    const session = this.#session
    if (!session || session.key !== key || session.release.signal.aborted) return
    this.change({ phase: 'finishing' })
    session.release.abort()
  }

  /** Ends what somebody holds, who may have let go without being heard. */
  finishTalk = () => {
    if (this.#session?.key !== liveKey) this.finish()
  }

  toggleLive = () => (this.#session ? this.finish() : this.begin(liveKey))

  reconnect = () => {
    const view = this.snapshot()
    if (view.mode === 'live' && canStart(view)) this.begin(liveKey)
    else void this.load()
  }

  #listenerOf(id: number): SessionListener {
    const revise = (change: (turn: Turn) => Partial<Turn>) => {
      const { turns } = this.snapshot()
      this.change({ turns: turns.map((turn) => (turn.id === id ? { ...turn, ...change(turn) } : turn)) })
    }
    const end = (changes: Partial<InterpreterView> = {}) => {
      this.#session?.life.abort()
      this.#session = undefined
      this.change({ phase: 'idle', ...changes })
    }
    return {
      line: (line) => revise(({ lines }) => ({ lines: withLine(lines, line) })),
      audio: (audio) => revise(() => ({ audio })),
      receipt: (credits) => revise(() => ({ credits })),
      settled: () => end(),
      unconfirmed: () => {
        revise(() => ({ isUnconfirmed: true }))
        end()
      },
      cancelled: () =>
        end({ isCancelled: true, turns: this.snapshot().turns.filter((turn) => turn.id !== id) }),
      failed: (error) => {
        const isStale = error instanceof InterpretationStaleError
        end({ failure: failureText(error), ...(isStale && { ...nothingOffered, turns: [] }) })
      },
    }
  }
}

const liveKey = 'live'

const withLine = (lines: readonly CaptionLine[], line: CaptionLine): readonly CaptionLine[] =>
  lines.some(({ id }) => id === line.id)
    ? lines.map((known) => (known.id === line.id ? { ...known, ...line } : known))
    : [...lines, line]
