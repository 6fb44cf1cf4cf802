import type { DBSchema, IDBPDatabase } from 'idb'
import { openDatabase } from '#platform/database.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { randomId } from '#platform/randomId.ts'
import { parseJson } from '#shared/json.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { isRecord } from '#shared/records.ts'
import type { ImagePart } from '#shared/transcript/sessionMessages.ts'

interface Schema extends DBSchema {
  drafts: { key: string; value: unknown }
}

type Database = IDBPDatabase<Schema>

const openWithinMs = 5000
/** Longer drafts would fill the page's small store. */
const smallStoreLimit = 1.5 * 1024 * 1024

/** The files that the user picked, by the image that was made of each. */
export const imageDraftOriginals = new WeakMap<ImagePart, Blob>()

const isDraftImage = (item: unknown): item is ImagePart =>
  isRecord(item) &&
  item.type === 'image' &&
  typeof item.dataBase64 === 'string' &&
  typeof item.mediaType === 'string'

const imagesIn = (value: unknown) => (Array.isArray(value) ? value.filter(isDraftImage) : [])

/**
 * Keeps the pictures of unsent messages, by conversation. Where a browser has no database, short ones go into the
 * page's small store.
 */
export class ImageDraftStore {
  readonly #turns = new Map<string, ReturnType<typeof oneAfterAnother>>()
  /** Marks of drafts that were cleared and whose old pictures may still be in the database. */
  readonly #clearTokens = new Map<string, string>()

  constructor(
    private readonly storage: KeyValueStore = keyValue,
    private readonly open: (() => Promise<Database>) | null = globalThis.indexedDB ? openImageDraftDb : null,
  ) {}

  /** The pictures, and whether they still have to be moved here from where older versions kept them. */
  async load(key: string, legacyKey: string): Promise<{ images: ImagePart[]; isLegacy: boolean }> {
    const stored = await this.#inTurn(key, () => this.#read(key)).catch(() => undefined)
    const earlier = imagesIn(parseJson(this.storage.get(draftKey(key)) ?? ''))
    if (this.#clearToken(key)) return { images: earlier, isLegacy: false }
    if (stored) return { images: stored, isLegacy: false }
    const images = earlier.length > 0 ? earlier : imagesIn(parseJson(this.storage.get(legacyKey) ?? ''))
    return { images, isLegacy: images.length > 0 }
  }

  save(key: string, legacyKey: string, images: readonly ImagePart[]): Promise<void> {
    if (images.length === 0) this.#markCleared(key)
    const token = this.#clearToken(key)
    return this.#inTurn(key, async () => {
      if (!this.open) return this.#saveSmall(key, legacyKey, images)
      await write(await this.open(), key, images)
      this.storage.remove(legacyKey)
      this.storage.remove(draftKey(key))
      if (token && token === this.#clearToken(key)) {
        this.#clearTokens.delete(key)
        this.storage.remove(clearedKey(key))
      }
    })
  }

  /** Deletes all whose keys begin so. */
  async forget(prefix: string) {
    for (const key of this.storage.keys()) {
      if ([draftKey(prefix), clearedKey(prefix)].some((start) => key.startsWith(start)))
        this.storage.remove(key)
    }
    await (await this.open?.())?.delete('drafts', IDBKeyRange.bound(prefix, `${prefix}\uffff`))
  }

  #inTurn<T>(key: string, task: () => Promise<T>) {
    const inTurn = this.#turns.get(key) ?? oneAfterAnother()
    this.#turns.set(key, inTurn)
    return inTurn(task)
  }

  /** Outlives a crash, so that a draft never comes back after it was sent. */
  #markCleared(key: string) {
    const token = randomId()
    this.#clearTokens.set(key, token)
    this.storage.set(clearedKey(key), token)
    this.storage.remove(draftKey(key))
  }

  #clearToken = (key: string) => this.#clearTokens.get(key) ?? this.storage.get(clearedKey(key))

  async #read(key: string) {
    const record = await (await this.open?.())?.get('drafts', key)
    if (!isRecord(record)) return record === undefined ? undefined : imagesIn(record)
    const { images, originals } = record
    if (!Array.isArray(images)) return []
    images.forEach((image, i) => {
      const original: unknown = Array.isArray(originals) ? originals[i] : undefined
      if (!isDraftImage(image) || !isRecord(original) || !(original.bytes instanceof ArrayBuffer)) return
      imageDraftOriginals.set(image, new File([original.bytes], 'image', { type: String(original.type) }))
    })
    return imagesIn(images)
  }

  #saveSmall(key: string, legacyKey: string, images: readonly ImagePart[]) {
    const json = JSON.stringify(images)
    if (images.length === 0) this.storage.remove(draftKey(key))
    else if (json.length > smallStoreLimit || !this.storage.set(draftKey(key), json)) {
      throw new Error('IndexedDB unavailable')
    }
    this.storage.remove(legacyKey)
  }
}

export const imageDraftStore = new ImageDraftStore()

const draftKey = (key: string) => `tovra.chat.imageDraft.${key}`
const clearedKey = (key: string) => `tovra.chat.imageDraftCleared.${key}`

async function write(database: Database, key: string, images: readonly ImagePart[]) {
  const originals = await Promise.all(images.map(originalOf))
  if (originals.every((original) => original === null)) {
    await database.put('drafts', images, key)
    return
  }
  try {
    await database.put('drafts', { images, originals }, key)
  } catch (error) {
    if (!(error instanceof Error) || error.name !== 'QuotaExceededError') throw error
    await database.put('drafts', images, key)
  }
}

async function originalOf(image: ImagePart) {
  const file = imageDraftOriginals.get(image)
  return file ? { bytes: await file.arrayBuffer(), type: file.type } : null
}

let opening: Promise<Database> | undefined

/** One connection for all; a failed opening is tried again. */
export function openImageDraftDb() {
  opening ??= openInTime().catch((error: unknown) => {
    opening = undefined
    throw error
  })
  return opening
}

/** Some browsers never answer; a connection that comes too late is closed. */
function openInTime() {
  return new Promise<Database>((resolve, reject) => {
    let isOver = false
    const fail = (reason: unknown) => {
      isOver = true
      clearTimeout(timer)
      reject(reason)
    }
    const timer = setTimeout(() => fail(new Error('Image draft database timed out')), openWithinMs)
    const forget = () => {
      opening = undefined
    }
    openDatabase<Schema>('tovra_mobile_image_drafts', 1, {
      upgrade: (database) => void database.createObjectStore('drafts'),
      blocked: () => fail(new Error('Image draft database blocked')),
      terminated: forget,
      blocking(_current, _blocked, event) {
        forget()
        ;(event.target as IDBDatabase).close()
      },
    }).then((database) => {
      clearTimeout(timer)
      if (isOver) database.close()
      else resolve(database)
    }, fail)
  })
}
