import { tr } from '#i18n/locale.ts'
import { type Clock, inTime, systemClock } from '#platform/clock.ts'
import { geolocation } from '#platform/plugins/geolocation.ts'
import { lightImpact } from '#platform/plugins/haptics.ts'
import { emit } from '#shared/events.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { Store } from '#shared/Store.ts'
import { type LoadTurn, Reload } from '#shared/sync/Reload.ts'
import { VisiblePolling } from '#shared/sync/VisiblePolling.ts'
import { showToast } from '#ui/layers/toast.ts'
import type { Organisation } from '../../Organisation.ts'
import { attendanceDayOf } from '../attendanceDay.ts'
import { punchReceiptText, readPunchReceipt } from '../rules/receipt.ts'
import { nextKind } from './dayTexts.ts'
import { type OaAttendanceOverview, readOverview } from './overview.ts'
import { dueReminder, remindOfPunch } from './reminders.ts'

interface Outcome {
  text: string
  isError: boolean
}

interface ClockingView {
  overview?: OaAttendanceOverview | undefined
  /** The overview came on an earlier working day: nothing is recorded by what it says. */
  isPast: boolean
  isLoading: boolean
  /** Of the last load: what is shown may be old, so nothing is recorded on the strength of it. */
  error: string
  isPunching: boolean
  /** What came of the last punch. */
  outcome?: Outcome | undefined
}

interface Place {
  lat: number
  lng: number
}

const [minuteMs, reminderMs, hastyMs] = [60_000, 300_000, 600_000]
const positionMs = 6000
/** Later than this after the tap the phone has slept, and may be anywhere by now. */
const promptMs = 30_000
const toldMs = 4000
const positionRequest = { enableHighAccuracy: true, timeout: 5500, maximumAge: 30_000 }

/** Where the phone is, if that can be had soon. */
async function findPlace(clock: Clock): Promise<Place | undefined> {
  const found = geolocation()
    .getCurrentPosition(positionRequest)
    .then(({ coords }) => ({ lat: coords.latitude, lng: coords.longitude }))
    .catch(() => undefined)
  return inTime(clock, positionMs, found, undefined)
}

interface Surroundings {
  clock?: Clock
  place?: (clock: Clock) => Promise<Place | undefined>
  remind?: typeof remindOfPunch
  /** Tells somebody who has left the page. */
  sayElsewhere?: typeof showToast
}

/** A punch of which the next overview tells what became. */
interface UnsurePunch {
  before: OaAttendanceOverview
  /** The working day; nothing if it was never sent. */
  sentOn?: string
  /** Whoever left the page knows that it is in doubt. */
  isTold?: boolean
  /** In case the overview doesn't show it. */
  receipt?: Outcome
}

const notDone = (): Outcome => ({ text: tr('操作未成功，请重试'), isError: true })

function unconfirmed({ before }: UnsurePunch): Outcome {
  const kind = tr(nextKind(before) === 'in' ? '上班打卡' : '下班打卡')
  return { text: [kind, before.me?.day, tr('结果未确认')].filter(Boolean).join(' · '), isError: true }
}

/** Whether a punch would now record what the user has read: leaving yesterday is not leaving today. */
function isAsRead(read: OaAttendanceOverview, now: OaAttendanceOverview) {
  const kind = nextKind(now)
  return kind === nextKind(read) && (kind === 'in' || now.me?.day === read.me?.day)
}

/** Which punches an overview doesn't know yet. */
const punchesSince = (before: OaAttendanceOverview, today: OaAttendanceOverview['today']) =>
  (['in', 'out'] as const).filter((side) => {
    const at = today[side]?.at
    return at !== undefined && at !== before.today[side]?.at
  })

/** Whether the very punch that the user has read about was made on another phone meanwhile. */
const wasMadeElsewhere = (read: OaAttendanceOverview, now: OaAttendanceOverview) =>
  now.me?.day === read.me?.day && punchesSince(read, now.today)[0] === nextKind(read)

/** Tells the punch that an overview has and the one before hadn't. */
function madeSince(before: OaAttendanceOverview, { me, today }: OaAttendanceOverview): Outcome | undefined {
  const [kind, repeated] = punchesSince(before, today)
  if (!kind) return undefined
  const text = punchReceiptText({ kind, day: me?.day, at: today[kind]?.at }, tr)
  return { text: repeated ? `${text} · ${tr('再次下班打卡将以最后一次为准')}` : text, isError: false }
}

/** My working day at an organisation, and the punches that I make. */
export class Clocking extends Store<ClockingView> {
  readonly #reload = new Reload((turn) => this.#load(turn))
  readonly #clock: Clock
  readonly #place: (clock: Clock) => Promise<Place | undefined>
  readonly #remind: typeof remindOfPunch
  readonly #sayElsewhere: typeof showToast
  /** The working day by the phone's clock when the overview came. */
  #loadedOn = ''
  #unsure: UnsurePunch | undefined
  /** By the phone's clock, which may be another than the relay's. */
  #cameAt = Number.NEGATIVE_INFINITY
  #isSeen = false

  constructor(
    readonly organisation: Organisation,
    {
      clock = systemClock,
      place = findPlace,
      remind = remindOfPunch,
      sayElsewhere = showToast,
    }: Surroundings = {},
  ) {
    super({ isPast: false, isLoading: false, error: '', isPunching: false })
    this.#clock = clock
    this.#place = place
    this.#remind = remind
    this.#sayElsewhere = sayElsewhere
  }

  reload = () => this.#reload.refresh()

  protected override whileHeard() {
    this.#isSeen = true
    const polling = new VisiblePolling(this.#renew, minuteMs, { clock: this.#clock })
    polling.start()
    const stops = [
      () => polling.stop(),
      this.organisation.onChanged(this.reload),
      this.organisation.ctl.onStatus(() => void (this.snapshot().error && this.reload())),
      this.#clock.every(reminderMs, this.#remindOnce),
    ]
    return () => {
      for (const stop of stops) stop()
      this.#isSeen = false
      if (this.snapshot().isPunching) return
      if (this.#unsure) this.#tellElsewhere()
      this.change({ outcome: undefined })
    }
  }

  /** Whether the next punch would end a day that has only just begun: more likely a tap too many. */
  isHasty = () => {
    const { overview } = this.snapshot()
    const came = Math.max(overview?.today.in?.at ?? 0, this.#cameAt)
    return overview !== undefined && nextKind(overview) === 'out' && this.#clock.now() - came < hastyMs
  }

  punch = async () => {
    const { isPunching, overview } = this.snapshot()
    if (!overview || isPunching) return
    this.change({ isPunching: true, outcome: undefined })
    await this.#punch(overview)
    this.change({ isPunching: false })
    if (!this.#isSeen) this.#tellElsewhere()
  }

  /**
   * The relay decides whether a punch means coming or going. So none is made before it is known what became of the one
   * before, nor when it would mean something else than what the user has read.
   */
  async #punch(read: OaAttendanceOverview) {
    const tappedAt = this.#clock.now()
    const [geo] = await Promise.all([
      read.config.hasGeo ? this.#place(this.#clock) : undefined,
      this.reload(),
    ])
    const { error: trouble, outcome: found, overview } = this.snapshot()
    if (trouble) {
      this.#unsure ??= { before: read }
      return
    }
    const isLate = this.#clock.now() - tappedAt > promptMs
    if (!overview || isLate || !isAsRead(read, overview)) {
      const made = overview && wasMadeElsewhere(read, overview) ? madeSince(read, overview) : undefined
      return this.change({ outcome: found ?? made ?? notDone() })
    }
    const { ask, path } = this.organisation
    // A phone that sleeps meanwhile may have another day's overview before the answer.
    const sentOn = this.#day()
    const body = { source: 'mobile', ...(geo && { geo }) }
    if (nextKind(overview) === 'in') this.#cameAt = this.#clock.now()
    const answer = await ask('POST', `${path}/attendance/punch`, { body })
    if (!answer) return
    const receipt = answer.ok && readPunchReceipt(answer.ok)
    if (answer.ok) void lightImpact()
    const text = answer.error ?? (receipt ? punchReceiptText(receipt, tr) : tr('打卡成功'))
    const outcome = { text, isError: !answer.ok }
    const isOther = receipt && !receipt.mappedFrom && receipt.kind !== nextKind(overview)
    if (isOther) this.#unsure = { before: overview, sentOn, receipt: outcome }
    else if (isUncertain(answer)) this.#unsure = { before: overview, sentOn }
    else this.change({ outcome })
    await this.#reload.restart()
  }

  /** Whoever has gone on takes the punch for made, unless told otherwise. */
  #tellElsewhere() {
    const unsure = this.#unsure?.isTold ? undefined : this.#unsure
    const outcome = this.snapshot().outcome ?? (unsure && (unsure.sentOn ? unconfirmed(unsure) : notDone()))
    if (!outcome?.isError || !this.organisation.signIn.isCurrent()) return
    this.#sayElsewhere(`${tr('考勤打卡')}: ${outcome.text}`, toldMs)
    this.change({ outcome: undefined })
    if (unsure) this.#unsure = unsure.sentOn ? { ...unsure, isTold: true } : undefined
  }

  /**
   * What came of the punch: it stands there, or it never arrived. A browser may send again by itself what a broken
   * connection has lost; then the relay has taken the second one for leaving, until somebody really leaves.
   */
  #resolve(overview: OaAttendanceOverview, day: string): Outcome | undefined {
    const unsure = this.#unsure
    if (!unsure) return undefined
    this.#unsure = undefined
    const { before, receipt, sentOn } = unsure
    // Another day's overview doesn't know it.
    if (sentOn && sentOn !== day) return receipt ?? unconfirmed(unsure)
    // Without one, the trouble of that moment is over.
    return madeSince(before, overview) ?? receipt ?? notDone()
  }

  #today = () => attendanceDayOf(this.#clock.now())

  /** The day of the overview, as the relay names it. */
  #day = () => this.snapshot().overview?.me?.day ?? this.#loadedOn

  /** A phone's clock may be wrong, and the relay name another day for ever: only the phone's own days are compared. */
  #isPast = () => this.snapshot().overview !== undefined && this.#loadedOn !== this.#today()

  /** Nobody tells of a punch that was made on a computer, nor that a new working day has begun. */
  #renew = () => {
    this.change({ isPast: this.#isPast() })
    return this.reload()
  }

  #remindOnce = () => {
    const { overview } = this.snapshot()
    const due = overview && !this.#isPast() && dueReminder(overview, this.#clock.now())
    if (due) this.#remind(this.organisation.id, due)
  }

  async #load({ signal }: LoadTurn) {
    this.change({ isLoading: true })
    const { ask, path } = this.organisation
    const answer = await ask('GET', `${path}/attendance`, { signal })
    if (signal.aborted) return
    const overview = readOverview(answer?.ok)
    if (!answer || !overview) {
      const error = answer ? (answer.error ?? tr('操作未成功，请重试')) : this.snapshot().error
      return this.change({ isLoading: false, error })
    }
    const { isPunching, outcome: known, overview: before } = this.snapshot()
    const dayBefore = this.#day()
    this.#loadedOn = this.#today()
    const day = overview.me?.day ?? this.#loadedOn
    const isSameDay = !before || day === dayBefore
    // Why a punch failed is of no more use once one was made elsewhere.
    const isOver = known?.isError && !isPunching && before && punchesSince(before, overview.today).length > 0
    const latest = this.#resolve(overview, day) ?? (isOver ? undefined : known)
    const outcome = isSameDay || latest?.isError ? latest : undefined
    this.change({ overview, outcome, isPast: false, isLoading: false, error: '' })
    const { in: came, out: left } = overview.today
    emit('tovra:attendance-clocked', { org: this.organisation.id, day, in: !!came, out: !!left })
    this.#remindOnce()
  }
}

const clockings = new WeakMap<Organisation, Clocking>()

/** The same object each time, so that a punch under way is known to whoever comes back. */
export function clockingOf(organisation: Organisation) {
  const clocking = clockings.get(organisation) ?? new Clocking(organisation)
  clockings.set(organisation, clocking)
  return clocking
}
