import { Store } from '#shared/Store.ts'
import { Reload } from '#shared/sync/Reload.ts'
import { perWorkbench, type Workbench } from '../Workbench.ts'
import type { GroupRosterEntry } from './groupRosterLoader.ts'

interface View {
  /** AI colleagues first, then bots, then people. */
  members: readonly GroupRosterEntry[]
  /** Whoever is known stays in sight beside an error. */
  status: 'loading' | 'ready' | 'error'
}

const rosterKindOrder = { ai: 0, bot: 1, human: 2 } as const

/** Who can take part in a group's workbench. */
class People extends Store<View> {
  readonly #loads: Reload

  constructor(private readonly workbench: Workbench) {
    super({ members: [], status: 'loading' })
    this.#loads = new Reload(() => this.#load())
  }

  protected override whileHeard() {
    void this.retry()
    return this.workbench.news.on(({ people }) => people && void this.retry())
  }

  retry = () => this.#loads.refresh()

  async #load() {
    try {
      const { participants } = await this.workbench.api.participants(true)
      const members = [...participants].sort((a, b) => rosterKindOrder[a.kind] - rosterKindOrder[b.kind])
      this.change({ members, status: 'ready' })
    } catch {
      this.change({ status: 'error' })
    }
  }
}

export const peopleOf = perWorkbench((workbench) => new People(workbench))
