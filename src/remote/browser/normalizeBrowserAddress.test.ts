/*
 * Runs normalizeBrowserAddress over a table that pairs each typed value with the address expected,
 * or with undefined for a refusal.
 */
import { expect, test } from 'vitest'
import { normalizeBrowserAddress } from './normalizeBrowserAddress.ts'

// "example.org/" has 12 characters, so the last row is 4012 long and refused before it is parsed;
// the limit is 4000.
test.each([
  ['example.org', 'https://example.org/'],
  [' HTTP://example.org/a?b#c ', 'http://example.org/a?b#c'],
  ['localhost:5173', 'http://localhost:5173/'],
  ['app.localhost/x', 'http://app.localhost/x'],
  ['192.168.1.20:8080/x', 'http://192.168.1.20:8080/x'],
  ['[::1]:3000', 'http://[::1]:3000/'],
  ['example.org:8443', 'https://example.org:8443/'],
  ['5173', undefined],
  ['1.2', undefined],
  ['0x7f.1', undefined],
  ['word', undefined],
  ['two words.org', undefined],
  ['ann:secret@example.org', undefined],
  ['https://ann@example.org', undefined],
  ['javascript:alert(1)', undefined],
  ['mailto:ann@example.org', undefined],
  ['', undefined],
  [7, undefined],
  [`example.org/${'a'.repeat(4000)}`, undefined],
])('%s leads to %s', (typed, address) => expect(normalizeBrowserAddress(typed)).toBe(address))
