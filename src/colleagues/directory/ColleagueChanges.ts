import { tr } from '#i18n/locale.ts'
import type { AiColleague } from '#people/roster/colleague.ts'
import { hostTooOldMessage } from '#people/roster/hostPresence.ts'
import { colleagueRequestTimeoutMs, rosterFor } from '#people/roster/Roster.ts'
import { errorMessage, isUnconfirmed, isUnknownMethodError } from '#relay/errors.ts'
import { computerOf } from '#relay/hosts/computerOf.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { wasDone } from '../wasDone.ts'

/** What is done to a colleague from the directory. Each answers why it failed, or nothing. */
export class ColleagueChanges {
  constructor(
    private readonly ctl: MultiNodeController,
    private readonly hosts: () => readonly HostRow[],
  ) {}

  togglePin = ({ id, pinnedAt }: AiColleague) =>
    this.#ask('PATCH', id, { pinned: !pinnedAt }, '置顶没成功 —— 网络或中继这一刻没回话，稍后再试')

  /** Takes them off the roster; what their computer has stays there. */
  remove = ({ id }: AiColleague) =>
    this.#ask('DELETE', id, undefined, '删除没成功 —— 网络或中继这一刻没回话，稍后再试')

  async #ask(method: string, id: string, body: object | undefined, failure: string) {
    const { ctl } = this
    if (!ctl.httpAuth()) return tr('登录后才能做这件事')
    const path = `/app/colleagues/${encodeURIComponent(id)}`
    const question = { as: 'account', body, timeoutMs: colleagueRequestTimeoutMs } as const
    const reply = await signedInTo(ctl).ask(method, path, question)
    if (!reply) return undefined
    const isGone = method === 'DELETE' && reply.status === 404
    if (!wasDone(reply) && !isGone) return tr(failure)
    await rosterFor(ctl).refreshColleagueList()
    return undefined
  }

  /** Their conversation goes back among those of the computer. */
  demote = async ({ hostId, id }: AiColleague) => {
    const { ctl } = this
    try {
      await computerOf(ctl, hostId, 'code').command('colleagues.demote', { id })
    } catch (error) {
      if (isUnconfirmed(error)) void rosterFor(ctl).refreshColleagueList()
      return isUnknownMethodError(error)
        ? hostTooOldMessage(this.hosts(), hostId, tr)
        : tr(errorMessage(error))
    }
    await rosterFor(ctl).refreshColleagueList()
    return undefined
  }
}
