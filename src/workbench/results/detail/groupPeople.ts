/*
 * Holds who is in the group as a store with a loading status, one for each workbench. Listening
 * starts a load, and news about people starts another.
 */
import { Store } from '#shared/Store.ts'
import { Reload } from '#shared/sync/Reload.ts'
import type { GroupRosterEntry } from '../../people/groupRosterLoader.ts'
import { perWorkbench, type Workbench } from '../../Workbench.ts'

interface View {
  members: readonly GroupRosterEntry[]
  status: 'loading' | 'ready' | 'error'
}

class GroupPeople extends Store<View> {
  constructor(private readonly workbench: Workbench) {
    super({ members: [], status: 'loading' })
  }

  readonly #loads = new Reload(async () => {
    try {
      this.change({ members: (await this.workbench.api.participants()).participants, status: 'ready' })
    } catch {
      // Members from an earlier load stay, since only the status changes here.
      this.change({ status: 'error' })
    }
  })

  retry = this.#loads.refresh

  protected override whileHeard() {
    void this.retry()
    return this.workbench.news.on(({ people }) => people && void this.retry())
  }
}

export const peopleOf = perWorkbench((workbench) => new GroupPeople(workbench))
