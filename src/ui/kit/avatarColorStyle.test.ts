/*
 * Checks which colour pair a name gets: case and outer spaces don't matter, and light and dark
 * give the same index.
 */
import { expect, test } from 'vitest'
import { avatarPairs } from '../theme/avatarColors.ts'
import { avatarColorStyle } from './avatarColorStyle.ts'

const pairOf = (name: string, theme: 'lark' | 'dark' = 'lark') => {
  const { background } = avatarColorStyle(name, theme)
  return avatarPairs[theme === 'dark' ? 'dark' : 'light'].findIndex(([ground]) => ground === background)
}

// 0xe40c292c is the published FNV-1a value of "a".
test.each([
  ['', 0],
  ['   ', 0],
  ['a', 0xe40c292c % 14],
  [' A ', 0xe40c292c % 14],
])('%j takes pair %i', (name, pair) => {
  expect(pairOf(name)).toBe(pair)
  expect(pairOf(name, 'dark')).toBe(pair)
})

test('characters outside the basic plane count as one', () => {
  // One FNV-1a step over the whole code point; two UTF-16 halves would take two steps. `>>> 0`
  // undoes the sign that `Math.imul` may leave.
  const hash = Math.imul(2166136261 ^ 0x1f600, 16777619) >>> 0
  expect(pairOf('😀')).toBe(hash % 14)
})
