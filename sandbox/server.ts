import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { getRequestListener } from '@hono/node-server'
import { Hono, type MiddlewareHandler } from 'hono'
import { cors } from 'hono/cors'
import { controlPage } from './controlPage.ts'
import { cast, type Person, passwordOf } from './core/cast.ts'
import { Clock } from './core/clock.ts'
import { refuseAddress, serve } from './core/endpoint.ts'
import { control, demo } from './core/order.ts'
import { ShapeError } from './core/shape.ts'
import { World } from './core/world.ts'
import { regions } from './relay/relay.ts'
import { acceptPhones } from './relay/sockets.ts'
import { services } from './services/all.ts'
import { nativeShell, type ShellPlatform } from './shell/serve.ts'
import { builtSite, moreTabs, sourcePages, watchSources } from './site.ts'

interface SandboxOptions {
  /** A free one when it is left out. */
  port?: number
  /** Which app is served beside the relay: the built one, the sources with hot reload, or none. */
  app?: 'dist' | 'dev' | 'none'
  /** How many times faster than life the relay and the computers take their time. */
  speed?: number
  /** The phone whose native shell every page plays; "?shell=android" asks for one on a single page. */
  shell?: ShellPlatform
  /** Tabs to offer on every page that the app ships without; "?tabs=claude+chat" asks for them on a single page. */
  tabs?: string
}

export type Sandbox = Awaited<ReturnType<typeof startSandbox>>

/** Starts a relay with the people of the cast and their simulated computers. */
export async function startSandbox({ port = 0, app = 'none', speed = 1, ...pages }: SandboxOptions = {}) {
  const world = new World(new Clock(speed), services)
  addCast(world)
  services.start(world)

  // On a busy machine a request could otherwise meet its connection just as it closes for want of work.
  const server = createServer({ keepAliveTimeout: 10 * 60_000 })
  const sockets = acceptPhones(server, world, services.sockets, (request) =>
    (request.headers['sec-websocket-protocol'] ?? '').startsWith('vite-'),
  )
  const vite = app === 'dev' ? await watchSources(server) : undefined
  const relay = getRequestListener(
    routes(world, vite ? sourcePages(vite) : app === 'dist' && builtSite(), pages).fetch,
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
    /** Carries out one order of a subject: `control({ action: 'online', device, online: false })`. */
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

function addCast(world: World) {
  for (const { username, phone, computers = [] } of cast as readonly Person[]) {
    const own = username === demo.username ? undefined : computers
    const account = world.addAccount(username, passwordOf(username), own)
    if (phone) account.phone = { number: phone }
  }
}

function routes(
  world: World,
  site: MiddlewareHandler | false,
  { shell, tabs }: Pick<SandboxOptions, 'shell' | 'tabs'>,
) {
  const hono = new Hono()
  hono.use(
    cors({
      origin: '*',
      allowHeaders: [
        'authorization',
        'content-type',
        'accept-language',
        'x-tovra-hints',
        'idempotency-key',
        'if-none-match',
        'range',
      ],
      exposeHeaders: ['etag', 'content-range'],
      allowMethods: ['GET', 'POST', 'PATCH', 'PUT', 'DELETE'],
    }),
  )
  hono.use(moreTabs(tabs))
  hono.route('/', nativeShell(world, shell))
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

  for (const name of Object.keys(services.endpoints).sort(byPlainness)) {
    const endpoint = services.endpoints[name]!
    const [method = '', path = ''] = name.split(' ')
    for (const base of ['', ...regions.map((region) => `/${region}`)])
      hono.on(method, `${base}${path}`, (context) => serve(context, world, name, endpoint))
  }
  if (site) hono.use(site)
  return hono.notFound((context) => refuseAddress(context, world))
}

/** "/rpc/notices" goes before "/rpc/:id", which would take its requests. */
const byPlainness = (one: string, other: string) =>
  one.replaceAll(':', '~') < other.replaceAll(':', '~') ? -1 : 1
