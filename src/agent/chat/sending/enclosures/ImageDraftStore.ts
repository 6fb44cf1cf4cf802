import type { DBSchema, IDBPDatabase } from 'idb'
import { isUsable, openDatabase } from '#platform/database.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { filledText, isRecord, readRows } from '#shared/records.ts'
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

/** Tells a picture from others, also in another window. */
export const markOf = ({ dataBase64 }: Pick<ImagePart, 'dataBase64'>) => {
  const middle = dataBase64.length >> 1
  return `${dataBase64.length} ${dataBase64.slice(middle, middle + 40)}`
}

interface ImageChange {
  /** The marks of the pictures that left the composer. */
  gone?: readonly string[]
  /** Whether no later change of the same composer follows. */
  isLatest?: () => boolean
}

/**
 * Keeps the pictures of unsent messages, by conversation. Where a browser has no database, short ones go into the
 * page's small store.
 */
export class ImageDraftStore {
  readonly #turns = new Map<string, ReturnType<typeof oneAfterAnother>>()

  constructor(
    private readonly storage: KeyValueStore = keyValue,
    private readonly open: (() => Promise<Database>) | null = globalThis.indexedDB ? openImageDraftDb : null,
  ) {}

  /** The pictures, and whether they still have to be moved here from where older versions kept them. */
  async load(key: string, legacyKey: string): Promise<{ images: ImagePart[]; isLegacy: boolean }> {
    const stored = await this.#inTurn(key, () => this.#read(key)).catch(() => undefined)
    const isThere = this.#isThere(key)
    if (stored) return { images: stored.filter(isThere), isLegacy: false }
    const small = this.#readSmall(draftKey(key))
    const images = (small.length > 0 ? small : this.#readSmall(legacyKey)).filter(isThere)
    return { images, isLegacy: images.length > 0 }
  }

  /**
   * Stores these pictures in the place of those that left the composer. What another window has added since stays.
   */
  save(
    key: string,
    legacyKey: string,
    images: readonly ImagePart[],
    { gone = [], isLatest = () => true }: ImageChange = {},
  ) {
    this.#noteGone(key, images, gone)
    return this.#inTurn(key, async () => {
      // Large photos that come one after the other would each be written many times.
      if (!isLatest()) return
      const noted = this.storage.get(clearedKey(key))
      const isThere = this.#isThere(key)
      const own = new Set([...images.map(markOf), ...gone])
      const stays = (image: ImagePart) => isThere(image) && !own.has(markOf(image))
      if (this.open) {
        await write(await this.open(), key, images, stays)
        this.storage.remove(draftKey(key))
      } else this.#saveSmall(key, [...images, ...this.#readSmall(draftKey(key)).filter(stays)])
      this.storage.remove(legacyKey)
      const isSettled = noted === this.storage.get(clearedKey(key)) && images.every(isThere)
      if (isSettled) this.storage.remove(clearedKey(key))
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

  /** Outlives a crash, so that a picture never comes back after it was sent. */
  #noteGone(key: string, images: readonly ImagePart[], gone: readonly string[]) {
    const back = images.map(markOf)
    const marks = [...new Set([...this.#noted(key), ...gone])].filter((mark) => !back.includes(mark))
    if (marks.length > 0) this.storage.set(clearedKey(key), JSON.stringify(marks))
    else this.storage.remove(clearedKey(key))
  }

  /** The marks of what left the composer and may still be in the database. */
  #noted = (key: string) => readRows(parseJson(this.storage.get(clearedKey(key)) ?? ''), filledText)

  #isThere(key: string) {
    const gone = this.#noted(key)
    return (image: ImagePart) => !gone.includes(markOf(image))
  }

  async #read(key: string) {
    const record = await (await this.open?.())?.get('drafts', key)
    if (record === undefined) return undefined
    return picturesIn(record).map(({ image, original }) => {
      if (original)
        imageDraftOriginals.set(image, new File([original.bytes], 'image', { type: original.type }))
      return image
    })
  }

  #readSmall = (key: string) => imagesIn(parseJson(this.storage.get(key) ?? ''))

  #saveSmall(key: string, images: readonly ImagePart[]) {
    const json = JSON.stringify(images)
    if (images.length === 0) this.storage.remove(draftKey(key))
    else if (json.length > smallStoreLimit || !this.storage.set(draftKey(key), json)) {
      throw new Error('IndexedDB unavailable')
    }
  }
}

export const imageDraftStore = new ImageDraftStore()

const draftKey = (key: string) => `tovra.chat.imageDraft.${key}`
const clearedKey = (key: string) => `tovra.chat.imageDraftCleared.${key}`

interface StoredPicture {
  image: ImagePart
  /** The file that it was made of. */
  original: { bytes: ArrayBuffer; type: string } | null
}

function picturesIn(record: unknown): StoredPicture[] {
  const { images, originals } = isRecord(record) ? record : { images: record, originals: [] }
  if (!Array.isArray(images)) return []
  return images.flatMap((image: unknown, i) => {
    if (!isDraftImage(image)) return []
    const { bytes, type } = (Array.isArray(originals) && isRecord(originals[i]) && originals[i]) || {}
    return { image, original: bytes instanceof ArrayBuffer ? { bytes, type: String(type) } : null }
  })
}

async function write(
  database: Database,
  key: string,
  images: readonly ImagePart[],
  stays: (image: ImagePart) => boolean,
) {
  const own = await Promise.all(images.map(async (image) => ({ image, original: await originalOf(image) })))
  const put = async (areWhole: boolean) => {
    const { store, done } = database.transaction('drafts', 'readwrite')
    const others = picturesIn(await store.get(key)).filter(({ image }) => stays(image))
    const all = [...own, ...others]
    const originals = all.map(({ original }) => original)
    const pictures = all.map(({ image }) => image)
    const hasOriginals = areWhole && originals.some((original) => original !== null)
    await Promise.all([store.put(hasOriginals ? { images: pictures, originals } : pictures, key), done])
  }
  try {
    await put(true)
  } catch (error) {
    if (!(error instanceof Error) || error.name !== 'QuotaExceededError') throw error
    await put(false)
  }
}

async function originalOf(image: ImagePart) {
  const file = imageDraftOriginals.get(image)
  return file ? { bytes: await file.arrayBuffer(), type: file.type } : null
}

let opening: Promise<Database> | undefined

/** One connection for all; a failed opening is tried again, and so is one that was closed in the app's sleep. */
export async function openImageDraftDb() {
  const asked = connect()
  const database = await asked
  if (isUsable(database)) return database
  if (opening === asked) opening = undefined
  return connect()
}

function connect() {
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
