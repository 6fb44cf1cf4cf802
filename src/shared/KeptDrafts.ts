import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from './json.ts'
import { isRecord } from './records.ts'
import { Store } from './Store.ts'
import { sameJson } from './sameJson.ts'

const most = 20

interface Parts<Draft> {
  storage: KeyValueStore
  key: string
  /** Reads what was stored. */
  read: (value: unknown) => Draft | undefined
  /** What may lie on the phone of a draft; nothing for one that mustn't. */
  clean: (draft: Draft) => Draft | undefined
  /** So many characters may lie on the phone: no draft makes way for another then. */
  room?: number
}

/**
 * What somebody is writing, by the id of what it belongs to. The newest few outlive the page. All windows of the app
 * have the same: what is written on in one is gone on with in another, and what was sent or given up is gone in all.
 */
export class KeptDrafts<Draft extends object> extends Store<{ drafts: ReadonlyMap<string, Draft> }> {
  /** What lay on the phone when this window last looked. */
  #text: string | undefined
  #rows: ReadonlyMap<string, unknown> = new Map()
  /** The phone has no room for these as they are now. */
  readonly #unstored = new Set<string>()

  constructor(private readonly parts: Parts<Draft>) {
    super({ drafts: new Map() })
    this.#look()
  }

  /** The newest last. */
  all = () => this.#look()

  get = (id: string) => this.#look().get(id)

  has = (id: string) => this.#look().has(id)

  /** Answers false when the phone has no room for it. */
  keep(id: string, draft: Draft): boolean | undefined {
    const isStored = this.#change(id, draft)
    if (isStored) this.#unstored.delete(id)
    else this.#unstored.add(id)
    return isStored
  }

  /** What was sent goes only if it still says that: somebody may have written on, be it in another window. */
  drop(id: string, sent: Partial<Draft> = {}) {
    const draft = this.get(id)
    if (!draft || !sameJson({ ...draft, ...sent }, draft)) return
    this.#unstored.delete(id)
    this.#change(id)
  }

  forget() {
    this.#store([])
    this.#unstored.clear()
    this.change({ drafts: new Map() })
  }

  protected override whileHeard() {
    this.#look()
    const { key, storage } = this.parts
    const stop = storage.watch?.((changed) => {
      if (changed === undefined || changed === key) this.#look()
    })
    return () => stop?.()
  }

  #look() {
    this.change({ drafts: this.#newest() })
    return this.snapshot().drafts
  }

  #change(id: string, draft?: Draft) {
    const { clean, room } = this.parts
    const drafts = new Map(rowsWith(this.#newest(), id, draft))
    const rows = rowsWith(this.#rows, id, draft && clean(draft))
    const isStored = this.#store(room === undefined ? rows.slice(-most) : rows)
    this.change({ drafts })
    return isStored
  }

  #store(rows: readonly [string, unknown][]) {
    const { storage, key, room } = this.parts
    const text = rows.length > 0 ? JSON.stringify(rows) : undefined
    if (text === undefined) storage.remove(key)
    else if (text.length > (room ?? text.length) || !storage.set(key, text)) return false
    this.#text = text
    this.#rows = new Map(rows)
    return true
  }

  /** With what other windows have made of them since this one last looked. */
  #newest(): ReadonlyMap<string, Draft> {
    const { storage, key, read } = this.parts
    const { drafts } = this.snapshot()
    const text = storage.get(key)
    if (text === this.#text) return drafts
    const before = this.#rows
    this.#text = text
    this.#rows = new Map(readRows(text))
    const found = [...this.#rows].flatMap(([id, value]): [string, Draft][] => {
      const own = drafts.get(id)
      if (own && (this.#unstored.has(id) || sameJson(before.get(id), value))) return [[id, own]]
      const draft = read(value)
      return draft ? [[id, { ...this.#unstoredPart(own), ...draft }]] : []
    })
    const isOnlyHere = (id: string) => !this.#rows.has(id) && (!before.has(id) || this.#unstored.has(id))
    return new Map([...found, ...[...drafts].filter(([id]) => isOnlyHere(id))])
  }

  /** What of a draft lasts as long as the page, such as its pictures. */
  #unstoredPart(own: Draft | undefined) {
    const stored = own && this.parts.clean(own)
    return stored && Object.fromEntries(Object.entries(own).filter(([name]) => !(name in stored)))
  }
}

/** The rows with this one as the newest, or without it. */
const rowsWith = <Value>(rows: Iterable<[string, Value]>, id: string, value: Value | undefined) => [
  ...[...rows].filter(([other]) => other !== id),
  ...(value === undefined ? [] : [[id, value] satisfies [string, Value]]),
]

/** As they were written: only `read` makes drafts of them. */
function readRows(text = '') {
  const rows = parseJson(text)
  return (Array.isArray(rows) ? rows : []).filter(
    (row): row is [string, unknown] => Array.isArray(row) && typeof row[0] === 'string',
  )
}

/** Drafts that are a text and nothing else. */
export const keptTexts = (storage: KeyValueStore, key: string) =>
  new KeptDrafts<{ text: string }>({
    storage,
    key,
    read: (value) => (isRecord(value) && typeof value.text === 'string' ? { text: value.text } : undefined),
    clean: (draft) => draft,
  })
