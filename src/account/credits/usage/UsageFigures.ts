import { type Clock, systemClock } from '#platform/clock.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import { accountRelayKey } from '#relay/http/requests.ts'
import { sameSignIn } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { UsageReport } from '#shared/models/usage.ts'
import { Store } from '#shared/Store.ts'
import { readUsage } from './readUsage.ts'

export type UsageStatus = 'loading' | 'ready' | 'error'

interface UsageFiguresView {
  /** The last report of any kind. */
  overview?: UsageReport
  /** The last one that goes day by day. */
  details?: UsageReport
  /** When the overview was read. */
  readAt: number
  /** A failure stands until an answer is there, however often it is tried again. */
  status: UsageStatus
  isReading: boolean
}

type Ctl = Pick<MultiNodeController, 'account' | 'fetchUsage' | 'httpAuth' | 'username'>

const readLimitMs = 15_000

/** What the account has spent, as it was read last. */
export class UsageFigures extends Store<UsageFiguresView> {
  #scope = ''
  #cancel = () => {}

  constructor(
    private readonly ctl: Ctl,
    private readonly clock: Clock = systemClock,
  ) {
    super({ status: 'loading', isReading: false, readAt: 0 })
  }

  /** Reads it anew, day by day if wanted; the answer gives up on it. A later reading overtakes this one. */
  read = (daily: boolean): (() => void) => {
    this.#cancel()
    const scope = accountRelayKey(this.ctl)
    if (scope !== this.#scope) this.change({ overview: undefined, details: undefined, status: 'loading' })
    this.#scope = scope
    this.change({ isReading: true, ...(this.snapshot().status !== 'error' && { status: 'loading' }) })

    const request = new AbortController()
    const disarm = this.clock.after(readLimitMs, () => request.abort())
    let isWanted = true
    const cancel = () => {
      isWanted = false
      disarm()
      request.abort()
    }
    this.#cancel = cancel
    const isSame = sameSignIn(this.ctl)
    void this.ctl.fetchUsage({ daily, signal: request.signal }).then((report) => {
      disarm()
      if (!isWanted || !isSame()) return
      const overview = report ? readUsage(report) : undefined
      this.change({
        status: overview ? 'ready' : 'error',
        isReading: false,
        ...(overview && { overview, readAt: this.clock.now() }),
        ...(overview && daily && { details: overview }),
      })
    })
    return cancel
  }
}

export const usageFiguresFor = perSignIn((ctl: Ctl) => new UsageFigures(ctl))
