import { Store } from '#shared/Store.ts'
import type { ImagePart } from '#shared/transcript/sessionMessages.ts'
import { type ImageDraftStore, markOf } from './ImageDraftStore.ts'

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
  /** On their way in a message that isn't safe yet: they stay stored. */
  #taken: Images = []
  /** The marks of all that this composer may have stored. Others are there for another window's. */
  #known: readonly string[] = []
  #saves = 0
  #loading: Promise<void> | undefined

  constructor(
    private readonly store: Pick<ImageDraftStore, 'load' | 'save'>,
    private readonly key: string,
    private readonly legacyKey: string,
    /** Hears which pictures are stored, and which have left the composer. */
    private readonly settled: (marks: readonly string[]) => void = () => {},
  ) {
    super({ images: [], warning: false })
  }

  /** Once is enough. */
  load = () => (this.#loading ??= this.#load())

  async #load() {
    const { images, isLegacy } = await this.store.load(this.key, this.legacyKey)
    const early = this.#early ?? []
    this.#early = undefined
    this.#known = [...this.#known, ...images.map(markOf)]
    this.change({ images: early.reduce((list, change) => change(list), images as Images) })
    if (isLegacy || early.length > 0) await this.#save()
  }

  async update(change: Change) {
    this.change({ images: change(this.snapshot().images), warning: false })
    if (this.#early) {
      this.#early.push(change)
      this.#known = [...this.#known, ...this.marks]
    } else await this.#save()
  }

  /** Another window has sent or removed them, and stores what is left. */
  othersTook(marks: readonly string[]) {
    const others: Change = (all) => all.filter((image) => !marks.includes(markOf(image)))
    this.#known = this.#known.filter((mark) => !marks.includes(mark))
    this.change({ images: others(this.snapshot().images) })
    this.#early?.push(others)
  }

  /** Takes them out of sight for a message. */
  take(images: Images) {
    if (!images.length) return
    const others: Change = (all) => all.filter((image) => !images.includes(image))
    this.#taken = [...this.#taken, ...images]
    this.change({ images: others(this.snapshot().images) })
    this.#early?.push(others)
  }

  /** The message is safe. */
  letGo(images: Images) {
    if (!images.length) return
    this.#taken = this.#taken.filter((image) => !images.includes(image))
    if (!this.#early) void this.#save()
  }

  /** The message didn't leave. */
  giveBack(images: Images) {
    if (!images.length) return
    this.#taken = this.#taken.filter((image) => !images.includes(image))
    void this.update((all) => [...images, ...all])
  }

  /** All that are here, with those on their way. */
  get #images() {
    return [...this.#taken, ...this.snapshot().images]
  }

  get marks() {
    return this.#images.map(markOf)
  }

  async #save() {
    const save = ++this.#saves
    const images = this.#images
    const marks = images.map(markOf)
    const gone = this.#known.filter((mark) => !marks.includes(mark))
    this.settled(gone)
    this.#known = [...gone, ...marks]
    const isLatest = () => save === this.#saves
    const isSaved = await this.store.save(this.key, this.legacyKey, images, { gone, isLatest }).then(
      () => true,
      () => false,
    )
    if (!isLatest()) return
    if (isSaved) {
      this.#known = marks
      this.settled(marks)
    }
    this.change({ warning: !isSaved && images.length > 0 })
  }
}
