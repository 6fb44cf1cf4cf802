/*
 * Checks which devices count as phones and which hint each gets, using shortened user agents that
 * hold just the words looked for.
 */
import { expect, test } from 'vitest'
import { homeScreenHint, isPhone } from './homeScreen.ts'

const device = (userAgent: string, platform = '', touchPoints = 0) => ({ userAgent, platform, touchPoints })

// The two Macs differ in their touch points alone: 5 make a tablet, 0 a desktop. Every row is
// tried with an install offer at hand.
test.each([
  ['an iPhone', device('Mozilla (iPhone; …) Safari'), true, 'safari'],
  ['a tablet that calls itself a Mac', device('Macintosh Safari', 'MacIntel', 5), true, 'safari'],
  ['Android', device('Linux; Android 15 Chrome'), true, 'install'],
  ['a browser inside a messenger', device('iPhone MicroMessenger/8'), true, 'in-app-browser'],
  ['another one', device('Android MQQBrowser QQ/9'), true, 'in-app-browser'],
  ['a desktop', device('Macintosh Safari', 'MacIntel', 0), false, 'install'],
])('%s', (_, it, phone, hint) => {
  expect([isPhone(it), homeScreenHint(it, true)]).toEqual([phone, hint])
})

test('without an offer of the browser its menu serves', () =>
  expect(homeScreenHint(device('Android'), false)).toBe('menu'))
