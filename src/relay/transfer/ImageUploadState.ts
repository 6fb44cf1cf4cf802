/*
 * Tracks how far a host has got with one upload of several images, going by its status replies.
 * `accept` checks a whole reply before it stores any part, so a refused reply leaves the earlier
 * state untouched. Progress and references are kept by `clientId`, while the announced items set
 * the order and the limits.
 */
import { type ImageRef, validateImageRef } from '#shared/media/imageRef.ts'
import { isRecord } from '#shared/records.ts'
import { ImageUploadExpiredError, ImageUploadStateError } from './imageUploadErrors.ts'

/** One image as it is announced to the host. */
export interface UploadItem {
  clientId: string
  size: number
  mediaType: string
  /** 64 lower-case hex digits. */
  sha256: string
  name?: string
}

const uploadIdPattern = /^[0-9a-f]{64}$/
const isPositive = (value: unknown) => Number.isSafeInteger(value) && Number(value) > 0

/** What the host has confirmed of an upload; it never takes back what it confirmed. */
export class ImageUploadState {
  /**
   * Undefined until the first accepted reply, which fixes it for all later ones.
   */
  uploadId: string | undefined
  complete = false
  #received = new Map<string, number>()
  #refs = new Map<string, ImageRef>()

  constructor(private readonly items: readonly UploadItem[]) {}

  received = (clientId: string) => this.#received.get(clientId) ?? 0

  get uploadedBytes() {
    return this.items.reduce((sum, { clientId }) => sum + this.received(clientId), 0)
  }

  get uploadedImages() {
    return this.items.filter(({ clientId, size }) => this.received(clientId) === size).length
  }

  /** References to the uploaded images, in the order of the items. */
  refs = () => this.items.flatMap(({ clientId }) => this.#refs.get(clientId) ?? [])

  /** Takes a status reply of the host, or fails on one that can't be true. */
  accept(reply: unknown) {
    // A reply that is no record leaves all four undefined and fails below as an invalid state.
    const { uploadId, status, expiresAt, items } = isRecord(reply) ? reply : {}
    const known =
      typeof uploadId === 'string' &&
      uploadIdPattern.test(uploadId) &&
      (this.uploadId === undefined || uploadId === this.uploadId)
    // An ended upload is reported before `expiresAt` and `items` are looked at, so such a reply
    // may lack them. With a foreign id it counts as an invalid state instead.
    if (known && (status === 'expired' || status === 'aborted')) {
      throw new ImageUploadExpiredError(`upload ${status}`)
    }
    const complete = status === 'complete'
    const sound = known && (complete || status === 'uploading') && isPositive(expiresAt)
    // Equal lengths, together with the ban on unknown and repeated rows in `#readProgress`, mean
    // that each item has exactly one row.
    if (!sound || !Array.isArray(items) || items.length !== this.items.length) {
      throw new ImageUploadStateError('无效上传状态')
    }
    // Both readers may throw, so their results wait in locals until everything has passed.
    const received = this.#readProgress(items)
    const refs = complete ? this.#readRefs(uploadId, items) : new Map<string, ImageRef>()
    this.uploadId = uploadId
    this.complete = complete
    this.#received = received
    this.#refs = refs
  }

  #readProgress(rows: readonly unknown[]) {
    const progress = new Map<string, number>()
    for (const row of rows) {
      const { clientId, received } = isRecord(row) ? row : {}
      const item = this.items.find((sent) => sent.clientId === clientId)
      // With 40 of 100 bytes confirmed, a row may say 40 to 100; 39, 101 or a second row for the
      // same image is refused.
      const valid =
        item &&
        !progress.has(item.clientId) &&
        Number.isSafeInteger(received) &&
        Number(received) >= this.received(item.clientId) &&
        Number(received) <= item.size
      if (!valid) throw new ImageUploadStateError('无效上传进度')
      progress.set(item.clientId, Number(received))
    }
    return progress
  }

  #readRefs(uploadId: string, rows: readonly unknown[]) {
    // `index` is the item's place in the announced list, not the row's in the reply, so rows may
    // come in any order. The second item's reference must end in `-1`.
    const refs = this.items.map((item, index): [string, ImageRef] => {
      const row = rows.find((other) => isRecord(other) && other.clientId === item.clientId)
      const { ref: sent, received } = isRecord(row) ? row : {}
      const ref = validateImageRef(sent)
      // Completion demands every byte of the image and a reference that repeats what was
      // announced; a name left out there must be missing here too.
      const matches =
        ref &&
        received === item.size &&
        ref.id === `${uploadId}-${index}` &&
        ref.sha256 === item.sha256 &&
        ref.size === item.size &&
        ref.mediaType === item.mediaType &&
        ref.name === item.name
      if (!matches) throw new ImageUploadStateError('原图引用与上传内容不一致')
      return [item.clientId, ref]
    })
    return new Map(refs)
  }
}
