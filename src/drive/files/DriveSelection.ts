import { Store } from '#shared/Store.ts'
import type { DriveFile } from './records.ts'

interface View {
  isSelecting: boolean
  /** The files themselves: the list may have none of them any more when it is read again. */
  files: readonly DriveFile[]
  /** It is being done: nothing is chosen meanwhile. */
  isBusy: boolean
}

/** Files that are chosen to do something with all of them. */
export class DriveSelection extends Store<View> {
  /** Grows with each selection that ends. */
  #ended = 0

  constructor() {
    super({ isSelecting: false, files: [], isBusy: false })
  }

  begin = () => this.change({ isSelecting: true, files: [] })
  end = () => {
    this.#ended++
    this.change({ isSelecting: false, files: [] })
  }

  clear = () => {
    if (this.snapshot().files.length > 0) this.change({ files: [] })
  }

  toggle = (file: DriveFile) => {
    const others = this.#without(file)
    const { files } = this.snapshot()
    this.change({ files: others.length < files.length ? others : [...files, file] })
  }

  /** Something is done with all of it, one after the other, until that is done or the selection ends. */
  work() {
    const ended = this.#ended
    this.change({ isBusy: true })
    return { isEnded: () => this.#ended > ended, done: () => this.change({ isBusy: false }) }
  }

  /** It is done with. */
  release = (file: DriveFile) => this.change({ files: this.#without(file) })

  #without = ({ id }: DriveFile) => this.snapshot().files.filter((other) => other.id !== id)
}
