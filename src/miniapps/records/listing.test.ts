/*
 * Checks that a row without a name is dropped while the others stay, that gaps in a readable row
 * are filled with defaults, and that a reply without a list of apps throws.
 */
import { expect, test } from 'vitest'
import { validateMiniAppDirectory } from './listing.ts'

/**
 * Both flags are the opposite of their defaults, so a default that overrode a given value would
 * show.
 */
const app = { id: 'a', name: 'A', favorite: true, available: false }

test.each([
  ['says nothing of favourites', { ...app, favorite: undefined }, { ...app, favorite: false }],
  ['doesn’t say whether it runs', { ...app, available: null }, { ...app, available: true }],
  ['has something new', { ...app, rating: 5 }, app],
  ['has no name', { ...app, name: undefined }, undefined],
])('an app that %s costs the directory itself at most', (_, row, read) =>
  expect(validateMiniAppDirectory({ apps: [row, app], nextCursor: 'n' })).toEqual({
    apps: read ? [read, app] : [app],
    nextCursor: 'n',
  }),
)

test.each([{}, { apps: null }, null])('%j is no directory', (reply) =>
  expect(() => validateMiniAppDirectory(reply)).toThrow('Invalid miniapp directory'),
)
