/*
 * Checks which addresses stand for a small app, and how often an opened address is told. The first
 * is a plain table over the parser. The second plays the App plugin with a set of listeners and a
 * fixed launch address, so that the test itself decides when events come and when a watch stops.
 */
import { expect, test, vi } from 'vitest'
import { watchAppUrlOpen } from '#platform/appLinks.ts'
import { settled } from '#platform/manualClock.ts'
import { parseMiniAppDeepLink } from './deepLinks.ts'

const app = 'https://www.example.org/miniapps/abcdefgh'

// An id has at least 8 characters, so `abcdefgh` just passes and one letter fewer fails. The whole
// address must equal the one built from domain and id, which is why even a bare `?` is refused.
test.each([
  ['an app of the product’s web site', app, { appId: 'abcdefgh' }],
  ['another site', 'https://example.org/miniapps/abcdefgh', undefined],
  ['a question', `${app}?a=1`, undefined],
  ['an empty question', `${app}?`, undefined],
  ['a port', 'https://www.example.org:8443/miniapps/abcdefgh', undefined],
  ['a user', 'https://me@www.example.org/miniapps/abcdefgh', undefined],
  ['an insecure address', app.replace('https', 'http'), undefined],
  ['too short an id', app.slice(0, -1), undefined],
  ['a page below', `${app}/abc`, undefined],
  ['no address', 'miniapps/abcdefgh', undefined],
])('%s', (_, text, link) => expect(parseMiniAppDeepLink(text, 'www.example.org')).toEqual(link))

test('the address that has started the app is told once, and every later one each time', async () => {
  const listeners = new Set<(opened: { url: string }) => void>()
  const addListener = async (_: string, listener: (opened: { url: string }) => void) => {
    listeners.add(listener)
    return { remove: async () => void listeners.delete(listener) }
  }
  const open = (url: string) => {
    for (const listener of listeners) listener({ url })
  }
  const load = async () => ({ App: { addListener, getLaunchUrl: async () => ({ url: 'first' }) } })
  const opened = vi.fn()

  // Stopped before the plugin has loaded: afterwards no listener may be left, and the launch
  // address mustn't be told.
  const stopEarly = watchAppUrlOpen(opened, load)
  stopEarly()
  await settled()
  expect([listeners.size, opened.mock.calls]).toEqual([0, []])

  const stop = watchAppUrlOpen(opened, load)
  await Promise.resolve().then(() => {})
  // The same address comes as an event and from `getLaunchUrl`, but counts once.
  open('first')
  await settled()
  stop()
  await settled()
  // A new watch finds the old launch address again and must keep quiet about it.
  watchAppUrlOpen(opened, load)
  await settled()
  expect(opened.mock.calls).toEqual([['first']])
  open('later')
  open('later')
  expect(opened.mock.calls).toEqual([['first'], ['later'], ['later']])
})
