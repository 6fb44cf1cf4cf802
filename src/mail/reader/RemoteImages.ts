import { Store } from '#shared/Store.ts'
import { loadRemoteImage } from '../html/loadRemoteImage.ts'

const mostLetters = 12_000_000

interface View {
  /** As "data:" addresses, by the address that the mail names. */
  loaded: ReadonlyMap<string, string>
  isLoading: boolean
  /** The last time some were left. */
  hasFailed: boolean
}

/** Pictures that a mail would fetch. They come one after another, and only when the user asks for them. */
export class RemoteImages extends Store<View> {
  #isWanted = false

  constructor(
    private readonly urls: readonly string[],
    private readonly fetchImage: (url: string) => Promise<string> = loadRemoteImage,
  ) {
    super({ loaded: new Map(), isLoading: false, hasFailed: false })
  }

  /** While the mail is in sight; the answer ends that. */
  readonly open = () => {
    this.#isWanted = true
    return () => {
      this.#isWanted = false
    }
  }

  readonly load = async () => {
    if (this.snapshot().isLoading) return
    this.change({ isLoading: true })
    const loaded = new Map(this.snapshot().loaded)
    let letters = [...loaded.values()].reduce((sum, image) => sum + image.length, 0)
    for (const url of this.urls) {
      if (loaded.has(url)) continue
      if (!this.#isWanted) return
      const image = await this.fetchImage(url).catch(() => undefined)
      if (image === undefined) continue
      letters += image.length
      if (letters > mostLetters) break
      loaded.set(url, image)
    }
    if (this.#isWanted)
      this.change({ loaded, isLoading: false, hasFailed: this.urls.some((url) => !loaded.has(url)) })
  }
}
