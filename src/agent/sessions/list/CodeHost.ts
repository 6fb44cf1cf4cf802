import { knownAccount } from '#account/knownAccount.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { randomId } from '#platform/randomId.ts'
import { type Computer, type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { hostScopeKey } from '#shared/hosts/hostScope.ts'
import { type MirrorScope, mirrorScope, SessionMirror } from '../../mirror/SessionMirror.ts'
import { NewSession } from './NewSession.ts'

/** What the list of a computer's sessions needs of the controller. */
export type SessionsController = ComputerController &
  Pick<MultiNodeController, 'hosts' | 'moduleHosts' | 'tasksList' | 'watchHost'>

/** The coding side of one computer, as one account reaches it and keeps copies of it. */
export class CodeHost {
  readonly account: string
  readonly mirrorScope: MirrorScope
  readonly mirror: SessionMirror
  readonly computer: Computer
  readonly begun: NewSession

  constructor(
    readonly ctl: SessionsController,
    readonly device: string,
    readonly clock: Clock = systemClock,
    mirror?: SessionMirror,
  ) {
    this.account = knownAccount(ctl)
    this.computer = computerOf(ctl, device, 'code', clock)
    // An assistant in the cloud that isn't known yet shares nothing with anybody.
    this.mirrorScope = mirrorScope(this.account, hostScopeKey(ctl, device, 'code') ?? randomId(), 'code')
    this.mirror = mirror ?? SessionMirror.forScope(this.mirrorScope)
    this.begun = new NewSession(this.account, device)
  }

  /** One command to this computer, whatever is selected elsewhere; it fails soon after the computer went offline. */
  command = (method: string, params?: object, timeoutMs?: number) =>
    this.computer.command(method, params, timeoutMs)

  /** Throws, in words for people, while the computer can't be asked. */
  checkReach() {
    const { reach } = this.computer
    if (reach !== 'there') throw new Error(reach === 'away' ? '该电脑已离线' : '连接已断开')
  }

  /** Calls back each time that the computer can be reached again; the answer ends it. */
  onReached = (listener: () => void) => this.computer.onBack(listener)
}
