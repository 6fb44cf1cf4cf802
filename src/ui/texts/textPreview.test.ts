import { expect, test } from 'vitest'
import { isLongText, textPreview } from './textPreview.ts'

test.each([
  ['640 code units', 'a'.repeat(640), true],
  ['639 code units in 9 lines', 'a'.repeat(631) + '\n'.repeat(8), false],
  ['10 short lines', 'a\n'.repeat(9), true],
])('%s: long %#', (_, text, long) => expect(isLongText(text)).toBe(long))

test.each([
  ['the first 320 code units', 'a'.repeat(700), `${'a'.repeat(320)}…`],
  ['no half emoji', `${'a'.repeat(319)}😀${'b'.repeat(400)}`, `${'a'.repeat(319)}…`],
  ['a whole emoji', `${'a'.repeat(318)}😀${'b'.repeat(400)}`, `${'a'.repeat(318)}😀…`],
  ['the first 4 lines', `1\n2\n3\n4\n5\n${'6'.repeat(700)}`, '1\n2\n3\n4…'],
])('a preview holds %s', (_, text, preview) => expect(textPreview(text)).toBe(preview))
