import { type Clock, systemClock } from '#platform/clock.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from '../json.ts'
import { isRecord } from '../records.ts'
import type { AiConsentResult, AiConsentState, AiConsentTransport } from './aiConsentState.ts'
import {
  type AiConsentTexts,
  aiConsentBody,
  aiConsentDeclinedTexts,
  aiConsentTextTable,
} from './aiConsentTexts.ts'
import { isConsentVersion } from './identity.ts'
import { normalizeAccount } from './names.ts'

/** What the card shows before AI is used for the first time. */
export interface AiConsentPrompt {
  title: string
  body: string
  agree: string
  notNow: string
  names: string[]
}

/** An agreement as this phone keeps it. */
interface LocalAiConsent {
  version: string
  at: number
  surface: string
  /** The relay is known to have it too. */
  synced: boolean
}

export interface AiConsentSnapshot {
  accepted: boolean
  version: string
  account: string
  server?: AiConsentState
  local?: LocalAiConsent
  /** Why the relay doesn't have the agreement yet. */
  syncIssue?: string
}

export interface AiConsentOptions {
  /** The signed-in user. */
  account(): string | undefined
  storage: Pick<KeyValueStore, 'get' | 'set' | 'remove'>
  /** The way to the relay; none while signed out. */
  transport(): AiConsentTransport | undefined
  /** Shows the card; true when the user agrees. */
  ask(prompt: AiConsentPrompt): Promise<boolean>
  lang(): string
  log(text: string): void
  declined(texts: AiConsentTexts): string
  keyPrefix?: string
  clock?: Pick<Clock, 'now' | 'after'>
}

type AiConsentSurface = 'first-use' | 'settings' | 'sync'

/** The version that counts until the relay names another. */
export const aiConsentVersion = 'ai-2026-10-21'

const declinedCode = 'ai_consent_required'
const refusalLastsMs = 2000
/** How long somebody who sends a message waits for what the relay knows. */
const patienceMs = 2500

export class AiConsentDeclinedError extends Error {
  override name = 'AiConsentDeclinedError'
  readonly code = declinedCode
}

/** Whether something failed because the user hasn't agreed, here or on the computer that passed it on. */
export function isAiConsentDeclined(error: unknown): boolean {
  if (!isRecord(error)) return false
  const { code, message } = error
  if (code === declinedCode) return true
  return (
    typeof message === 'string' &&
    aiConsentDeclinedTexts.some((text) => message === text || message.endsWith(`: ${text}`))
  )
}

interface AccountConsent {
  server?: AiConsentState
  issue?: { old: boolean; detail: string }
  /** The relay has been asked since the connection came up. */
  fetched?: boolean
  refresh?: Promise<void>
  /** Counts what the user decided: an answer to a question from before that is out of date. */
  decisions: number
}

/** Whether the user agreed that AI may be used, for each account of this phone. */
export class AiConsentStore {
  readonly #listeners = new Set<() => void>()
  readonly #accounts = new Map<string, AccountConsent>()
  #prompt: Promise<boolean> | undefined
  #refusal: { account: string; at: number } | undefined
  #last: { stored: string | undefined; snapshot: AiConsentSnapshot } | undefined

  constructor(private readonly options: AiConsentOptions) {}

  snapshot = (): AiConsentSnapshot => {
    const account = this.#accountKey()
    const { server, issue } = this.#of(account)
    const stored = this.options.storage.get(this.#storageKey(account))
    const syncIssue = issue?.old ? this.#texts().serverCannotStore : issue?.detail
    const last = this.#last
    if (
      last?.stored === stored &&
      last?.snapshot.account === account &&
      last.snapshot.server === server &&
      last.snapshot.syncIssue === syncIssue
    ) {
      return last.snapshot
    }
    const version = this.version(account)
    const local = parseLocal(stored)
    const snapshot = {
      accepted: local?.version === version,
      version,
      account,
      ...(server && { server }),
      ...(local && { local }),
      ...(syncIssue !== undefined && { syncIssue }),
    }
    this.#last = { stored, snapshot }
    return snapshot
  }

  subscribe = (listener: () => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  version = (account = this.#accountKey()) => this.#of(account).server?.version ?? aiConsentVersion

  prompt(): AiConsentPrompt {
    const { title, agree, notNow } = this.#texts()
    const names = this.#of(this.#accountKey()).server?.providers.map(({ name }) => name) ?? []
    return { title, body: aiConsentBody(this.options.lang(), names), agree, notNow, names }
  }

  /** Reads the relay's record for the current account. */
  refresh(): Promise<void> {
    const account = this.#accountKey()
    const consent = this.#of(account)
    consent.refresh ??= this.#read(account, consent).finally(() => {
      consent.refresh = undefined
    })
    return consent.refresh
  }

  /** Settles when the user has agreed, asking if need be; fails with `AiConsentDeclinedError` otherwise. */
  async ensure(surface: AiConsentSurface = 'first-use', { fresh = false } = {}): Promise<void> {
    const account = this.#accountKey()
    const { fetched } = this.#of(account)
    if (fresh) this.#refusal = undefined
    if (this.snapshot().accepted) {
      if (!fetched) void this.refresh()
      return
    }
    if (this.#hasJustRefused(account)) throw this.#declined()
    // The user may have agreed on another device a moment ago.
    const reading = this.refresh()
    // Whoever agreed to newer words than this app's only has to wait for the relay to say so.
    await (!fetched && this.snapshot().local?.synced ? reading : this.#patiently(reading))
    if (account !== this.#accountKey()) throw this.#declined()
    if (this.snapshot().accepted) return
    if (this.#hasJustRefused(account)) throw this.#declined()

    const agreed = await this.askOnce()
    if (account !== this.#accountKey()) throw this.#declined()
    if (!agreed) {
      this.#refusal = { account, at: this.#now() }
      throw this.#declined()
    }
    this.#refusal = undefined
    // It counts from here on; the relay hears of it in its own time.
    if (!this.snapshot().accepted) void this.agree(surface)
  }

  #hasJustRefused = (account: string) =>
    this.#refusal?.account === account && this.#now() - this.#refusal.at < refusalLastsMs

  #patiently(reading: Promise<void>) {
    const { clock = systemClock } = this.options
    return new Promise<void>((resolve) => {
      const stop = clock.after(patienceMs, resolve)
      void reading.finally(() => {
        stop()
        resolve()
      })
    })
  }

  /** Shows the card; whoever asks while it is open gets the same answer. */
  askOnce(): Promise<boolean> {
    this.#prompt ??= this.#ask(this.prompt()).finally(() => {
      this.#prompt = undefined
    })
    return this.#prompt
  }

  /** Records that the user agreed: at once on this phone, then on the relay. */
  async agree(surface: AiConsentSurface): Promise<void> {
    const account = this.#accountKey()
    const consent = this.#of(account)
    const local = { version: this.version(account), at: this.#now(), surface, synced: false }
    this.#refusal = undefined
    const decision = ++consent.decisions
    this.#writeLocal(account, local)
    this.#notify()

    const result = await this.#call((transport) => transport.agree(local.version, surface))
    if (!result || account !== this.#accountKey() || consent.decisions !== decision) return
    consent.decisions++
    if (result.kind === 'ok') {
      const { state } = result
      consent.fetched = true
      consent.server = state
      if (state.accepted) this.#adopt(account, state, local)
      else if (state.version !== local.version) this.#forgetLocal(account)
    } else this.#noteIssue(consent, 'agree', result)
    this.#notify()
  }

  async withdraw(): Promise<{ ok: true } | { ok: false; error: string }> {
    const account = this.#accountKey()
    const consent = this.#of(account)
    consent.decisions++
    const result = await this.#call((transport) => transport.withdraw())
    if (result?.kind === 'error') {
      // The relay may have done it all the same.
      await this.refresh()
      if (!this.snapshot().accepted) return { ok: true }
      return { ok: false, error: this.#texts().withdrawFailed(result.detail) }
    }
    consent.decisions++
    if (result?.kind === 'ok') {
      consent.fetched = true
      consent.server = result.state
    }
    consent.issue = undefined
    this.#forgetLocal(account)
    this.#notify()
    return { ok: true }
  }

  /** The relay has to be asked again. What it said counts until it has answered. */
  reset() {
    for (const consent of this.#accounts.values()) {
      consent.issue = undefined
      consent.fetched = false
    }
    this.#refusal = undefined
    this.#notify()
  }

  async #read(account: string, consent: AccountConsent) {
    const { decisions } = consent
    const isCurrent = () => account === this.#accountKey() && consent.decisions === decisions
    const result = await this.#call((transport) => transport.get())
    if (!result || !isCurrent()) return
    if (result.kind === 'ok') {
      consent.fetched = true
      await this.#reconcile(account, consent, result.state, isCurrent)
    } else {
      if (result.kind === 'unsupported') {
        consent.fetched = true
        consent.server = undefined
      }
      const isWaiting = this.#readLocal(account)?.synced === false
      this.#noteIssue(consent, 'read', result)
      if (!isWaiting) consent.issue = undefined
    }
    this.#notify()
  }

  /** Brings this phone and the relay together; the later decision wins. */
  async #reconcile(
    account: string,
    consent: AccountConsent,
    state: AiConsentState,
    isCurrent: () => boolean,
  ) {
    consent.server = state
    const local = this.#readLocal(account)
    const waiting = local?.synced === false ? local : undefined
    if (state.accepted) return this.#adopt(account, state, local)
    if (!state.recorded) {
      consent.issue = waiting && { old: true, detail: 'recorded: false' }
      return
    }
    if (waiting?.version !== state.version || (state.withdrawnAt ?? Number.NEGATIVE_INFINITY) >= waiting.at) {
      this.#forgetLocal(account)
      consent.issue = undefined
      return
    }
    const result = await this.#call((transport) => transport.agree(state.version, 'sync'))
    if (!result || !isCurrent()) return
    if (result.kind === 'ok') {
      consent.server = result.state
      consent.issue = undefined
      this.#writeLocal(account, { ...waiting, synced: result.state.accepted })
    } else this.#noteIssue(consent, 'sync', result)
  }

  /** Keeps the agreement that the relay holds. */
  #adopt(account: string, { version, acceptedAt, surface }: AiConsentState, local?: LocalAiConsent) {
    this.#of(account).issue = undefined
    this.#writeLocal(account, {
      version,
      at: acceptedAt ?? local?.at ?? this.#now(),
      surface: surface ?? local?.surface ?? 'other',
      synced: true,
    })
  }

  async #ask(prompt: AiConsentPrompt) {
    await Promise.resolve()
    try {
      return (await this.options.ask(prompt)) === true
    } catch (error) {
      this.options.log(`[ai-consent] ask failed: ${messageOf(error)}`)
      return false
    }
  }

  /** The relay's answer; nothing while signed out. */
  async #call(
    request: (transport: AiConsentTransport) => Promise<AiConsentResult>,
  ): Promise<AiConsentResult | undefined> {
    const transport = this.options.transport()
    if (!transport) return
    try {
      return await request(transport)
    } catch (error) {
      return { kind: 'error', detail: messageOf(error) }
    }
  }

  #noteIssue(
    consent: AccountConsent,
    during: 'agree' | 'read' | 'sync',
    { kind, detail }: Exclude<AiConsentResult, { kind: 'ok' }>,
  ) {
    consent.issue = { old: kind === 'unsupported', detail }
    this.options.log(`[ai-consent] ${during} ${kind}: ${detail}`)
  }

  #notify() {
    for (const listener of this.#listeners) {
      try {
        listener()
      } catch (error) {
        this.options.log(`[ai-consent] listener failed: ${messageOf(error)}`)
      }
    }
  }

  #of(account: string) {
    const consent = this.#accounts.get(account) ?? { decisions: 0 }
    this.#accounts.set(account, consent)
    return consent
  }

  #readLocal = (account: string) => parseLocal(this.options.storage.get(this.#storageKey(account)))

  #writeLocal(account: string, local: LocalAiConsent) {
    if (!this.options.storage.set(this.#storageKey(account), JSON.stringify(local))) {
      this.options.log('[ai-consent] write local failed: storage refused')
    }
  }

  #forgetLocal = (account: string) => this.options.storage.remove(this.#storageKey(account))

  #storageKey = (account: string) => `${this.options.keyPrefix ?? 'tovra.aiConsent'}:${account}`

  #accountKey = () => normalizeAccount(this.options.account()) || '(local)'

  #now = () => (this.options.clock ?? systemClock).now()

  #texts = () => aiConsentTextTable(this.options.lang())

  #declined = () => new AiConsentDeclinedError(this.options.declined(this.#texts()))
}

function parseLocal(stored: string | undefined): LocalAiConsent | undefined {
  const value = parseJson(stored ?? '')
  if (!isRecord(value)) return
  const { version, at, surface, synced } = value
  if (!isConsentVersion(version) || typeof at !== 'number' || typeof surface !== 'string') return
  return { version, at, surface, synced: synced === true }
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))
