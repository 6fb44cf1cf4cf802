import { withoutPlace } from '#files/place/withoutPlace.ts'
import { imUploadTransport, type UploadTransport } from '#files/relay/imUploadTransport.ts'
import { tr } from '#i18n/locale.ts'
import { isKept } from '#media/upload/copyToKeep.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { LateController, SignedIn } from '#relay/http/SignedIn.ts'
import { onLineBack } from '#relay/onLineBack.ts'
import { definedFields } from '#shared/definedFields.ts'
import { isPassing } from '#shared/isUncertain.ts'
import { Listeners } from '#shared/Listeners.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { fieldsOf, filledText, finiteNumber } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import { showToast } from '#ui/layers/toast.ts'
import { drivePaths } from '../files/drivePaths.ts'
import { type DriveFile, readDriveReply } from '../files/records.ts'
import { Additions } from '../shared/Additions.ts'
import { KeptWriting } from '../shared/KeptWriting.ts'
import { Retry } from '../shared/Retry.ts'
import { uploadingKey } from '../shared/unsentWriting.ts'
import { FileHasher } from './FileHasher.ts'
import { Senders } from './Senders.ts'
import { type DrivePlace, uploadDriveFile } from './uploadDriveFile.ts'
import { uploadingFiles } from './uploadingFiles.ts'

export const mostFilesOfOnePick = 20
const sendersForAll = 3

/** A file on its way to the drive, as its card shows it. */
export interface DriveUploadProgress {
  readonly key: string
  readonly name: string
  readonly place: DrivePlace
  /** One that failed stays until it is dismissed, or succeeds after all. */
  readonly phase: 'hash' | 'upload' | 'failed'
  /** How far the phase is, from 0 to 1. */
  readonly frac: number
  /** Why it failed, for the user. */
  readonly error?: string
  /** The app ended during the upload, and has the file no more. */
  readonly isGone?: true
}

interface Ended {
  place: DrivePlace
  /** The relay had the content already. */
  isInstant: boolean
}

/** What is done for one of them. */
class Job {
  sha256: string | undefined
  isRunning = false
  /** Those who tell the user how it ended; without any, its card does. */
  readonly awaiting: ((answer: Answer | undefined) => void)[] = []

  constructor(
    readonly key: string,
    readonly file: File,
    readonly place: DrivePlace,
    /** For a network that failed. */
    readonly retry: Retry,
  ) {}
}

export interface UploadController extends LateController {
  onLinkRestored(listener: () => void): () => void
}

interface UploadSurroundings {
  signIn: SignedIn<UploadController>
  clock?: Clock
  transport?: UploadTransport
  hash?: FileHasher['hash']
  /** Tells of a failure wherever the user is now. */
  sayElsewhere?: (text: string) => void
  /** What is under way, for the next run of the app. */
  kept: Pick<KeptWriting, 'drop' | 'keep' | 'takeOver'>
  /** Copies of the files, for the same. */
  copies?: Pick<typeof uploadingFiles, 'delete' | 'get' | 'set'>
}

interface Wanted {
  key: string
  file: File
  place: DrivePlace
}

/** Brings files to the drive and to groups for as long as the sign-in lasts, whatever is on the screen. */
export class DriveUploads extends Store<{ uploads: readonly DriveUploadProgress[] }> {
  readonly #ended = new Listeners<[Ended]>()
  readonly #senders = new Senders(sendersForAll)
  readonly #jobs = new Map<string, Job>()
  readonly #additions = new Additions()
  /** By the hash: equal files, which the relay knows by it, may not go to two places at once. */
  readonly #turns = new Map<string, ReturnType<typeof oneAfterAnother>>()
  readonly #parts: Required<UploadSurroundings>
  #count = 0
  #isSeen = false

  constructor(surroundings: UploadSurroundings) {
    super({ uploads: [] })
    this.#parts = {
      clock: systemClock,
      transport: imUploadTransport,
      hash: new FileHasher().hash,
      sayElsewhere: showToast,
      copies: uploadingFiles,
      ...surroundings,
    }
    const { kept, signIn } = this.#parts
    kept.takeOver('', signIn.isCurrent, (key, [left]) => this.#brokeOff(key, left))
  }

  protected override whileHeard() {
    this.#isSeen = true
    return () => {
      this.#isSeen = false
    }
  }

  /** Calls back after each upload, however it ended: the place may hold something new. */
  readonly onEnded = this.#ended.add

  /** Begins with the first 20 of the files; the answer is how many were left out, which the user is to hear. */
  add(files: readonly File[], place: DrivePlace): number {
    const taken = files.slice(0, mostFilesOfOnePick)
    this.#take(taken, place)
    return files.length - taken.length
  }

  /** Brings a file, or goes on with the same one, for somebody who tells how it ended. That may be after an outage. */
  bring(file: File, place: DrivePlace): Promise<Answer | undefined> {
    const isSame = (job: Job) =>
      job.file.name === file.name && job.file.size === file.size && sameJson(job.place, place)
    const known = [...this.#jobs.values()].find(isSame)
    const key = known?.key ?? this.#take([file], place)[0]!
    const ended = new Promise<Answer | undefined>((resolve) => this.#jobs.get(key)!.awaiting.push(resolve))
    this.retry(key)
    return ended
  }

  #take(taken: readonly File[], place: DrivePlace) {
    const { clock, copies, kept } = this.#parts
    for (const { isGone, key, name, place: former } of this.snapshot().uploads) {
      const isHere = former.conv === place.conv && former.folder === place.folder
      if (isGone && isHere && taken.some((file) => file.name === name)) this.#remove(key)
    }
    const wanted = taken.map((file) => {
      const key = `${clock.now()}:${++this.#count}`
      kept.keep(key, { ops: [{ name: file.name, size: file.size, ...place }] })
      if (isKept(file)) void copies.set(this.#copyOf(key), file)
      return { key, file, place }
    })
    this.#begin(wanted)
    return wanted.map(({ key }) => key)
  }

  #begin(wanted: readonly Wanted[]) {
    const uploads = wanted.map(({ key, file, place }) => {
      this.#jobs.set(
        key,
        new Job(
          key,
          file,
          place,
          this.#retry(() => this.#run(key)),
        ),
      )
      return { key, name: file.name, place, phase: 'hash' as const, frac: 0 }
    })
    this.change({ uploads: [...this.snapshot().uploads, ...uploads] })
    for (const { key } of wanted) void this.#run(key)
  }

  #copyOf = (key: string) => `${this.#parts.signIn.me}/${key}`

  /** Goes on with one that failed; what the relay has of it isn't sent again. */
  retry = (key: string) => {
    if (this.#find(key)?.phase !== 'failed') return
    this.#show(key, { phase: 'hash', frac: 0, error: undefined })
    void this.#run(key)
  }

  /** Takes away a failure that the user has seen. */
  dismiss = (key: string) => {
    if (this.#find(key)?.phase === 'failed') this.#remove(key)
  }

  /** Goes on with a file that an earlier run of the app was still sending, or tells of it, unless it has arrived. */
  #brokeOff(key: string, left: unknown) {
    const { conv, folder, isTold, name, size } = fieldsOf(left)
    const file = { name: filledText(name) ?? '', size: finiteNumber(size) ?? 0 }
    const place = definedFields({ conv: filledText(conv), folder: filledText(folder) })
    const { copies, kept, sayElsewhere, signIn } = this.#parts
    kept.keep(key, { ops: [left] })
    const look = async () => {
      const arrived = await this.#filesLike(file, place)
      if (arrived && !Array.isArray(arrived) && isPassing(arrived)) return retry.failed()
      retry.end()
      if (Array.isArray(arrived) && arrived.length > 0) return this.#remove(key)
      const copy = await copies.get(this.#copyOf(key))
      if (!signIn.isCurrent()) return
      if (copy) return this.#begin([{ key, file: copy, place }])
      const error = tr('应用关闭时这个文件还没有传完，请重新选择它')
      const upload = { key, name: file.name, place, phase: 'failed', frac: 0, error, isGone: true } as const
      this.change({ uploads: [...this.snapshot().uploads, upload] })
      if (isTold || this.#isSeen) return
      sayElsewhere(`${file.name}: ${error}`)
      kept.keep(key, { ops: [{ ...fieldsOf(left), isTold: true }] })
    }
    const retry = this.#retry(look)
    void look()
  }

  #retry(action: () => Promise<void>) {
    const { clock, signIn } = this.#parts
    const onLinkRestored = (listener: () => void) => onLineBack(signIn.ctl, listener)
    return new Retry(() => void action(), { clock, onLinkRestored })
  }

  async #run(key: string) {
    const job = this.#jobs.get(key)
    if (!job || job.isRunning) return
    job.isRunning = true
    const unreadable = (): Answer => ({ error: tr('读取文件失败'), status: 200 })
    const answer = await this.#store(job).catch(unreadable)
    job.isRunning = false
    if (!answer || !this.#isWanted(key)) return this.#remove(key)
    const isOver = answer.ok || (job.awaiting.length > 0 && !isPassing(answer))
    if (isOver) this.#remove(key, answer)
    else {
      this.#show(key, { phase: 'failed', error: answer.error })
      if (isPassing(answer)) job.retry.failed()
      else if (!this.#isSeen) this.#parts.sayElsewhere(`${job.file.name}: ${answer.error}`)
    }
    this.#ended.tell({ place: job.place, isInstant: answer.ok?.instant === true })
  }

  #isWanted = (key: string) => this.#jobs.has(key) && this.#parts.signIn.isCurrent()

  async #store(job: Job): Promise<Answer | undefined> {
    const { place } = job
    // In a group it is others who read it.
    const file = place.conv === undefined ? job.file : await withoutPlace(job.file)
    job.sha256 ??= await this.#parts.hash(file, (frac) => {
      this.#show(job.key, { frac })
      return this.#isWanted(job.key)
    })
    const { sha256 } = job
    if (!sha256) return undefined
    const { ask, ctl } = this.#parts.signIn
    const signIn = { ask, ctl, isCurrent: () => this.#isWanted(job.key) }
    const onProgress = (frac: number) => this.#show(job.key, { phase: 'upload', frac, error: undefined })
    const parts = { ...this.#parts, signIn, senders: this.#senders }
    const bring = () =>
      this.#additions.add(job.key, {
        listed: () => this.#filesLike(file, place),
        add: () => uploadDriveFile({ ...place, file, sha256, onProgress }, parts),
      })
    const inTurn = this.#turns.get(sha256) ?? oneAfterAnother()
    this.#turns.set(sha256, inTurn)
    return inTurn(async () => {
      const answer = await bring()
      // While the phone slept, the relay may have forgotten what it had of the file.
      return answer?.status === 404 ? bring() : answer
    })
  }

  async #filesLike({ name, size }: Pick<File, 'name' | 'size'>, { conv, folder }: DrivePlace) {
    const query = new URLSearchParams()
    if (conv === undefined) query.set('q', name.trim())
    else if (folder !== undefined) query.set('folder', folder)
    const path = `${drivePaths(conv).root}?${query}`
    const reply = await this.#parts.signIn.ask('GET', path, { as: 'oa' })
    if (!reply?.ok) return reply
    const shownName = givenName(name)
    const isLike = (file: DriveFile) =>
      file.name === shownName && file.size === size && file.folder === folder
    return readDriveReply(reply.ok)
      .files.filter(isLike)
      .map(({ id }) => id)
  }

  #find(key: string) {
    return this.snapshot().uploads.find((upload) => upload.key === key)
  }

  #show(key: string, news: Partial<DriveUploadProgress>) {
    const uploads = this.snapshot().uploads.map((upload) =>
      upload.key === key ? { ...upload, ...news } : upload,
    )
    this.change({ uploads })
  }

  #remove(key: string, answer?: Answer) {
    const job = this.#jobs.get(key)
    job?.retry.end()
    this.#jobs.delete(key)
    for (const tell of job?.awaiting ?? []) tell(answer)
    this.#parts.kept.drop(key)
    void this.#parts.copies.delete(this.#copyOf(key))
    this.change({ uploads: this.snapshot().uploads.filter((upload) => upload.key !== key) })
  }
}

export const driveUploadsFor = perSignIn(
  (_ctl: UploadController, me, signIn) =>
    new DriveUploads({ signIn, kept: new KeptWriting(uploadingKey(me)) }),
)
