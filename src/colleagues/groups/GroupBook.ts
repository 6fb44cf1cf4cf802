/*
 * Keeps the groups and the chosen one in a store and carries out changes to them on the relay, one
 * at a time. Each change passes through #run, which sets the busy flag, turns a failure into a
 * text, and then decides whether the change took place after all. For groups it decides this by
 * reading the list again, for the colleague's place by asking the roster. Methods answer with true
 * or false instead of throwing, so callers have to look at the result.
 */
import { tr } from '#i18n/locale.ts'
import {
  type ColleagueGroup,
  normalizeColleagueGroup,
  readColleagueGroups,
} from '#people/roster/colleague.ts'
import { colleagueRequestTimeoutMs, rosterFor } from '#people/roster/Roster.ts'
import { errorMessage } from '#relay/errors.ts'
import { type Asker, signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { filledText } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { wasDone } from '../wasDone.ts'

interface GroupBookView {
  groups: readonly ColleagueGroup[]
  /** The group of the colleague once this is saved; empty for none. */
  chosen: string
  /**
   * True while an operation runs; any other operation started meanwhile is turned down.
   */
  isBusy: boolean
  error: string
}

/** The groups of an account's colleagues, while somebody chooses one for a colleague. */
export class GroupBook extends Store<GroupBookView> {
  readonly #signIn: Asker

  constructor(
    private readonly ctl: MultiNodeController,
    private readonly colleagueId: string,
    groups: readonly ColleagueGroup[],
    chosen: string,
  ) {
    // A group that isn't in the list can't be chosen, so such a colleague starts out in none.
    super({ groups, chosen: groups.some(({ id }) => id === chosen) ? chosen : '', isBusy: false, error: '' })
    this.#signIn = signedInTo(ctl)
  }

  choose = (chosen: string) => this.change({ chosen })

  /** True once it is there; the new group is chosen. */
  create = (typed: string) => {
    const name = typed.trim()
    if (!name) return Promise.resolve(false)
    // Kept to tell a new group from an older one of the same name if the answer gets lost.
    const before = this.snapshot().groups
    const create = async () => {
      const group = normalizeColleagueGroup((await this.#ask('POST', '', { name })).group)
      if (!group) return
      const { groups } = this.snapshot()
      // The relay may answer with a group that is already listed; it is then chosen but not added
      // twice.
      const isKnown = groups.some(({ id }) => id === group.id)
      this.change({ chosen: group.id, ...(!isKnown && { groups: [...groups, group] }) })
    }
    return this.#run(create, (groups) => {
      // Only an id that wasn't there before counts. If g1 was already called 设计, finding g1 again
      // proves nothing, but a g3 of that name does.
      const made = groups.find((group) => group.name === name && !before.some(({ id }) => id === group.id))
      if (made) this.choose(made.id)
      return made !== undefined
    })
  }

  rename = (group: ColleagueGroup, typed: string) => {
    const name = typed.trim()
    // Nothing to do counts as success, so the caller can close its field.
    if (!name || name === group.name) return Promise.resolve(true)
    const rename = async () => {
      const reply = await this.#ask('PATCH', `/${encodeURIComponent(group.id)}`, { name })
      // The relay may confirm without sending the group; then the old record with the new name is
      // shown.
      const renamed = normalizeColleagueGroup(reply.group) ?? { ...group, name }
      this.change({ groups: this.snapshot().groups.map((one) => (one.id === group.id ? renamed : one)) })
    }
    return this.#run(rename, (groups) => groups.some((one) => one.id === group.id && one.name === name))
  }

  remove = ({ id }: ColleagueGroup) => {
    const remove = async () => {
      await this.#ask('DELETE', `/${encodeURIComponent(id)}`)
      this.#show(this.snapshot().groups.filter((group) => group.id !== id))
    }
    return this.#run(remove, (groups) => groups.every((group) => group.id !== id))
  }

  /** Moves the colleague into the chosen group. */
  save = () =>
    this.#run(async () => {
      const { colleagueId } = this
      const { chosen } = this.snapshot()
      // Taken before the wait: somebody else may be signed in after it.
      const roster = rosterFor(this.ctl)
      const path = `/app/colleagues/${encodeURIComponent(colleagueId)}`
      try {
        await this.#request('PATCH', path, { groupId: chosen })
      } catch (error) {
        // They may be there though the answer got lost.
        await roster.refreshColleagueList()
        const { errored, rows } = roster.snapshot()
        // A colleague without a groupId counts as being in '', so moving them to no group can be
        // confirmed too.
        const isThere = rows.some(({ groupId = '', id }) => id === colleagueId && groupId === chosen)
        // If the roster couldn't be read, or shows them elsewhere, the error of the first request
        // is what the user gets.
        if (errored || !isThere) throw error
      }
    })

  /**
   * One thing after the other; the answer tells whether it worked. `isDone` looks for a change of the groups where the
   * answer got lost.
   */
  async #run(
    operation: () => Promise<void>,
    isDone?: (groups: readonly ColleagueGroup[]) => boolean,
  ): Promise<boolean> {
    // Refused without a request and without touching the error of the view.
    if (this.snapshot().isBusy) return false
    this.change({ isBusy: true, error: '' })
    // The failure becomes a text here, so the lines below still run and clear isBusy.
    const failure = await operation().then(() => undefined, errorMessage)
    // Comes before the verdict, because isDone has to see the relay's list, not the local one.
    if (isDone) await this.#reload()
    const hasWorked = failure === undefined || isDone?.(this.snapshot().groups) === true
    this.change({ isBusy: false, error: hasWorked ? '' : failure })
    // Other views take their groups from the roster; the answer doesn't wait for this.
    if (hasWorked) void rosterFor(this.ctl).refreshColleagueList()
    return hasWorked
  }

  async #reload() {
    const reply = await this.#ask('GET', '').catch(() => undefined)
    // If the list can't be read, the one on show stays as it is.
    if (Array.isArray(reply?.groups)) this.#show(readColleagueGroups(reply.groups))
  }

  #show(groups: readonly ColleagueGroup[]) {
    const { chosen } = this.snapshot()
    // A choice whose group has gone falls back to none, so a deleted group is never saved for the
    // colleague.
    this.change({ groups, chosen: groups.some(({ id }) => id === chosen) ? chosen : '' })
  }

  #ask = (method: string, path: string, body?: object) =>
    this.#request(method, `/app/colleague-groups${path}`, body)

  async #request(method: string, path: string, body?: object): Promise<Record<string, unknown>> {
    const question = { as: 'account', body, timeoutMs: colleagueRequestTimeoutMs } as const
    const reply = this.ctl.httpAuth() && (await this.#signIn.ask(method, path, question))
    // Reached when there are no credentials or the question gave no reply.
    if (!reply) throw new Error(tr('登录后才能做这件事'))
    if (reply.ok) return reply.ok
    if (wasDone(reply)) return {}
    throw new Error(filledText(reply.error) ?? `HTTP ${reply.status}`)
  }
}
