/*
 * Gives a browser page the shell of a phone. A script tag goes to the top of the head of HTML
 * pages and loads page.js, which Vite bundles on the first request and which then stays in memory.
 * The worker and the SQL WebAssembly file are read from disk for each request, and faults that are
 * posted go to world.faults.
 */
import { readFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import { Hono } from 'hono'
import { object, oneOf, text } from '../core/shape.ts'
import type { World } from '../core/world.ts'
import { changedPages } from '../site.ts'

export type ShellPlatform = 'ios' | 'android'

const platform = oneOf('ios', 'android')
const beside = (name: string) => fileURLToPath(new URL(name, import.meta.url))

/**
 * Lets pages play a phone's native shell: all of them, or those that are opened with "?shell=android". The shell
 * is there before the app's first line runs.
 */
export function nativeShell(world: World, everywhere?: ShellPlatform) {
  const hono = new Hono()
  hono.use(
    changedPages('shell', everywhere, (page, wanted) => {
      const script = `<script src="/sandbox/shell/page.js" data-platform="${platform(wanted, 'shell')}"></script>`
      // Right behind the opening head tag, a script without async or defer holds up the parser, so
      // it runs before whatever the page loads further down.
      return page.replace('<head>', () => `<head>${script}`)
    }),
  )
  hono.get('/sandbox/shell/page.js', async (context) =>
    context.body(await pageScript(), 200, { 'content-type': 'text/javascript', 'cache-control': 'no-store' }),
  )
  // A service worker may by default control only addresses below its own folder, here
  // /sandbox/shell/. The header widens that to the whole site.
  hono.get('/sandbox/shell/worker.js', async (context) =>
    context.body(await readFile(beside('worker.js'), 'utf8'), 200, {
      'content-type': 'text/javascript',
      'service-worker-allowed': '/',
    }),
  )
  hono.get('/sandbox/shell/sql.wasm', async (context) =>
    context.body(
      await readFile(fileURLToPath(import.meta.resolve('sql.js/dist/sql-wasm-browser.wasm'))),
      200,
      {
        'content-type': 'application/wasm',
      },
    ),
  )
  hono.post('/sandbox/shell/faults', async (context) => {
    const { where, what } = object({ where: text, what: text })(JSON.parse(await context.req.text()), 'fault')
    world.faults.note(where, what)
    return context.json({})
  })
  return hono
}

let script: Promise<string> | undefined

function pageScript() {
  // The promise is kept rather than the text, so requests that arrive during the build share it. A
  // change to the page's sources shows only after a restart.
  script ??= bundled()
  return script
}

async function bundled() {
  // Building would otherwise declare this whole process one of production.
  process.env.NODE_ENV ??= 'development'
  const { build } = await import('vite')
  const built = await build({
    configFile: false,
    logLevel: 'warn',
    build: {
      write: false,
      minify: false,
      target: 'chrome107',
      lib: { entry: beside('page/main.ts'), formats: ['iife'], name: 'playedShell' },
    },
  })
  // A library build gives an array with one entry per format; "iife" is the only one here, and its
  // first output holds the code.
  const chunk = Array.isArray(built) && built[0]?.output[0]
  if (!chunk) throw new Error('The native shell could not be built.')
  return chunk.code
}
