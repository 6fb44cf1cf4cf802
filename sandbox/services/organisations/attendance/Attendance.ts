import { stateOf } from '../../../core/stateOf.ts'
import type { World } from '../../../core/world.ts'
import { approvalsOf } from '../approvals/Approvals.ts'
import type { Organisation } from '../state.ts'
import { clockMinute, dayAfter, minuteOf, momentOf, weekdayOf, workingDayOf } from './workingDay.ts'

export type PunchKind = 'in' | 'out'

/** People who work by the same hours. */
export interface ShiftGroup {
  readonly id: string
  name: string
  mode: 'fixed' | 'flex'
  /** 0 is Sunday. */
  workdays: number[]
  workStart: string
  workEnd: string
  requiredMinutes: number
  lateGraceMin: number
  nextDayGrace?: Record<string, unknown>
}

interface FieldRecord {
  readonly id: string
  approvalId: string
  place: string
  lat: number
  lng: number
  photos: { id: string; name: string }[]
}

export interface Punch {
  at: number
  method: string
  field?: FieldRecord
}

type DayPunches = { [Kind in PunchKind]?: Punch }

export interface SpecialDay {
  day: string
  kind: 'rest' | 'work'
  note: string
}

/** Of a working day, which goes on until four in the morning. */
const [firstMinute, endOfDay] = [4 * 60, 28 * 60]

/** Days of which the last punches are looked over for what is missing. */
const reviewedDays = 14

/** So that the past of everybody is another one, and the same at every start. */
function chance(text: string) {
  let sum = 7
  for (const character of text) sum = (sum * 31 + character.charCodeAt(0)) % 9973
  return sum
}

/** When people work at one organisation, and when they came and went. */
export class Attendance {
  readonly groups: ShiftGroup[] = [
    {
      id: 'default',
      name: '默认组',
      mode: 'fixed',
      workdays: [1, 2, 3, 4, 5],
      workStart: '09:00',
      workEnd: '18:00',
      requiredMinutes: 480,
      lateGraceMin: 10,
    },
  ]
  /** The group of whoever isn't in the first one, by user name. */
  readonly placed = new Map<string, string>()
  /** Who needn't clock in. */
  readonly exempt = new Set<string>()
  readonly specialDays = new Map<string, SpecialDay>()
  readonly settings = {
    require: 'any' as 'any' | 'none',
    mobileOnly: false,
    ips: [{ ip: '203.0.113.7' }],
    geo: { lat: 31.2304, lng: 121.4737, radius: 300 } as { lat: number; lng: number; radius: number } | null,
    remindEmployees: false,
    digestTo: [] as string[],
  }
  /** Of field punches, by the ids of their requests: each counts once. */
  readonly receipts = new Map<string, Record<string, unknown>>()
  readonly #punches = new Map<string, DayPunches>()
  /** Whoever joins while the sandbox runs has no past here. */
  readonly #founders = new Set<string>()
  /** The first day of this sandbox; what lies before it is made up when it is asked for. */
  readonly #start: string
  /** Missing punches count from this day on; empty until somebody has said who has to clock in. */
  statsSince = ''

  constructor(
    private readonly world: World,
    private readonly organisation: Organisation,
  ) {
    this.#start = this.today
  }

  get today() {
    return workingDayOf(this.world.clock.now())
  }

  groupOf(username: string) {
    const id = this.placed.get(username)
    return this.groups.find((group) => group.id === id) ?? this.groups[0]!
  }

  /** The leave that somebody was given for a day, or for a part of it. */
  leaveOf(username: string, day: string) {
    const found = approvalsOf(this.world, this.organisation).all.flatMap((approval) => {
      const { form, id, initiator, status, type } = approval
      if (type.name !== '请假' || status !== 'approved' || initiator !== username) return []
      const [from, until] = [form.start, form.end].map((time) =>
        minuteOf(day, Date.parse(`${time}:00+08:00`)),
      )
      const [startMinute, endMinute] = [Math.max(from!, firstMinute), Math.min(until!, endOfDay)]
      return startMinute < endMinute
        ? { startMinute, endMinute, approvalId: id, kind: String(form.kind) }
        : []
    })
    const [first] = found
    if (!first) return undefined
    const { workEnd, workStart } = this.groupOf(username)
    const [begin, end] = [clockMinute(workStart), clockMinute(workEnd)]
    const minutes = found.reduce(
      (sum, leave) => sum + Math.max(0, Math.min(leave.endMinute, end) - Math.max(leave.startMinute, begin)),
      0,
    )
    return {
      leaveIntervals: found.map(({ endMinute, startMinute }) => ({ startMinute, endMinute })),
      leave: {
        kind: first.kind,
        fullDay: minutes >= end - begin,
        hours: minutes / 60,
        approvalId: first.approvalId,
        sources: found.map(({ approvalId }) => ({ approvalId })),
      },
    }
  }

  /** What somebody has to do on a day, as the phone reads it. */
  scheduleOf(username: string, day: string) {
    const group = this.groupOf(username)
    const special = this.specialDays.get(day)
    const exempt = this.exempt.has(username)
    const { id, name, nextDayGrace: _, ...rule } = group
    return {
      ...rule,
      mode: exempt ? ('exempt' as const) : rule.mode,
      workday: special ? special.kind === 'work' : group.workdays.includes(weekdayOf(day)),
      exempt,
      groupId: id,
      groupName: name,
      name,
      isDefault: group === this.groups[0],
      ...(special && { special: { kind: special.kind, note: special.note } }),
      ...this.leaveOf(username, day),
    }
  }

  /** Whether the day asks somebody to come at all. */
  isExpected(username: string, day: string) {
    const { exempt, leave, workday } = this.scheduleOf(username, day)
    return workday && !exempt && !leave?.fullDay
  }

  punchesOf(username: string, day: string): DayPunches {
    const recorded = this.#punches.get(`${username} ${day}`) ?? this.#past(username, day)
    return { ...recorded, ...this.#madeUp(username, day) }
  }

  record(username: string, day: string, kind: PunchKind, punch: Punch | undefined) {
    const { [kind]: _, ...others } = this.punchesOf(username, day)
    this.#punches.set(`${username} ${day}`, { ...others, ...(punch && { [kind]: punch }) })
  }

  /** The punches that some have made away from the office. */
  fieldRecords(whose: readonly string[]) {
    return [...this.#punches].flatMap(([key, punches]) =>
      whose.includes(key.slice(0, key.lastIndexOf(' ')))
        ? [punches.in, punches.out].flatMap((punch) => punch?.field ?? [])
        : [],
    )
  }

  /** Whether a punch was in time, and by how many minutes it wasn't. */
  judge(username: string, day: string, kind: PunchKind, { at, method }: Punch) {
    const { lateGraceMin, leaveIntervals = [], mode, workday, ...hours } = this.scheduleOf(username, day)
    const minute = minuteOf(day, at)
    let [start, end] = [clockMinute(hours.workStart), clockMinute(hours.workEnd)]
    for (const { endMinute, startMinute } of leaveIntervals) {
      if (startMinute <= start) start = Math.max(start, endMinute)
      if (endMinute >= end) end = Math.min(end, startMinute)
    }
    const [late, early] = [minute - start, end - minute]
    const counts = mode === 'fixed' && workday && method !== '补卡'
    if (counts && kind === 'in' && late > lateGraceMin) return { status: 'late', minutes: late }
    if (counts && kind === 'out' && early > 0) return { status: 'early', minutes: early }
    return { status: 'ok', minutes: 0 }
  }

  /** What is missing on the latest working days. */
  alertsOf(username: string) {
    return Array.from({ length: reviewedDays }, (_, at) => dayAfter(this.today, -1 - at)).flatMap((day) => {
      if (!this.isExpected(username, day) || (day < this.#start && !this.#founders.has(username))) return []
      const { in: first, out } = this.punchesOf(username, day)
      if (first && out) return []
      const kind = first ? 'missing_out' : out ? 'missing_in' : 'absent'
      const text = { missing_in: '缺上班卡', missing_out: '缺下班卡', absent: '全天未打卡' }[kind]
      const makeupPending = this.#makeups(username, day).some(({ status }) => status === 'pending')
      return { day, kind, text, makeupPending }
    })
  }

  /** The trips on which somebody may clock in elsewhere on that day. */
  tripsOf(username: string, day: string) {
    return approvalsOf(this.world, this.organisation).all.filter(
      ({ form, initiator, status, type }) =>
        type.name === '出差' &&
        status === 'approved' &&
        initiator === username &&
        String(form.start) <= day &&
        String(form.end) >= day,
    )
  }

  #makeups(username: string, day: string) {
    return approvalsOf(this.world, this.organisation).all.filter(
      ({ form, initiator, type }) =>
        type.name.includes('补卡') && initiator === username && this.#makeupTime(form, day) !== undefined,
    )
  }

  /** When the punch should have been that a form is about, if it belongs to the day. */
  #makeupTime(form: Record<string, unknown>, day: string) {
    const at = Date.parse(`${form.when}:00+08:00`)
    return Number.isFinite(at) && workingDayOf(at) === day ? at : undefined
  }

  #madeUp(username: string, day: string): DayPunches {
    const punches: DayPunches = {}
    for (const { form, status } of this.#makeups(username, day)) {
      if (status !== 'approved') continue
      const kind = String(form.kind).startsWith('上班') ? 'in' : 'out'
      punches[kind] = { at: this.#makeupTime(form, day)!, method: '补卡' }
    }
    return punches
  }

  /** Somebody's day before the sandbox began: nearly always in time, and now and then a punch is missing. */
  #past(username: string, day: string): DayPunches {
    if (day >= this.#start || !this.#founders.has(username)) return {}
    const { leave, workday } = this.scheduleOf(username, day)
    if (!workday || leave?.fullDay) return {}
    const luck = chance(`${username} ${day}`)
    const { workEnd, workStart } = this.groupOf(username)
    const came = clockMinute(workStart) - 22 + (luck % 30)
    const left = clockMinute(workEnd) + (luck % 83)
    const punch = (minute: number): Punch => ({ at: momentOf(day, minute), method: 'ip' })
    return {
      ...(luck % 61 !== 0 && { in: punch(luck % 37 === 0 ? came + 31 : came) }),
      ...(luck % 53 !== 0 && { out: punch(left) }),
    }
  }

  /** All who are there now have been there for years. */
  remember() {
    this.statsSince = dayAfter(this.#start, -730)
    for (const { username } of this.organisation.people) this.#founders.add(username)
  }
}

const perWorld = stateOf((_: World) => new Map<string, Attendance>())

export function attendanceOf(world: World, organisation: Organisation) {
  const known = perWorld(world).get(organisation.id)
  if (known) return known
  const attendance = new Attendance(world, organisation)
  perWorld(world).set(organisation.id, attendance)
  return attendance
}
