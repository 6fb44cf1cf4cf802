/*
 * Hides its children by class instead of unmounting them, and plays a timed entry when they are
 * shown. A change of props goes through `nextPaneState` during render; a timer later drops the
 * entry's class.
 */
import { type ReactNode, useContext, useEffect, useRef, useState } from 'react'
import { emit } from '#shared/events.ts'
import { PaneActiveContext } from '../layers/back.ts'
import { PaneShown } from '../layers/PaneShown.tsx'
import { useSilenceAway } from '../layers/useSilenceAway.ts'
import { nextPaneState, type PaneMotion, type PaneState, paneEntries } from './paneEntry.ts'
import './keepAlivePane.css'

interface Props {
  active: boolean
  /** Sent each time the pane is shown again, not the first time. */
  onShowEventName?: 'tovra:im-shown'
  motion?: PaneMotion
  children?: ReactNode
}

/** Keeps a screen mounted while it is hidden, so that it comes back exactly as it was left. */
export function KeepAlivePane({ active, onShowEventName, motion = 'fade', children }: Props) {
  // Starting as inactive makes a pane that mounts active pass through `nextPaneState` as well.
  const [pane, setPane] = useState<PaneState>({ active: false, motion })
  if (pane.active !== active || pane.motion !== motion) setPane(nextPaneState(pane, active, motion))

  const entry = pane.entry && paneEntries[pane.entry]
  useEffect(() => {
    if (!entry) return
    // Leaves `entry` out of the state; the cleanup keeps an old timer from cutting a newer entry
    // short.
    const timer = setTimeout(() => setPane(({ active, motion }) => ({ active, motion })), entry.ms)
    return () => clearTimeout(timer)
  }, [entry])

  const element = useRef<HTMLDivElement>(null)
  // A pane inside a hidden pane doesn't count as shown, even if active itself.
  const shown = useContext(PaneActiveContext) && active
  useSilenceAway(element, shown)

  // Mounted hidden and then shown goes from none to here, with no event; only left to here sends
  // one.
  const visit = useRef<'none' | 'here' | 'left'>('none')
  useEffect(() => {
    if (active) {
      if (visit.current === 'left' && onShowEventName) emit(onShowEventName)
      visit.current = 'here'
    } else if (visit.current === 'here') {
      visit.current = 'left'
    }
  }, [active])

  const classes = ['keep-pane', motion === 'none' && 'keep-static', entry?.className, !active && 'keep-away']
  return (
    <PaneShown value={shown}>
      <div ref={element} className={classes.filter(Boolean).join(' ')}>
        {children}
      </div>
    </PaneShown>
  )
}
