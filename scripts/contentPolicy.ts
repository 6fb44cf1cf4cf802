import { createHash } from 'node:crypto'
import type { Plugin } from 'vite'
import { wsToHttpUrl } from '../src/relay/http/addresses.ts'
import { relayNodes } from '../src/relay/http/relayNodes.ts'

/** Where a phone's photo library hands out its pictures. */
const library = ['http://localhost/_tovra_media/', 'tovra-media:']

/** Where mail at Microsoft is read and sent. */
const graph = 'https://graph.microsoft.com'

/**
 * The built page runs its own scripts only and talks to the relays and their storage only, so that a script which somebody smuggles in
 * neither runs nor sends anything away. Frames without an address of their own inherit this; a frame that runs
 * foreign scripts is `public/guest.html`.
 */
const policy = (relays: readonly string[], storage: readonly string[], scripts: readonly string[]) => ({
  'default-src': ["'self'"],
  // Sound is recorded by a worklet from a blob; databases and previews are WebAssembly.
  'script-src': ["'self'", 'blob:', "'wasm-unsafe-eval'", ...scripts],
  'worker-src': ["'self'", 'blob:'],
  // Diagrams and formulas bring styles of their own.
  'style-src': ["'self'", "'unsafe-inline'"],
  'font-src': ["'self'", 'data:'],
  'img-src': ["'self'", 'data:', 'blob:', ...relays, ...storage, ...library],
  'media-src': ["'self'", 'data:', 'blob:', ...relays, ...storage, ...library],
  'connect-src': ["'self'", 'data:', 'blob:', ...relays, ...storage, ...library, graph],
  // The phone serves pages of a computer's development server at a port of its own.
  'frame-src': ["'self'", 'data:', 'blob:', ...relays, 'http://127.0.0.1:*'],
  'object-src': ["'none'"],
  'base-uri': ["'none'"],
  'form-action': ["'self'"],
})

/** Writes the policy into the head of the built page; the sources are served without one. */
export function contentPolicy(): Plugin {
  let relays: string[] = []
  let storage: string[] = []
  return {
    name: 'content-policy',
    apply: 'build',
    configResolved({ env }) {
      relays = relayNodes
        .map(({ id, ws }) => String(env[`VITE_RELAY_${id.toUpperCase()}`] || ws))
        .filter((address) => !address.startsWith('/'))
        .flatMap((address) => [new URL(address).origin, new URL(wsToHttpUrl(address)).origin])
      storage = String(env.VITE_DRIVE_STORAGE ?? '')
        .split(/\s+/)
        .filter(Boolean)
        .map((address) => new URL(address).origin)
      if (relays.length > 0 && storage.length === 0)
        throw new Error(
          'VITE_DRIVE_STORAGE is missing: files of the drive would be blocked. See docs/peers.md.',
        )
    },
    transformIndexHtml: {
      order: 'post',
      handler(html) {
        const inline = [...html.matchAll(/<script>([\s\S]*?)<\/script>/g)]
        const hashes = inline.map(
          ([, code = '']) => `'sha256-${createHash('sha256').update(code).digest('base64')}'`,
        )
        const content = Object.entries(policy(relays, storage, hashes))
          .map(([name, sources]) => [name, ...sources].join(' '))
          .join('; ')
        return html.replace(
          '<meta charset="UTF-8" />',
          (charset) => `${charset}\n    <meta http-equiv="Content-Security-Policy" content="${content}" />`,
        )
      },
    },
  }
}
