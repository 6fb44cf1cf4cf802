/*
 * Follows a group's picture from the placing of its tiles and the choice of letters to drawing,
 * storing and clearing it. Most tests run GroupMosaics on what phone() sets up: a spy that loads
 * faces and a map of stored mosaics, both shared by every start(). A second start() therefore
 * begins with a new object on old storage, and the number of loads tells whether the stored mosaic
 * was enough. Canvas, blob URLs and image decoding are the browser's own.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { memoryKeyValue } from '#platform/keyValue.ts'
import type { LoadedFace } from '../FaceCache.ts'
import { colorAt, testFaceSource, testPicture } from '../testFaces.ts'
import { drawMosaic } from './drawMosaic.ts'
import { GroupAvatar } from './GroupAvatar.tsx'
import { GroupMosaics, type MosaicPlan } from './GroupMosaics.ts'
import { groupFacesOf, letterOf } from './groupFaces.ts'
import { mosaicMarker } from './mosaicMarker.ts'
import { mosaicTiles } from './placement.ts'

test.each([
  [1, [[0, 0, 100]]],
  [
    2,
    [
      [2, 26.5, 47],
      [51, 26.5, 47],
    ],
  ],
  [
    3,
    [
      [26.5, 2, 47],
      [2, 51, 47],
      [51, 51, 47],
    ],
  ],
  [5, 'two above three'],
  [9, 'three rows'],
])('%i faces stand %s', (count, expected) => {
  // With a size of 100 and a gap of 2, two columns leave (100 - 3 * 2) / 2 = 47 for a side. Two
  // faces make one row, whose top is (100 - 51) / 2 + 2 = 26.5.
  const tiles = mosaicTiles(count, 100, 2)
  if (Array.isArray(expected)) {
    // Rounded to halves, which keeps 26.5 exact and hides floating-point noise.
    expect(tiles.map(({ x, y, side }) => [x, y, side].map((place) => Math.round(place * 2) / 2))).toEqual(
      expected,
    )
    return
  }
  // Tiles of one row have the same y, so the distinct values split them into rows, from the top
  // down.
  const rows = [...new Set(tiles.map(({ y }) => y))].map((row) => tiles.filter(({ y }) => y === row).length)
  expect(rows).toEqual(count === 5 ? [2, 3] : [3, 3, 3])
  const middle =
    (Math.min(...tiles.map(({ x }) => x)) + Math.max(...tiles.map(({ x, side }) => x + side))) / 2
  expect(middle).toBeCloseTo(50)
})

test('a list tells who stands in the face of a group', () => {
  const row = {
    faces: ['lin', 'agent:1', 'agent:2'],
    faceProfiles: { 'agent:1': { name: '小满', avatar: '🌾' } },
  }
  const faces = groupFacesOf(
    row,
    (account) => account.toUpperCase(),
    (text) => text,
  )
  // agent:2 has no profile: it gets the general name, whose first letter is A, and no tone, so its
  // colour goes by the account.
  expect(faces).toEqual([
    { account: 'lin', name: 'LIN' },
    { account: 'agent:1', name: '小满', avatar: '🌾', tone: '小满' },
    { account: 'agent:2', name: 'AI同事' },
  ])
  expect(faces.map(letterOf)).toEqual(['L', '🌾', 'A'])
})

/**
 * The red picture is ten times as wide as it is high, so it has to be cut before it fills a tile.
 */
const urls = {
  red: URL.createObjectURL(await testPicture('red', 40, 4)),
  blue: URL.createObjectURL(await testPicture('blue')),
}
/**
 * Letter and background share one green, so a sample from the tile is green whether or not it hits
 * the letter.
 */
const colors = { ground: '#fff', gutter: '#fff', of: () => ({ background: '#0f0', color: '#0f0' }) }
/**
 * The marker is given by hand, so a test decides when the group counts as changed while its faces
 * stay the same.
 */
const plan = (marker = 'm'): MosaicPlan => ({
  conv: 'g:1',
  marker,
  faces: [
    { account: 'lin', name: 'Lin' },
    { account: 'chen', name: 'Chen' },
  ],
  colors: () => colors,
})

function phone(loadFace: (source: unknown, account: string) => Promise<LoadedFace>) {
  // These live outside start(), so they outlast a single GroupMosaics.
  const stored = new Map<string, { marker: string; blob: Blob | null }>()
  const load = vi.fn(loadFace)
  const store = memoryKeyValue()
  const start = () =>
    new GroupMosaics({
      draw: drawMosaic,
      loadFace: load,
      store,
      stored: {
        get: async (key) => stored.get(key),
        set: async (key, mosaic) => void stored.set(key, mosaic),
        delete: async (key) => void stored.delete(key),
        deleteAll: async (prefix) => {
          for (const key of stored.keys()) if (key.startsWith(prefix)) stored.delete(key)
        },
      },
    })
  return { load, start, stored, source: testFaceSource() }
}

test('a group has the pictures of its members, cut to squares, and letters for the others', async () => {
  const { load, source, start, stored } = phone(async (_, account) => ({
    url: account === 'lin' ? urls.red : null,
    known: true,
  }))
  const mosaics = start()
  // Two calls at once for the same plan share their work: two members are loaded once each, which
  // makes two loads and not four.
  await Promise.all([mosaics.prepare(source, plan()), mosaics.prepare(source, plan())])
  expect(load).toHaveBeenCalledTimes(2)
  const picture = await (await fetch(mosaics.groupAvatarFor('g:1')!)).blob()
  // At a quarter and three quarters of the width the samples fall inside the left and the right
  // tile: lin's picture, then chen's letter tile.
  expect([await colorAt(picture, 0.25), await colorAt(picture, 0.75)]).toEqual(['red', 'green'])

  // The new object finds the stored mosaic under the same marker and loads nothing; another marker
  // makes it load both members again.
  const next = start()
  await next.prepare(source, plan())
  expect(next.groupAvatarFor('g:1')).toMatch(/^blob:/)
  expect(load).toHaveBeenCalledTimes(2)
  await next.prepare(source, plan('another member'))
  expect(load).toHaveBeenCalledTimes(4)

  await next.clearGroupAvatarCollages()
  expect([next.groupAvatarFor('g:1'), stored.size]).toEqual([undefined, 0])
})

test('a face that nobody answered for is asked for again, and the group not kept until then', async () => {
  let isOnline = false
  // known tells the two kinds of null apart: true means the member has no picture, false that
  // nobody could say.
  const { source, start, stored } = phone(async (_, account) =>
    account === 'lin' || isOnline ? { url: urls.blue, known: true } : { url: null, known: false },
  )
  const mosaics = start()
  await mosaics.prepare(source, plan())
  // The mosaic is already shown with what there is, but storing it would make the missing answer
  // permanent under this marker.
  expect([mosaics.groupAvatarFor('g:1') !== undefined, stored.size]).toEqual([true, 0])
  isOnline = true
  await mosaics.prepare(source, plan())
  expect(stored.size).toBe(1)
})

test('a picture that was overtaken, or whose owner has signed out, is dropped', async () => {
  const answers: ((face: LoadedFace) => void)[] = []
  const { source, start, stored } = phone(() => new Promise((resolve) => answers.push(resolve)))
  const mosaics = start()
  const old = mosaics.prepare(source, plan('old'))
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  const newer = mosaics.prepare(source, plan('new'))
  await vi.waitFor(() => expect(answers).toHaveLength(4))
  // The first two answers belong to the old plan and stay in the list; splice(2) takes out the
  // newer two, so the newer plan finishes first.
  for (const answer of answers.splice(2)) answer({ url: urls.red, known: true })
  await newer
  const picture = mosaics.groupAvatarFor('g:1')
  for (const answer of answers.splice(0)) answer({ url: urls.blue, known: true })
  await old
  // The old plan finishes last and yet changes neither the shown picture nor the stored marker.
  expect([mosaics.groupAvatarFor('g:1'), stored.get('g:g:1')?.marker]).toEqual([picture, 'new'])

  const other = mosaics.prepare(source, plan('other'))
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  // Nobody answers a load at this point, so this can finish just because the picture in place
  // already has the marker. It also overtakes the plan still under way, whose blue faces come too
  // late.
  await mosaics.prepare(source, plan('new'))
  for (const answer of answers.splice(0)) answer({ url: urls.blue, known: true })
  await other
  expect(mosaics.groupAvatarFor('g:1')).toBe(picture)

  const late = mosaics.prepare(source, plan('late'))
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  // Clearing happens while both faces are still awaited; the late answers must bring back neither
  // the picture nor the stored entry.
  await mosaics.clearGroupAvatarCollages()
  for (const answer of answers) answer({ url: urls.blue, known: true })
  await late
  expect([mosaics.groupAvatarFor('g:1'), stored.size]).toEqual([undefined, 0])
})

test('a group in sight gets its members’ pictures once the link is back', async () => {
  const source = testFaceSource()
  let isOnline = false
  const picture = await testPicture('red')
  vi.stubGlobal('fetch', async () => {
    // fetch rejects with a TypeError when the network fails, so the stub does the same.
    if (!isOnline) throw new TypeError('offline')
    return new Response(picture, { headers: { 'content-type': 'image/png', etag: '"1"' } })
  })
  const faces = [{ account: 'nobody-yet', name: 'Nobody' }]
  const page = await render(<GroupAvatar ctl={source} conv="g:link" faces={faces} />)
  // A picture that came too early would need a moment to appear, so the check for none waits
  // first.
  await new Promise((resolve) => setTimeout(resolve, 200))
  expect(page.container.querySelector('img')).toBeNull()
  isOnline = true
  source.restoreLink()
  await vi.waitFor(() => expect(page.container.querySelector('img')).not.toBeNull())
  vi.unstubAllGlobals()
})

test('members without pictures keep their letters, and nothing is loaded for them again', async () => {
  const { load, source, start, stored } = phone(async () => ({ url: null, known: true }))
  await start().prepare(source, plan())
  // A null blob is stored on purpose: it records that there is nothing to draw for this marker,
  // which spares the next start the two loads.
  expect(stored.get('g:g:1')).toEqual({ marker: 'm', blob: null })
  const next = start()
  await next.prepare(source, plan())
  expect([next.groupAvatarFor('g:1'), load.mock.calls.length]).toEqual([undefined, 2])
})

test('whatever would change the picture changes its marker', () => {
  const faces = [{ account: 'lin', name: 'Lin' }]
  const markers = [
    mosaicMarker(faces, ['', 'dark']),
    mosaicMarker(faces, ['', 'lark']),
    mosaicMarker(faces, ['1', 'lark']),
    mosaicMarker([{ account: 'linL', name: 'in' }], ['', 'lark']),
    mosaicMarker([{ account: 'lin', name: 'Lin', avatar: '🌾' }], ['', 'lark']),
    mosaicMarker([], ['', 'lark']),
  ]
  // lin with Lin and linL with in both join to linLin; the lengths written before each text keep
  // their markers apart.
  expect(new Set(markers).size).toBe(markers.length)
  // A copied array gives the same marker, so content counts and not identity.
  expect(mosaicMarker([...faces], ['', 'dark'])).toBe(markers[0])
})
