/** Lets the answers of one list's requests through only in the order in which the requests began. */
export function createResultOrderGate() {
  let begun = 0
  let newest = 0
  return {
    /** The answer tells, once the result is there, whether it is still the newest. */
    begin() {
      const mine = ++begun
      return () => {
        if (mine < newest) return false
        newest = mine
        return true
      }
    },
    /** Drops the result of every request that is under way. */
    invalidate() {
      newest = ++begun
    },
  }
}
