import { expect, test } from 'vitest'
import { PreviewConnections } from './PreviewConnections.ts'
import { withGuard, withoutGuard } from './previewGuard.ts'
import {
  previewCookieHeader,
  rewritePreviewLocation,
  rewritePreviewRequestHeaders,
  storePreviewCookies,
} from './previewHeaders.ts'
import { mapToOrigin, parsePreviewTarget } from './previewTarget.ts'
import { previewChunkBytes, readTransferChunks } from './readTransferChunks.ts'

test.each([
  [' 05173 ', ['http://127.0.0.1:5173', 'ws://127.0.0.1:5173', '5173', 5173, '/']],
  [
    '192.168.1.5:8080/app?x=1#top',
    ['http://192.168.1.5:8080', 'ws://192.168.1.5:8080', '192.168.1.5:8080/app?x=1', 0, '/app?x=1#top'],
  ],
  ['https://me:secret@10.0.0.2:443/', ['https://10.0.0.2', 'wss://10.0.0.2', '10.0.0.2', 0, '/']],
  ['0', undefined],
  ['70000', undefined],
  ['51733333', undefined],
  ['ftp://10.0.0.2', undefined],
  ['http://', undefined],
  [' ', undefined],
])('%j is the target %o', (text, expected) => {
  const target = parsePreviewTarget(text)
  const { httpOrigin, wsOrigin, label, mirrorPort, initialPath } = target ?? {}
  expect(target && [httpOrigin, wsOrigin, label, mirrorPort, initialPath]).toEqual(expected)
})

test.each([
  ['/', '/?__tovrguard=a%26b'],
  ['/app?x=a%20b#top', '/app?x=a%20b&__tovrguard=a%26b#top'],
  ['/app?__tovrguard=old&x=1', '/app?x=1&__tovrguard=a%26b'],
])('the guard goes into %s, and comes out again', (path, guarded) => {
  expect(withGuard(path, 'a&b')).toBe(guarded)
  expect(withoutGuard(guarded)).toBe(withoutGuard(path))
})

const site = { httpOrigin: 'http://127.0.0.1:80' }
const proxy = 'http://127.0.0.1:4000'

test('a site finds itself at its own address', () => {
  const headers = {
    origin: proxy,
    REFERER: `${proxy}/a?b=1&__tovrguard=g`,
    Cookie: 'tovrguard=g; x=1',
    accept: '*/*',
  }
  expect(rewritePreviewRequestHeaders(headers, site, 'sid=1')).toEqual({
    origin: site.httpOrigin,
    REFERER: `${site.httpOrigin}/a?b=1`,
    accept: '*/*',
    Cookie: 'sid=1',
  })
  expect(rewritePreviewRequestHeaders({ referer: 'about' }, site)).toEqual({})
  expect(mapToOrigin(`${proxy}//elsewhere.example/x`, site.httpOrigin)).toBe(
    `${site.httpOrigin}//elsewhere.example/x`,
  )
})

test.each([
  ['/next?a=1#b', `${proxy}/next?a=1#b`],
  ['http://127.0.0.1/next', `${proxy}/next`],
  ['next', `${proxy}/deep/next`],
  ['https://127.0.0.1/next', undefined],
  ['http://elsewhere.example/', undefined],
])('a redirect to %s leads to %s', (location, expected) => {
  const headers = rewritePreviewLocation({ Location: location, a: 'b' }, site, `${proxy}/deep/page`)
  expect(headers).toEqual({ a: 'b', ...(expected && { Location: expected }) })
})

test('cookies are kept until the site deletes them', () => {
  const jar = new Map([['old', '1']])
  const now = Date.parse('2026-01-02')
  const lines = [
    ' sid = a=b; Path=/; Max-Age=01',
    'gone=1; Max-Age=0',
    'old=; expires=Thu, 01 Jan 2026 00:00:00 GMT',
    'new=2; Expires=Sat, 03 Jan 2026 00:00:00 GMT',
    'tovrguard=g',
    '=nameless',
    'flag; Secure=1',
  ]
  storePreviewCookies(jar, lines, now)
  expect(previewCookieHeader(jar)).toBe('sid= a=b; new=2')
  expect(previewCookieHeader(new Map())).toBeUndefined()
})

const body = Buffer.alloc(13 * 1024 * 1024, 'abc')
const computer = (pieceOf: (offset: number, length: number) => Buffer, done = false) => ({
  lengths: [] as number[],
  async command(_: string, params: object = {}) {
    const { offset, length } = params as { offset: number; length: number }
    this.lengths.push(length)
    return { dataBase64: pieceOf(offset, length).toString('base64'), done }
  },
})

test('a large body comes in pieces, and one with a hole fails', async () => {
  const whole = computer((offset, length) => body.subarray(offset, offset + length))
  const read = await readTransferChunks(whole, 'x', body.length)
  expect(Buffer.from(read, 'base64').equals(body)).toBe(true)
  expect(whole.lengths).toEqual([previewChunkBytes, previewChunkBytes, 1024 * 1024])

  const short = computer((offset, length) => body.subarray(offset, offset + length - 1))
  await expect(readTransferChunks(short, 'x', body.length)).rejects.toThrow('下载不完整')
  const ended = computer(() => body.subarray(0, 5), true)
  expect(Buffer.from(await readTransferChunks(ended, 'x', body.length), 'base64')).toHaveLength(5)
})

test('what a connection asks for keeps its order, and ends with it', async () => {
  const connections = new PreviewConnections()
  const asked: string[] = []
  const ask =
    (name: string, ms = 0) =>
    async () => {
      await new Promise((resolve) => setTimeout(resolve, ms))
      asked.push(name)
    }
  const opened = connections.open('a', ask('open', 20))
  connections.send('a', ask('first', 10))
  connections.send('a', ask('second'))
  connections.close('a', ask('close'))
  connections.send('a', ask('too late'))
  await opened
  await expect.poll(() => asked).toEqual(['open', 'first', 'second', 'close'])

  await expect(connections.open('b', () => Promise.reject(new Error('no')))).rejects.toThrow('no')
  connections.send('b', ask('nowhere'))
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(asked).toHaveLength(4)
})
