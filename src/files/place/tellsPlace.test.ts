/*
 * Checks that tellsPlace answers false for a file that the relay refuses, but throws when trouble
 * on the way leaves the question open. A stubbed fetch plays the relay, for the ticket as well as
 * for the file's bytes.
 */
import { expect, test, vi } from 'vitest'
import { tellsPlace } from './tellsPlace.ts'

const ctl = { httpAuth: () => ({ base: 'https://relay.example.org', token: 't' }) }

test('a file that the line kept from being looked at doesn’t count as one without a place', async () => {
  const relay = vi.fn(async () => Response.json({ error: 'unknown' }, { status: 404 }))
  vi.stubGlobal('fetch', relay)
  relay.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  await expect(tellsPlace(ctl, 'photo')).rejects.toThrow('网络错误')
  // The same file again, now with a plain 404: the earlier failure was not kept as an answer.
  expect(await tellsPlace(ctl, 'photo')).toBe(false)
})

test.each([
  ['that the relay can’t show yet', 429, 'application/json'],
  ['that the relay can’t show until the sign-in is renewed', 401, 'application/json'],
  ['behind some trouble', 500, 'application/json'],
  ['behind a hotel’s sign-in page', 200, 'text/html; charset=utf-8'],
])('nor does one %s', async (_, status, type) => {
  // Makes a new Response for each call, since a body can be read just once.
  const relay = vi.fn(async () => new Response('<h1>', { status, headers: { 'content-type': type } }))
  vi.stubGlobal('fetch', relay)
  await expect(tellsPlace(ctl, 'film')).rejects.toThrow(`视频加载失败(HTTP ${status})`)
  // Now the ticket arrives and the trouble meets the request for the bytes.
  relay.mockResolvedValueOnce(Response.json({ url: '/ticket' }))
  await expect(tellsPlace(ctl, 'film')).rejects.toThrow(/^HTTP/)
})

test('nor does one whose ticket broke off', async () => {
  const body = new ReadableStream({ start: (stream) => stream.error(new TypeError('network error')) })
  vi.stubGlobal('fetch', async () => new Response(body))
  await expect(tellsPlace(ctl, 'film')).rejects.toThrow('网络错误')
})
