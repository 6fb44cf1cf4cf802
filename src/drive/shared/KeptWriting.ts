import { type KeyValueStore, keyValue, watchKeyValue } from '#platform/keyValue.ts'
import { type Windows, windows } from '#platform/windows.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { finiteNumber, isRecord } from '#shared/records.ts'

interface Unsent {
  ops: readonly unknown[]
  /** When the relay first said that it has no such table or document. */
  missingSince?: number | undefined
}

interface Surroundings {
  storage: KeyValueStore
  windows: Pick<Windows, 'own' | 'whenClosed'>
  /** Calls back when another window has changed the store; the answer ends that. */
  watch: typeof watchKeyValue
}

const usual: Surroundings = { storage: keyValue, windows, watch: watchKeyValue }

/**
 * What is written in tables and documents and isn't sent yet, by their paths; and which files are on their way to the
 * drive. Each window of the app keeps its own, for two that sent the same words would have them there twice.
 */
export class KeptWriting {
  readonly #own: KeptDrafts<Unsent>

  constructor(
    private readonly key: string,
    private readonly parts = usual,
  ) {
    this.#own = this.#read()
  }

  keep = (path: string, unsent: Unsent) => this.#own.keep(this.#idOf(path), unsent)

  drop = (path: string) => this.#own.drop(this.#idOf(path))

  /** Hands on what earlier runs of the app have left, and what another window leaves when it is closed. */
  takeOver(
    start: string,
    isWanted: () => boolean,
    found: (path: string, ops: Unsent['ops'], missingSince?: number) => void,
  ) {
    const { own, whenClosed } = this.parts.windows
    const awaited = new Set([own])
    const left = (kept: KeptDrafts<Unsent>) =>
      [...kept.snapshot().drafts].flatMap(([id, unsent]) => {
        const [path = '', window = ''] = id.split(' ')
        return path.startsWith(start) ? { ...unsent, id, path, window } : []
      })
    const claim = (window: string) => {
      if (!isWanted()) return
      const kept = this.#read()
      for (const row of left(kept)) {
        if (row.window !== window) continue
        kept.drop(row.id)
        found(row.path, row.ops, row.missingSince)
      }
    }
    const look = () => {
      for (const { window } of left(this.#read())) {
        if (awaited.has(window)) continue
        awaited.add(window)
        void whenClosed(window).then(() => claim(window))
      }
    }
    // An earlier sign-in has left those of this very window.
    claim(own)
    look()
    const stop = this.parts.watch((key) => {
      if (!isWanted()) stop()
      else if (key === this.key) look()
    })
  }

  readonly #idOf = (path: string) => `${path} ${this.parts.windows.own}`

  readonly #read = () =>
    new KeptDrafts<Unsent>({
      storage: this.parts.storage,
      key: this.key,
      read: (value) =>
        isRecord(value) && Array.isArray(value.ops)
          ? { ops: value.ops, missingSince: finiteNumber(value.missingSince) }
          : undefined,
      clean: (draft) => draft,
      // Nothing makes way for something newer: nobody else has it.
      room: Number.POSITIVE_INFINITY,
    })
}
