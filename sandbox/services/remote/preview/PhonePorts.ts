/*
 * Gives a page real ports on this machine, worked over one WebSocket. The page calls operations by
 * name; start and openWindow begin to listen, and what arrives there is kept in a map under a
 * fresh id and told to the page as an event. The page sends that id back, and the operation finds
 * the waiting response, socket or stream by it. There is one server at a time, and stop drops it
 * together with everything in the maps.
 */
import { randomUUID } from 'node:crypto'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { type AddressInfo, createServer as createTcpServer, type Server, type Socket } from 'node:net'
import { type WebSocket, WebSocketServer } from 'ws'
import type { Sockets } from '../../../relay/sockets.ts'

/** What the operations are asked with; the plug-in has seen to it that each gets its own fields. */
interface Fields {
  port: number
  reqId: string
  status: number
  statusText: string
  headers: Record<string, string>
  bodyBase64: string
  message: string
  wsId: string
  tcpId: string
  /**
   * Goes before dataBase64 whenever it is present, even when it is empty.
   */
  text?: string
  dataBase64: string
  code?: number
  reason?: string
  url: string
}

/** A page that plays a phone can't listen at a port. This does it for the page, which says what to answer. */
class PhonePorts {
  #server: Server | undefined
  /**
   * Each start makes a new one, so a cookie from an earlier start no longer passes.
   */
  #guard = ''
  readonly #requests = new Map<string, ServerResponse>()
  readonly #sockets = new Map<string, WebSocket>()
  readonly #streams = new Map<string, Socket>()
  /**
   * Has no port of its own: it finishes the handshakes that the upgrade listener in start lets
   * through.
   */
  readonly #upgrades = new WebSocketServer({ noServer: true })

  constructor(private readonly emit: (event: string, data: object) => void) {}

  /** What the page's plug-in asks for, by the names of its operations. */
  readonly operations: Record<string, (request: Fields) => unknown> = {
    start: async ({ port }) => {
      this.#guard = randomUUID()
      const server = createServer((request, response) => void this.#hear(request, response))
      server.on('upgrade', (request, stream, head) => {
        // An upgrade comes with the bare stream and no ServerResponse, so the refusal is written
        // out as HTTP text.
        if (!this.#isGuarded(request)) return stream.end('HTTP/1.1 403 Forbidden\r\n\r\n')
        this.#upgrades.handleUpgrade(request, stream, head, (socket) => this.#joined(socket, request))
      })
      return { port: await this.#listen(server, port), guard: this.#guard }
    },
    respond: ({ reqId, status, statusText, headers, bodyBase64 }) => {
      const response = this.#take(reqId)
      // Each answer brings the guard cookie, so that later requests pass without the guard in
      // their URL. It stands after the spread and so replaces a 'set-cookie' from the page.
      response?.writeHead(status, statusText, { ...headers, 'set-cookie': this.#cookie })
      response?.end(Buffer.from(bodyBase64, 'base64'))
    },
    respondError: ({ reqId, status, message }) => {
      this.#take(reqId)?.writeHead(status, { 'content-type': 'text/plain; charset=utf-8' }).end(message)
    },
    wsDeliver: ({ wsId, text, dataBase64 }) =>
      this.#sockets.get(wsId)?.send(text ?? Buffer.from(dataBase64, 'base64')),
    wsClose: ({ wsId, code, reason }) => {
      const socket = this.#sockets.get(wsId)
      // Removed before it is closed: the close listener then finds no entry and doesn't tell the
      // page of a close it asked for itself.
      this.#sockets.delete(wsId)
      // Codes such as 1005 and 1006 may not be sent in a close frame. Whatever isn't 1000 or 1011,
      // a missing code included, goes out as 1000.
      socket?.close(code === 1011 || code === 1000 ? code : 1000, reason)
    },
    tcpDeliver: ({ tcpId, dataBase64 }) => this.#streams.get(tcpId)?.write(Buffer.from(dataBase64, 'base64')),
    tcpClose: ({ tcpId }) => {
      const stream = this.#streams.get(tcpId)
      this.#streams.delete(tcpId)
      stream?.end()
    },
    /** The window of a browser whose connections all go through the phone to that place. */
    openWindow: async ({ url }) => {
      const { hostname, port, pathname, search } = new URL(url)
      const server = createTcpServer((stream) => this.#follow(stream, hostname, Number(port || 80)))
      return { url: `http://127.0.0.1:${await this.#listen(server, 0)}${pathname}${search}` }
    },
    stop: () => this.stop(),
  }

  /**
   * close() on the server only ends the listening, so open connections are cut one by one. The
   * maps are emptied in the same turn, before the close events come, so the page gets no wsclose
   * or tcpclose for them.
   */
  stop() {
    this.#server?.close()
    this.#server = undefined
    for (const response of this.#requests.values()) response.destroy()
    for (const socket of this.#sockets.values()) socket.terminate()
    for (const stream of this.#streams.values()) stream.destroy()
    for (const open of [this.#requests, this.#sockets, this.#streams]) open.clear()
  }

  /** At the wished port, or at a free one when somebody else has it. */
  async #listen(server: Server, port: number) {
    this.stop()
    this.#server = server
    const listening = (at: number) =>
      new Promise<void>((resolve, reject) => {
        server.once('error', reject)
        server.listen(at, '127.0.0.1', resolve)
      })
    // A port that can't be had rejects through 'error', and the same server tries again at 0,
    // where the system picks. Callers must therefore use the returned port, not the one they
    // wished for.
    await listening(port).catch(() => listening(0))
    return (server.address() as AddressInfo).port
  }

  /** Frames in a page of another site keep such cookies only. */
  get #cookie() {
    return `tovrguard=${this.#guard}; Path=/; HttpOnly; Secure; SameSite=None; Partitioned`
  }

  /**
   * Either place is enough: the URL, where the name has `__` before it, or the cookie that respond
   * sets.
   */
  #isGuarded({ url = '', headers }: IncomingMessage) {
    const own = `tovrguard=${this.#guard}`
    return url.includes(`__${own}`) || headers.cookie?.includes(own) === true
  }

  /**
   * Looking up also removes, so a request is answered once; a second answer gets undefined and
   * does nothing.
   */
  #take(reqId: string) {
    const response = this.#requests.get(reqId)
    this.#requests.delete(reqId)
    return response
  }

  async #hear(request: IncomingMessage, response: ServerResponse) {
    if (!this.#isGuarded(request)) return void response.writeHead(403).end()
    const reqId = randomUUID()
    // Entered before the body is read, so that stop can also end a request that is still arriving.
    this.#requests.set(reqId, response)
    const parts: Buffer[] = []
    for await (const part of request) parts.push(part)
    const { method, url, headers } = request
    const bodyBase64 = Buffer.concat(parts).toString('base64')
    this.emit('http', { reqId, url: `http://${headers.host}${url}`, method, headers, bodyBase64 })
  }

  #joined(socket: WebSocket, { url, headers }: IncomingMessage) {
    const wsId = randomUUID()
    this.#sockets.set(wsId, socket)
    const protocols = headers['sec-websocket-protocol']?.split(/, */)
    this.emit('wsopen', { wsId, url: `ws://${headers.host}${url}`, protocols })
    socket.on('message', (data, isBinary) => {
      const content = isBinary ? { dataBase64: (data as Buffer).toString('base64') } : { text: String(data) }
      this.emit('wsframe', { wsId, ...content })
    })
    socket.on('close', (code, reason) => {
      // delete is true only while the entry is there, which means that the other side closed, not
      // wsClose or stop.
      if (this.#sockets.delete(wsId)) this.emit('wsclose', { wsId, code, reason: String(reason) })
    })
  }

  #follow(stream: Socket, host: string, port: number) {
    const tcpId = randomUUID()
    this.#streams.set(tcpId, stream)
    this.emit('tcpopen', { tcpId, host, port })
    stream.on('data', (data) => this.emit('tcpdata', { tcpId, dataBase64: data.toString('base64') }))
    // Without a listener the error would be thrown and end the process. The 'close' that follows
    // tells the page.
    stream.on('error', () => stream.destroy())
    stream.on('close', () => {
      if (this.#streams.delete(tcpId)) this.emit('tcpclose', { tcpId })
    })
  }
}

/** The page's line to its ports: `{ id, name, request }` is answered with `{ id, result }`, and events come as `{ event, data }`. */
export const phonePortSockets: Sockets = {
  '/sandbox/shell/ports': (socket) => {
    const send = (message: object) => socket.send(JSON.stringify(message))
    const ports = new PhonePorts((event, data) => send({ event, data }))
    socket.on('message', async (message) => {
      const { id, name, request } = JSON.parse(String(message))
      // An unknown name gives undefined, which JSON leaves out, so the page gets `{ id }` alone.
      send({ id, result: await ports.operations[name]?.(request) })
    })
    socket.on('close', () => ports.stop())
  },
}
