/*
 * Holds the view of one month of punches, and loads, filters and exports it. Navigation goes
 * through `#show`, which empties the view and restarts `#load`; that asks for records first and,
 * for a team, for the summary afterwards. Subscribing starts a load and listens to the
 * organisation, and unsubscribing stops the listeners and aborts an export. The export makes its
 * own requests and shares only `isExporting` with the view, so moving to another month doesn't
 * alter its table.
 */
import { saveFileFromBase64 } from '#files/phone/smallFiles.ts'
import { tr } from '#i18n/locale.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { sameAccount } from '#shared/account/names.ts'
import type { OaPerson } from '#shared/office/members.ts'
import { filledText, readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { type LoadTurn, Reload } from '#shared/sync/Reload.ts'
import { blobToBase64 } from '#shared/text/base64.ts'
import { errorMessageOf, isShareCancelled } from '#ui/texts/share.ts'
import type { Organisation } from '../../Organisation.ts'
import { currentMonthKey } from '../../phoneTimes.ts'
import { legacyAttendanceCsv } from './legacyCsv.ts'
import {
  type AttendanceRecord,
  type AttendanceSummaryRow,
  type LeaveRecord,
  readAttendanceRecord,
  readLeaveRecord,
  readSummaryRow,
} from './legacyRecords.ts'

interface LegacyView {
  /** Empty for the current one. */
  month: string
  /** A user name, "*" for everybody, and empty for the user. */
  member: string
  /** Missing until they are there. */
  records?: readonly AttendanceRecord[] | undefined
  /**
   * Emptied together with `records` whenever another month or member is shown.
   */
  leaves: readonly LeaveRecord[]
  /** Of everybody; admins only get it. */
  summary: readonly AttendanceSummaryRow[]
  isLoading: boolean
  isExporting: boolean
  error: string
}

interface Surroundings {
  /**
   * Replaceable so that tests can fix the current month and catch the saved file.
   */
  clock?: Clock
  saveFile?: typeof saveFileFromBase64
}

/** The punches of a month at an older relay, which doesn't judge days: the user's own, or for admins the team's. */
export class LegacyMonth extends Store<LegacyView> {
  readonly #reload = new Reload((turn) => this.#load(turn))
  readonly #clock: Clock
  readonly #saveFile: typeof saveFileFromBase64
  /** Of the export under way. */
  #export = new AbortController()

  constructor(
    private readonly organisation: Organisation,
    private readonly isTeam: boolean,
    { clock = systemClock, saveFile = saveFileFromBase64 }: Surroundings = {},
  ) {
    super({
      month: '',
      member: '',
      leaves: [],
      summary: [],
      isLoading: false,
      isExporting: false,
      error: '',
    })
    this.#clock = clock
    this.#saveFile = saveFile
  }

  get month() {
    // An empty month is resolved at each read, so a page left open past the end of a month moves
    // on with the clock.
    return this.snapshot().month || this.#currentMonth
  }

  get isCurrentMonth() {
    // Month keys such as "2026-03" have a fixed width, so comparing them as texts orders them by
    // time.
    return this.month >= this.#currentMonth
  }

  reload = () => this.#reload.refresh()

  /** Goes to the month before, or to the one after. */
  step(by: -1 | 1) {
    const [year, month] = this.month.split('-').map(Number) as [number, number]
    // Counting from the first of the month avoids overflow from day 31, and `Date` carries over
    // the year: from "2026-01", a step of -1 gives month index -1, which is December 2025. The
    // current month or a later one is stored as empty. The summary is dropped because it belongs
    // to the month being left.
    const next = currentMonthKey(new Date(year, month - 1 + by, 1).getTime())
    return this.#show({ month: next < this.#currentMonth ? next : '', summary: [] })
  }

  /**
   * Keeps the summary, because the member list to choose from is built from it.
   */
  choose = (member: string) => this.#show({ member })

  protected override whileHeard() {
    void this.reload()
    // A change of the organisation always reloads; a change of connection status does so only
    // while an error is shown.
    const stops = [
      this.organisation.onChanged(() => void this.reload()),
      this.organisation.ctl.onStatus(() => void (this.snapshot().error && this.reload())),
    ]
    return () => {
      for (const stop of stops) stop()
      this.#export.abort()
    }
  }

  /** The month of everybody as a table; the answer is what to tell the user. */
  async exportCsv(): Promise<string | undefined> {
    if (this.snapshot().isExporting) return undefined
    // Each export has its own controller, and its signal is held locally, so the check at the end
    // concerns this very export.
    this.#export = new AbortController()
    const { signal } = this.#export
    this.change({ isExporting: true })
    // Failures become a notice here instead of a rejection, so `isExporting` is reset afterwards.
    // A cancelled share sheet counts as no failure and gives no notice.
    const notice = await this.#save(signal).catch((failure: unknown) =>
      isShareCancelled(failure) ? undefined : errorMessageOf(failure) || tr('导出失败'),
    )
    this.change({ isExporting: false })
    return signal.aborted ? undefined : notice
  }

  get #currentMonth() {
    return currentMonthKey(this.#clock.now())
  }

  #show(changes: Partial<LegacyView>) {
    // Undefined records, unlike an empty list, make the page show that it is loading instead of
    // that there is nothing.
    this.change({ ...changes, records: undefined, leaves: [], error: '' })
    return this.#reload.restart()
  }

  #ask(request: string, signal: AbortSignal) {
    return this.organisation.ask('GET', `${this.organisation.path}/attendance/${request}`, { signal })
  }

  #askRecords(who: 'all' | 'me', signal: AbortSignal) {
    const { month } = this.snapshot()
    // "2026-02" gives `records?who=me&month=2026-02`, while an empty month adds no parameter.
    return this.#ask(`records?who=${who}${month && `&month=${month}`}`, signal)
  }

  async #save(signal: AbortSignal) {
    // The month is read, and both requests are built, before the first await, so a step taken
    // meanwhile changes neither the contents nor the file name.
    const { month } = this
    const [listed, summed] = await Promise.all([
      this.#askRecords('all', signal),
      this.#ask(`summary?month=${month}`, signal),
    ])
    if (!listed || !summed || signal.aborted) return undefined
    const [records, summary] = [listed.ok?.records, summed.ok?.summary]
    // Both lists must be there: a table with only one of them isn't saved.
    if (!Array.isArray(records) || !Array.isArray(summary))
      return listed.error || summed.error || tr('导出失败')
    const table = {
      month: filledText(listed.ok?.month) ?? month,
      records: readRows(records, readAttendanceRecord),
      summary: readRows(summary, readSummaryRow),
    }
    const type = 'text/csv;charset=utf-8'
    const base64 = await blobToBase64(new Blob([legacyAttendanceCsv(table, tr)], { type }))
    // The conversion takes time as well, so an abort is checked again before anything is saved.
    if (signal.aborted) return undefined
    await this.#saveFile(base64, `attendance-${month}.csv`, 'text/csv')
    return tr('已导出')
  }

  /** Whether the chosen member is meant. */
  #isShown = ({ who }: { who: OaPerson }) => {
    const { member } = this.snapshot()
    // The answer may hold the leave of others, so somebody who isn't an admin gets only rows of
    // their own account.
    if (!this.isTeam) return sameAccount(who.username, this.organisation.signIn.me)
    return member === '' || member === '*' || who.username === member
  }

  async #load({ isOutdated, signal }: LoadTurn) {
    this.change({ isLoading: true })
    // The request knows only "me" and "all": for a single member everybody's records are fetched
    // and `#isShown` picks theirs.
    const answer = await this.#askRecords(this.snapshot().member ? 'all' : 'me', signal)
    // Checked after each request, so that a late answer can't overwrite the month or member chosen
    // since.
    if (isOutdated()) return
    const { leaves, records } = answer?.ok ?? {}
    this.change({ isLoading: false })
    if (!answer) return
    if (!Array.isArray(records)) return this.change({ error: answer.error || tr('加载失败') })
    this.change({
      records: readRows(records, readAttendanceRecord).filter(this.#isShown),
      leaves: readRows(leaves, readLeaveRecord).filter(this.#isShown),
      error: '',
    })
    if (!this.isTeam) return
    const summed = await this.#ask(`summary?month=${this.month}`, signal)
    // A failed summary sets no error and leaves the earlier summary, as the records are already
    // shown.
    if (!isOutdated() && summed?.ok) this.change({ summary: readRows(summed.ok.summary, readSummaryRow) })
  }
}
