import { randomId } from '#platform/randomId.ts'

/** The windows of the app that are open in one browser. */
export interface Windows {
  /** The id of this one. */
  own: string
  /** Settles as soon as another one is closed. */
  whenClosed(id: string): Promise<void>
  /** Tells the others that this one has changed what they share. */
  announce(): void
  /** Calls back when another one has. */
  onAnnounced(listener: () => void): void
}

const nameOf = (id: string) => `tovra-window|${id}`

/** Each window holds a lock for as long as it lives. Without a secure connection there are none: all count as one. */
function openWindow(locks = globalThis.navigator?.locks as LockManager | undefined): Windows {
  const own = locks ? randomId() : 'only'
  const channel = new BroadcastChannel('tovra-outbox')
  locks?.request(nameOf(own), () => new Promise(() => {})).catch(() => {})
  return {
    own,
    whenClosed: async (id) => locks?.request(nameOf(id), () => {}),
    announce: () => channel.postMessage(own),
    onAnnounced: (listener) => channel.addEventListener('message', listener),
  }
}

export const windows = openWindow()
