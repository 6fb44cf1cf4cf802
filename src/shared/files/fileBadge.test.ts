import { expect, test } from 'vitest'
import { fileBadgeOf } from './fileBadge.ts'

// "blend" is cut to four letters; "backup" has six, over the limit of five, so gets FILE.
test.each([
  ['archive.tar.gz', 'ZIP'],
  ['合同.PDF', 'PDF'],
  ['model.blend', 'BLEN'],
  ['notes.backup', 'FILE'],
  ['Makefile', 'FILE'],
  ['.ts', 'CODE'],
])('%s wears %s', (name, label) => expect(fileBadgeOf(name).label).toBe(label))
