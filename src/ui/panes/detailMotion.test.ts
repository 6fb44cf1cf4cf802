/*
 * Checks, without a browser, which way a detail column enters when one view follows another, or
 * that it stands still.
 */
import { expect, test } from 'vitest'
import { type DetailView, detailEntry } from './detailMotion.ts'

/**
 * Visible and not nested by default, as either flag alone stops the motion.
 */
const view = (selection: string | undefined, depth: number, more: Partial<DetailView> = {}): DetailView => ({
  selection,
  depth,
  visible: true,
  nested: false,
  ...more,
})

// Depth decides before selection: from a at 2 to b at 1 is backward.
test.each<[string, DetailView, DetailView, ReturnType<typeof detailEntry>]>([
  ['another selection comes from the right', view('a', 1), view('b', 1), 'forward'],
  ['so does a deeper page', view('a', 1), view('a', 2), 'forward'],
  ['the way back comes from the left', view('a', 2), view('b', 1), 'backward'],
  ['the same view stands still', view('a', 1), view('a', 1), undefined],
  ['a pane that was hidden stands still', view('a', 1, { visible: false }), view('b', 1), undefined],
  ['a nested layout moves by itself', view('a', 1, { nested: true }), view('b', 1), undefined],
])('%s', (_, last, next, entry) => expect(detailEntry(last, next)).toBe(entry))
