import { expect, test } from 'vitest'
import { isSkillPackageList } from './skillPackages.ts'

const skill = {
  id: 'pdf',
  name: 'PDF',
  description: '',
  insertText: '/pdf ',
  available: true,
  source: 'store',
  scope: 'shared',
}

test.each([
  [{ errors: ['x'], packages: [skill, { ...skill, unavailableReason: 'login' }] }, true],
  [{ errors: [], packages: [{ ...skill, unavailableReason: 'other' }] }, false],
  [{ errors: [], packages: [{ ...skill, source: 'web' }] }, false],
  [{ errors: [], packages: [{ ...skill, available: 1 }] }, false],
  [{ errors: [1], packages: [] }, false],
  [{ packages: [] }, false],
  [[], false],
])('%j: %s', (reply, expected) => expect(isSkillPackageList(reply)).toBe(expected))
