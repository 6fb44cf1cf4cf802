import { mentionsForOthers } from '#shared/im/mentions.ts'
import { Store } from '#shared/Store.ts'
import { Reload } from '#shared/sync/Reload.ts'
import { isGone } from '../api/workbenchRequest.ts'
import type { WorkbenchActivity } from '../records/activity.ts'
import { type SaverKey, saverKeyOf } from '../records/fields.ts'
import { discussionPresenceOf } from '../results/detail/discussionColleagues.ts'
import { spaceScope, spacesOf } from '../spaces/Spaces.ts'
import { liveTasksOf } from '../stage/liveTasks.ts'
import { perWorkbench, type Workbench } from '../Workbench.ts'
import type { GroupRosterEntry } from './groupRosterLoader.ts'
import { mentionIdentity } from './mentionIdentity.ts'
import { PolledLoad } from './PolledLoad.ts'
import { nobodyAtWork, type RosterFocus, rosterFocus } from './rosterFocus.ts'

interface PeopleView {
  /** AI colleagues first, then bots, then people. */
  members: readonly GroupRosterEntry[]
  bySaver: ReadonlyMap<SaverKey, GroupRosterEntry>
  /** Whoever is known stays in sight beside an error. */
  status: 'loading' | 'ready' | 'error'
  /** Who is at work, and on what. After a failure it stays: only an answer ends work, or that the group is gone. */
  focus: RosterFocus
  /** The relay hasn't answered yet who is at work in the open space. */
  isWaiting: boolean
}

const rosterKindOrder = { ai: 0, bot: 1, human: 2 } as const
const workBeatMs = 2500

/** Who can take part in a group's workbench, and who is at work there. */
class People extends Store<PeopleView> {
  readonly #roster: Reload
  readonly #polling: PolledLoad
  #isHeard = false
  #activity: { space: string; told: WorkbenchActivity | undefined } | undefined

  constructor(private readonly workbench: Workbench) {
    super({ members: [], bySaver: new Map(), status: 'loading', focus: nobodyAtWork, isWaiting: true })
    this.#roster = new Reload(() => this.#loadRoster())
    this.#polling = new PolledLoad(() => this.#loadActivity(), workbench.surroundings)
  }

  protected override whileHeard() {
    this.#isHeard = true
    const stops = [
      this.workbench.news.on(({ people }) => {
        if (people || this.snapshot().status === 'error') void this.#roster.refresh()
        void this.#polling.ask()
      }),
      discussionPresenceOf(this.workbench).subscribe(() => this.#look()),
      liveTasksOf(this.workbench).subscribe(() => this.#look()),
      spacesOf(this.workbench).subscribe(() => {
        this.#look()
        if (!this.snapshot().focus.isKnown) void this.#polling.ask()
      }),
    ]
    void this.#roster.refresh()
    void this.#polling.ask()
    this.#look()
    return () => {
      this.#isHeard = false
      this.#polling.stop()
      for (const stop of stops) stop()
    }
  }

  /** For whoever sees that the members are missing. */
  retry = () => {
    this.change({ status: 'loading' })
    return this.#roster.refresh()
  }

  /** A text for the group, in which nobody is called by the user's own name for them. */
  forOthers = (text: string) => mentionsForOthers(text, this.snapshot().members.map(mentionIdentity))

  /** Before a text says whom it names: the members may not have been read yet. */
  readNamed = async (text: string) => {
    if (text.includes('@') && this.snapshot().members.length === 0) await this.#roster.refresh()
  }

  async #loadRoster() {
    try {
      const { participants } = await this.workbench.api.participants(true)
      const members = [...participants].sort((a, b) => rosterKindOrder[a.kind] - rosterKindOrder[b.kind])
      const bySaver = new Map(members.map((member) => [saverKeyOf(member), member]))
      this.change({ members, bySaver, status: 'ready' })
    } catch (error) {
      // Whoever was put out of the group sees nobody there any more.
      this.change({ status: 'error', ...(isGone(error) && { members: [], bySaver: new Map() }) })
    }
    this.#look()
  }

  async #loadActivity() {
    const space = this.#space()
    const { workbenchId } = spaceScope(this.workbench)
    try {
      const told = await this.workbench.api.workbench.activity(undefined, workbenchId)
      this.#activity = { space, told }
    } catch (error) {
      if (!isGone(error)) return
      this.#activity = { space, told: undefined }
    }
    this.#look()
  }

  #space = () => spacesOf(this.workbench).snapshot().activeId

  #look() {
    const { focus: before, members } = this.snapshot()
    const { activeIds } = discussionPresenceOf(this.workbench).snapshot()
    const answer = this.#activity?.space === this.#space() ? this.#activity : undefined
    const onTasks = liveTasksOf(this.workbench)
      .snapshot()
      .liveTasks.flatMap(({ liveSavers }) => liveSavers)
    const focus = rosterFocus(before, answer?.told, members, [...onTasks, ...activeIds])
    this.change({ focus, isWaiting: !answer })
    const isBusy = focus.workingSavers.size > 0 || focus.queuedCounts.size > 0
    this.#polling.every(this.#isHeard && isBusy ? workBeatMs : undefined)
  }
}

export const peopleOf = perWorkbench((workbench) => new People(workbench))
