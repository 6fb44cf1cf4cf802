/*
 * Decides for each upgrade request whether it belongs to somebody else, to a subject's own socket,
 * to a phone or to nobody. Subjects' sockets are handed over without a check of the token. A
 * phone's socket goes through `greet`, which checks the token, joins the phone to the relay and
 * then passes its frames to `takeFrame`.
 */
import type { IncomingMessage, Server } from 'node:http'
import type { Duplex } from 'node:stream'
import { type RawData, type WebSocket, WebSocketServer } from 'ws'
import type { World } from '../core/world.ts'
import { takeFrame } from './frames.ts'
import { disturbanceOf, Phone } from './phone.ts'
import { hostsFrame, type RegionId, regions } from './relay.ts'

/** How long the relay needs to look a token up. Phones don't wait for it before they send. */
const lookUpMs = 15

/** What a socket of a subject's own was opened with. Who may use it is the subject's to find out. */
export interface SocketOpening {
  query: URLSearchParams
  world: World
}

export type Sockets = Record<string, (socket: WebSocket, opening: SocketOpening) => void>

/**
 * Takes the phones' sockets at /cn and /intl, and those of the subjects there and at the root. `leave` says which
 * upgrades belong to somebody else.
 */
export function acceptPhones(
  server: Server,
  world: World,
  own: Sockets,
  leave: (request: IncomingMessage) => boolean,
) {
  // With `noServer` the upgrades are routed by hand below. One message may have up to 64 MiB.
  const sockets = new WebSocketServer({ noServer: true, maxPayload: 64 << 20 })
  server.on('upgrade', (request: IncomingMessage, stream: Duplex, head: Buffer) => {
    if (leave(request)) return
    // The request carries only a path, and `URL` needs a base to parse it; the host is never used.
    const url = new URL(request.url ?? '', 'http://relay')
    const region = regions.find((id) => url.pathname.startsWith(`/${id}/`))
    // `/cn/v1/echo` becomes region `cn` and address `/v1/echo`, and `/cn/` becomes `/`. A bare
    // `/cn` lacks the second slash, so it has no region and ends in the 404.
    const address = region ? url.pathname.slice(`/${region}`.length) : url.pathname
    const take = own[address]
    const serve = (socket: WebSocket) => {
      if (take) {
        socket.on('error', () => socket.terminate())
        return take(socket, { query: url.searchParams, world })
      }
      // `region` is set here: without a `take`, `serve` is reached only when a region was found.
      greet(socket, region!, url.searchParams, world).catch((error) => {
        world.faults.note('socket', String(error))
        socket.terminate()
      })
    }
    if (take || (region && address === '/')) return sockets.handleUpgrade(request, stream, head, serve)
    world.faults.note(`socket ${url.pathname}`, 'unknown address', ownerOf(url.searchParams, world))
    stream.end('HTTP/1.1 404 Not Found\r\n\r\n')
  })
  return sockets
}

function ownerOf(query: URLSearchParams, world: World) {
  const check = world.tokens.check(query.get('token') ?? '')
  return 'account' in check ? check.account.name : undefined
}

async function greet(socket: WebSocket, region: RegionId, query: URLSearchParams, world: World) {
  let phone: Phone | undefined
  // Holds what the phone sends while its token is still being looked up; without it those frames
  // would be lost.
  const early: string[] = []
  const textOf = (data: RawData) => data.toString()
  socket.on('message', (data) => {
    if (phone) void takeFrame(textOf(data), phone, world)
    else early.push(textOf(data))
  })
  socket.on('error', () => socket.terminate())

  const token = query.get('token') ?? ''
  // The names are compared in the order in which they came, so a different order is a fault as
  // well. It is only noted, and the greeting goes on.
  const keys = [...query.keys()].join()
  if (keys !== 'token,role,device' || query.get('role') !== 'controller' || !query.get('device')) {
    const what = `the query must be token, role=controller and device, not ${keys}`
    world.faults.note('socket', what, ownerOf(query, world))
  }

  await world.clock.wait(lookUpMs)
  const check = world.tokens.check(token)
  if ('refused' in check) {
    if (!check.known) world.faults.note('socket', 'a token that was never issued')
    socket.send(JSON.stringify({ t: 'error', code: check.refused }))
    socket.close()
    return
  }
  const { account } = check
  if (world.clock.now() < disturbanceOf(account).downUntil) return socket.terminate()

  // From here on new messages skip `early`. Nothing is awaited before the loop below, so the held
  // frames are still taken up first, in their order.
  phone = new Phone(account, region, token, socket, world.clock)
  const joined = phone
  world.relay.join(joined)
  socket.on('close', () => world.relay.leave(joined))
  // Comes before the held frames, so that `ready` is queued ahead of any answer to them.
  welcome(joined)
  for (const data of early) void takeFrame(data, joined, world)
}

/**
 * An account that isn't approved gets its approval state as the type of the second frame, in place
 * of the list of computers.
 */
function welcome(phone: Phone) {
  const { approval, id } = phone.account
  phone.send({ t: 'ready', account: id })
  if (approval === 'approved') phone.send(hostsFrame(phone))
  else phone.send({ t: approval })
}
