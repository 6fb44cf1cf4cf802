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
  /** Never fails. */
  look: () => Promise<FileFacts>
  /** Brings the file here for the user; a text tells why that didn't work. */
  bring: (
    way: 'save' | 'share',
    progress: (percent: number) => void,
    signal: AbortSignal,
  ) => Promise<string | undefined>
  preview: () => void
  /** What a tap on a file says that is gone. */
  goneText: string
}

interface AttachedFileView {
  facts?: FileFacts
  /** How far a transfer has got. */
  percent?: number
  note?: string
}

/** What a card does with its file: one thing at a time, however often it is tapped. */
export class AttachedFile extends Store<AttachedFileView> {
  #looking: Promise<FileFacts> | undefined
  /** What a tap waits for; another one, or leaving, ends it. */
  #deciding: symbol | undefined
  #transfer: AbortController | undefined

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
    if (this.#transfer || this.#deciding) return
    const deciding = Symbol()
    this.#deciding = deciding
    const { facts } = this.snapshot()
    const isKnown = facts?.gone || facts?.size !== undefined
    const { size, gone } = isKnown ? facts : await this.look(road)
    if (this.#deciding !== deciding) return
    this.#deciding = undefined
    if (gone) return this.change({ note: road.goneText })
    if (size === undefined || !canPreviewHostFile(road.name, size)) return this.bring(road, 'save')
    if (mayShow()) road.preview()
  }

  async bring(road: FileRoad, way: 'save' | 'share') {
    if (this.#transfer) return
    const transfer = new AbortController()
    this.#transfer = transfer
    this.change({ percent: 0, note: undefined })
    const progress = (percent: number) => {
      if (this.#transfer === transfer) this.change({ percent })
    }
    const note = await road.bring(way, progress, transfer.signal)
    if (this.#transfer !== transfer) return
    this.#transfer = undefined
    this.change({ percent: undefined, note })
  }

  /** The user doesn't want the file after all. */
  cancel(note?: string) {
    this.#deciding = undefined
    this.#transfer?.abort()
    this.#transfer = undefined
    this.change({ percent: undefined, note })
  }
}
