import { Store } from '#shared/Store.ts'
import { showSaveToast } from './saveToast.ts'

/** Why a file didn't come: it stands beside the file, and is a toast for whoever has gone elsewhere. */
export class FileTrouble extends Store<{ text: string | undefined }> {
  /** The file is in sight. */
  isSeen = false

  constructor() {
    super({ text: undefined })
  }

  protected override whileHeard() {
    this.isSeen = true
    return () => {
      this.isSeen = false
    }
  }

  tell(text: string | undefined, name: string) {
    if (this.isSeen || !text) this.change({ text })
    else showSaveToast(text, name)
  }
}
