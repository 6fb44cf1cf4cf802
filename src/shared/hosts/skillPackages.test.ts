/*
 * Checks that one odd package neither spoils the list nor is passed on unread: unknown values fall
 * back to known ones, and a row lacking essentials is dropped alone.
 */
import { expect, test } from 'vitest'
import { readSkillPackageList } from './skillPackages.ts'

const skill = {
  id: 'pdf',
  name: 'PDF',
  description: '',
  insertText: '/pdf ',
  available: true,
  scope: 'shared',
}
const off = { ...skill, available: false }

// The sound `skill` follows each tested row and must always come through. Here undefined means
// that the row is left out.
test.each([
  ['from a new place', { ...skill, source: 'web' }, skill],
  ['without a description', { ...skill, description: null }, skill],
  [
    'that waits for a sign-in',
    { ...off, unavailableReason: 'login' },
    { ...off, unavailableReason: 'login' },
  ],
  ['off for a new reason', { ...off, unavailableReason: 'age' }, { ...off, unavailableReason: 'disabled' }],
  ['that nobody can insert', { ...skill, insertText: 1 }, undefined],
  ['that may be on or off', { ...skill, available: 1 }, undefined],
])('a package %s is read, or left out alone', (_, row, read) =>
  expect(readSkillPackageList({ errors: ['x', 1], packages: [row, skill] })).toEqual({
    errors: ['x'],
    packages: read ? [read, skill] : [skill],
  }),
)

// A reply with errors but no `packages` isn't an empty list.
test.each([{ errors: [] }, [], null])('%j is no list', (reply) =>
  expect(readSkillPackageList(reply)).toBeUndefined(),
)
