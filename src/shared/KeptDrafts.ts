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
  /** So many characters may lie on the phone: no draft makes way for another then. */
  room?: number
}

/** What somebody is writing, by the id of what it belongs to. The newest few outlive the page. */
export class KeptDrafts<Draft extends object> extends Store<{ drafts: ReadonlyMap<string, Draft> }> {
  constructor(private readonly parts: Parts<Draft>) {
    const rows = storedRows(parts).flatMap(([id, value]): [string, Draft][] => {
      const draft = parts.read(value)
      return draft ? [[id, draft]] : []
    })
    super({ drafts: new Map(rows) })
  }

  get = (id: string) => this.snapshot().drafts.get(id)

  has = (id: string) => this.snapshot().drafts.has(id)

  /** Answers false when the phone has no room for it. */
  keep(id: string, draft: Draft): boolean | undefined {
    return this.#change(id, draft)
  }

  drop(id: string) {
    if (this.has(id)) this.#change(id)
  }

  forget() {
    this.change({ drafts: new Map() })
    this.parts.storage.remove(this.parts.key)
  }

  #change(id: string, draft?: Draft) {
    const { storage, key, clean, room } = this.parts
    this.change({ drafts: new Map(rowsWith(this.snapshot().drafts, id, draft)) })
    // Another window of the app may have written there since.
    const rows = rowsWith(storedRows(this.parts), id, draft && clean(draft))
    const text = JSON.stringify(room === undefined ? rows.slice(-most) : rows)
    if (rows.length > 0) return text.length <= (room ?? text.length) && storage.set(key, text)
    storage.remove(key)
    return true
  }
}

/** The rows with this one as the newest, or without it. */
const rowsWith = <Value>(rows: Iterable<[string, Value]>, id: string, value: Value | undefined) => [
  ...[...rows].filter(([other]) => other !== id),
  ...(value === undefined ? [] : [[id, value] satisfies [string, Value]]),
]

/** As they were written: only `read` makes drafts of them. */
function storedRows({ storage, key }: Pick<Parts<never>, 'key' | 'storage'>) {
  const rows = parseJson(storage.get(key) ?? '')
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
