import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import type { Server } from 'node:http'
import { relative } from 'node:path'
import { fileURLToPath } from 'node:url'
import { serveStatic } from '@hono/node-server/serve-static'
import type { MiddlewareHandler } from 'hono'
import type { ViteDevServer } from 'vite'

const inProject = (path: string) => fileURLToPath(new URL(`../${path}`, import.meta.url))

/** The app as `npm run build` left it. The names of its scripts and styles change with them, so each is read once. */
export function builtSite(): MiddlewareHandler {
  const dist = inProject('dist')
  if (!existsSync(dist)) throw new Error('The app is not built yet: run "npm run build" first.')
  const read = serveStatic({
    root: relative(process.cwd(), dist) || '.',
    // One that a browser has kept would ask for scripts that the next version no longer has.
    onFound(path, context) {
      if (path.endsWith('.html')) context.header('cache-control', 'no-cache')
    },
  })
  const known = new Map<string, { body: ArrayBuffer; headers: Headers }>()
  return async (context, next) => {
    const { method, path } = context.req
    if (method !== 'GET' || !/^\/assets\/[^/]+\.(js|css)$/.test(path)) return read(context, next)
    const kept = known.get(path)
    if (kept) return context.newResponse(kept.body, { headers: kept.headers })
    const found = await read(context, next)
    if (!(found instanceof Response) || found.status !== 200) return found
    const file = { body: await found.arrayBuffer(), headers: found.headers }
    known.set(path, file)
    return context.newResponse(file.body, { headers: file.headers })
  }
}

/** Serves the app's modules straight from their sources; each change shows at once. */
export async function watchSources(server: Server) {
  const { createServer } = await import('vite')
  return createServer({
    root: inProject('.'),
    appType: 'custom',
    server: { middlewareMode: true, cors: false, ws: { server } },
  })
}

/** The pages whose modules `watchSources` serves: "/", "/kit", and those inside the sources, "/src/media/gallery/". */
export const sourcePages =
  (vite: ViteDevServer): MiddlewareHandler =>
  async (context, next) => {
    const { path } = context.req
    const name = path === '/' ? 'index' : /^\/([a-z]+|src\/[\w/]+\/)$/.exec(path)?.[1]
    const file = inProject(`${name?.replace(/\/$/, '/index')}.html`)
    if (!name || !existsSync(file)) return next()
    return context.html(await vite.transformIndexHtml(path, await readFile(file, 'utf8')))
  }

/**
 * Changes what is put into the app's pages before they leave, by what their address or, for all of them, the
 * command line asks for.
 */
export const changedPages =
  (
    name: string,
    everywhere: string | undefined,
    change: (page: string, wanted: string) => string,
  ): MiddlewareHandler =>
  async (context, next) => {
    const wanted = context.req.query(name) ?? everywhere
    await next()
    if (!wanted || !context.res.headers.get('content-type')?.startsWith('text/html')) return
    if (context.req.path.startsWith('/sandbox')) return
    // That of the page as it was: a browser would read no further.
    context.res.headers.delete('content-length')
    context.res = context.html(change(await context.res.text(), wanted))
  }

/** Offers tabs that the app ships without: on all pages, or on those opened with "?tabs=claude+chat". */
export const moreTabs = (everywhere?: string) =>
  changedPages('tabs', everywhere, (page, tabs) =>
    page.replace('<html', () => `<html data-tabs="${tabs.replace(/[^a-z]+/g, ' ')}"`),
  )
