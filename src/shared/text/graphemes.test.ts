/*
 * Checks that limits count code points, while a cut text and an avatar's initial end only between
 * whole characters.
 */
import { expect, test } from 'vitest'
import { countCodePoints, limitCounter } from './codePoints.ts'
import { initialOf, truncateCodePoints } from './graphemes.ts'

/**
 * Three people and two joiners make five code points: behind "a" it fits a limit of 6, and at 5 it
 * goes altogether.
 */
const family = '👨‍👩‍👧'

test('an emoji outside the basic plane counts once', () => {
  expect(countCodePoints('a😀字')).toBe(3)
  expect(limitCounter(' 😀😀 ', 1)).toEqual({ used: 2, max: 1, over: true })
  expect(limitCounter('ab', 2).over).toBe(false)
})

test.each([
  ['abc', 3, 'abc'],
  ['abcd', 3, 'abc'],
  ['😀😀', 2, '😀😀'],
  [`a${family}b`, 5, 'a'],
  [`a${family}b`, 6, `a${family}`],
  ['a🇨🇳', 2, 'a'],
  [undefined, 3, ''],
])('%j cut to %d is %j', (text, max, cut) => expect(truncateCodePoints(text, max)).toBe(cut))

test.each([
  ['  e\u0301a', 'e\u0301'],
  [`${family}家`, family],
  ['李雷', '李'],
  [' ', '?'],
  [undefined, '?'],
])('the avatar of %j shows %j', (name, initial) => expect(initialOf(name)).toBe(initial))
