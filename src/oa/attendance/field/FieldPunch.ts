import { lastingAuth } from '#files/relay/chatFiles.ts'
import { tr } from '#i18n/locale.ts'
import type { ComposerPlace } from '#media/capture/camera/InterruptedPhotos.ts'
import { captureImage } from '#media/capture/captureImage.ts'
import { uploadWholeFile } from '#media/upload/uploadWholeFile.ts'
import { onPageSeen } from '#platform/appLifecycle.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { lightImpact } from '#platform/plugins/haptics.ts'
import { randomId } from '#platform/randomId.ts'
import { serviceOf } from '#relay/http/signIn.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { filledText } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { base64ToBytes } from '#shared/text/base64.ts'
import type { Organisation } from '../../Organisation.ts'
import { attendanceDayOf } from '../attendanceDay.ts'
import type { FieldPunchEligibility } from '../clock/overview.ts'
import { type PunchKind, punchReceiptText } from '../rules/receipt.ts'
import { readDays, readReport } from '../statistics/readReport.ts'
import { getFieldLocation } from './getFieldLocation.ts'
import {
  dayOfFieldPunch,
  dropFieldPunch,
  type FieldPunchRequest,
  keepFieldPunch,
  mostPhotos,
  pendingKeyOf,
  readPendingFieldPunch,
} from './pendingFieldPunch.ts'
import { FieldPunchRejected, postFieldPunch, toRelayOnly } from './postFieldPunch.ts'
import { type UnsentFieldPunch, unsentFieldPunches, unsentKeyOf } from './unsentFieldPunch.ts'
import { uploadDirectly } from './uploadDirectly.ts'

interface FieldPhoto {
  readonly file: Blob
  /** Shows it, for as long as it is kept. */
  readonly url: string
  /** Of the file at the relay, once it is there. */
  readonly id?: string
}

/** A punch that nobody can make any more, but only make up for. */
export interface MissedPunch {
  day: string
  kind: PunchKind
}

interface FieldPunchView {
  /** Until the account is known, nobody knows whether a request is still open. */
  gate: 'checking' | 'failed' | 'open'
  isOpen: boolean
  /** The chosen trip; empty for none. */
  trip: string
  photos: readonly FieldPhoto[]
  isBusy: boolean
  /** A request is on its way, or nobody knows what became of it. */
  isPending: boolean
  /** The relay has refused it for good. */
  isAbandonable: boolean
  /** Of the next request. */
  kind: PunchKind
  outcome?: { text: string; isError: boolean; missed?: MissedPunch } | undefined
}

const [accountMs, uploadMs] = [15_000, 30_000]
/** Place and photos never take so long; then the phone has slept, and may be anywhere by now. */
const promptMs = 180_000
const mostBytes = 10 * 1024 * 1024

const blank: FieldPunchView = {
  gate: 'checking',
  isOpen: false,
  trip: '',
  photos: [],
  isBusy: false,
  isPending: false,
  isAbandonable: false,
  kind: 'in',
}

interface Surroundings {
  clock?: Clock
  store?: KeyValueStore
  locate?: () => Promise<{ lat: number; lng: number }>
  capture?: typeof captureImage
  upload?: typeof uploadWholeFile
  unsent?: Pick<typeof unsentFieldPunches, 'delete' | 'get' | 'set'>
}

const unsentText = () => `${tr('外勤打卡')} · ${tr('未发送')}`

/** While it holds, no ordinary punch is made. */
export const locksPunches = ({ gate, isBusy, isPending }: FieldPunchView) =>
  gate !== 'open' || isBusy || isPending

/** Whoever leaves the page now loses the photos, and with them a punch that is on its way. */
export const hasPhotosToLose = ({ isBusy, isPending, photos }: FieldPunchView) =>
  photos.length > 0 && (isBusy || !isPending)

/** The trip that a punch is for: the chosen one, or the only one. */
export function tripOf({ trip }: FieldPunchView, { eligible, trips }: FieldPunchEligibility) {
  const [first] = trips
  if (!eligible || !first) return undefined
  return trips.length === 1 ? first : trips.find(({ id }) => id === trip)
}

/**
 * Clocking in away from the office. The request is stored before it is sent and stays until the relay has confirmed or
 * refused it; each further try sends the very same one, so that it counts once. The relay would take it for a punch of
 * the day on which it arrives: on another one it isn't sent any more.
 */
export class FieldPunch extends Store<FieldPunchView> {
  readonly #clock: Clock
  readonly #store: KeyValueStore
  readonly #locate: () => Promise<{ lat: number; lng: number }>
  readonly #capture: typeof captureImage
  readonly #upload: typeof uploadWholeFile
  readonly #unsent: NonNullable<Surroundings['unsent']>
  #over = new AbortController()
  /** Pages that show it: a notice opens another one over the first. */
  #pages = 0
  #key = ''
  #request: FieldPunchRequest | undefined
  /** Of the request; one that an older version has stored has none. */
  #day: string | undefined
  /** What the phone keeps beside the photos, from the first one on. */
  #begun: Omit<UnsentFieldPunch, 'photos'> | undefined
  /** The working day that asked for the `kind` of the view, and on which its `outcome` was told. */
  #kindDay = ''

  constructor(
    readonly organisation: Organisation,
    surroundings: Surroundings = {},
  ) {
    super(blank)
    const {
      capture = captureImage,
      clock = systemClock,
      store = keyValue,
      unsent = unsentFieldPunches,
      upload = uploadWholeFile,
    } = surroundings
    this.#clock = clock
    this.#store = store
    this.#locate = surroundings.locate ?? (() => getFieldLocation(clock))
    this.#capture = capture
    this.#upload = upload
    this.#unsent = unsent
  }

  /** Who waits for its photos. */
  get camera(): ComposerPlace {
    const { id, signIn } = this.organisation
    return [signIn.me, 'fieldPunch', id]
  }

  /** Looks for an open request as soon as a page is there. Whatever is under way ends with the last page. */
  readonly whileShown = () => {
    if (this.#pages++ === 0) {
      this.#over = new AbortController()
      this.#kindDay = this.#today()
      void this.check()
    }
    const look = () => {
      const { gate, isBusy, outcome } = this.snapshot()
      // Yesterday's receipt would pass for today's.
      if (outcome?.isError === false && this.#kindDay !== this.#today()) this.change({ outcome: undefined })
      this.#giveUpPast()
      if (gate === 'failed' || (gate === 'open' && !isBusy && this.#isOverdue())) void this.check()
    }
    const stops = [this.organisation.ctl.onStatus(look), onPageSeen(look)]
    return () => {
      for (const stop of stops) stop()
      if (--this.#pages > 0) return
      this.#over.abort()
      this.#dropPhotos()
      this.#request = undefined
      this.change(blank)
    }
  }

  check = async () => {
    const { signal } = this.#over
    const { ask, ctl, id } = this.organisation
    this.change({ gate: 'checking', outcome: undefined })
    const question = { ...toRelayOnly, timeoutMs: accountMs, signal }
    const answer = await ask('GET', '/account/me', question)
    if (signal.aborted || !answer) return
    const username = filledText(answer.ok?.username)
    try {
      if (!username) throw new Error(tr('无法核实打卡账号，请重试'))
      const key = await pendingKeyOf(serviceOf(ctl) ?? '', username, id)
      if (signal.aborted) return
      this.#key = key
      this.#request = readPendingFieldPunch(key, this.#store)
      this.#day = dayOfFieldPunch(key, this.#store)
      const isPending = this.#request !== undefined
      this.change({ gate: 'open', isPending, isOpen: isPending })
      // The request has all that was to be sent.
      if (isPending) void this.#unsent.delete(this.#unsentKey)
      else void this.#restore(signal)
      if (this.#isOverdue()) await this.#lookBack(signal)
    } catch (error) {
      if (!signal.aborted) this.#fail(error, { gate: 'failed' })
    }
  }

  /** `kind` is what the day asks for next. */
  toggle = (kind: PunchKind) => {
    const { isBusy, isOpen, isPending } = this.snapshot()
    if (isOpen) return this.change({ isOpen: false })
    this.#kindDay = this.#today()
    this.change({ isOpen: true, outcome: undefined, ...(!isBusy && !isPending && { kind }) })
  }

  chooseTrip = (trip: string) => this.change({ trip })

  takePhoto = async () => {
    const { isBusy, isPending, photos } = this.snapshot()
    if (isBusy || isPending || photos.length >= mostPhotos) return
    const { signal } = this.#over
    const taken = await this.#capture('camera', { quality: 85, width: 1920, composer: this.camera })
    if (!taken || signal.aborted) return
    this.#addPhoto(new Blob([base64ToBytes(taken.dataBase64)], { type: taken.mediaType }))
  }

  /** Adds a photo during which the phone had ended the app; one of an earlier day shows nothing of today. */
  addInterruptedPhoto = (photo: File) => {
    const { isBusy, isPending, photos } = this.snapshot()
    if (isBusy || isPending || photos.length >= mostPhotos) return
    if (attendanceDayOf(photo.lastModified) === this.#today()) this.#addPhoto(photo)
  }

  #addPhoto(file: Blob) {
    if (file.size === 0 || file.size > mostBytes || !file.type.startsWith('image/'))
      return this.#fail(new Error(tr('照片须为不超过10MiB的图片')))
    const photo = { file, url: URL.createObjectURL(file) }
    const { kind, photos, trip } = this.snapshot()
    this.#begun ??= { day: this.#today(), kind, trip }
    this.#setPhotos([...photos, photo])
    this.change({ outcome: undefined })
  }

  removePhoto = (photo: FieldPhoto) => {
    const { isBusy, isPending, photos } = this.snapshot()
    if (isBusy || isPending) return
    URL.revokeObjectURL(photo.url)
    this.#setPhotos(photos.filter((other) => other !== photo))
  }

  /** Sends the open request once more, or a new one. Answers whether it was recorded. */
  submit = async (eligibility: FieldPunchEligibility): Promise<boolean> => {
    const { gate, isAbandonable, isBusy, photos } = this.snapshot()
    if (gate !== 'open' || isBusy || isAbandonable) return false
    const trip = tripOf(this.snapshot(), eligibility)
    if (!this.#request && (!trip || photos.length === 0)) return false
    const { signal } = this.#over
    if (this.#isOverdue()) {
      await this.#lookBack(signal)
      return false
    }
    if (!this.#request && this.#kindDay !== this.#today()) {
      this.#fail(new Error(tr('操作未成功，请重试')), { isOpen: false })
      return false
    }
    this.change({ isBusy: true, outcome: undefined })
    try {
      const request = this.#request ?? (await this.#build(trip!.id, signal))
      if (signal.aborted) return false
      if (!this.#request) this.#day = this.#today()
      this.#request = request
      this.change({ isPending: true })
      const receipt = await this.#send(request, signal)
      if (!receipt || signal.aborted) return false
      this.#settle()
      const text = `${tr('打卡成功')} · ${punchReceiptText(receipt, tr)}`
      this.change({ isBusy: false, isOpen: false, outcome: { text, isError: false } })
      void lightImpact()
      return true
    } catch (error) {
      if (signal.aborted) return false
      this.#fail(error, { isBusy: false, isAbandonable: error instanceof FieldPunchRejected })
      // The phone may have slept while the photos were on their way.
      this.#giveUpPast()
      return false
    }
  }

  /** Starts again after a refusal that is final. */
  abandon = (kind: PunchKind) => {
    const { isAbandonable, isBusy } = this.snapshot()
    if (!isAbandonable || isBusy) return
    dropFieldPunch(this.#key, this.#store)
    if (this.#store.get(this.#key) !== undefined) return this.#fail(new Error(tr('无法清除本地请求，请重试')))
    this.#settle()
    this.#kindDay = this.#today()
    this.change({ trip: '', kind, outcome: undefined })
  }

  #today = () => attendanceDayOf(this.#clock.now())

  #isOverdue = () => this.#request !== undefined && this.#day !== undefined && this.#day !== this.#today()

  /** The records of its day tell whether the open request has arrived. */
  async #lookBack(signal: AbortSignal) {
    const { kind } = this.#request!
    const day = this.#day!
    this.change({ isBusy: true, outcome: undefined })
    const { ask, path } = this.organisation
    const answer = await ask('GET', `${path}/attendance/daily?day=${day}&member=me&view=days`, { signal })
    if (signal.aborted || !answer) return
    const [me] = (answer.ok && readReport(answer.ok)?.members) ?? []
    if (!me) {
      // A relay that has no such record would never free the button.
      const isAbandonable = !isUncertain(answer)
      return this.#fail(new Error(answer.error || tr('加载失败')), { isBusy: false, isAbandonable })
    }
    const punch = readDays(me.days).find((one) => one.day === day)?.[kind]
    this.#settle()
    this.#kindDay = this.#today()
    const outcome = punch
      ? { text: punchReceiptText({ kind, day, at: punch.at }, tr), isError: false }
      : {
          text: `${day} · ${tr(kind === 'in' ? '缺上班卡' : '缺下班卡')}`,
          isError: true,
          missed: { day, kind },
        }
    this.change({ isBusy: false, isOpen: false, outcome })
  }

  async #build(approvalId: string, signal: AbortSignal): Promise<FieldPunchRequest> {
    const { kind } = this.snapshot()
    this.#begun = { day: this.#today(), kind, trip: approvalId }
    this.#setPhotos(this.snapshot().photos)
    const begunAt = this.#clock.now()
    const geo = await this.#locate()
    const photos: string[] = []
    for (const photo of this.snapshot().photos) {
      signal.throwIfAborted()
      photos.push(photo.id ?? (await this.#uploadPhoto(photo, signal)))
    }
    if (this.#clock.now() - begunAt > promptMs) throw new Error(tr('操作未成功，请重试'))
    return { source: 'mobile', mode: 'field', approvalId, kind, requestId: randomId(), geo, photos }
  }

  /** A photo that has arrived isn't sent again, whatever happens to the others. */
  async #uploadPhoto(photo: FieldPhoto, signal: AbortSignal) {
    const { file } = photo
    const name = `field-${this.#clock.now()}.${file.type === 'image/png' ? 'png' : 'jpg'}`
    const auth = lastingAuth(this.organisation.ctl)
    const sent = await this.#upload({
      auth,
      file,
      name,
      timeoutMs: uploadMs,
      signal,
      transport: uploadDirectly,
    })
    if (!sent.ok) throw new Error(sent.error || tr('上传失败'))
    const { photos } = this.snapshot()
    this.#setPhotos(photos.map((other) => (other === photo ? { ...photo, id: sent.id } : other)))
    return sent.id
  }

  /** Nothing when somebody has signed out meanwhile. */
  async #send(request: FieldPunchRequest, signal: AbortSignal) {
    const about = { day: this.#day, owner: this.organisation.signIn.me }
    if (!keepFieldPunch(this.#key, JSON.stringify(request), about, this.#store))
      throw new Error(tr('无法保存打卡请求，请释放本地存储后安全重试；本次未发送，历史结果仍需确认'))
    return postFieldPunch(this.organisation, request, signal)
  }

  /** Its end is certain. */
  #settle() {
    dropFieldPunch(this.#key, this.#store)
    this.#request = undefined
    this.#dropPhotos()
    this.change({ isPending: false, isAbandonable: false })
  }

  #dropPhotos() {
    for (const { url } of this.snapshot().photos) URL.revokeObjectURL(url)
    this.#setPhotos([])
  }

  get #unsentKey() {
    return unsentKeyOf(this.organisation.signIn.me, this.#key)
  }

  #setPhotos(photos: readonly FieldPhoto[]) {
    this.change({ photos })
    if (!this.#begun) return
    const kept = photos.map(({ file, id }) => ({ file, ...(id && { id }) }))
    if (kept.length > 0) void this.#unsent.set(this.#unsentKey, { ...this.#begun, photos: kept })
    else void this.#unsent.delete(this.#unsentKey)
    if (kept.length === 0) this.#begun = undefined
  }

  /** The app has ended while the photos of a punch were being sent. */
  async #restore(signal: AbortSignal) {
    const left = await this.#unsent.get(this.#unsentKey)
    if (!left || signal.aborted || this.snapshot().isBusy || this.snapshot().photos.length > 0) return
    const { photos, ...begun } = left
    const { day, kind, trip } = begun
    this.#begun = begun
    if (this.#giveUpPast()) return
    this.#kindDay = day
    this.change({
      isOpen: true,
      kind,
      trip,
      photos: photos.map((photo) => ({ ...photo, url: URL.createObjectURL(photo.file) })),
      outcome: { text: unsentText(), isError: true },
    })
  }

  /** Photos of an earlier day show nothing of today: what is left is the word that they weren’t sent. */
  #giveUpPast() {
    const { isBusy, isPending } = this.snapshot()
    if (!this.#begun || isBusy || isPending || this.#begun.day === this.#today()) return false
    const { day, kind } = this.#begun
    this.#dropPhotos()
    const outcome = { text: `${day} · ${unsentText()}`, isError: true, missed: { day, kind } }
    this.change({ isOpen: false, outcome })
    return true
  }

  #fail(error: unknown, changes: Partial<FieldPunchView> = {}) {
    this.change({ ...changes, outcome: { text: (error as Error).message, isError: true } })
  }
}

const fieldPunches = new WeakMap<Organisation, FieldPunch>()

export function fieldPunchOf(organisation: Organisation) {
  const fieldPunch = fieldPunches.get(organisation) ?? new FieldPunch(organisation)
  fieldPunches.set(organisation, fieldPunch)
  return fieldPunch
}
