import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { WebSocketServer } from 'ws'
import { notesPage } from './notesPage.ts'

/** So large that a page can't have it in one piece. */
const archiveBytes = 13 * 1024 * 1024

/** A development server on a simulated computer: it runs for real, at a port of this machine. */
export class DevServer {
  readonly #notes: string[] = []
  readonly #server = createServer((request, response) => void this.#answer(request, response))
  readonly #sockets = new WebSocketServer({ server: this.#server, path: '/live' })
  readonly #port: Promise<number>

  constructor() {
    this.#sockets.on('connection', (socket) => {
      let rings = 0
      socket.on('message', () => socket.send(`rang ${++rings}`))
    })
    this.#port = new Promise((resolve, reject) => {
      this.#server.once('error', reject)
      this.#server.listen(0, '127.0.0.1', () => resolve((this.#server.address() as AddressInfo).port))
    })
    // It lives as long as the sandbox does.
    this.#server.unref()
  }

  /** Where it really listens. */
  get port() {
    return this.#port
  }

  async #answer(request: IncomingMessage, response: ServerResponse) {
    const { pathname } = new URL(request.url ?? '/', 'http://localhost')
    if (request.method === 'POST' && pathname === '/notes') {
      const parts: Buffer[] = []
      for await (const part of request) parts.push(part)
      this.#notes.push(new URLSearchParams(Buffer.concat(parts).toString()).get('note') ?? '')
      response.writeHead(303, { location: `http://${request.headers.host}/` }).end()
    } else if (pathname === '/archive') {
      response.writeHead(200, { 'content-type': 'text/plain' }).end('notes\n'.repeat(archiveBytes / 6))
    } else if (pathname === '/') {
      const visits = Number(/(?:^|; )visits=(\d+)/.exec(request.headers.cookie ?? '')?.[1] ?? 0) + 1
      response
        .writeHead(200, { 'content-type': 'text/html', 'set-cookie': [`visits=${visits}; Path=/`] })
        .end(notesPage(this.#notes, visits))
    } else response.writeHead(404, { 'content-type': 'text/plain' }).end('not found')
  }
}
