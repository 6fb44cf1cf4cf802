import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { getRequestListener } from '@hono/node-server'
import { type Context, Hono, type MiddlewareHandler } from 'hono'
import { cors } from 'hono/cors'
import { Clock } from './clock.ts'
import { control, demo } from './control.ts'
import { controlPage } from './controlPage.ts'
import { endpoints } from './http/all.ts'
import { serve } from './http/endpoint.ts'
import { receiveMessage } from './messaging.ts'
import { regions } from './relay/relay.ts'
import { acceptPhones } from './relay/sockets.ts'
import { ShapeError } from './shape.ts'
import { builtSite, sourcePages, watchSources } from './site.ts'
import { World } from './world.ts'

export interface SandboxOptions {
  /** A free one when it is left out. */
  port?: number
  /** Which app is served beside the relay: the built one, the sources with hot reload, or none. */
  app?: 'dist' | 'dev' | 'none'
  /** How many times faster than life the relay and the computers take their time. */
  speed?: number
}

export type Sandbox = Awaited<ReturnType<typeof startSandbox>>

/** Starts a relay with a demo account and its simulated computers. */
export async function startSandbox({ port = 0, app = 'none', speed = 1 }: SandboxOptions = {}) {
  const world = new World(new Clock(speed))
  addDemoAccount(world)

  const server = createServer()
  const sockets = acceptPhones(server, world, (request) =>
    (request.headers['sec-websocket-protocol'] ?? '').startsWith('vite-'),
  )
  const vite = app === 'dev' ? await watchSources(server) : undefined
  const relay = getRequestListener(
    routes(world, vite ? sourcePages(vite) : app === 'dist' && builtSite()).fetch,
  )
  server.on('request', (request, response) => {
    const answer = () => void relay(request, response)
    if (vite && !request.url?.startsWith('/sandbox')) vite.middlewares(request, response, answer)
    else answer()
  })

  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, 'localhost', resolve)
  })

  return {
    url: `http://localhost:${(server.address() as AddressInfo).port}`,
    world,
    demo,
    /** Carries out one order of `control.ts`: `control({ action: 'online', device, online: false })`. */
    control: (order: { action: string } & Record<string, unknown>) => control(world, order),
    faults: (account?: string) => world.faults.list(account),
    async close() {
      await vite?.close()
      for (const socket of sockets.clients) socket.terminate()
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
    },
  }
}

function addDemoAccount(world: World) {
  const account = world.addAccount(demo.username, demo.password)
  account.phone = { number: '+8613800138000' }
  receiveMessage(world, account, 'chen', 'Slides are in the shared folder.')
  receiveMessage(world, account, 'lin', '周五的会改到三点，方便吗？')
}

function routes(world: World, site: MiddlewareHandler | false) {
  const hono = new Hono()
  hono.use(
    cors({
      origin: '*',
      allowHeaders: ['authorization', 'content-type', 'accept-language', 'x-tovra-hints'],
      allowMethods: ['GET', 'POST', 'PATCH', 'PUT', 'DELETE'],
    }),
  )
  hono.get('/sandbox', (context) => context.html(controlPage))
  hono.get('/sandbox/faults', (context) => context.json(world.faults.list(context.req.query('account'))))
  hono.delete('/sandbox/faults', (context) => {
    world.faults.clear(context.req.query('account'))
    return context.json({})
  })
  hono.post('/sandbox/control', async (context) => {
    try {
      return context.json((control(world, await context.req.json()) ?? {}) as object)
    } catch (error) {
      if (!(error instanceof ShapeError)) throw error
      return context.json({ error: error.message }, 400)
    }
  })

  for (const [name, endpoint] of Object.entries(endpoints)) {
    const [method = '', path = ''] = name.split(' ')
    for (const base of ['', ...regions.map((region) => `/${region}`)])
      hono.on(method, `${base}${path}`, (context) => serve(context, world, name, endpoint))
  }
  if (site) hono.use(site)
  return hono.notFound((context) => refuse(context, world))
}

function refuse(context: Context, world: World) {
  const { method, path } = context.req
  if (path !== '/favicon.ico') world.faults.note(`${method} ${path}`, 'unknown path')
  return context.json({ error: 'Not found' }, 404)
}
