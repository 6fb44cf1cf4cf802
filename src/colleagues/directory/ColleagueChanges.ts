import { tr } from '#i18n/locale.ts'
import type { AiColleague } from '#people/roster/colleague.ts'
import { hostTooOldMessage } from '#people/roster/hostPresence.ts'
import { colleagueRequestTimeoutMs, rosterFor } from '#people/roster/Roster.ts'
import { errorMessage, isUnconfirmed, isUnknownMethodError } from '#relay/errors.ts'
import { computerOf } from '#relay/hosts/computerOf.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { wasDone } from '../wasDone.ts'

/** Whether the roster shows that a change was made; nobody stands there for whoever is gone. */
type IsMade = (colleague: AiColleague | undefined) => boolean
const isGone: IsMade = (colleague) => colleague === undefined

/** What is done to a colleague from the directory. Each answers why it failed, or nothing. */
export class ColleagueChanges {
  constructor(
    private readonly ctl: MultiNodeController,
    private readonly hosts: () => readonly HostRow[],
  ) {}

  togglePin = ({ id, pinnedAt }: AiColleague) => {
    const isMade: IsMade = (now) => now !== undefined && !now.pinnedAt === Boolean(pinnedAt)
    const failure = '置顶没成功 —— 网络或中继这一刻没回话，稍后再试'
    return this.#ask('PATCH', id, { pinned: !pinnedAt }, failure, isMade)
  }

  /** Takes them off the roster; what their computer has stays there. */
  remove = ({ id }: AiColleague) =>
    this.#ask('DELETE', id, undefined, '删除没成功 —— 网络或中继这一刻没回话，稍后再试', isGone)

  async #ask(method: string, id: string, body: object | undefined, failure: string, isMade: IsMade) {
    const { ctl } = this
    if (!ctl.httpAuth()) return tr('登录后才能做这件事')
    const path = `/app/colleagues/${encodeURIComponent(id)}`
    const question = { as: 'account', body, timeoutMs: colleagueRequestTimeoutMs } as const
    const reply = await signedInTo(ctl).ask(method, path, question)
    if (!reply) return undefined
    const isCertain = wasDone(reply) || (method === 'DELETE' && reply.status === 404)
    if (!isCertain && !isUncertain(reply)) return tr(failure)
    const isShown = await this.#isShown(id, isMade)
    return isCertain || isShown ? undefined : tr(failure)
  }

  /** Their conversation goes back among those of the computer. */
  demote = async ({ hostId, id }: AiColleague) => {
    const { ctl } = this
    try {
      await computerOf(ctl, hostId, 'code').command('colleagues.demote', { id })
    } catch (error) {
      if (isUnconfirmed(error) && (await this.#isShown(id, isGone))) return undefined
      return isUnknownMethodError(error)
        ? hostTooOldMessage(this.hosts(), hostId, tr)
        : tr(errorMessage(error))
    }
    await rosterFor(ctl).refreshColleagueList()
    return undefined
  }

  /** An answer may get lost after the change was made: the roster tells. */
  async #isShown(id: string, isMade: IsMade) {
    const roster = rosterFor(this.ctl)
    await roster.refreshColleagueList()
    const { errored, rows } = roster.snapshot()
    return !errored && isMade(rows.find((row) => row.id === id))
  }
}
