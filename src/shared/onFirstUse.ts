/** Something heavy that is fetched when the first component needs it. A failed fetch is tried again by the next one. */
export function onFirstUse<Value>(load: () => Promise<Value>) {
  let value: Value | undefined
  let isAsked = false
  const listeners = new Set<() => void>()

  const fetch = async () => {
    try {
      value = await load()
      for (const listener of listeners) listener()
    } catch {
      isAsked = false
    }
  }

  return {
    snapshot: () => value,
    subscribe(listener: () => void) {
      listeners.add(listener)
      if (!isAsked) {
        isAsked = true
        void fetch()
      }
      return () => {
        listeners.delete(listener)
      }
    },
  }
}
