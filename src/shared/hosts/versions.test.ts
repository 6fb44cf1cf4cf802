/*
 * Checks the comparison of versions and the two ways in which a computer shows that it has a
 * method: a version above a gate, or a flag in what it announces.
 */
import { describe, expect, test } from 'vitest'
import {
  hostSupportsCallBriefing,
  hostSupportsMediaPreview,
  hostSupportsSessionRename,
  hostSupportsSessionsDelta,
  isVersionNewer,
  supportsCallBriefing,
  supportsMediaPreview,
  supportsSessionsDelta,
} from './versions.ts'

// Parts are compared as numbers, so 3.0.10 is above 3.0.9, and missing parts count as 0. A suffix
// such as '-beta' doesn't lower its number, and a part without digits ranks no higher than 0.
test.each([
  ['3.0.3', '3.0.2', true],
  ['3.0.2', '3.0.2', false],
  ['3.0.10', '3.0.9', true],
  ['3.0.9', '3.0.10', false],
  ['3.0.0.1', '3.0', true],
  ['3.0', '3.0.0', false],
  ['3.0.3-beta', '3.0.2', true],
  ['3.0.beta', '3.0.0', false],
  ['+4.0', '3.9', true],
  ['', '0.0.1', false],
])('%j against %j: newer is %s', (a, b, newer) => expect(isVersionNewer(a, b)).toBe(newer))

describe('a gated method', () => {
  test.each([
    [hostSupportsCallBriefing, '3.0.2', '3.0.3'],
    [hostSupportsSessionRename, '3.0.4', '3.0.5'],
    [hostSupportsSessionsDelta, '3.0.5', '3.0.6'],
    [hostSupportsMediaPreview, '3.0.6', ' 3.0.7 '],
  ])('needs a version above the gate', (supports, gate, above) => {
    // The gate is the last version without the method, so equality isn't enough.
    expect(supports(gate)).toBe(false)
    expect(supports(above)).toBe(true)
  })

  test.each([undefined, null, 4, '', '  '])('is not there for the version %j', (version) =>
    expect(hostSupportsCallBriefing(version)).toBe(false),
  )

  test('is announced by the number 1 only', () => {
    expect(supportsSessionsDelta({ sessionsDelta: 1 })).toBe(true)
    expect(supportsCallBriefing({ sessionsDelta: 1 })).toBe(false)
    // Values that merely resemble 1 are refused, and so is an array that carries the right flag.
    for (const flag of [true, '1', 2]) expect(supportsMediaPreview({ mediaPreview: flag })).toBe(false)
    expect(supportsMediaPreview(Object.assign([], { mediaPreview: 1 }))).toBe(false)
    expect(supportsMediaPreview(null)).toBe(false)
  })
})
