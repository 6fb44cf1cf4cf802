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
    super({ drafts: new Map(storedRows(parts)) })
  }

  get = (id: string) => this.snapshot().drafts.get(id)

  has = (id: string) => this.snapshot().drafts.has(id)

  keep(id: string, draft: Draft) {
    this.#change(id, draft)
  }

  drop(id: string) {
    if (this.has(id)) this.#change(id)
  }

  forget() {
    this.change({ drafts: new Map() })
    this.parts.storage.remove(this.parts.key)
  }

  #change(id: string, draft?: Draft) {
    const withIt = (rows: Iterable<[string, Draft]>, draft?: Draft) => [
      ...[...rows].filter(([other]) => other !== id),
      ...(draft ? [[id, draft] satisfies [string, Draft]] : []),
    ]
    this.change({ drafts: new Map(withIt(this.snapshot().drafts, draft)) })
    const { storage, key, clean } = this.parts
    // Another window of the app may have written there since.
    const stored = withIt(storedRows(this.parts), draft && clean(draft)).slice(-most)
    if (stored.length > 0) storage.set(key, JSON.stringify(stored))
    else storage.remove(key)
  }
}

function storedRows<Draft>({ storage, key, read }: Parts<Draft>) {
  const stored = parseJson(storage.get(key) ?? '')
  return (Array.isArray(stored) ? stored : []).flatMap((row): [string, Draft][] => {
    const [id, value] = Array.isArray(row) ? row : []
    const draft = read(value)
    return typeof id === 'string' && draft ? [[id, draft]] : []
  })
}

/** Drafts that are a text and nothing else. */
export const keptTexts = (storage: KeyValueStore, key: string) =>
  new KeptDrafts<{ text: string }>({
    storage,
    key,
    read: (value) => (isRecord(value) && typeof value.text === 'string' ? { text: value.text } : undefined),
    clean: (draft) => draft,
  })
