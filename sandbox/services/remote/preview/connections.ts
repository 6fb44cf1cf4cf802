/*
 * Carries WebSockets and plain connections between a phone and the computer's development server.
 * The caller chooses the ids; open stores the connection under its id in a map, send and close
 * look it up there, and what the server sends goes out as `__ws__` or `__tcp__` notices. Plain
 * connections can be worked with numbered calls, whose tasks wait in the Stream until their turn
 * has come and the socket exists.
 */
import { connect, type Socket } from 'node:net'
import { WebSocket } from 'ws'
import type { Computer } from '../../../computer/computer.ts'
import { type Methods, Refusal } from '../../../computer/method.ts'
import { anyText, count, listOf, oneOf, optional, params, ShapeError, text } from '../../../core/shape.ts'
import { stateOf } from '../../../core/stateOf.ts'
import { networkOf } from './Network.ts'
import { expectOwnAddress, headerTexts } from './requests.ts'

const socketsOf = stateOf((_: Computer) => new Map<string, WebSocket>())

function found<Connection>(connections: Map<string, Connection>, id: string) {
  const connection = connections.get(id)
  if (!connection) throw new Refusal(`no connection ${id}`)
  return connection
}

export const socketMethods: Methods = {
  'ws.open': async (call) => {
    const { wsId, ...request } = params(call, {
      wsId: text,
      url: text,
      protocols: optional(listOf(text)),
      headers: headerTexts,
    })
    const address = new URL(request.url)
    if (!/^wss?:$/.test(address.protocol)) throw new ShapeError(`url must begin with ws:, not ${request.url}`)
    expectOwnAddress(address, request.headers)
    const { computer } = call
    const port = await networkOf(computer).reach(address.hostname, Number(address.port || 80))
    const socket = new WebSocket(
      `ws://127.0.0.1:${port}${address.pathname}${address.search}`,
      request.protocols ?? [],
      { headers: request.headers },
    )
    const sockets = socketsOf(computer)
    socket.on('message', (data, isBinary) => {
      const content = isBinary ? { dataBase64: (data as Buffer).toString('base64') } : { text: String(data) }
      computer.notify('__ws__', { type: 'message', wsId, ...content })
    })
    socket.on('close', (code, reason) => {
      // ws.close removes the id first, so a close that the phone asked for isn't reported back to
      // it.
      if (sockets.delete(wsId))
        computer.notify('__ws__', { type: 'close', wsId, code, reason: String(reason) })
    })
    // The call is answered when the handshake is done, and the id is stored only then. If
    // connecting fails, the call is refused, and the close event finds no id to report. The error
    // listener stays on, since a later error without one would be thrown.
    await new Promise((resolve, reject) => {
      socket.once('open', resolve)
      socket.on('error', (error) => reject(new Refusal(error.message)))
    })
    sockets.set(wsId, socket)
  },

  'ws.send': (call) => {
    const frame = params(call, { wsId: text, text: optional(anyText), dataBase64: optional(text) })
    const socket = found(socketsOf(call.computer), frame.wsId)
    socket.send(frame.text ?? Buffer.from(frame.dataBase64 ?? '', 'base64'))
  },

  'ws.close': (call) => {
    const { wsId } = params(call, { wsId: text, code: optional(count), reason: optional(anyText) })
    const socket = found(socketsOf(call.computer), wsId)
    socketsOf(call.computer).delete(wsId)
    socket.close()
  },
}

/** A plain connection. Where the phone numbers what it asks for, that is done in the order of the numbers. */
interface Stream {
  socket?: Socket
  next: number
  waiting: Map<number, (socket: Socket) => void>
}

const streamsOf = stateOf((_: Computer) => new Map<string, Stream>())

function act(stream: Stream, seq: number | undefined, task: (socket: Socket) => void) {
  // A number below next has been done, and one in waiting is still to come.
  if (seq !== undefined && (seq < stream.next || stream.waiting.has(seq)))
    throw new ShapeError(`seq ${seq} came twice`)
  stream.waiting.set(seq ?? stream.next, task)
  drain(stream)
}

function drain(stream: Stream) {
  const { socket, waiting } = stream
  // With next at 1 and only 2 waiting, nothing runs; once 1 arrives, both run in turn. Without a
  // socket the tasks stay where they are.
  for (let due = waiting.get(stream.next); due && socket; due = waiting.get(stream.next)) {
    waiting.delete(stream.next++)
    due(socket)
  }
}

export const streamMethods: Methods = {
  'tcp.open': async (call) => {
    const { tcpId, host, port, seq } = params(call, {
      tcpId: text,
      host: text,
      port: count,
      seq: optional(oneOf(0)),
    })
    const { computer } = call
    const streams = streamsOf(computer)
    // Number 0 is the open itself, so the first numbered send is 1.
    const stream: Stream = { next: seq === undefined ? 0 : 1, waiting: new Map() }
    // Stored before the port is known, so that a numbered send arriving meanwhile finds the stream
    // and can wait in it.
    streams.set(tcpId, stream)
    const reached = await networkOf(computer).reach(host, port)
    const socket = connect(reached, '127.0.0.1')
    socket.on('data', (data) =>
      computer.notify('__tcp__', { type: 'data', tcpId, dataBase64: data.toString('base64') }),
    )
    socket.on('error', () => socket.destroy())
    socket.on('close', () => {
      if (streams.delete(tcpId)) computer.notify('__tcp__', { type: 'close', tcpId })
    })
    stream.socket = socket
    // Runs what has gathered so far. The socket may still be connecting; it holds written data
    // until it is through.
    drain(stream)
  },

  'tcp.send': (call) => {
    const { tcpId, dataBase64, seq } = params(call, { tcpId: text, dataBase64: text, seq: optional(count) })
    const stream = found(streamsOf(call.computer), tcpId)
    act(stream, seq, (socket) => void socket.write(Buffer.from(dataBase64, 'base64')))
  },

  'tcp.close': (call) => {
    const { tcpId, seq } = params(call, { tcpId: text, seq: optional(count) })
    const stream = found(streamsOf(call.computer), tcpId)
    act(stream, seq, (socket) => {
      // Done when the close has its turn, not when it is asked for: a send with a lower number may
      // still arrive and must find the stream.
      streamsOf(call.computer).delete(tcpId)
      socket.end()
    })
  },
}
