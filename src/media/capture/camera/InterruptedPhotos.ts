import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { restoredPhoto } from '#platform/plugins/camera.ts'
import { base64ToBytes } from '#shared/text/base64.ts'

/** The account, and where its composer is. */
export type ComposerPlace = readonly [account: string, ...place: string[]]

const prefix = 'tovra.cameraOpenedBy.'
const nameOf = (place: ComposerPlace) => prefix + JSON.stringify(place)

/**
 * Android may end the app while its camera is open. The photo then goes to the composer that had opened it, once that is
 * open again.
 */
export class InterruptedPhotos {
  /** Whose camera was open when the last run ended. */
  #interrupted: string | undefined
  #photo: Promise<File | undefined> | undefined

  constructor(
    private readonly store: KeyValueStore,
    private readonly restored: typeof restoredPhoto,
  ) {
    this.#interrupted = this.#noted()[0]
  }

  #noted = () => this.store.keys().filter((key) => key.startsWith(prefix))

  #forget = () => this.#noted().forEach(this.store.remove)

  /** Notes for the next run whose camera is open; of any other place it learns nothing. */
  during<T>(place: ComposerPlace | undefined, take: () => Promise<T>): Promise<T> {
    this.#forget()
    if (place) this.store.set(nameOf(place), '')
    return take().finally(this.#forget)
  }

  /** Calls back once with the photo for a composer that is open; the answer ends that. */
  handTo(place: ComposerPlace, take: (photo: File) => void) {
    const name = nameOf(place)
    if (name !== this.#interrupted) return () => {}
    let isOpen = true
    this.#photo ??= this.#read().catch(() => undefined)
    void this.#photo.then((photo) => {
      if (!isOpen || name !== this.#interrupted) return
      this.#interrupted = undefined
      if (photo) take(photo)
    })
    return () => {
      isOpen = false
    }
  }

  async #read() {
    const taken = await this.restored()
    return taken && new File([base64ToBytes(taken.base64)], 'photo.jpg', { type: 'image/jpeg' })
  }
}

export const interruptedPhotos = new InterruptedPhotos(keyValue, restoredPhoto)
