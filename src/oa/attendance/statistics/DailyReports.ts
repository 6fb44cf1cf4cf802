/*
 * Holds the attendance report for one filter and exports a month of it as CSV. While somebody
 * listens, it loads at once and again when the organisation changes. Loading and exporting share
 * `#ask`, but each has its own signal, so a new filter doesn't stop an export. Loads read the
 * filter from the snapshot, so it has to be changed before a reload.
 */
import { saveFileFromBase64 } from '#files/phone/smallFiles.ts'
import { tr } from '#i18n/locale.ts'
import { Store } from '#shared/Store.ts'
import { type LoadTurn, Reload } from '#shared/sync/Reload.ts'
import { blobToBase64 } from '#shared/text/base64.ts'
import { errorMessageOf, isShareCancelled } from '#ui/texts/share.ts'
import type { Organisation } from '../../Organisation.ts'
import { attendanceCsv } from '../rules/attendanceCsv.ts'
import { readReport, type ShownReport, withDays } from './readReport.ts'

interface ReportFilter {
  month: string
  /** In place of the whole month. */
  day: string
  /** "all", "me" or a member id. */
  member: string
}

interface ReportsView {
  filter: ReportFilter
  report?: ShownReport | undefined
  isLoading: boolean
  isExporting: boolean
  error: string
}

type SaveFile = typeof saveFileFromBase64

/** How people have worked in a month, or on a day of it. */
export class DailyReports extends Store<ReportsView> {
  readonly #reload = new Reload((turn) => this.#load(turn))
  /** Of the export under way; it ends when nobody looks any more. */
  #export = new AbortController()

  constructor(
    private readonly organisation: Organisation,
    filter: ReportFilter,
    private readonly saveFile: SaveFile = saveFileFromBase64,
  ) {
    super({ filter, isLoading: false, isExporting: false, error: '' })
  }

  reload = () => this.#reload.restart()

  /**
   * Drops the old report along with the filter, so figures of one month never stand under the
   * heading of another while the new ones load.
   */
  show(changes: Partial<ReportFilter>) {
    this.change({ filter: { ...this.snapshot().filter, ...changes }, report: undefined, error: '' })
    return this.reload()
  }

  protected override whileHeard() {
    void this.reload()
    // A change of status leads to a reload just when an error is showing, which lets a failed load
    // recover by itself.
    const stops = [
      this.organisation.onChanged(() => void this.#reload.refresh()),
      this.organisation.ctl.onStatus(() => void (this.snapshot().error && this.reload())),
    ]
    return () => {
      for (const stop of stops) stop()
      this.#export.abort()
    }
  }

  /** The whole month of everybody, as a table for the computer. */
  async exportCsv() {
    // Takes the month alone from the filter: a chosen day or member doesn't narrow the table. A
    // second call during an export or a load does nothing.
    const { filter, isExporting, isLoading } = this.snapshot()
    if (isExporting || isLoading) return
    // An aborted controller stays aborted, so each export needs a new one.
    this.#export = new AbortController()
    const { signal } = this.#export
    this.change({ isExporting: true, error: '' })
    // An empty string means there is nothing to tell, which covers success and a share sheet the
    // user dismissed.
    const error = await this.#save(filter.month, signal).catch((failure: unknown) =>
      isShareCancelled(failure) ? '' : errorMessageOf(failure) || tr('导出失败'),
    )
    // The flag is cleared even after an abort, or no later export could start; the error is then
    // left as it was.
    this.change({ isExporting: false, ...(!signal.aborted && { error }) })
  }

  async #save(month: string, signal: AbortSignal): Promise<string> {
    const answer = await this.#ask(`month=${month}`, 'all', signal)
    if (!answer || signal.aborted) return ''
    const report = answer.ok && readReport(answer.ok)
    if (!report) return answer.error || tr('导出失败')
    // `attendanceCsv` throws when the report has further pages; the catch in `exportCsv` turns
    // that into a message.
    const csv = attendanceCsv(withDays(report), tr)
    const base64 = await blobToBase64(new Blob([csv], { type: 'text/csv;charset=utf-8' }))
    // Asked again because the user may have left while the text was being encoded.
    if (!signal.aborted) await this.saveFile(base64, `attendance-${month}.csv`, 'text/csv')
    return ''
  }

  /**
   * `time` is a finished pair such as "day=2026-05-04"; just the member is encoded here.
   */
  #ask(time: string, member: string, signal: AbortSignal) {
    const query = `${time}&member=${encodeURIComponent(member)}&view=days`
    return this.organisation.ask('GET', `${this.organisation.path}/attendance/daily?${query}`, { signal })
  }

  async #load({ isOutdated, signal }: LoadTurn) {
    const { day, member, month } = this.snapshot().filter
    this.change({ isLoading: true })
    const answer = await this.#ask(day ? `day=${day}` : `month=${month}`, member, signal)
    // An answer to an outdated turn changes nothing, not even `isLoading`, which now belongs to
    // the newer turn.
    if (isOutdated()) return
    const report = answer?.ok && readReport(answer.ok)
    if (report) return this.change({ report, isLoading: false, error: '' })
    // Also reached when the answer can't be read as a report. With no answer at all, loading ends
    // without a new error, and an earlier report stays.
    this.change({ isLoading: false, ...(answer && { error: answer.error || tr('加载失败') }) })
  }
}
