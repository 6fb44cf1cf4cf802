/** Names that one window of the app holds at a time. Whoever is closed lets go of all of them. */
export interface Locks {
  /** Settles as soon as this window holds the name; the answer lets go of it. */
  hold(name: string): Promise<() => void>
  /** Holds the name at once, or answers nothing while somebody else does. */
  holdIfFree(name: string): Promise<(() => void) | undefined>
}

const nobodyElse: Locks = {
  hold: async () => () => {},
  holdIfFree: async () => () => {},
}

const locksOf = (manager: LockManager): Locks => {
  const request = (name: string, ifAvailable: boolean) =>
    new Promise<(() => void) | undefined>((resolve, reject) => {
      const held = (lock: Lock | null) =>
        lock ? new Promise<void>((letGo) => resolve(letGo)) : resolve(undefined)
      manager.request(name, { ifAvailable }, held).catch(reject)
    })
  return {
    hold: (name) => request(name, false) as Promise<() => void>,
    holdIfFree: (name) => request(name, true),
  }
}

/** Without a secure connection there are none: every name is free. */
const manager = globalThis.navigator?.locks as LockManager | undefined
export const locks = manager ? locksOf(manager) : nobodyElse
export const hasLocks = manager !== undefined
