/*
 * Creates a BrowserViewer in an effect for each world, session and computer and returns it through
 * state, so the first render gives undefined. One effect opens the viewer and ties its events to
 * its lifetime; the other suspends or resumes it as the view goes out of sight or comes back.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { onAppActiveChange, onPageSeen } from '#platform/appLifecycle.ts'
import { monotonicClock } from '#platform/clock.ts'
import type { Computer } from '#relay/hosts/computerOf.ts'
import { useInSight } from '#ui/layers/laterPages.ts'
import { BrowserViewer } from './BrowserViewer.ts'
import { keepLooking } from './keepLooking.ts'
import type { BrowserViewerScope } from './viewerRecords.ts'

/** Looks at a conversation's browser as long as the caller is there, and only while somebody sees it. */
export function useBrowserViewer(
  { world, sessionId }: BrowserViewerScope,
  computer: Pick<Computer, 'command' | 'onBack'>,
  onClose: () => void,
) {
  const [viewer, setViewer] = useState<BrowserViewer>()
  const close = useEffectEvent(onClose)
  const isShown = useInSight()
  // Reads the latest isShown without being a dependency; otherwise each change of sight would
  // dispose of the viewer and open another.
  const resume = useEffectEvent((viewer: BrowserViewer) => isShown && viewer.resume())

  useEffect(() => {
    const viewer = new BrowserViewer({ world, sessionId }, (method, params) =>
      computer.command(method, params),
    )
    setViewer(viewer)
    void viewer.open()
    window.addEventListener('blur', viewer.suspend)
    const ends = [
      () => window.removeEventListener('blur', viewer.suspend),
      onAppActiveChange((isActive) => !isActive && viewer.suspend()),
      onPageSeen(() => resume(viewer)),
      keepLooking(viewer, monotonicClock),
      viewer.subscribe(() => viewer.snapshot().completed && close()),
      computer.onBack(viewer.computerIsBack),
      viewer.dispose,
    ]
    // Runs in the order of the list: listeners go first, dispose comes last.
    return () => {
      for (const end of ends) end()
    }
  }, [world, sessionId, computer])
  useEffect(() => {
    if (isShown) viewer?.resume()
    else viewer?.suspend()
  }, [viewer, isShown])
  return viewer
}
