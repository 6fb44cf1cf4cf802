/** A browser says the same of a sound or a video that it can't fetch as of one that it can't play: this tells which. */
export async function canBeFetched(address: string): Promise<boolean> {
  const asking = new AbortController()
  try {
    return (await fetch(address, { signal: asking.signal })).ok
  } catch {
    return false
  } finally {
    asking.abort()
  }
}
