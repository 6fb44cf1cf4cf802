/*
 * Keeps the latest attendance settings of one organisation and reads them again on demand, after a
 * save, or when the connection status changes while an error stands. A failed load keeps the
 * earlier reply, and isOld stays set from a save until a load succeeds.
 */
import { tr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { Store } from '#shared/Store.ts'
import { laterLooks } from '#shared/sync/late.ts'
import { type LoadTurn, Reload } from '#shared/sync/Reload.ts'
import type { Organisation } from '../../Organisation.ts'
import { type AttendanceGroupsReply, readAttendanceGroups } from './groupRecords.ts'

interface GroupsView {
  /** What came last. */
  reply?: AttendanceGroupsReply | undefined
  /** Something was saved since: whoever went on from here would undo it. */
  isOld: boolean
  isLoading: boolean
  error: string
}

/** How an organisation works, for those who manage it. */
export class AttendanceGroups extends Store<GroupsView> {
  readonly #reload = new Reload((turn) => this.#load(turn))

  constructor(private readonly organisation: Organisation) {
    super({ isOld: false, isLoading: false, error: '' })
  }

  reload = () => this.#reload.refresh()

  /**
   * Has to be declared after reload, because class fields are initialised in order and this one
   * reads it.
   */
  readonly #lookLater = laterLooks(systemClock, this.reload)

  saved = () => {
    this.change({ isOld: true })
    this.#lookLater()
    return this.#reload.restart()
  }

  protected override whileHeard() {
    void this.reload()
    return this.organisation.ctl.onStatus(() => void (this.snapshot().error && this.reload()))
  }

  async #load({ isOutdated, signal }: LoadTurn) {
    this.change({ isLoading: true })
    const answer = await this.organisation.ask('GET', `${this.organisation.path}/attendance/groups`, {
      signal,
    })
    // A newer load has taken over, so this one must not touch the state, not even isLoading.
    if (isOutdated()) return
    const reply = answer?.ok && readAttendanceGroups(answer.ok)
    if (reply) return this.change({ reply, isOld: false, isLoading: false, error: '' })
    // An answer that cannot be read counts as a failure too; with no answer at all the former
    // error stays.
    this.change({ isLoading: false, ...(answer && { error: answer.error || tr('加载失败') }) })
  }
}
