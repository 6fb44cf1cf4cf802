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
  constructor() {
    super({ isSelecting: false, files: [], isBusy: false })
  }

  begin = () => this.change({ isSelecting: true, files: [] })
  end = () => this.change({ isSelecting: false, files: [] })

  clear = () => {
    if (this.snapshot().files.length > 0) this.change({ files: [] })
  }

  toggle = (file: DriveFile) => {
    const others = this.#without(file)
    const { files } = this.snapshot()
    this.change({ files: others.length < files.length ? others : [...files, file] })
  }

  setBusy = (isBusy: boolean) => this.change({ isBusy })

  /** It is done with. */
  release = (file: DriveFile) => this.change({ files: this.#without(file) })

  #without = ({ id }: DriveFile) => this.snapshot().files.filter((other) => other.id !== id)
}
