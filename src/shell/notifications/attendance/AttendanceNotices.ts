/*
 * Keeps the queue of attendance reminders for one sign-in and leads from a reminder to its day.
 * Frames of the relay and notices from the system both end in `#take`, which drops repeats and
 * adds to `waiting` only while the page is visible. Taps, whether on the banner or on a push, go
 * through the pending route and are followed by `#openDay`. Reminders leave through `#drop`: when
 * closed, opened, settled by a punch, out of date, or when the primary changes.
 */
import { messagingFor } from '#im/data/Messaging.ts'
import { attendanceDayOf } from '#oa/attendance/attendanceDay.ts'
import { type OaOrgStore, oaOrgStoreFor } from '#people/organisations/OaOrgStore.ts'
import { onPageSeen } from '#platform/appLifecycle.ts'
import { isCurrentRecipient } from '#relay/http/currentRecipient.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { type AppEvents, emit, listen } from '#shared/events.ts'
import {
  type AttendanceNotice,
  type AttendanceNoticeKind,
  parseAttendanceNotice,
} from '#shared/office/attendanceNotice.ts'
import { openAttendanceFromPush, takeAttendanceOpen } from '#shared/pendingRoutes.ts'
import { RecentIds } from '#shared/RecentIds.ts'
import { Store } from '#shared/Store.ts'
import { openRoom } from '#ui/rooms.ts'

const keptKeys = 200
const comingKinds: readonly AttendanceNoticeKind[] = ['pre_in']
const goingKinds: readonly AttendanceNoticeKind[] = ['post_out', 'flex_done']
/**
 * A kind that isn't listed here, such as `missed`, outlasts both a punch and the change of day.
 */
const punchKinds = [...comingKinds, ...goingKinds]

/** Reminders of the attendance while somebody looks at the app, and the way to the day that they are about. */
export class AttendanceNotices extends Store<{ waiting: readonly AttendanceNotice[] }> {
  /** Those that were told: the relay repeats itself. */
  readonly #seen = new RecentIds(keptKeys)

  constructor(
    private readonly signIn: SignedIn<MultiNodeController>,
    private readonly orgs: OaOrgStore = oaOrgStoreFor(signIn.ctl),
  ) {
    super({ waiting: [] })
  }

  /**
   * Nothing arrives until this is called, and the caller has to call the returned function to end
   * all the subscriptions.
   */
  follow() {
    const stops = [
      this.orgs.onFrame(this.#take),
      this.signIn.ctl.onPrimaryChanged(() => this.#drop(() => true)),
      listen('tovra:attendance-clocked', this.#hasClocked),
      listen('tovra:attendance-notice', (detail) => void this.#takeOwn(detail)),
      listen('tovra:attendance-open', () => void this.#openDay()),
      this.signIn.onRelayKnown(() => void this.#openDay()),
      onPageSeen(() => this.#dropPunchesBefore(attendanceDayOf(Date.now()))),
    ]
    // A tap may have come before the listeners were there.
    void this.#openDay()
    return () => {
      for (const stop of stops) stop()
    }
  }

  /**
   * Compares by identity, so it needs the very object from the snapshot; an equal copy removes
   * nothing.
   */
  close = (notice: AttendanceNotice) => this.#drop((one) => one === notice)

  /**
   * Names no recipient, for a reminder that waits here has already been taken for this account.
   */
  open = ({ kind, route }: AttendanceNotice) => openAttendanceFromPush(route, kind)

  #drop(isOver: (notice: AttendanceNotice) => boolean) {
    const { waiting } = this.snapshot()
    // Stays quiet when nothing matches, so no change is told without one.
    if (waiting.some(isOver)) this.change({ waiting: waiting.filter((notice) => !isOver(notice)) })
  }

  /** Nobody makes yesterday's punch any more. */
  #dropPunchesBefore = (today: string) =>
    this.#drop(({ day, kind }) => day < today && punchKinds.includes(kind))

  #hasClocked = (clocked: AppEvents['tovra:attendance-clocked']) => {
    // With `in` true and `out` false this is ['pre_in'], and reminders to punch out stay.
    const kinds = [...(clocked.in ? comingKinds : []), ...(clocked.out ? goingKinds : [])]
    this.#drop(({ day, kind, org }) => org === clocked.org && day === clocked.day && kinds.includes(kind))
  }

  #take = (frame: unknown) => {
    const notice = parseAttendanceNotice(frame)
    if (!notice || !this.signIn.ctl.httpAuth()) return
    const key = JSON.stringify([notice.org, notice.day, notice.kind])
    if (this.#seen.has(key)) return
    // Noted before the visibility is looked at, so what came while the page was hidden isn't shown
    // by a later repeat.
    this.#seen.add(key)
    // Days are written year first, so comparing them as text follows the calendar: '2026-12-24' <
    // '2026-12-25'.
    this.#dropPunchesBefore(notice.day)
    // Otherwise the system has shown it.
    if (document.visibilityState !== 'hidden') this.change({ waiting: [...this.snapshot().waiting, notice] })
  }

  /** The system names the recipient, who may be another account of this phone. */
  async #takeOwn(detail: AppEvents['tovra:attendance-notice']) {
    if (await this.#isForMe(detail.recipient)) this.#take(detail)
  }

  /** A tap that has started the app waits until the sign-in is restored. */
  async #openDay() {
    // The tap is taken only once there is a sign-in; taken earlier, it would be lost to the later
    // call.
    const waiting = this.signIn.ctl.httpAuth() ? takeAttendanceOpen() : undefined
    if (!waiting) return
    const { day, kind, org, recipient } = waiting
    const isForMe = () => messagingFor(this.signIn.ctl).openChat.leadAway(this.#isForMe(recipient))
    if (recipient !== undefined && !(await isForMe())) return
    emit('tovra:notification-followed')
    const target = { org, attendanceDay: day, ...(kind && { attendanceKind: kind }) }
    // The reminders are dropped in the callback, so they stay if the room is refused. Without a
    // kind, all those of that organisation and day go.
    openRoom({ room: 'office', view: 'att', target }, () =>
      this.#drop((notice) => notice.org === org && notice.day === day && (!kind || notice.kind === kind)),
    )
  }

  #isForMe = async (recipient: unknown) =>
    (await isCurrentRecipient(this.signIn.ctl, recipient)) && this.signIn.isCurrent()
}

export const attendanceNoticesFor = perSignIn(
  (_: MultiNodeController, _account, signIn) => new AttendanceNotices(signIn),
)
