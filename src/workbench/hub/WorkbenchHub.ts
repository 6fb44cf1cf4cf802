/*
 * Holds the groups and their workbenches for one sign-in, along with counts that outlast a run of
 * the app. The constructor fills the view with the counts stored for the account, so numbers can
 * be shown before the first request ends. While somebody listens, telling events and a line that
 * is back lead to refresh(), which goes through one Reload into #load(). A load that succeeds
 * replaces the groups and stores the new counts; one that fails sets the error and leaves the
 * earlier groups and counts standing.
 */
import { tr } from '#i18n/locale.ts'
import { type Surroundings, surroundingsOfPage } from '#im/data/surroundings.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isLinked } from '#relay/socket/RelayConnection.ts'
import { parseJson } from '#shared/json.ts'
import { finiteNumber, isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { Reload } from '#shared/sync/Reload.ts'
import { fetchWorkbenchOverview } from '../api/workbenchOverview.ts'
import { workbenchRequest } from '../api/workbenchRequest.ts'
import type { WorkbenchHubGroup } from '../records/space.ts'
import { summarizeWorkbenchGroups, type WorkbenchSummary } from './hubGroups.ts'

interface View {
  groups: readonly WorkbenchHubGroup[]
  /** What is known of them, also from before the start of the app. */
  summary?: WorkbenchSummary
  isLoading: boolean
  isLoaded: boolean
  error: string
}

const summaryKey = (account: string) => `pemberlo:wb-hub-summary:${account}`
/**
 * Runs from the first event, not the last: events at 0, 100 and 400 ms give one refresh at 450 ms,
 * so a steady stream can't keep putting it off.
 */
const gatherMs = 450
const telling = new Set([
  'workbenches',
  'workbench-tasks',
  'result-notification',
  'agent-status',
  'bot-runtime',
  'conv',
  'group-agents',
])

/** What was counted at the last visit; nothing unless it can be read. */
export function workbenchSummaryCache(stored: string | undefined): WorkbenchSummary | undefined {
  const summary = parseJson(stored ?? '')
  if (!isRecord(summary)) return undefined
  const [groupCount, spaceCount] = [finiteNumber(summary.groupCount), finiteNumber(summary.spaceCount)]
  if (groupCount === undefined || spaceCount === undefined) return undefined
  // These two may be missing and then count as 0, while a missing or non-numeric group or space
  // count discards the whole record.
  const { openTaskCount, runningCount } = summary
  return {
    groupCount,
    spaceCount,
    runningCount: finiteNumber(runningCount) ?? 0,
    openTaskCount: finiteNumber(openTaskCount) ?? 0,
  }
}

/** The workbenches of all groups of whoever is signed in. They are asked for while a screen shows them. */
export class WorkbenchHub extends Store<View> {
  readonly #reload = new Reload(() => this.#load())

  constructor(
    private readonly signIn: SignedIn<MultiNodeController>,
    private readonly surroundings: Pick<Surroundings, 'clock' | 'keyValue'> = surroundingsOfPage,
  ) {
    const summary = workbenchSummaryCache(surroundings.keyValue.get(summaryKey(signIn.me)))
    super({ groups: [], isLoading: false, isLoaded: false, error: '', ...(summary && { summary }) })
  }

  protected override whileHeard() {
    void this.refresh()
    let cancel: (() => void) | undefined
    const { ctl } = this.signIn
    const stops = [
      ctl.onIm(({ event }) => {
        // A set cancel means a refresh is already due, which will cover this event as well.
        if (!event || !telling.has(event) || cancel) return
        cancel = this.surroundings.clock.after(gatherMs, () => {
          // Cleared before the refresh starts, so that an event arriving during the load can
          // schedule another one.
          cancel = undefined
          void this.refresh()
        })
      }),
      // Nobody repeats what was told while the line was down. A phone that waits for approval is linked, too.
      ctl.onImStatus((status) => {
        if (isLinked(status)) void this.refresh()
      }),
    ]
    return () => {
      for (const stop of stops) stop()
      // Drops a refresh that is still waiting once nobody listens.
      cancel?.()
    }
  }

  refresh = () => this.#reload.refresh()

  async #load() {
    this.change({ isLoading: true })
    try {
      const groups = await fetchWorkbenchOverview(workbenchRequest(this.signIn))
      // An answer that comes after the sign-in has ended is neither stored nor shown; the finally
      // block still ends the loading state.
      if (!this.signIn.isCurrent()) return
      const summary = summarizeWorkbenchGroups(groups)
      this.surroundings.keyValue.set(summaryKey(this.signIn.me), JSON.stringify(summary))
      this.change({ groups, summary, isLoaded: true, error: '' })
    } catch (error) {
      // Leaves isLoaded as it was, so a failed first load isn't taken for an empty list. The
      // translated text steps in for an empty message or a thrown value that is no Error.
      this.change({ error: (error instanceof Error && error.message) || tr('加载工作台失败') })
    } finally {
      this.change({ isLoading: false })
    }
  }
}

export const workbenchHubFor = perSignIn(
  (_: MultiNodeController, _account, signIn) => new WorkbenchHub(signIn),
)

/**
 * Has to arrive at the same key as signIn.me does above, or the stored counts would stay behind.
 */
export const forgetWorkbenchSummary = ({ account, username }: { account: string; username: string }) =>
  surroundingsOfPage.keyValue.remove(summaryKey(accountKeyOf({ account, username })))
