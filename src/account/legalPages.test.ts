/*
 * Checks that a wss address turns into https with its port kept, and that overseas becomes the
 * region other.
 */
import { expect, test } from 'vitest'
import { legalPageUrl } from './legalPages.ts'

test('legal pages lie on the relay’s own web server', () =>
  expect(legalPageUrl('wss://relay.test:6868', 'third-parties', 'overseas', 'en')).toBe(
    'https://relay.test:6868/privacy/third-parties?lang=en&login_region=other&app=1',
  ))
