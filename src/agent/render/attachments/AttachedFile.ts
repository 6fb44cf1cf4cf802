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
  #isDeciding = false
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

  /** Shows the file where the app can, else saves it. */
  async open(road: FileRoad) {
    if (this.#transfer || this.#isDeciding) return
    this.#isDeciding = true
    const { facts } = this.snapshot()
    const isKnown = facts?.gone || facts?.size !== undefined
    const { size, gone } = isKnown ? facts : await this.look(road)
    this.#isDeciding = false
    if (gone) this.change({ note: road.goneText })
    else if (size !== undefined && canPreviewHostFile(road.name, size)) road.preview()
    else await this.bring(road, 'save')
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
    this.#transfer?.abort()
    this.#transfer = undefined
    this.change({ percent: undefined, note })
  }
}
