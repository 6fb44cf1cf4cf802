import { type AlbumPick, pickedFromAlbum, readAlbumPick } from '#media/picker/handles/albumPick.ts'
import type { PickedMedia } from '#media/picker/handles/PickedMedia.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import type { Windows } from '#platform/windows.ts'
import { parseJson } from '#shared/json.ts'
import { fieldsOf, filledText, finiteNumber, readRows } from '#shared/records.ts'
import type { ImagePart } from '#shared/transcript/sessionMessages.ts'
import { markOf } from './ImageDraftStore.ts'

interface AwaitedPhoto {
  id: string
  album: AlbumPick
  /** The one that makes it ready. */
  window: string
  /** How many starts of the app have tried it again. */
  tries: number
  /** Tells the picture that was made of it. */
  mark?: string
}

interface Parts {
  storage: KeyValueStore
  key: string
  windows: Pick<Windows, 'isAwake' | 'own' | 'whenClosed'>
  newId: () => string
}

/** A photo that is too much for the phone may have ended the app each time. */
const mostTries = 3
const unreadable = async () => ({ ok: false, reason: 'read_failed' }) as const

/**
 * Photos of the phone's album that were chosen for a message and aren't stored as its pictures yet: the next start reads
 * them anew.
 */
export class AwaitedPhotos {
  readonly #ids = new WeakMap<PickedMedia, string>()

  constructor(private readonly parts: Parts) {}

  get any() {
    return this.#rows.length > 0
  }

  add(photos: readonly PickedMedia[]) {
    const { newId, windows } = this.parts
    const added = photos.flatMap((photo) => {
      if (!photo.album) return []
      const id = newId()
      this.#ids.set(photo, id)
      return { id, album: photo.album, window: windows.own, tries: 0 }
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
    const { own } = this.parts.windows
    const earlier = this.#rows
    const closed = await this.#closedOf(new Set(earlier.map(({ window }) => window)))
    const marks = await marksThere
    const isLeft = ({ id, window, mark }: AwaitedPhoto) =>
      earlier.some((row) => row.id === id) && closed.includes(window) && !(mark && marks.includes(mark))
    const rows = this.#rows
    const left = rows.filter(isLeft)
    this.#store(rows.map((row) => (left.includes(row) ? { ...row, window: own, tries: row.tries + 1 } : row)))
    return left.map(({ id, album, tries }) => {
      const picked = pickedFromAlbum(album)
      const photo = tries < mostTries ? picked : { ...picked, readFile: unreadable }
      this.#ids.set(photo, id)
      return photo
    })
  }

  /** Counts this window as closed: nothing is in its hands when it takes over. */
  async #closedOf(names: ReadonlySet<string>) {
    const { own, whenClosed, isAwake } = this.parts.windows
    const isClosed = (name: string) =>
      name === own || Promise.race([whenClosed(name).then(() => true), isAwake(name).then(() => false)])
    const closed = await Promise.all([...names].map(async (name) => ((await isClosed(name)) ? [name] : [])))
    return closed.flat()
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
  const { id, album, window, tries, mark } = fieldsOf(row)
  const pick = readAlbumPick(album)
  if (!pick || typeof id !== 'string' || typeof window !== 'string') return undefined
  return { id, album: pick, window, tries: finiteNumber(tries) ?? 0, mark: filledText(mark) }
}
