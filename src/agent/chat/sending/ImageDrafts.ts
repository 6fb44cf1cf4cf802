import { Store } from '#shared/Store.ts'
import type { ImagePart } from '#shared/transcript/sessionMessages.ts'
import type { ImageDraftStore } from './ImageDraftStore.ts'

type Images = readonly ImagePart[]
type Change = (images: Images) => Images

interface ImageDraftsView {
  images: Images
  /** They will be gone when the app closes. */
  warning: boolean
}

/** The pictures in the composer of one conversation. They are there again when it is opened later. */
export class ImageDrafts extends Store<ImageDraftsView> {
  /** What the user did before the earlier pictures were read. */
  #early: Change[] | undefined = []
  #saves = 0

  constructor(
    private readonly store: Pick<ImageDraftStore, 'load' | 'save'>,
    private readonly key: string,
    private readonly legacyKey: string,
  ) {
    super({ images: [], warning: false })
  }

  async load() {
    const { images, isLegacy } = await this.store.load(this.key, this.legacyKey)
    const early = this.#early ?? []
    this.#early = undefined
    this.change({ images: early.reduce((list, change) => change(list), images as Images) })
    if (isLegacy || early.length > 0) await this.#save()
  }

  async update(change: Change) {
    this.change({ images: change(this.snapshot().images), warning: false })
    if (this.#early) this.#early.push(change)
    else await this.#save()
  }

  async #save() {
    const save = ++this.#saves
    const { images } = this.snapshot()
    const isSaved = await this.store.save(this.key, this.legacyKey, images).then(
      () => true,
      () => false,
    )
    if (save === this.#saves) this.change({ warning: !isSaved && images.length > 0 })
  }
}
