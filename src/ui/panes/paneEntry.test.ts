/*
 * Checks `nextPaneState` as a table: the last state, the `active` and `motion` that come next, and
 * the entry that must result.
 */
import { expect, test } from 'vitest'
import { nextPaneState, type PaneMotion, type PaneState } from './paneEntry.ts'

const state = (active: boolean, motion: PaneMotion, entry?: PaneState['entry']): PaneState => ({
  active,
  motion,
  entry,
})

// The two rows that tell a shown pane to fade differ only in `last.entry`: with nothing playing
// the result is undefined, while a 'push' under way is carried over and not cut short.
test.each<[string, PaneState, [boolean, PaneMotion], PaneState['entry']]>([
  ['a pane that is shown enters', state(false, 'fade'), [true, 'fade'], 'fade'],
  ['it enters with the motion it is shown with', state(false, 'fade'), [true, 'pop'], 'pop'],
  ['a hidden pane drops its entry', state(true, 'push', 'push'), [false, 'push'], undefined],
  ['a shown pane told to push enters again', state(true, 'fade'), [true, 'push'], 'push'],
  ['a shown pane told to fade stays', state(true, 'push'), [true, 'fade'], undefined],
  ['told to fade while it enters, it ends its entry', state(true, 'push', 'push'), [true, 'fade'], 'push'],
  ['without motion nothing enters', state(false, 'none'), [true, 'none'], undefined],
])('%s', (_, last, [active, motion], entry) => {
  expect(nextPaneState(last, active, motion).entry).toBe(entry)
})
