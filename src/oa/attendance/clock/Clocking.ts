import { tr } from '#i18n/locale.ts'
import { onPageSeen } from '#platform/appLifecycle.ts'
import { type Clock, inTime, systemClock } from '#platform/clock.ts'
import { geolocation } from '#platform/plugins/geolocation.ts'
import { lightImpact } from '#platform/plugins/haptics.ts'
import { emit } from '#shared/events.ts'
import { attendanceDayOf } from '#shared/office/attendanceDay.ts'
import { isUncertain } from '#shared/RequestKeys.ts'
import { Store } from '#shared/Store.ts'
import { type LoadTurn, Reload } from '#shared/sync/Reload.ts'
import type { Organisation } from '../../Organisation.ts'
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
}

/** Which punches an overview doesn't know yet. */
const punchesSince = (before: OaAttendanceOverview, today: OaAttendanceOverview['today']) =>
  (['in', 'out'] as const).filter((side) => {
    const at = today[side]?.at
    return at !== undefined && at !== before.today[side]?.at
  })

/** My working day at an organisation, and the punches that I make. */
export class Clocking extends Store<ClockingView> {
  readonly #reload = new Reload((turn) => this.#load(turn))
  readonly #clock: Clock
  readonly #place: (clock: Clock) => Promise<Place | undefined>
  readonly #remind: typeof remindOfPunch
  /** The working day by the phone's clock when the overview came. */
  #loadedOn = ''
  /** A punch of which the next overview tells what became; `receipt` is for one that it doesn't show. */
  #unsure: { before: OaAttendanceOverview; receipt?: Outcome | undefined } | undefined

  constructor(
    readonly organisation: Organisation,
    { clock = systemClock, place = findPlace, remind = remindOfPunch }: Surroundings = {},
  ) {
    super({ isLoading: false, error: '', isPunching: false })
    this.#clock = clock
    this.#place = place
    this.#remind = remind
  }

  reload = () => this.#reload.refresh()

  protected override whileHeard() {
    void this.reload()
    const stops = [
      this.organisation.onChanged(this.reload),
      this.organisation.ctl.onStatus(() => void (this.snapshot().error && this.reload())),
      onPageSeen(this.reload),
      this.#clock.every(minuteMs, this.#keepUp),
      this.#clock.every(reminderMs, this.#remindOnce),
    ]
    return () => {
      for (const stop of stops) stop()
      if (!this.snapshot().isPunching) this.change({ outcome: undefined })
    }
  }

  /** Whether the next punch would end a day that has only just begun: more likely a tap too many. */
  isHasty = () => {
    const { overview } = this.snapshot()
    const came = overview?.today.in?.at ?? 0
    return overview !== undefined && nextKind(overview) === 'out' && this.#clock.now() - came < hastyMs
  }

  /**
   * The relay decides whether a punch means coming or going. So none is made before it is known what became of the one
   * before, nor when it would mean something else than what the user has read.
   */
  punch = async () => {
    const { isPunching, overview } = this.snapshot()
    if (!overview || isPunching) return
    this.change({ isPunching: true, outcome: undefined })
    const [geo] = await Promise.all([
      overview.config.hasGeo ? this.#place(this.#clock) : undefined,
      this.reload(),
    ])
    const { error: trouble, overview: current } = this.snapshot()
    if (trouble) this.#unsure ??= { before: overview }
    if (trouble || !current || nextKind(current) !== nextKind(overview))
      return this.change({ isPunching: false })
    const { ask, path } = this.organisation
    const body = { source: 'mobile', ...(geo && { geo }) }
    const answer = await ask('POST', `${path}/attendance/punch`, { body })
    if (!answer) return this.change({ isPunching: false })
    const receipt = answer.ok && readPunchReceipt(answer.ok)
    if (answer.ok) void lightImpact()
    const text = answer.error ?? (receipt ? punchReceiptText(receipt, tr) : tr('打卡成功'))
    const outcome = { text, isError: !answer.ok }
    const isOther = receipt && !receipt.mappedFrom && receipt.kind !== nextKind(current)
    if (isOther) this.#unsure = { before: current, receipt: outcome }
    else if (!answer.ok && isUncertain(answer)) this.#unsure = { before: current }
    else this.change({ outcome })
    await this.#reload.restart()
    this.change({ isPunching: false })
  }

  /**
   * What came of the punch: it stands there, or it never arrived. A browser may send again by itself what a broken
   * connection has lost; then the relay has taken the second one for leaving, until somebody really leaves.
   */
  #resolve({ today, me }: OaAttendanceOverview): Outcome | undefined {
    if (!this.#unsure) return undefined
    const { before, receipt } = this.#unsure
    this.#unsure = undefined
    const [kind, repeated] = punchesSince(before, today)
    // The trouble of that moment is over.
    if (!kind) return receipt ?? { text: tr('操作未成功，请重试'), isError: true }
    const text = punchReceiptText({ kind, day: me?.day, at: today[kind]?.at }, tr)
    return { text: repeated ? `${text} · ${tr('再次下班打卡将以最后一次为准')}` : text, isError: false }
  }

  #today = () => attendanceDayOf(this.#clock.now())

  /** A new working day begins while the page is open. */
  #keepUp = () => {
    const { error, isPunching, overview } = this.snapshot()
    const isOver = overview && (overview.me?.day ?? this.#loadedOn) !== this.#today()
    if (!isPunching && (error || isOver)) void this.reload()
  }

  #remindOnce = () => {
    const { overview } = this.snapshot()
    const due = overview && dueReminder(overview, this.#clock.now())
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
    this.#loadedOn = this.#today()
    const { isPunching, outcome: known, overview: before } = this.snapshot()
    // Why a punch failed is of no more use once one was made elsewhere.
    const isPast = known?.isError && !isPunching && before && punchesSince(before, overview.today).length > 0
    const latest = this.#resolve(overview) ?? (isPast ? undefined : known)
    const outcome = before?.me?.day === overview.me?.day ? latest : undefined
    this.change({ overview, outcome, isLoading: false, error: '' })
    const { in: came, out: left } = overview.today
    const day = overview.me?.day ?? this.#loadedOn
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
