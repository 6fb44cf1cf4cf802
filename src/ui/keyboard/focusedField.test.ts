/*
 * Checks with worked numbers how far a container scrolls to bring a field into a band.
 */
import { expect, test } from 'vitest'
import { scrollToField } from './focusedField.ts'

/**
 * With the margin of 8 px a field may stand between 108 and 392, so up to 284 px fit.
 */
const band = { top: 100, bottom: 400 }

test.each([
  ['a field in the band stays', { top: 108, bottom: 392 }, 0],
  ['one behind the keyboard comes up', { top: 380, bottom: 420 }, 28],
  ['one above the band comes down', { top: 90, bottom: 130 }, -18],
  ['of one that is too tall the beginning is shown', { top: 150, bottom: 500 }, 42],
])('%s', (_, field, scroll) => expect(scrollToField(field, band)).toBe(scroll))

test('a band without room moves nothing', () =>
  expect(scrollToField({ top: 0, bottom: 40 }, { top: 100, bottom: 100 })).toBe(0))
