/*
 * Runs sample values through five readers of untyped input and compares all five answers at once,
 * so a change to one reader shows beside the others.
 */
import { expect, test } from 'vitest'
import { countOf, givenCount, givenText, scalarText, textOf } from './records.ts'

// Fractions part the two count readers: `countOf(2.9)` rounds down to 2, `givenCount(2.9)` gives
// undefined. 1e300 lies beyond the safe integers, so it counts as 0.
test.each([
  ['七', { textOf: '七', givenText: '七', scalarText: '七', countOf: 0, givenCount: undefined }],
  ['', { textOf: '', givenText: '', scalarText: '', countOf: 0, givenCount: undefined }],
  [7, { textOf: '', givenText: undefined, scalarText: '7', countOf: 7, givenCount: 7 }],
  [2.9, { textOf: '', givenText: undefined, scalarText: '2.9', countOf: 2, givenCount: undefined }],
  [-3, { textOf: '', givenText: undefined, scalarText: '-3', countOf: 0, givenCount: undefined }],
  [1e300, { textOf: '', givenText: undefined, scalarText: '1e+300', countOf: 0, givenCount: undefined }],
  [{ id: 7 }, { textOf: '', givenText: undefined, scalarText: '', countOf: 0, givenCount: undefined }],
])('%j, read as texts and as counts', (value, read) =>
  expect({
    textOf: textOf(value),
    givenText: givenText(value),
    scalarText: scalarText(value),
    countOf: countOf(value),
    givenCount: givenCount(value),
  }).toEqual(read),
)
