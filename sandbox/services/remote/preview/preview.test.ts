/*
 * Calls the preview methods through a TestCaller and lets them reach a real DevServer, which
 * Network starts at the first permitted address. The cases cover whole and piecewise replies,
 * requests refused before they are sent, and numbered calls that come out of order.
 */
import { expect, test } from 'vitest'
import { TestCaller } from '../../../assistant/testCaller.ts'

const page = { method: 'GET', url: 'http://127.0.0.1:3000/', headers: {} }
const archive = { ...page, url: `${page.url}archive` }

test('a page is fetched for real, a large one in pieces, and nothing but the development server answers', async () => {
  const pc = new TestCaller()
  expect(await pc.begin('http.request', page).result).toMatchObject({
    status: 200,
    setCookies: ['visits=1; Path=/'],
  })
  const { xferId, size } = (await pc.begin('http.request', archive).result) as {
    xferId: string
    size: number
  }
  // The archive repeats the six bytes of 'notes\n' 2271914 times, which makes 13631484. Four bytes
  // before the end 'tes\n' is left, and since ten are asked for, the piece is cut short and marked
  // as the last.
  const last = { xferId, offset: size - 4, length: 10 }
  expect(await pc.begin('http.readChunk', last).result).toEqual({ dataBase64: btoa('tes\n'), done: true })
  await expect(pc.begin('http.request', { ...page, url: 'http://example.org/' }).result).rejects.toThrow(
    'ECONNREFUSED example.org:80',
  )
})

test.each([
  ['the guard', { ...page, url: `${page.url}?__tovrguard=1` }, 'guard'],
  ['the phone’s address', { ...page, headers: { origin: 'http://127.0.0.1:4000' } }, '127.0.0.1:3000'],
  ['an unknown field', { ...page, world: 'code' }, 'unknown field'],
])('%s isn’t let through', async (_, request, complaint) => {
  await expect(new TestCaller().begin('http.request', request).result).rejects.toThrow(complaint)
})

test('what is numbered is done in the order of the numbers', async () => {
  const pc = new TestCaller()
  const opened = pc.begin('tcp.open', { tcpId: 't', host: 'localhost', port: 3000, seq: 0 }).result
  const send = (seq: number, text: string) =>
    pc.begin('tcp.send', { tcpId: 't', dataBase64: btoa(text), seq }).result
  // 2 is sent ahead of 1. A Host line before the request line would not be answered with 200, so
  // the reply proves the order.
  await Promise.all([send(2, 'Host: a\r\n\r\n'), send(1, 'GET / HTTP/1.0\r\n'), opened])
  await expect.poll(() => pc.notices.some(({ id }) => id === '__tcp__')).toBe(true)
  expect(atob(String(pc.notices[0]!.event.dataBase64))).toMatch(/^HTTP\/1.1 200/)
})
