import { computerOf } from '#relay/hosts/computerOf.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isRecord } from '#shared/records.ts'
import { isAssistanceClosed } from '../../assist/assistanceRecord.ts'
import { switchKinds } from '../session/switchKinds.ts'
import type { RemoteDesktopCommand } from '../session/Viewing.ts'

const refusal = (code: string, message: string) => ({ ok: false, code, message })
/** What a friend's computer is lost with, until the friend lets the user in again. */
const lostCodes: unknown[] = ['ASSISTANCE_ENDED', 'ASSISTANCE_TIMEOUT']
/** Asked for while the screen is seen, which comes by a way of its own and stays when these can't be asked any more. */
const switches: string[] = Object.values(switchKinds).map(({ method }) => method)

/** The computer that is looked at: one of the user's own, or a friend's until one of the two ends that. */
export class DesktopTarget {
  readonly #signIn
  readonly #computer
  #viewers = 0
  #isOver = false
  #isLost = false

  constructor(
    private readonly ctl: MultiNodeController,
    private readonly hostId: string,
    private readonly assistanceId: string | undefined,
  ) {
    this.#signIn = signedInTo(ctl)
    this.#computer = computerOf(ctl, hostId)
  }

  readonly command: RemoteDesktopCommand = async (method, params) => {
    if (!this.#signIn.isCurrent()) return refusal('ACCOUNT_CHANGED', '账号已切换，请重新连接。')
    if (this.assistanceId === undefined) return this.#askComputer(method, { ...params })
    if (this.#isOver) return refusal('ASSISTANCE_ENDED', '本次协助已结束，请重新发起邀请。')
    const reply = await this.ctl.friendRemoteCommand(this.assistanceId, method, { ...params })
    const isLost = isRecord(reply) && lostCodes.includes(reply.code)
    if (isLost && !switches.includes(method)) this.#isLost = true
    return reply
  }

  /** A friend's computer can still be reached, even if the last try has failed; leaving it ends that. */
  readonly isAssisting = () => this.assistanceId !== undefined && !this.#isOver && !this.#isLost

  #askComputer(method: string, params: object) {
    // However late a computer opens a session, that has to be heard: it is to be closed again.
    return method === 'remote.desktop.open'
      ? this.ctl.command(method, params, undefined, this.hostId)
      : this.#computer.command(method, params)
  }

  /** Calls back each time that a computer of the user can be reached again. */
  readonly onBack = (listener: () => void) =>
    this.assistanceId === undefined ? this.#computer.onBack(listener) : () => {}

  /** For as long as a view shows it; tells when the friend has ended that. The answer says that the view is gone. */
  show(ended: () => void) {
    this.#viewers++
    const stopListening = this.ctl.onRemoteAssistanceState((record) => {
      if (this.assistanceId === undefined || this.#isOver || !this.#signIn.isCurrent()) return
      if (!isRecord(record) || record.id !== this.assistanceId || !isAssistanceClosed(record)) return
      this.#isOver = true
      ended()
    })
    return () => {
      this.#viewers--
      stopListening()
      // React may take a view down and put it up again at once.
      queueMicrotask(() => this.#viewers === 0 && this.end())
    }
  }

  /** The friend has the computer to himself again. */
  end() {
    if (this.assistanceId === undefined || this.#isOver) return
    this.#isOver = true
    if (this.#signIn.isCurrent()) this.ctl.endFriendRemote(this.assistanceId)
  }
}
