import { downloads } from '#files/phone/Downloads.ts'
import { FileTrouble } from '#files/phone/FileTrouble.ts'
import { canPreviewHostFile } from '#shared/files/filePreview.ts'
import { Store } from '#shared/Store.ts'

/** What is known of a file that lies elsewhere; nothing of it when nobody answered. */
export interface FileFacts {
  size?: number
  /** Nobody keeps it any more. */
  gone?: true
  /** It is there no more, or can't be read. */
  unreadable?: true
}

/** The way to a file. */
export interface FileRoad {
  name: string
  /** Names the file among `downloads`. */
  key: string
  /** Never fails. */
  look: () => Promise<FileFacts>
  /** Brings the file here for the user, once at a time; a text tells why that didn't work. */
  bring: (way: 'save' | 'share') => Promise<string | undefined>
  preview: () => void
  /** What a tap on a file says that is gone. */
  goneText: string
}

/** What a card does with its file: one thing at a time, however often it is tapped. */
export class AttachedFile extends Store<{ facts?: FileFacts }> {
  readonly trouble = new FileTrouble()
  #looking: Promise<FileFacts> | undefined
  /** A tap waits for what is known of the file. */
  #isDeciding = false

  constructor() {
    super({})
  }

  look(road: FileRoad): Promise<FileFacts> {
    this.#looking ??= road.look().then((facts) => {
      this.#looking = undefined
      this.change({ facts })
      return facts
    })
    return this.#looking
  }

  /** Shows the file where the app can, unless the user has gone on to something else by then; others are saved. */
  async open(road: FileRoad, mayShow: () => boolean = () => true) {
    if (this.#isDeciding || downloads.find(road.key)) return
    this.#isDeciding = true
    const { facts } = this.snapshot()
    const isKnown = facts?.gone || facts?.size !== undefined
    const { size, gone } = isKnown ? facts : await this.look(road)
    this.#isDeciding = false
    const isShowable = canPreviewHostFile(road.name, size ?? 0)
    if (isShowable && !this.trouble.isSeen) return
    if (gone) return this.trouble.tell(road.goneText, road.name)
    if (size === undefined || !isShowable) return this.bring(road, 'save')
    if (mayShow()) road.preview()
  }

  async bring(road: FileRoad, way: 'save' | 'share') {
    this.trouble.tell(undefined, road.name)
    const text = await road.bring(way)
    if (text) this.trouble.tell(text, road.name)
  }

  /** The user doesn't want the file after all. */
  cancel({ key, name }: FileRoad, text: string) {
    downloads.find(key)?.end()
    this.trouble.tell(text, name)
  }
}
