import { type Clock, systemClock } from '#platform/clock.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { hostScopeKey } from '#shared/hosts/hostScope.ts'
import type { World } from '#shared/hosts/sessionIds.ts'
import { RelayLinkError, UnconfirmedError } from '../errors.ts'
import { type SignedIn, signedInTo } from '../http/SignedIn.ts'
import type { HostReach, MultiNodeController } from '../multiNodeController.ts'

export type ComputerController = Pick<
  MultiNodeController,
  | 'account'
  | 'boundCloud'
  | 'boundCloudCurrent'
  | 'changes'
  | 'cloudAssistTargets'
  | 'command'
  | 'commandBinary'
  | 'httpAuth'
  | 'moduleIdentity'
  | 'onImStatus'
  | 'reachOf'
  | 'supportsBinaryTransfer'
  | 'username'
>

/** A computer that only renews its connection is back by then, and answers. */
const patienceMs = 5000

/**
 * One computer of the user, or one assistant in the cloud, whatever is selected elsewhere. An order fails with an
 * `UnconfirmedError` when nobody knows whether it was carried out: whoever shows a list reads it again `onBack`.
 */
export class Computer {
  readonly #signIn: Pick<SignedIn, 'isCurrent'>
  #cloud: string | undefined

  constructor(
    private readonly ctl: ComputerController,
    readonly device: string,
    private readonly world: World | undefined,
    private readonly clock: Clock,
  ) {
    this.#signIn = signedInTo(ctl)
    this.#cloud = this.#cloudNow()
  }

  /** Fails soon after the computer went offline, instead of when the time for the answer is up. */
  command = async (method: string, params: object = {}, timeoutMs?: number): Promise<unknown> => {
    this.#check()
    return this.whileThere(this.ctl.command(method, this.#placed(params), timeoutMs, this.device))
  }

  /** A `command` with raw bytes, where `takesBytes`. */
  commandBinary = async (
    method: string,
    params: object,
    bytes: Uint8Array,
    timeoutMs?: number,
  ): Promise<unknown> => {
    this.#check()
    return this.whileThere(
      this.ctl.commandBinary(method, this.#placed(params), bytes, timeoutMs, this.device),
    )
  }

  /** Lets an answer that was asked for in another way fail as soon as those of `command` do. */
  whileThere<Answer>(answer: Promise<Answer>): Promise<Answer> {
    return new Promise((resolve, reject) => {
      let stopWaiting: (() => void) | undefined
      const look = () => {
        if (this.reach !== 'away') {
          stopWaiting?.()
          stopWaiting = undefined
          return
        }
        stopWaiting ??= this.clock.after(patienceMs, () => {
          end()
          reject(new UnconfirmedError('该电脑已离线'))
        })
      }
      const unfollow = this.ctl.changes.subscribe(look)
      const end = () => {
        unfollow()
        stopWaiting?.()
      }
      answer.finally(end).then(resolve, reject)
      look()
    })
  }

  get takesBytes() {
    return this.ctl.supportsBinaryTransfer(this.device)
  }

  get reach(): HostReach {
    return this.device ? this.ctl.reachOf(this.device) : 'no link'
  }

  get isThere() {
    return this.reach === 'there'
  }

  /** Calls back each time that it can be reached again; the answer ends it. */
  onBack = (listener: () => void) => {
    let wasThere = this.isThere
    return this.ctl.changes.subscribe(() => {
      const isBack = this.isThere && !wasThere
      wasThere = this.isThere
      if (isBack) listener()
    })
  }

  /** Whether the same person is still signed in, and an assistant in the cloud wasn't replaced. */
  isCurrent = () => this.#signIn.isCurrent() && (!isCloudHostId(this.device) || this.#isSameCloud())

  #isSameCloud() {
    const cloud = this.#cloudNow()
    // After a start it takes a while until the phone knows which one it is.
    this.#cloud ??= cloud
    return this.ctl.boundCloudCurrent && (cloud === undefined || cloud === this.#cloud)
  }

  #check() {
    if (!this.device) throw new Error('未选择电脑')
    if (!this.isCurrent()) throw new RelayLinkError('设备连接已变化，请重试。')
  }

  #cloudNow = () => (isCloudHostId(this.device) ? hostScopeKey(this.ctl, this.device, this.world) : undefined)

  #placed = (params: object) =>
    this.world && isCloudHostId(this.device) ? { ...params, world: this.world } : params
}

/** In the cloud each world may have an identity of its own, and `world` goes with every order. */
export const computerOf = (
  ctl: ComputerController,
  device: string,
  world?: World,
  clock: Clock = systemClock,
) => new Computer(ctl, device, world, clock)
