/*
 * Checks how upgrades are routed, using real sockets on a bare HTTP server with one subject's own
 * address, `/v1/echo`. The tests share one world, so its list of faults grows from test to test.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { Clock } from '../core/clock.ts'
import { World } from '../core/world.ts'
import { services } from '../services/all.ts'
import { acceptPhones } from './sockets.ts'

const world = new World(new Clock(50), services)
const server = createServer()
const echo = { '/v1/echo': (socket: WebSocket) => void socket.on('message', (data) => socket.send(data)) }
let url: string

beforeAll(async () => {
  acceptPhones(server, world, echo, () => false)
  // Port 0 lets the system pick a free one, so the address is known only after listening has
  // begun.
  await new Promise<void>((resolve) => server.listen(0, 'localhost', resolve))
  url = `ws://localhost:${(server.address() as AddressInfo).port}`
})
afterAll(() => server.close())

test.each(['/cn', '/intl', ''])('a subject’s own socket is reached at "%s"', async (region) => {
  const socket = new WebSocket(`${url}${region}/v1/echo?token=t`)
  const heard = new Promise((resolve) => socket.on('message', (data) => resolve(String(data))))
  socket.on('open', () => socket.send('hello'))
  await expect(heard).resolves.toBe('hello')
  socket.close()
})

test('an address that nobody has is refused, and noted', async () => {
  const socket = new WebSocket(`${url}/cn/v1/nothing`)
  // The client raises a refused upgrade as an error that names the status.
  await expect(new Promise((_, reject) => socket.on('error', reject))).rejects.toThrow('404')
  // An array must match in length too, so this also demands that the echo tests above have noted
  // nothing.
  expect(world.faults.list()).toMatchObject([{ what: 'unknown address' }])
})
