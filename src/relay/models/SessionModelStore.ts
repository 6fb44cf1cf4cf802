import { officialProviderId } from '#shared/models/hostedModels.ts'
import { errorMessage } from '../errors.ts'

export interface SessionModelValue {
  /** The provider of hosted models when none is named. */
  providerId?: string | undefined
  model: string
  /** The host's count of changes to the session's model. */
  revision?: number | undefined
}

export interface ObserveOptions {
  /** From a copy on this phone, which serves only as long as nothing better is known. */
  cached?: boolean
  /** The host told it by itself, so it is newer than any answer. */
  notice?: boolean
  /** The session's generation when the host was asked. */
  generation?: number
}

interface SessionModelEntry {
  /** What screens show: the choice while it is being saved, else what the host has. */
  value?: SessionModelValue | undefined
  confirmed?: SessionModelValue | undefined
  /** Why the latest choice wasn't saved. */
  error?: string | undefined
  pending: number
  /** Moves with every choice: the outcome of an older one doesn't show. */
  generation: number
  operation?: Promise<void>
  /** Settles, without fail, after the last save. */
  tail?: Promise<void> | undefined
  /** What the host told while a save was under way. */
  notice?: SessionModelValue | undefined
  /** The last save came back without a revision, so an answer may still tell the model before it. */
  awaitingEcho: boolean
}

export const isOfficial = ({ providerId }: { providerId?: string | undefined }) =>
  !providerId || providerId === officialProviderId

const sameModel = (a: SessionModelValue | undefined, b: SessionModelValue) =>
  a?.model === b.model && (a.providerId === b.providerId || (isOfficial(a) && isOfficial(b)))

/** Brings together, for each session, the user's choice, its way to the host and what the host reports. */
export class SessionModelStore {
  readonly #entries = new Map<string, SessionModelEntry>()

  get = (key: string) => this.#entries.get(key)?.value
  error = (key: string) => this.#entries.get(key)?.error
  pending = (key: string) => Boolean(this.#entries.get(key)?.pending)
  generation = (key: string) => this.#entries.get(key)?.generation ?? 0

  /** True when there was an error to forget. */
  acknowledgeError(key: string) {
    const entry = this.#entries.get(key)
    const hadError = entry?.error !== undefined
    if (entry) entry.error = undefined
    return hadError
  }

  /** Takes what is known of a session's model from elsewhere; true when the shown model or revision changed. */
  observe(key: string, value: SessionModelValue, options: ObserveOptions = {}): boolean {
    if (!value.model) return false
    const entry = this.#entry(key)
    if (entry.pending) {
      const isNewest = (value.revision ?? -1) >= (entry.notice?.revision ?? 0)
      if (options.notice && isNewest) entry.notice = { ...value }
      return false
    }
    if (!acceptObservedModel(entry, value, options)) return false
    const shown = entry.value
    const changed = !sameModel(shown, value)
    entry.awaitingEcho = false
    if (changed) entry.error = undefined
    entry.confirmed = { ...value }
    entry.value = entry.confirmed
    return changed || shown?.revision !== value.revision
  }

  /** Shows the choice at once and saves it after those before it. */
  select(
    key: string,
    value: SessionModelValue,
    save: () => Promise<{ revision?: unknown }>,
    notify: () => void,
  ): Promise<void> {
    const entry = this.#entry(key)
    const generation = ++entry.generation
    const chosen = { ...value }
    entry.value = chosen
    entry.error = undefined
    entry.pending++
    notify()

    const operation = this.#save(entry, chosen, generation, save).finally(() => {
      entry.pending--
      const { notice } = entry
      if (!entry.pending && notice) {
        entry.notice = undefined
        this.observe(key, notice, { notice: true })
      }
      notify()
    })
    entry.operation = operation
    const tail = operation
      .catch(() => {})
      .then(() => {
        if (entry.tail === tail) entry.tail = undefined
      })
    entry.tail = tail
    return operation
  }

  async #save(
    entry: SessionModelEntry,
    chosen: SessionModelValue,
    generation: number,
    save: () => Promise<{ revision?: unknown }>,
  ) {
    const isLatest = () => entry.generation === generation
    await entry.tail
    try {
      const { revision } = await save()
      const hasRevision = typeof revision === 'number'
      entry.confirmed = { ...chosen, ...(hasRevision && { revision }) }
      if (!isLatest()) return
      entry.value = entry.confirmed
      entry.error = undefined
      entry.awaitingEcho = !hasRevision
    } catch (error) {
      if (isLatest()) {
        entry.value = entry.confirmed
        entry.error = errorMessage(error)
      }
      throw error
    }
  }

  /** Settles when none of these sessions has a save under way; fails with a save that it waited for. */
  async flush(matches: (key: string) => boolean) {
    for (;;) {
      const saves = [...this.#entries].flatMap(([key, { pending, operation }]) =>
        pending && operation && matches(key) ? [operation] : [],
      )
      if (!saves.length) return
      await Promise.all(saves)
    }
  }

  #entry(key: string) {
    const entry = this.#entries.get(key) ?? { pending: 0, generation: 0, awaitingEcho: false }
    this.#entries.set(key, entry)
    return entry
  }
}

function acceptObservedModel(entry: SessionModelEntry, incoming: SessionModelValue, options: ObserveOptions) {
  const current = entry.value
  if (!current) return true
  if (options.cached) return false
  const revision = incoming.revision ?? -1
  const isStale = options.generation !== undefined && options.generation !== entry.generation
  if (isStale && revision <= (current.revision ?? -1)) return false
  if (current.revision !== undefined && revision < current.revision) return false
  return !entry.awaitingEcho || Boolean(options.notice) || sameModel(current, incoming)
}
