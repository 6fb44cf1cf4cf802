import { type AlbumPick, pickedFromAlbum, readAlbumPick } from '#media/picker/handles/albumPick.ts'
import type { PickedMedia } from '#media/picker/handles/PickedMedia.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { fieldsOf, filledText, finiteNumber, readRows } from '#shared/records.ts'
import type { ImagePart } from '#shared/transcript/sessionMessages.ts'
import { markOf } from './ImageDraftStore.ts'

interface AwaitedPhoto {
  id: string
  album: AlbumPick
  /** How many starts of the app have tried it again. */
  tries: number
  /** Tells the picture that was made of it. */
  mark?: string
}

interface Parts {
  storage: KeyValueStore
  key: string
  newId: () => string
}

/** A photo that is too much for the phone may have ended the app each time. */
const mostTries = 3
/** What this run of the app makes ready. Only phones have an album, and there the app has one window. */
const underWay = new Set<string>()
const unreadable = async () => ({ ok: false, reason: 'read_failed' }) as const

/**
 * Photos of the phone's album that were chosen for a message and aren't stored as its pictures yet: the next start reads
 * them anew.
 */
export class AwaitedPhotos {
  readonly #ids = new WeakMap<PickedMedia, string>()

  constructor(
    private readonly parts: Parts,
    private readonly inHand = underWay,
  ) {}

  /** Whether an earlier run of the app has left some. */
  get areLeft() {
    return this.#left.length > 0
  }

  get #left() {
    return this.#rows.filter(({ id }) => !this.inHand.has(id))
  }

  add(photos: readonly PickedMedia[]) {
    const added = photos.flatMap((photo) => {
      if (!photo.album) return []
      const id = this.parts.newId()
      this.#ids.set(photo, id)
      this.inHand.add(id)
      return { id, album: photo.album, tries: 0 }
    })
    this.#store([...this.#rows, ...added])
  }

  /** A picture has come of it, which has yet to be stored. */
  becomes(photo: PickedMedia, image: Pick<ImagePart, 'dataBase64'>) {
    const id = this.#ids.get(photo)
    this.#store(this.#rows.map((row) => (row.id === id ? { ...row, mark: markOf(image) } : row)))
  }

  /** No picture comes of them. */
  drop(photos: readonly PickedMedia[]) {
    const ids = photos.map((photo) => this.#ids.get(photo))
    this.#store(this.#rows.filter(({ id }) => !ids.includes(id)))
  }

  /** These pictures are stored, or have left the composer. */
  settle(marks: readonly string[]) {
    this.#store(this.#rows.filter(({ mark }) => !mark || !marks.includes(mark)))
  }

  /** Hands out what was left, but for the pictures that the composer turns out to have. */
  async takeOver(marksThere: Promise<readonly string[]>): Promise<PickedMedia[]> {
    const ids = this.#left.map(({ id }) => id)
    for (const id of ids) this.inHand.add(id)
    const marks = await marksThere
    const isLeft = ({ id, mark }: AwaitedPhoto) => ids.includes(id) && !(mark && marks.includes(mark))
    const rows = this.#rows
    const left = rows.filter(isLeft)
    this.#store(rows.map((row) => (left.includes(row) ? { ...row, tries: row.tries + 1 } : row)))
    return left.map(({ id, album, tries }) => {
      const picked = pickedFromAlbum(album)
      const photo = tries < mostTries ? picked : { ...picked, readFile: unreadable }
      this.#ids.set(photo, id)
      return photo
    })
  }

  get #rows() {
    return readRows(parseJson(this.parts.storage.get(this.parts.key) ?? ''), readPhoto)
  }

  #store(rows: readonly AwaitedPhoto[]) {
    const { storage, key } = this.parts
    if (rows.length > 0) storage.set(key, JSON.stringify(rows))
    else storage.remove(key)
  }
}

function readPhoto(row: unknown): AwaitedPhoto | undefined {
  const { id, album, tries, mark } = fieldsOf(row)
  const pick = readAlbumPick(album)
  if (!pick || typeof id !== 'string') return undefined
  return { id, album: pick, tries: finiteNumber(tries) ?? 0, mark: filledText(mark) }
}
