/*
 * Checks SharedPhotos with a stubbed fetch and a real sample photo, so that what is handed on can
 * be searched for its place. Each start builds its own mocks: bring stands for the upload, copy
 * for the relay's own copying, and onSafe for the notice in between. The tests hold an upload open
 * to tap twice, then make the download fail in two ways.
 */
import { readFileSync } from 'node:fs'
import { afterEach, expect, test, vi } from 'vitest'
import type { Answer } from '#relay/http/askRelay.ts'
import type { DriveFile } from '../files/records.ts'
import { SharedPhotos } from './SharedPhotos.ts'

const base = 'https://relay.example.org'
const photo = { id: 'f1', name: '日落.jpg', size: 1 } as DriveFile

const pageInBetween = () =>
  new Response('<!doctype html><h1>Wi-Fi</h1>', { headers: { 'content-type': 'text/html' } })

function start(url: string) {
  const sunset = readFileSync('src/files/place/samples/sunset.jpg')
  const relay = vi.fn(async (_: string) => new Response(sunset))
  vi.stubGlobal('fetch', relay)
  // One answer serves both questions: an address for the photo, and an empty list for the group,
  // so no duplicate is found there.
  const ask = async (_: string, path: string) => ({ ok: path.endsWith('/url') ? { url } : { files: [] } })
  let end = (_: Answer) => {}
  const brought = new Promise<Answer>((resolve) => {
    end = resolve
  })
  // It stays pending until a test calls end, which keeps the first share under way during the
  // second.
  const bring = vi.fn((_: File) => brought)
  const photos = new SharedPhotos(
    { ask, ctl: { httpAuth: () => ({ base, token: 't' }) } as never },
    { bring },
  )
  const copy = vi.fn(async () => ({ ok: {} }))
  const onSafe = vi.fn()
  return { bring, copy, end, onSafe, relay, share: () => photos.share(photo, 'g:1', { copy, onSafe }) }
}

afterEach(() => vi.unstubAllGlobals())

test('whoever taps again while a photo is on its way to a group sends it once', async () => {
  const { bring, copy, end, onSafe, share } = start(`${base}/f1`)
  const answers = Promise.all([share(), share()])
  // Nothing has been awaited yet, so the photo can't have been looked at.
  expect(onSafe).not.toHaveBeenCalled()
  await vi.waitFor(() => expect(bring).toHaveBeenCalled())
  expect(onSafe).toHaveBeenCalledOnce()
  end({ ok: {} })
  expect(await answers).toEqual([{ ok: {} }, { ok: {} }])
  expect([bring.mock.calls.length, copy.mock.calls.length]).toEqual([1, 0])
  expect(await bring.mock.calls[0]![0].text()).not.toContain('GPSLatitude')
})

test('a photo that can’t be looked at is never copied with its place', async () => {
  const { bring, copy, relay, share } = start('http://elsewhere.example.org/f1')
  expect(await share()).toEqual({ error: '下载失败', status: 200 })
  for (const way of [bring, copy, relay]) expect(way).not.toHaveBeenCalled()

  const behindPage = start(`${base}/f1`)
  // The page comes with status 200, so reply.ok alone doesn't tell it from a photo.
  behindPage.relay.mockResolvedValue(pageInBetween())
  expect(await behindPage.share()).toEqual({ error: '下载失败', status: 200 })
  expect(behindPage.copy).not.toHaveBeenCalled()
})
