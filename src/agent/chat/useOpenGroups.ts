/*
 * Keeps the ids of opened groups in component state, beside a function that flips one of them.
 */
import { useState } from 'react'
import type { OpsCollapseState } from '#agent/render/contexts.ts'

/** Which groups of operations the reader has opened. */
export function useOpenGroups(): OpsCollapseState {
  const [opened, setOpened] = useState<ReadonlySet<string>>(new Set())
  const toggle = (operationId: string) =>
    setOpened((before) => {
      // React compares by identity: changing `before` itself would draw nothing.
      const next = new Set(before)
      // `delete` returns false for an id that wasn't there, and only then is it added.
      if (!next.delete(operationId)) next.add(operationId)
      return next
    })
  return { opened, toggle }
}
