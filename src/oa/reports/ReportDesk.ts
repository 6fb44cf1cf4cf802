/*
 * Manages the reports of an organisation: the filtered list, the opened reports, the recipients
 * and the sending of new reports. The list is fetched page by page with the filter in this store,
 * and each answer also teaches what the relay can do. News about reports refreshes the list and
 * the opened reports. Opened reports in turn get the list's reload, so a change made in one shows
 * up in the list.
 */
import { Store } from '#shared/Store.ts'
import { type Page, Pages } from '#shared/sync/Pages.ts'
import { Reload } from '#shared/sync/Reload.ts'
import { OpenPages } from '#ui/panes/OpenPages.ts'
import type { Organisation } from '../Organisation.ts'
import { fetchPapers, paperPageSize } from '../papers/fetchPapers.ts'
import type { PaperDraft } from '../papers/keptPapers.ts'
import { onPaper } from '../papers/onPaper.ts'
import { sendOnce, trimmed } from '../papers/sendOnce.ts'
import { OpenReport } from './OpenReport.ts'
import { Recipients } from './Recipients.ts'
import {
  appendNewById,
  type OaReport,
  type OaReportCapabilities,
  type ReportScope,
  readReport,
  readReportCapabilities,
} from './report.ts'

interface DeskView {
  /** Empty for all. */
  kind: string
  scope: ReportScope
  abilities: OaReportCapabilities
}

/** An older relay gives all reports, of which few may be for the user. */
const roundsOfOldRelay = 4

/**
 * Gives one page of reports, or undefined if a request yields none. A relay that can't filter for
 * the user is asked up to four times in a row, and the rows are filtered here.
 */
export async function loadReportPage(
  organisation: Pick<Organisation, 'ask' | 'path' | 'signIn'>,
  { kind, scope }: Pick<DeskView, 'kind' | 'scope'>,
  offset: number,
  learn: (abilities: OaReportCapabilities) => void = () => {},
): Promise<Page<OaReport, number> | undefined> {
  let rows: readonly OaReport[] = []
  let next: number | undefined = offset
  let isOld = false
  // Suppose a page held 20 reports and 6 of each were for the user: the rounds give 6, 12, 18 and
  // 24, so the fourth ends it. Without the bound, a user with few reports would cause a request
  // for every page there is.
  for (let round = 0; round < roundsOfOldRelay && next !== undefined; round++) {
    const page: Page<OaReport, number> | undefined = await fetchPapers(organisation, 'reports', {
      offset: next,
      query: {
        kind,
        ...(scope === 'toMe' && { toMe: '1' }),
        ...(scope === 'mine' && { who: organisation.signIn.me }),
      },
      read: readReport,
      trouble: '汇报暂时无法加载',
      take: ({ capabilities }) => {
        const abilities = readReportCapabilities(capabilities)
        // Known only after the first answer, hence decided inside take, which has to run before
        // the rows are filtered below.
        isOld = scope === 'toMe' && !abilities.toMeFilter
        learn(abilities)
      },
    })
    if (!page) return
    next = page.next
    rows = appendNewById(rows, isOld ? page.rows.filter(({ toMe }) => toMe) : page.rows)
    if (!isOld || rows.length >= paperPageSize) break
  }
  // Continues from the last page asked for, not from the number of rows kept, which is smaller
  // after filtering.
  return { rows, ...(next !== undefined && { next }) }
}

/** The reports of an organisation: which are listed, and which one is open. */
export class ReportDesk extends Store<DeskView> {
  readonly list: Pages<OaReport, number>
  readonly pages = new OpenPages<OpenReport>(({ id }) => id)
  readonly recipients: Recipients
  readonly #reload: Reload

  constructor(private readonly organisation: Organisation) {
    super({ kind: '', scope: 'all', abilities: readReportCapabilities(undefined) })
    this.recipients = new Recipients(organisation)
    this.list = new Pages<OaReport, number>({
      idOf: ({ id }) => id,
      // Takes the filter at the time of the call, so a restarted list asks with the new one.
      fetch: (offset = 0) => {
        const asked = this.snapshot()
        return loadReportPage(organisation, asked, offset, (abilities) => this.change({ abilities }))
      },
    })
    this.#reload = new Reload(async () => {
      // The list has to be reloaded first: the open report then takes its row from the new rows.
      // If it isn't among them, it stays as it is.
      await this.list.reload()
      const [open] = this.pages.snapshot().open
      const row = this.list.snapshot().rows.find(({ id }) => id === open?.id)
      if (row) open?.take(row)
    })
  }

  protected override whileHeard() {
    return onPaper(this.organisation, ['report'], () => void this.refresh())
  }

  reload = () => this.#reload.refresh()

  refresh = () =>
    Promise.all([this.reload(), ...this.pages.snapshot().open.map((report) => report.refresh())])

  /**
   * Choosing the filter that is already set keeps the list and its place. A real change is stored
   * before the restart, because fetch reads it from the store.
   */
  show = (changes: Partial<Pick<DeskView, 'kind' | 'scope'>>) => {
    const { kind, scope } = this.snapshot()
    const next = { kind, scope, ...changes }
    if (next.kind === kind && next.scope === scope) return
    this.change(next)
    void this.list.restart()
  }

  /**
   * Shows the row from the list at once; the refresh then brings the newest copy where the relay
   * can give one.
   */
  open = (report: OaReport) => {
    const opened = new OpenReport(report, {
      organisation: this.organisation,
      abilities: () => this.snapshot().abilities,
      reloadList: this.reload,
    })
    this.pages.openFrom(undefined, opened)
    void opened.refresh()
  }

  /** Answers with what went wrong. */
  submit = async (draft: PaperDraft, to: readonly string[], keep: (lost: PaperDraft['lost']) => void) => {
    const { organisation } = this
    const written = { ...trimmed(draft), kind: draft.kind ?? 'daily', to }
    const trouble = await sendOnce(written, {
      lost: draft.lost,
      keep,
      shown: this.list.snapshot().rows,
      // Asks for the user's own reports of all kinds, as the list on screen may be filtered and
      // lack the one just sent.
      newest: async () => (await loadReportPage(organisation, { kind: '', scope: 'mine' }, 0))?.rows ?? [],
      send: () => organisation.ask('POST', `${organisation.path}/reports`, { body: written }),
    })
    // Compared with undefined on purpose: trouble with an empty text is still trouble.
    if (trouble === undefined) void this.reload()
    return trouble
  }
}
