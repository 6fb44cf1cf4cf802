import { inTime, systemClock } from './clock.ts'
import { hasLocks, locks } from './locks.ts'
import { randomId } from './randomId.ts'

/** The windows of the app that are open in one browser. */
export interface Windows {
  /** The id of this one. */
  own: string
  /** Settles as soon as another one is closed. */
  whenClosed(id: string): Promise<void>
  /** Whether another one runs; browsers put those to sleep that nobody has looked at for a while. */
  isAwake(id: string): Promise<boolean>
  /** Tells the others that this one has changed what they share. */
  announce(): void
  /** Calls back when another one has. */
  onAnnounced(listener: () => void): void
}

const answerMs = 2000

const nameOf = (id: string) => `tovra-window|${id}`

/** Each window holds a lock for as long as it lives. Where there are none, all count as one. */
function openWindow(): Windows {
  const own = hasLocks ? randomId() : 'only'
  const channel = new BroadcastChannel('tovra-outbox')
  locks.hold(nameOf(own)).catch(() => {})
  const door = new BroadcastChannel(nameOf(own))
  door.addEventListener('message', ({ data }) => data === 'knock' && door.postMessage('awake'))
  return {
    own,
    async whenClosed(id) {
      const letGo = await locks.hold(nameOf(id))
      letGo()
    },
    async isAwake(id) {
      const door = new BroadcastChannel(nameOf(id))
      const answer = new Promise<boolean>((resolve) => {
        door.addEventListener('message', ({ data }) => data === 'awake' && resolve(true))
      })
      door.postMessage('knock')
      return inTime(systemClock, answerMs, answer, false).finally(() => door.close())
    },
    announce: () => channel.postMessage(own),
    onAnnounced: (listener) => channel.addEventListener('message', listener),
  }
}

export const windows = openWindow()
