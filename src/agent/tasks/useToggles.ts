/*
 * Keeps the set of unfolded ids and gives each item its own state and switch.
 */
import { useState } from 'react'

/** Which things of a list are unfolded. */
export function useToggles(initial: () => readonly string[] = () => []) {
  const [opened, setOpened] = useState<ReadonlySet<string>>(() => new Set(initial()))
  return {
    opened,
    of: (id: string) => ({
      isOpen: opened.has(id),
      onToggle: () => {
        // Copied, because React ignores an unchanged reference and others may hold the earlier
        // set.
        const next = new Set(opened)
        if (!next.delete(id)) next.add(id)
        setOpened(next)
      },
    }),
  }
}
