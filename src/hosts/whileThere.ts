import { type Clock, systemClock } from '#platform/clock.ts'
import type { Changes } from '#relay/changes.ts'
import type { HostReach } from '#relay/multiNodeController.ts'

export interface ReachedHosts {
  reachOf(device: string): HostReach
  readonly changes: Pick<Changes, 'subscribe'>
}

/** A computer that only renews its connection is back by then, and answers. */
const patienceMs = 5000

/** A computer's answer; fails soon after the computer went offline, instead of when the time for the answer is up. */
export function whileThere<Answer>(
  ctl: ReachedHosts,
  host: string,
  answer: Promise<Answer>,
  clock: Clock = systemClock,
): Promise<Answer> {
  return new Promise((resolve, reject) => {
    let stopWaiting: (() => void) | undefined
    const look = () => {
      if (ctl.reachOf(host) === 'away') {
        stopWaiting ??= clock.after(patienceMs, () => {
          end()
          reject(new Error('该电脑已离线'))
        })
      } else {
        stopWaiting?.()
        stopWaiting = undefined
      }
    }
    const unfollow = ctl.changes.subscribe(look)
    const end = () => {
      unfollow()
      stopWaiting?.()
    }
    answer.finally(end).then(resolve, reject)
    look()
  })
}
