/*
 * Joins the figures store of a controller to a React component. One effect starts a read while
 * figures are wanted, a second counts up a number on each return so that the first runs again, and
 * the store's snapshot goes back to the caller with a freshness flag and a manual refresh.
 */
import { useContext, useEffect, useState } from 'react'
import { accountRelayKey } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { isRelaysToday } from '#shared/models/usage.ts'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import { useToday } from '#ui/useToday.ts'
import { onReturn } from '../onReturn.ts'
import { usageFiguresFor } from './UsageFigures.ts'

/**
 * What the account has spent, read anew each time the caller's pane is shown, at each return to it, at midnight, and when
 * the balance has changed.
 */
export function useUsageFigures(ctl: MultiNodeController, { daily = false, paused = false } = {}) {
  const figures = useController(ctl, usageFiguresFor)
  const scope = useController(ctl, accountRelayKey)
  const balance = useController(ctl, ({ balance }) => balance)
  const isShown = useContext(PaneActiveContext)
  const today = useToday()
  const [refreshes, setRefreshes] = useState(0)
  const refresh = () => setRefreshes((count) => count + 1)
  const isWanted = isShown && !paused
  // The body uses neither scope, refreshes, today nor balance: they are dependencies so that a
  // change in one of them starts a new read. What read returns becomes the effect's cleanup.
  useEffect(() => {
    if (isWanted) return figures.read(daily)
  }, [figures, scope, isWanted, daily, refreshes, today, balance])
  useEffect(() => {
    if (isWanted) return onReturn(() => setRefreshes((count) => count + 1))
  }, [isWanted])
  const view = useStore(figures)
  useRetries(!paused && view.status === 'error', refresh)
  // Figures read before midnight fall below the new today, so they stop counting as today's even
  // before the next read has answered.
  return { ...view, isOfToday: view.readAt >= today && isRelaysToday(view.readAt), refresh }
}
