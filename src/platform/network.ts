/** What the phone knows of its network. */
export interface Network {
  /** There is none at all. False may mean one that leads nowhere. */
  isDown(): boolean
  onChange(listener: () => void): () => void
}

export const network: Network = {
  isDown: () => !navigator.onLine,
  onChange(listener) {
    const ended = new AbortController()
    window.addEventListener('online', listener, { signal: ended.signal })
    window.addEventListener('offline', listener, { signal: ended.signal })
    return () => ended.abort()
  },
}
