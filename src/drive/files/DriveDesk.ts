import { onceInSight } from '#platform/appLifecycle.ts'
import type { Clock } from '#platform/clock.ts'
import { Store } from '#shared/Store.ts'
import { Over } from '#ui/layers/Over.tsx'
import type { DriveFile, DriveFolder } from './records.ts'

/** What lies over a drive's list. */
export type DriveSheet =
  | { kind: 'file'; file: DriveFile }
  | { kind: 'folder'; folder: DriveFolder }
  | { kind: 'trashFolder'; folder: DriveFolder }
  | { kind: 'new' }
  /** Without a file it is for a new folder. */
  | { kind: 'name'; file?: DriveFile }
  | { kind: 'move'; file: DriveFile }
  /** Without an item it is for what is selected. */
  | { kind: 'groups'; item?: DriveFile | DriveFolder }
  | { kind: 'attach' }

interface DeskView {
  notice: string
  /** It stays until the next action. */
  isKept: boolean
}

const noticeMs = 4000

/** What an open drive says about what was done, and the sheet that lies over it. */
export class DriveDesk extends Store<DeskView> {
  readonly sheet = new Over<DriveSheet>()
  #cancel = () => {}
  #visit = new AbortController()

  constructor(
    private readonly clock: Clock,
    /** Tells it wherever the user is now. */
    private readonly sayElsewhere: (text: string) => void,
  ) {
    super({ notice: '', isKept: false })
    this.#visit.abort()
  }

  /** Ends when the drive is out of sight. */
  get visit() {
    return this.#visit.signal
  }

  protected override whileHeard() {
    const visit = new AbortController()
    this.#visit = visit
    return () => visit.abort()
  }

  /** For a moment in which the phone is looked at, unless something else is said before. */
  say = (notice: string) => {
    this.#show(notice, false)
    if (!notice) return
    this.#cancel = onceInSight(() => this.clock.after(noticeMs, () => this.#show('', false)))
  }

  /** Until the next action. */
  keep = (notice: string) => this.#show(notice, notice !== '')

  #show(notice: string, isKept: boolean) {
    this.#cancel()
    this.change({ notice, isKept })
    if (notice && this.visit.aborted) this.sayElsewhere(notice)
  }

  open = this.sheet.open

  isOpen = (sheet: DriveSheet) => this.sheet.snapshot().now?.what === sheet
}
