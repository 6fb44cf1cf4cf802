const mostPagesTried = 12

interface Discussion {
  snapshot: () => { rows: readonly { id: string }[]; more: boolean; error: string }
  readOlder: () => Promise<unknown>
}

/**
 * Reads a discussion back to an entry that somebody wants to see, and answers whether it is there now. Of several that
 * are looked for only the last one counts.
 */
export function entryFinder({ readOlder, snapshot }: Discussion) {
  let asked = 0
  return async (id: string): Promise<boolean> => {
    const number = ++asked
    const isThere = () => snapshot().rows.some((entry) => entry.id === id)
    for (let tried = 0; !isThere() && snapshot().more && tried < mostPagesTried; tried++) {
      await readOlder()
      if (number !== asked || snapshot().error) return false
    }
    return isThere()
  }
}
