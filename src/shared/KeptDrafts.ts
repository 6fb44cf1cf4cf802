import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from './json.ts'
import { isRecord } from './records.ts'
import { Store } from './Store.ts'

const most = 20

interface Parts<Draft> {
  storage: KeyValueStore
  key: string
  /** Reads what was stored. */
  read: (value: unknown) => Draft | undefined
  /** What may lie on the phone of a draft; nothing for one that mustn't. */
  clean: (draft: Draft) => Draft | undefined
}

/** What somebody is writing, by the id of what it belongs to. The newest few outlive the page. */
export class KeptDrafts<Draft extends object> extends Store<{ drafts: ReadonlyMap<string, Draft> }> {
  constructor(private readonly parts: Parts<Draft>) {
    const stored = parseJson(parts.storage.get(parts.key) ?? '')
    const rows = (Array.isArray(stored) ? stored : []).flatMap((row): [string, Draft][] => {
      const [id, value] = Array.isArray(row) ? row : []
      const draft = parts.read(value)
      return typeof id === 'string' && draft ? [[id, draft]] : []
    })
    super({ drafts: new Map(rows) })
  }

  get = (id: string) => this.snapshot().drafts.get(id)

  has = (id: string) => this.snapshot().drafts.has(id)

  keep(id: string, draft: Draft) {
    const others = [...this.snapshot().drafts].filter(([other]) => other !== id)
    this.#change([...others, [id, draft]])
  }

  drop(id: string) {
    if (this.has(id)) this.#change([...this.snapshot().drafts].filter(([other]) => other !== id))
  }

  forget() {
    this.#change([])
  }

  #change(rows: readonly (readonly [string, Draft])[]) {
    this.change({ drafts: new Map(rows) })
    const { storage, key, clean } = this.parts
    const stored = rows.slice(-most).flatMap(([id, draft]) => {
      const kept = clean(draft)
      return kept ? [[id, kept]] : []
    })
    if (stored.length > 0) storage.set(key, JSON.stringify(stored))
    else storage.remove(key)
  }
}

/** Drafts that are a text and nothing else. */
export const keptTexts = (storage: KeyValueStore, key: string) =>
  new KeptDrafts<{ text: string }>({
    storage,
    key,
    read: (value) => (isRecord(value) && typeof value.text === 'string' ? { text: value.text } : undefined),
    clean: (draft) => draft,
  })
