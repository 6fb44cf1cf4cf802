/*
 * Keeps the quota list of one scope, with its year and display setting, and reloads it by polling,
 * on changes of the organisation and after each save. Loads go through one Reload, whose turn
 * tells a load when it has become outdated. Saves of quotas share #save, which lets one run at a
 * time and uses the reloaded list to settle what happened when the answer was lost. Methods that
 * save answer undefined for success, a text for a known reason and an empty string when there is
 * nothing to say.
 */
import { tr } from '#i18n/locale.ts'
import { readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { type LoadTurn, Reload } from '#shared/sync/Reload.ts'
import { VisiblePolling } from '#shared/sync/VisiblePolling.ts'
import type { Organisation } from '../../Organisation.ts'
import {
  type LeaveDisplay,
  type LeaveQuota,
  parseLeaveDisplay,
  quotasApart,
  readLeaveQuota,
} from './leaveQuota.ts'

type QuotaScope = 'current' | 'former'

interface QuotasView {
  scope: QuotaScope
  /** Missing until they are there. */
  quotas?: readonly LeaveQuota[] | undefined
  year?: number | undefined
  display?: LeaveDisplay | undefined
  isLoading: boolean
  error: string
  /** Something is being set or deleted. */
  isSaving: boolean
}

/**
 * One minute between polls.
 */
const refreshMs = 60_000
const upgradeDisplay = '请升级客户端和服务端后使用企业换算设置。'

/** The leave that people of an organisation have left: everybody's for admins, else one's own. */
export class LeaveQuotas extends Store<QuotasView> {
  /**
   * Each load runs through here, so polling, changes and saves needn't know of each other.
   */
  readonly #reload = new Reload((turn) => this.#load(turn))
  readonly #path: string
  /** Conversions that were saved: a list that was asked for before knows nothing of it. */
  #displaySaves = 0

  constructor(
    private readonly organisation: Organisation,
    private readonly admin: boolean,
  ) {
    super({ scope: 'current', isLoading: false, error: '', isSaving: false })
    this.#path = `${organisation.path}/leave-quota`
  }

  /**
   * An arrow property, because it is handed to VisiblePolling as a bare function and would lose
   * this as a method.
   */
  reload = () => this.#reload.refresh()

  choose(scope: QuotaScope) {
    if (scope === this.snapshot().scope) return
    // The old rows go at once, so members of one scope are never listed under the other while the
    // new list loads. The display setting stays, as it is the same for both scopes.
    this.change({ scope, quotas: undefined, year: undefined, error: '' })
    void this.#reload.restart()
  }

  /** The answer is why it failed. */
  set = (username: string, kind: string, hours: number) => {
    // Trimmed once here, so that the search in the reloaded list compares the same text that was
    // sent.
    const body = { username: username.trim(), kind: kind.trim(), hours }
    return this.#save(body, (quota) => quota.username === body.username && quota.kind === body.kind)
  }

  /** Deletes what somebody had who has left. */
  delete = ({ kind, memberId }: LeaveQuota) =>
    this.#save(
      { memberId, kind, year: this.snapshot().year, hours: -1 },
      (quota) => quota.memberId === memberId && quota.kind === kind,
    )

  /** Changes how hours are shown as days; the answer is why it failed. */
  async saveDisplay(hoursPerDay: number): Promise<string | undefined> {
    const answer = await this.organisation.ask('POST', `${this.organisation.path}/leave-display`, {
      body: { hoursPerDay },
    })
    // Counted before the answer is looked at, so a list requested earlier can't overwrite the
    // setting, whatever became of the save. The reload below starts after this and may bring its
    // own.
    this.#displaySaves++
    if (!answer) return ''
    if (!answer.ok) {
      // A refused or failed save may still have left the wanted value in place. If the reloaded
      // setting equals hoursPerDay, it counts as done.
      await this.reload()
      return this.snapshot().display?.hoursPerDay === hoursPerDay ? undefined : answer.error
    }
    // The server's own answer is shown, not the number that was sent; an answer that can't be read
    // leaves the old setting in place.
    const display = parseLeaveDisplay(answer.ok)
    if (!display) return tr(upgradeDisplay)
    this.change({ display })
  }

  protected override whileHeard() {
    const polling = new VisiblePolling(this.reload, refreshMs)
    polling.start()
    // Both the timer and this subscription have to end in the returned function, or the store
    // would go on loading with nobody listening.
    const unfollow = this.organisation.onChanged(() => void this.reload())
    return () => {
      polling.stop()
      unfollow()
    }
  }

  async #save(
    body: { hours: number } & Record<string, unknown>,
    isMeant: (quota: LeaveQuota) => boolean,
  ): Promise<string | undefined> {
    // A second save while one is running is dropped without a message; the sheet and the row
    // buttons are disabled by the same flag.
    if (this.snapshot().isSaving) return ''
    /** -1 for none. */
    const find = () => {
      const quota = this.snapshot().quotas?.find(isMeant)
      // A quota that has only old numbers gives undefined, which equals neither -1 nor any number
      // of hours, so it is never taken for a deleted one.
      return quota ? quota.hours?.total : -1
    }
    const before = find()
    this.change({ isSaving: true })
    const answer = await this.organisation.ask('POST', this.#path, { body })
    // Started in every case, but awaited only after a failure; after a success the caller needn't
    // wait for the new list.
    const reloaded = this.reload()
    // After a lost answer the list tells what has happened.
    if (!answer?.ok) await reloaded
    this.change({ isSaving: false })
    // Without a good answer, the list must have changed to the wanted value. With 40 hours before
    // and 80 sent, finding 80 means it worked; if it was 80 already, finding 80 proves nothing and
    // the failure stands. A deletion sends -1, which is what find gives once the row is gone.
    const isDone = answer?.ok || (before !== body.hours && find() === body.hours)
    return isDone ? undefined : (answer?.error ?? '')
  }

  async #load({ isOutdated, signal }: LoadTurn) {
    const { scope } = this.snapshot()
    // Remembered to compare at the end: if this is 0 and a conversion is saved while the answer is
    // under way, the counter is 1 by then and the display of this answer is left out.
    const saves = this.#displaySaves
    this.change({ isLoading: true })
    const query = `unit=hours&who=${this.admin ? 'all' : 'me'}&scope=${scope}`
    const answer = await this.organisation.ask('GET', `${this.#path}?${query}`, { signal })
    // Nothing may be written past this point by an outdated load, not even isLoading, which
    // belongs to the newer one.
    if (isOutdated()) return
    this.change({ isLoading: false })
    if (!answer) return
    // The rows loaded before stay, and the panel shows the error above them.
    if (!answer.ok) return this.change({ error: answer.error })
    const { quotas, unit, year } = answer.ok
    // Numbers in another unit must not be shown as hours, so the old list is removed as well.
    if (unit !== 'hours' || !Array.isArray(quotas)) {
      const error = tr('请升级服务端后查看小时额度，旧数值未作换算。')
      return this.change({ quotas: undefined, error })
    }
    // The scope is filtered again here, and before quotasApart, so a name counts as shared only
    // among the rows that are shown.
    const listed = readRows(quotas, readLeaveQuota)
    this.change({
      quotas: quotasApart(listed.filter(({ isFormer }) => isFormer === (scope === 'former'))),
      year: Number.isInteger(year) ? Number(year) : undefined,
      error: '',
      ...(saves === this.#displaySaves && { display: parseLeaveDisplay(answer.ok.display) }),
    })
  }
}
