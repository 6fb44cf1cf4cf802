import { maxHostFileBytes } from '#files/computer/hostCommands.ts'
import { fetchFileFromHost, sendFileToHost } from '#files/computer/hostFiles.ts'
import { isToastedSaveError } from '#files/phone/photoSaveError.ts'
import { saveToDevice } from '#files/phone/saveToDevice.ts'
import { tr } from '#i18n/locale.ts'
import { onceInSight } from '#platform/appLifecycle.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { errorMessage, isHostReplyError, isUnconfirmed } from '#relay/errors.ts'
import { type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import { isAbortError } from '#shared/aborted.ts'
import { lastSegment } from '#shared/files/paths.ts'
import { Store } from '#shared/Store.ts'
import { Over } from '#ui/layers/Over.tsx'
import { readDirectoryListing } from './listing.ts'

const noteMs = 2600
const uploadedMs = 3200

interface TransfersView {
  isBusy: boolean
  toast?: { text: string; percent?: number }
}

/** A file on the computer whose place an upload would take. */
interface Replaced {
  name: string
  folder: string
}

interface Surroundings {
  clock?: Clock
  save?: typeof saveToDevice
}

const comparable = (name: string) => name.normalize().toLowerCase()

/** Brings files from one computer to the phone and back, one at a time. */
export class Transfers extends Store<TransfersView> {
  /** The question whether it may. */
  readonly replacing = new Over<Replaced & { agree: () => void }>()
  readonly #clock: Clock
  readonly #save: typeof saveToDevice
  #hasEnded = false
  #hideToast = () => {}

  constructor(
    private readonly ctl: ComputerController,
    private readonly host: string,
    { clock = systemClock, save = saveToDevice }: Surroundings = {},
  ) {
    super({ isBusy: false })
    this.#clock = clock
    this.#save = save
  }

  start = () => {
    this.#hasEnded = false
    return () => {
      this.#hasEnded = true
      this.replacing.clear()
      this.#hideToast()
    }
  }

  /** Tells something for a moment in which the phone is looked at; with a percentage it stays until the next. */
  tell(text: string | undefined, { percent, ms = noteMs }: { percent?: number; ms?: number } = {}) {
    if (this.#hasEnded) return
    this.#hideToast()
    this.#hideToast = () => {}
    this.change({ toast: text ? { text, ...(percent !== undefined && { percent }) } : undefined })
    if (text && percent === undefined)
      this.#hideToast = onceInSight(() => this.#clock.after(ms, () => this.change({ toast: undefined })))
  }

  download = (path: string) =>
    this.#alone(async () => {
      let name = lastSegment(path)
      const progress = (percent: number) => this.tell(tr('下载中：') + name, { percent })
      progress(0)
      const { shouldAbort } = this
      const found = await fetchFileFromHost(this.ctl, this.host, path, {
        shouldAbort,
        onMeta(meta) {
          name = meta.name
          progress(0)
        },
        onProgress: (done, total) => progress(percentOf(done, total)),
      }).catch((error) => this.#failed(tr('下载失败：'), error))
      if (!found) return
      this.tell(undefined)
      const { file, ...described } = found
      await this.#save(file, { ...described, shouldAbort }).catch((error) =>
        this.#failed(tr('保存失败：'), error),
      )
    })

  /** True once the file lies on the computer. */
  upload = (file: File, folder: string) =>
    this.#alone(async () => {
      if (file.size > maxHostFileBytes) {
        this.tell(`${tr('文件过大')}（>2GB）`)
        return
      }
      const progress = (percent: number) => this.tell(tr('上传中：') + file.name, { percent })
      progress(0)
      try {
        const replaced = await this.#sameFile(file.name, folder)
        if (replaced && !(await this.#mayReplace({ name: replaced, folder }))) {
          this.tell(undefined)
          return
        }
        const { shouldAbort } = this
        const options = { onPct: progress, shouldAbort }
        await sendFileToHost(this.ctl, this.host, file, folder, options).catch(async (error) => {
          // It has its name only once it is whole: one that is new there has arrived, though the answer got lost.
          const mayBeThere = isUnconfirmed(error) && !replaced
          if (!mayBeThere || !(await this.#sameFile(file.name, folder))) throw error
        })
      } catch (error) {
        this.#failed(tr('上传失败：'), error)
        return
      }
      this.tell(tr('已上传到电脑：') + folder, { ms: uploadedMs })
      return true
    })

  shouldAbort = () => this.#hasEnded

  async #alone<Result>(transfer: () => Promise<Result>) {
    if (this.snapshot().isBusy) return
    this.change({ isBusy: true })
    try {
      return await transfer()
    } finally {
      this.change({ isBusy: false })
    }
  }

  #failed(what: string, error: unknown) {
    this.tell(isAbortError(error) || isToastedSaveError(error) ? undefined : what + tr(errorMessage(error)))
  }

  /** The name of the file that lies there already, which may differ in its capitals. */
  async #sameFile(name: string, folder: string) {
    const reply = await computerOf(this.ctl, this.host)
      .command('fs.list', { path: folder })
      .catch((error) => {
        // The upload makes a folder that isn't there yet.
        if (!isHostReplyError(error)) throw error
      })
    const { entries = [] } = readDirectoryListing(reply) ?? {}
    return entries.find((entry) => !entry.dir && comparable(entry.name) === comparable(name))?.name
  }

  /** True only if the user says so: the question may also be closed, or go with its screen. */
  #mayReplace(replaced: Replaced) {
    return new Promise<boolean>((resolve) => {
      const agree = () => {
        resolve(true)
        this.replacing.clear()
      }
      this.replacing.open({ ...replaced, agree })
      const stop = this.replacing.subscribe(() => {
        stop()
        resolve(false)
      })
    })
  }
}

const percentOf = (done: number, total: number) =>
  total ? Math.min(100, Math.round((done / total) * 100)) : 0
