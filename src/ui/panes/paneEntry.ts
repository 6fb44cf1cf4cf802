export type PaneMotion = 'fade' | 'push' | 'pop' | 'none'

/** The class that plays each entry, and how long it stays on. */
export const paneEntries = {
  fade: { className: 'keep-just-shown', ms: 160 },
  push: { className: 'keep-just-pushed', ms: 260 },
  pop: { className: 'keep-just-returned', ms: 260 },
} as const

export interface PaneState {
  active: boolean
  motion: PaneMotion
  /** The entry that is playing. */
  entry?: keyof typeof paneEntries
}

/** A pane enters when it is shown, and again when a shown one is told to push or pop. */
export function nextPaneState(last: PaneState, active: boolean, motion: PaneMotion): PaneState {
  if (!active || motion === 'none') return { active, motion }
  const enters = !last.active || (motion !== last.motion && motion !== 'fade')
  return { active, motion, entry: enters ? motion : last.entry }
}
