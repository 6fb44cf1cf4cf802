/*
 * Checks when ContentFiles.forPeople keeps the id of a file, when it refuses, and what it
 * remembers between calls. A fake fetch plays the relay, so each test decides what a look at the
 * file brings back.
 */
import { readFileSync } from 'node:fs'
import { beforeEach, expect, test, vi } from 'vitest'
import { ContentFiles } from './ContentFiles.ts'

const base = 'https://relay.example.org'
const ctl = { httpAuth: () => ({ base, token: 't' }) }
const film = readFileSync('src/files/place/samples/sunset.mp4')
const relay = vi.fn<(url: string, init: RequestInit) => Promise<Response>>()

// The reset also drops replies still queued with the Once variants, so none is left over for the
// next test.
beforeEach(() => {
  vi.stubGlobal('fetch', relay.mockReset())
})

const filesAsking = (mayTellPlace: () => Promise<boolean>) =>
  new ContentFiles(ctl as never, undefined, { origin: '', text: '' }, mayTellPlace)

test('a film that tells its place is passed on as it is, once the user wants that', async () => {
  relay.mockImplementation(async (url, { headers }) => {
    // The first request gets a ticket address; those after it ask for ranges. The end of a range
    // is inclusive and that of subarray isn't, hence the 1: bytes=0-99 gives 100 bytes.
    if (url.endsWith('/url')) return Response.json({ url: '/ticket' })
    const [, from, to] = /bytes=(\d+)-(\d+)/.exec(new Headers(headers).get('range')!)!
    return new Response(film.subarray(Number(from), Number(to) + 1), { status: 206 })
  })
  const mayTellPlace = vi.fn(async () => false)
  const files = filesAsking(mayTellPlace)
  await expect(files.forPeople('f1', '日落.mp4')).rejects.toThrow('视频带有拍摄地点，没有转发')
  mayTellPlace.mockResolvedValue(true)
  expect(await files.forPeople('f1', '日落.mp4')).toBe('f1')
  expect(await files.forPeople('f1', '日落.mp4')).toBe('f1')
  // The refusal stored no id, so the second call asked again. The third found the id of the second
  // and asked nobody.
  expect(mayTellPlace).toHaveBeenCalledTimes(2)
})

test('a photo that the line or the relay kept from being looked at isn’t passed on with its place', async () => {
  const files = filesAsking(async () => true)
  relay.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  await expect(files.forPeople('f2', '日落.jpg')).rejects.toThrow('网络错误')
  relay.mockResolvedValueOnce(
    new Response('<!doctype html><h1>Wi-Fi</h1>', {
      headers: { 'content-type': 'text/html; charset=utf-8' },
    }),
  )
  await expect(files.forPeople('f2', '日落.jpg')).rejects.toThrow('网络错误')
  // Each of these may pass, so forPeople throws and stores nothing, and the same file can be tried
  // again. The 404 below doesn't pass: the id comes back unchanged.
  for (const status of [503, 401, 429]) {
    relay.mockResolvedValueOnce(new Response(null, { status }))
    await expect(files.forPeople('f2', '日落.jpg')).rejects.toThrow(`下载失败(HTTP ${status})`)
  }
  relay.mockResolvedValueOnce(new Response(null, { status: 404 }))
  expect(await files.forPeople('f2', '日落.jpg')).toBe('f2')
})

test('an assistant’s HTML report is passed on, also where the relay sends whole files only', async () => {
  relay.mockImplementation(async (url) =>
    url.endsWith('/url')
      ? Response.json({ url: '/ticket' })
      : new Response('<!doctype html><h1>周报</h1>', { headers: { 'content-type': 'text/html' } }),
  )
  // The name alone decides here: .html returns the id before the relay is asked, and the refusing
  // callback isn't reached.
  expect(await filesAsking(async () => false).forPeople('f3', '周报.html')).toBe('f3')
})
