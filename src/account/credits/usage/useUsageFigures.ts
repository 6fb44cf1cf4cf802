import { useContext, useEffect, useState } from 'react'
import { accountRelayKey } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import { usageFiguresFor } from './UsageFigures.ts'

/** What the account has spent, read anew each time the caller's pane is shown. */
export function useUsageFigures(ctl: MultiNodeController, { daily = false, paused = false } = {}) {
  const figures = useController(ctl, usageFiguresFor)
  const scope = useController(ctl, accountRelayKey)
  const isShown = useContext(PaneActiveContext)
  const [refreshes, setRefreshes] = useState(0)
  useEffect(() => {
    if (isShown && !paused) return figures.read(daily)
  }, [figures, scope, isShown, paused, daily, refreshes])
  const view = useStore(figures)
  const refresh = () => setRefreshes((count) => count + 1)
  useRetries(!paused && view.status === 'error', refresh)
  return { ...view, refresh }
}
