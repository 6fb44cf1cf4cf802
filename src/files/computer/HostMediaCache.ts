/*
 * Answers requests for pictures from memory first, then from the shelf, and asks the computer
 * last. `load` joins equal requests that are under way, `#load` goes through the places in that
 * order, and `#find` and `#keep` carry pictures between shelf and memory. Only paths that
 * `isPreviewFileName` accepts use the shelf; a list of sizes and times in the key-value store
 * decides which of them have to go. `clear` raises a generation number, which tells loads begun
 * earlier not to put their result into the emptied cache.
 */
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { ByteBudgetLru } from '#shared/ByteBudgetLru.ts'
import { isPreviewFileName, isPreviewReply } from '#shared/media/mediaPreviews.ts'
import { isRecord } from '#shared/records.ts'
import { base64ToBytes, blobToBase64 } from '#shared/text/base64.ts'
import type { ResponseShelf } from '../ResponseShelf.ts'
import { StoredRows } from '../StoredRows.ts'

export interface HostImage {
  mediaType: string
  dataBase64: string
  /** The computer sent a smaller picture in place of the file. */
  preview?: true
}

type Variant = 'preview' | 'full'

interface HostImageRequest {
  account?: string
  host: string
  path: string
  /** Differs once the file may have been written anew. A name that never changes its content needs none. */
  edition?: string | undefined
  variant: Variant
  /** Asks the computer: `media.read` with these parameters. */
  read: (params: { path: string; preview?: 1 }) => Promise<unknown>
  previewSupported?: () => Promise<boolean>
}

interface KeptImage {
  /** The path of the shelf. */
  k: string
  /** Its bytes. */
  b: number
  /** When it was last used. */
  t: number
}

/**
 * `bytes` and `count` bound the shelf, `characters` bounds the memory. The latter counts base64,
 * so 48 Mi characters hold about 36 MiB of picture.
 */
const limits = { bytes: 160 * 1024 * 1024, count: 4000, characters: 48 * 1024 * 1024 }
const previewHeader = 'x-tovra-preview'

const numberOr0 = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : 0)

/**
 * A row without a string key is dropped by the list. A number that can't be used becomes 0, and a
 * time of 0 sorts as the oldest, so such a row goes first.
 */
function readKeptImage(value: unknown): KeptImage | undefined {
  const { k, b, t } = isRecord(value) ? value : {}
  return typeof k === 'string' ? { k, b: numberOr0(b), t: numberOr0(t) } : undefined
}

interface Surroundings {
  shelf: ResponseShelf
  store?: KeyValueStore
  now?: () => number
}

/** Pictures of the user's computers: in memory, and those whose name says that they never change on the phone too. */
export class HostMediaCache {
  readonly #shelf: ResponseShelf
  readonly #kept: StoredRows<KeptImage>
  readonly #now: () => number
  readonly #memory = new ByteBudgetLru<HostImage>({
    sizeOf: ({ dataBase64 }) => dataBase64.length,
    budgetBytes: limits.characters,
  })
  readonly #loads = new Map<string, Promise<HostImage | null>>()
  #generation = 0

  constructor({ shelf, store = keyValue, now = Date.now }: Surroundings) {
    this.#shelf = shelf
    this.#kept = new StoredRows(store, 'tovra.host.media.idx', readKeptImage)
    this.#now = now
  }

  /** The picture; nothing when the computer has none. A full one also serves for a preview. */
  load(request: HostImageRequest): Promise<HostImage | null> {
    // The variant is part of the key, so a preview and a full load of one path run separately.
    const key = keyOf(request, request.variant)
    const running = this.#loads.get(key)
    if (running) return running
    const load = this.#load(request).finally(() => {
      // After `clear` a newer load may stand under the same key, and an older one that ends must
      // not take it away.
      if (this.#loads.get(key) === load) this.#loads.delete(key)
    })
    this.#loads.set(key, load)
    return load
  }

  async #load(request: HostImageRequest): Promise<HostImage | null> {
    const { path, variant, read, previewSupported } = request
    const generation = this.#generation
    const isLasting = isPreviewFileName(path)
    // A preview may be answered by a full picture, but a full request never settles for a kept
    // preview.
    const variants: Variant[] = variant === 'preview' ? ['preview', 'full'] : ['full']
    for (const wanted of variants) {
      const found = await this.#find(keyOf(request, wanted), isLasting, generation)
      if (found) return found
    }
    // Asked only once nothing was found. No function, or one that fails, counts as no.
    const asksPreview = variant === 'preview' && (await previewSupported?.().catch(() => false)) === true
    const reply = await read({ path, ...(asksPreview && { preview: 1 as const }) })
    const { dataBase64, mediaType } = isRecord(reply) ? reply : {}
    // Nothing is stored for a missing picture, so the next load asks the computer again.
    if (typeof dataBase64 !== 'string' || !dataBase64) return null
    const image: HostImage = {
      mediaType: (typeof mediaType === 'string' && mediaType) || 'image/jpeg',
      dataBase64,
      ...(asksPreview && isPreviewReply(reply) && { preview: true }),
    }
    if (generation === this.#generation) {
      // Filed by what came, not by what was wanted: a full picture sent for a preview request then
      // serves both variants.
      const key = keyOf(request, image.preview ? 'preview' : 'full')
      this.#memory.set(key, image)
      // The caller doesn't wait for the shelf, and a failure to store costs only the copy there.
      if (isLasting) void this.#keep(key, image, generation).catch(() => {})
    }
    return image
  }

  async #find(key: string, isLasting: boolean, generation: number): Promise<HostImage | undefined> {
    const image = this.#memory.get(key)
    if (image || !isLasting) return image
    const response = await this.#shelf.get(key)
    const blob = await response?.blob().catch(() => undefined)
    // An empty or unreadable entry counts as not found, so the search goes on.
    if (!response || !blob?.size) return undefined
    const found: HostImage = {
      mediaType: response.headers.get('content-type') || 'image/jpeg',
      dataBase64: await blobToBase64(blob),
      ...(response.headers.get(previewHeader) === '1' && { preview: true }),
    }
    if (generation !== this.#generation) return found
    this.#memory.set(key, found)
    this.#touch(key, blob.size)
    return found
  }

  async #keep(key: string, { mediaType, dataBase64, preview }: HostImage, generation: number) {
    const blob = new Blob([base64ToBytes(dataBase64)])
    await this.#shelf.put(key, blob, { 'content-type': mediaType, ...(preview && { [previewHeader]: '1' }) })
    // `clear` may have run while the picture was being put there, so it is taken off again instead
    // of staying without a row in the list.
    if (generation === this.#generation) this.#touch(key, blob.size)
    else await this.#shelf.remove([key])
  }

  /** Notes the use of a picture, and lets the oldest go while there are too many. The last one stays in any case. */
  #touch(key: string, bytes: number) {
    const removed: string[] = []
    this.#kept.change((rows) => {
      const kept = [...rows.filter(({ k }) => k !== key), { k: key, b: bytes, t: this.#now() }]
      kept.sort((a, b) => a.t - b.t)
      let total = kept.reduce((sum, { b }) => sum + b, 0)
      // With 170 MiB in all and 6 and 5 MiB as the oldest, both go: 164 is still above 160, 159 is
      // not.
      while (kept.length > 1 && (total > limits.bytes || kept.length > limits.count)) {
        const oldest = kept.shift()!
        total -= oldest.b
        removed.push(oldest.k)
      }
      return kept
    })
    if (removed.length) void this.#shelf.remove(removed)
  }

  async clear() {
    this.#generation++
    this.#memory.clear()
    this.#loads.clear()
    this.#kept.clear()
    await this.#shelf.clear()
  }
}

function keyOf({ account = '', host, path, edition }: HostImageRequest, variant: Variant) {
  // Encoding keeps the slashes of a path from acting as separators. Without an account, host `h1`,
  // full, `/a/b.png` and edition `7` give `/host//h1/full/%2Fa%2Fb.png/7`, unless the name is one
  // that never changes.
  const isAnew = edition !== undefined && !isPreviewFileName(path)
  return `/host/${[account, host, variant, path, ...(isAnew ? [edition] : [])].map(encodeURIComponent).join('/')}`
}
