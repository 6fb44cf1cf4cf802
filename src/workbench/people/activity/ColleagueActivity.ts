/*
 * Polls one colleague's activity while the store has listeners. News asks for a load at once, and
 * each finished load sets the pace of the next ones by what it found. A failed load keeps the last
 * activity and raises only the flag.
 */
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import type { WorkbenchActivity } from '../../records/activity.ts'
import { spaceScope } from '../../spaces/Spaces.ts'
import type { Workbench } from '../../Workbench.ts'
import { PolledLoad } from '../PolledLoad.ts'
import { sessionViewOf } from './activityPhase.ts'

interface View {
  /** The last that was told: whoever reads it keeps it when a request fails. */
  activity: WorkbenchActivity | undefined
  /** What goes on now isn't known. */
  hasFailed: boolean
}

const liveBeatMs = 1500
const restBeatMs = 3000

/** What one AI colleague is doing, followed as long as somebody looks. */
export class ColleagueActivity extends Store<View> {
  readonly firstSeenAt: number
  readonly #polling: PolledLoad
  #isHeard = false

  constructor(
    private readonly workbench: Workbench,
    readonly id: string,
  ) {
    super({ activity: undefined, hasFailed: false })
    this.firstSeenAt = workbench.surroundings.clock.now()
    this.#polling = new PolledLoad(() => this.#load(), workbench.surroundings)
  }

  protected override whileHeard() {
    this.#isHeard = true
    const stop = this.workbench.news.on(() => void this.#polling.ask())
    void this.#polling.ask()
    return () => {
      // Goes first for a load still under way: when it returns, #load sees the flag and leaves
      // before it could start the beat again.
      this.#isHeard = false
      this.#polling.stop()
      stop()
    }
  }

  async #load() {
    const { workbenchId } = spaceScope(this.workbench)
    const told = await this.workbench.api.workbench.activity(this.id, workbenchId).catch(() => undefined)
    if (!this.#isHeard) return
    const { activity: before } = this.snapshot()
    // An equal answer keeps the old object, so its identity changes only with its content.
    const activity = !told || sameJson(before, told) ? before : told
    this.change({ activity, hasFailed: !told })
    const { isLive } = sessionViewOf(this.id, activity)
    const isSessionShown = activity?.owner === true && activity.body !== undefined
    // A live session is asked every 1500 ms, a resting one that is shown every 3000. Otherwise the
    // beat ends and news alone brings further loads.
    this.#polling.every(isLive ? liveBeatMs : isSessionShown ? restBeatMs : undefined)
  }
}
