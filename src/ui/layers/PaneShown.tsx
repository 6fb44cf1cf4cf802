import { type ReactNode, useLayoutEffect, useState } from 'react'
import { PaneActiveContext } from './back.ts'
import { PaneSight, PaneSightContext } from './paneSight.ts'

/** Tells all that is inside whether it is on screen: by `PaneActiveContext`, or unseen by `PaneSightContext`. */
export function PaneShown({ value, children }: { value: boolean; children: ReactNode }) {
  const [sight] = useState(() => new PaneSight(value))
  useLayoutEffect(() => void sight.show(value), [sight, value])
  return (
    <PaneActiveContext value={value}>
      <PaneSightContext value={sight}>{children}</PaneSightContext>
    </PaneActiveContext>
  )
}
