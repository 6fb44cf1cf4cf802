/*
 * Fetches pages from the computer's development server on behalf of a phone. http.request checks
 * the address and headers, has Network name the real port, and sends the request there. A small
 * body comes back with the reply; a larger one is kept under a transfer id, and http.readChunk
 * hands it out until its end has been read.
 */
import { randomUUID } from 'node:crypto'
import { type IncomingMessage, request as sendRequest } from 'node:http'
import type { Computer } from '../../../computer/computer.ts'
import { type Methods, Refusal } from '../../../computer/method.ts'
import {
  anyText,
  count,
  optional,
  params,
  type Reader,
  record,
  ShapeError,
  text,
} from '../../../core/shape.ts'
import { stateOf } from '../../../core/stateOf.ts'
import { networkOf } from './Network.ts'

/** A larger body is kept and handed out in pieces. */
const wholeUpTo = 1024 * 1024
/**
 * In base64 such a piece is 8 MiB of text.
 */
const largestPiece = 6 * 1024 * 1024
/** They are about a connection that ends at the phone. */
const ownHeaders = ['accept-encoding', 'connection', 'content-length', 'host', 'transfer-encoding']

const transfersOf = stateOf((_: Computer) => new Map<string, Buffer>())

export const headerTexts: Reader<Record<string, string>> = (value, name) =>
  Object.fromEntries(
    Object.entries(record(value, name)).map(([key, one]) => [key, anyText(one, `${name}.${key}`)]),
  )

/** What only the phone's own proxy may know must not come this far. */
function expectNoGuard(...texts: (string | undefined)[]) {
  // The bare name is looked for, so both the `__tovrguard` of a URL and the cookie are caught.
  if (texts.some((text) => text?.includes('tovrguard')))
    throw new ShapeError('the guard must stay on the phone')
}

/** The site has to find itself at the address that was asked for. */
export function expectOwnAddress(address: URL, sent: Record<string, string>) {
  expectNoGuard(address.href, ...Object.values(sent))
  for (const [name, value] of Object.entries(sent))
    if (/^(origin|referer)$/i.test(name) && new URL(value).host !== address.host)
      throw new ShapeError(`${name} must be at ${address.host}, not ${value}`)
}

export const requestMethods: Methods = {
  'http.request': async (call) => {
    const request = params(call, {
      url: text,
      method: text,
      headers: headerTexts,
      bodyBase64: optional(text),
    })
    const address = new URL(request.url)
    expectOwnAddress(address, request.headers)
    const port = await networkOf(call.computer).reach(address.hostname, Number(address.port || 80))
    const reply = await new Promise<IncomingMessage>((resolve, reject) => {
      const kept = Object.entries(request.headers).filter(
        ([name]) => !ownHeaders.includes(name.toLowerCase()),
      )
      // The server is told the host that was asked for, not the port it really has. DevServer
      // builds its redirect from that header, so the redirect leads to an address the phone can
      // ask for again.
      const options = {
        port,
        host: '127.0.0.1',
        path: `${address.pathname}${address.search}`,
        method: request.method,
        headers: { ...Object.fromEntries(kept), host: address.host },
      }
      sendRequest(options, resolve)
        .on('error', reject)
        .end(Buffer.from(request.bodyBase64 ?? '', 'base64'))
    })
    const parts: Buffer[] = []
    for await (const part of reply) parts.push(part)
    const body = Buffer.concat(parts)
    // Node gives header names in lower case, so they are compared as they are. It gives set-cookie
    // as a list and not as one text, so cookies have a field of their own.
    const about = {
      status: reply.statusCode,
      statusText: reply.statusMessage,
      headers: Object.fromEntries(
        Object.entries(reply.headers).filter(([name]) => ![...ownHeaders, 'set-cookie'].includes(name)),
      ),
      setCookies: reply.headers['set-cookie'] ?? [],
    }
    // Exactly 1048576 bytes still go whole.
    if (body.length <= wholeUpTo) return { ...about, bodyBase64: body.toString('base64') }
    const xferId = randomUUID()
    transfersOf(call.computer).set(xferId, body)
    return { ...about, xferId, size: body.length }
  },

  'http.readChunk': (call) => {
    const { xferId, offset, length } = params(call, { xferId: text, offset: count, length: count })
    if (length === 0 || length > largestPiece) throw new ShapeError(`length must be 1 to ${largestPiece}`)
    const transfers = transfersOf(call.computer)
    const body = transfers.get(xferId)
    if (!body) throw new Refusal('传输已过期')
    // A piece that touches or passes the end is the last. For 13631484 bytes in pieces of 6291456,
    // those at 0 and 6291456 aren't, and the one at 12582912 is; subarray cuts it to what is left.
    // The body is then dropped, so asking again with the same id is refused.
    const done = offset + length >= body.length
    if (done) transfers.delete(xferId)
    return { dataBase64: body.subarray(offset, offset + length).toString('base64'), done }
  },
}
