/*
 * Checks where the content policy lets a built page connect, depending on the build's settings.
 * The helper calls the plugin's two hooks by hand, settings first because the page's policy is
 * made from them, and reads the connect-src list out of the HTML.
 */
import { expect, test } from 'vitest'
import { contentPolicy } from './contentPolicy.ts'

/** Where the page built with these settings may fetch things. */
function reached(env: Record<string, string>) {
  const { configResolved, transformIndexHtml } = contentPolicy() as unknown as {
    configResolved(config: { env: typeof env }): void
    transformIndexHtml: { handler(html: string): string }
  }
  configResolved({ env })
  const page = transformIndexHtml.handler('<meta charset="UTF-8" />')
  return /connect-src ([^;]*)/.exec(page)![1]!.split(' ')
}

test('files of the drive may come from storage with a host of its own', () => {
  const relays = { VITE_RELAY_CN: '/cn', VITE_RELAY_INTL: 'wss://relay.example' }
  const storage = 'https://files.example/drive  https://*.files.example'
  // The first run names the relay's own origin as storage, since a real relay without storage
  // throws. What the second run adds is therefore the storage alone, without the path /drive.
  const [usual, more] = ['https://relay.example', storage].map((place) =>
    reached({ ...relays, VITE_DRIVE_STORAGE: place }),
  ) as [string[], string[]]
  expect(usual).toContain('https://relay.example')
  expect(more.filter((place) => !usual.includes(place))).toEqual([
    'https://files.example',
    'https://*.files.example',
  ])
})

test('an app for a real relay isn’t built before somebody has said where the drive’s files lie', () => {
  const relay = 'wss://relay.example'
  expect(() => reached({ VITE_RELAY_CN: relay, VITE_RELAY_INTL: relay })).toThrow('VITE_DRIVE_STORAGE')
  // Addresses that begin with a slash are no relays of another origin, so no storage is demanded.
  expect(() => reached({ VITE_RELAY_CN: '/cn', VITE_RELAY_INTL: '/intl' })).not.toThrow()
})
