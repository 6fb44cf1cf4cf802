import { existsSync } from 'node:fs'
import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import { relative } from 'node:path'
import { fileURLToPath } from 'node:url'
import { serveStatic } from '@hono/node-server/serve-static'
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response'
import type { MiddlewareHandler } from 'hono'
import type { ViteDevServer } from 'vite'

const project = fileURLToPath(new URL('..', import.meta.url))

/** The app as `vite build` left it. */
export function builtSite(): MiddlewareHandler {
  const dist = fileURLToPath(new URL('../dist', import.meta.url))
  if (!existsSync(dist)) throw new Error('The app is not built yet: run "npm run build" first.')
  return serveStatic({ root: relative(process.cwd(), dist) || '.' })
}

/** The app straight from its sources, each change shown at once. */
export async function sourceSite(server: Server): Promise<{ site: MiddlewareHandler; vite: ViteDevServer }> {
  const { createServer } = await import('vite')
  const vite = await createServer({
    root: project,
    appType: 'mpa',
    server: { middlewareMode: true, ws: { server } },
  })
  const site: MiddlewareHandler<{ Bindings: Exchange }> = async (context, next) => {
    const { incoming, outgoing } = context.env
    const isServed = await new Promise<boolean>((resolve) => {
      outgoing.once('close', () => resolve(true))
      vite.middlewares(incoming, outgoing, () => resolve(false))
    })
    return isServed ? RESPONSE_ALREADY_SENT : next()
  }
  return { site: site as MiddlewareHandler, vite }
}

interface Exchange {
  incoming: IncomingMessage
  outgoing: ServerResponse
}
