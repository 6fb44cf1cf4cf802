/*
 * Checks when a picture counts as long, how large it is drawn, where it is cut and what the two
 * caches keep. The size and band tests compare plain numbers. The cache tests build instances of
 * their own, and the cutter is a mock, so nothing is fetched or drawn.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { fittedSize, isLongImage, longImageSize } from './longImages.ts'
import { NaturalSizes } from './naturalSizes.ts'
import { type LongImageSlices, longImageSliceRows, SlicedImages } from './sliceLongImage.ts'

const stage = { width: 400, height: 800 }

// On this stage the screen rule asks for 1.5 × 800 / 400 = 3, so 2900 / 1000 = 2.9 passes the
// limit of 2.5 and still isn't long.
test.each([
  ['nine times as high as wide', 1000, 9000, true],
  ['not much longer than the screen', 1000, 2900, false],
  ['wide', 9000, 1000, false],
  ['without a size', 0, 900, false],
])('a picture is read by scrolling: %s', (_, width, height, long) => {
  expect(isLongImage(width, height, stage.width, stage.height)).toBe(long)
})

// Here the screen rule asks for only 0.75, so the fixed limit decides, and exactly 2.5 counts as
// long.
test('on a broad screen a picture has to be 2.5 times as high as wide', () => {
  expect([isLongImage(1000, 2400, 800, 400), isLongImage(1000, 2500, 800, 400)]).toEqual([false, true])
})

test('a long picture fills the width; even the thinnest one can be seen', () => {
  expect(longImageSize({ width: 1000, height: 9000 }, stage)).toEqual({ width: 400, height: 3600 })
  expect(longImageSize({ width: 1, height: 20_000 }, stage)).toEqual({ width: 6, height: 120_000 })
  // The scale is 400 / 20,000 = 0.02, which would leave a height of 0.02; it is raised to 1.
  expect(fittedSize({ width: 20_000, height: 1 }, stage)).toEqual({ width: 400, height: 1 })
  expect(fittedSize({ width: 100, height: 100 }, stage)).toEqual({ width: 400, height: 400 })
})

test('the bands of a long picture overlap by a row and end where it ends', () => {
  expect(longImageSliceRows(1000, 4500)).toEqual([
    { y: 0, h: 2049 },
    { y: 2048, h: 2049 },
    { y: 4096, h: 404 },
  ])
  // 2,097,152 / 10,000 gives 209 rows, raised to 256; the last band has no further row to overlap
  // with.
  expect(longImageSliceRows(10_000, 512)).toEqual([
    { y: 0, h: 257 },
    { y: 256, h: 256 },
  ])
})

test('the sizes of 32 pictures are remembered, those seen last', () => {
  const sizes = new NaturalSizes()
  const size = { width: 3, height: 4 }
  expect([sizes.record('0', size), sizes.record('0', size), sizes.record('', size)]).toEqual([
    true,
    false,
    false,
  ])
  // With '0' these make 33, one too many, so the oldest goes.
  for (let n = 1; n <= 32; n++) sizes.record(String(n), size)
  expect([sizes.read('0'), sizes.read('1')]).toEqual([undefined, size])
})

afterEach(() => vi.restoreAllMocks())

test('three cut pictures are kept; the bands of the one shown longest ago are released', async () => {
  const revoke = vi.spyOn(URL, 'revokeObjectURL').mockReturnValue()
  const slice = vi.fn(
    async (url: string): Promise<LongImageSlices | undefined> =>
      url === 'broken' ? undefined : { w: 1, h: 1, parts: [{ y: 0, h: 1, url: `${url} 1` }] },
  )
  const images = new SlicedImages(slice)
  const get = (url: string) => images.get(url, 'image/png', 1, 1)
  // The failed one takes no place, and asking for 'a' again makes 'b' the oldest when 'd' comes.
  for (const url of ['a', 'b', 'broken', 'c', 'a', 'd']) await get(url)
  expect(revoke.mock.calls).toEqual([['b 1']])
  await get('broken')
  images.clear()
  // Bands are revoked in promise callbacks, after clear() has returned.
  await vi.waitFor(() => expect(revoke.mock.calls.flat().toSorted()).toEqual(['a 1', 'b 1', 'c 1', 'd 1']))
  expect(slice.mock.calls.map(([url]) => url)).toEqual(['a', 'b', 'broken', 'c', 'd', 'broken'])
})
