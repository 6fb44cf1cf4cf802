import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { restoredPhoto } from '#platform/plugins/camera.ts'
import { ValueStore } from '#platform/ValueStore.ts'
import { base64ToBytes } from '#shared/text/base64.ts'

/** The account, and where its composer is. */
export type ComposerPlace = readonly [account: string, ...place: string[]]

const prefix = 'tovra.cameraOpenedBy.'
const nameOf = (place: ComposerPlace) => prefix + JSON.stringify(place)
/** Stands in the note of a composer whose photo lies among the kept ones. */
const kept = 'kept'

/** Those that no composer has taken yet. */
export const keptPhotos = new ValueStore('tovra-interrupted-photos', 'photos', (value) =>
  value instanceof File ? value : undefined,
)

/**
 * Android may end the app while its camera is open. The photo then goes to the composer that had opened it, once that is
 * open again, and is kept until then: the phone may end the app once more.
 */
export class InterruptedPhotos {
  /** By the notes of earlier runs. */
  readonly #photos: Map<string, Promise<File | undefined>>

  constructor(
    private readonly store: KeyValueStore,
    private readonly files: Pick<typeof keptPhotos, 'delete' | 'get' | 'set'>,
    private readonly restored: typeof restoredPhoto,
  ) {
    const bringBack = (name: string) => this.#bringBack(name).catch(() => undefined)
    this.#photos = new Map(this.#noted().map((name) => [name, bringBack(name)]))
  }

  #noted = () => this.store.keys().filter((key) => key.startsWith(prefix))

  #forget = () => {
    for (const name of this.#noted()) if (this.store.get(name) !== kept) this.store.remove(name)
  }

  /** Notes for the next run whose camera is open; of any other place it learns nothing. */
  during<T>(place: ComposerPlace | undefined, take: () => Promise<T>): Promise<T> {
    this.#forget()
    if (place) this.store.set(nameOf(place), '')
    return take().finally(this.#forget)
  }

  /** Calls back once with the photo for a composer that is open; the answer ends that. */
  handTo(place: ComposerPlace, take: (photo: File) => void) {
    const name = nameOf(place)
    let isOpen = true
    void this.#photos.get(name)?.then((photo) => {
      if (!isOpen || !this.#photos.delete(name)) return
      this.store.remove(name)
      void this.files.delete(name)
      if (photo) take(photo)
    })
    return () => {
      isOpen = false
    }
  }

  async #bringBack(name: string) {
    if (this.store.get(name) === kept) return this.files.get(name)
    const taken = await this.restored()
    if (!taken) return undefined
    const photo = new File([base64ToBytes(taken.base64)], 'photo.jpg', { type: 'image/jpeg' })
    void this.files.set(name, photo).then(() => this.store.set(name, kept))
    return photo
  }
}

export const interruptedPhotos = new InterruptedPhotos(keyValue, keptPhotos, restoredPhoto)

/** Chats know the account by its name, assistants by its id. */
export const forgetInterruptedPhotos = (former: { account: string; username: string }) =>
  Promise.all(
    [former.account, former.username].map((owner) =>
      keptPhotos.deleteAll(`${prefix}[${JSON.stringify(owner)},`),
    ),
  )
