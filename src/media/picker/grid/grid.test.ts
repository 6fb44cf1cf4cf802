/*
 * Checks the picker's grid without a browser: the arithmetic of rows and columns, the speed
 * sampler, the order in which thumbnails are fetched, the waking of rows, and the names and choice
 * of albums. Time and frames are driven by hand, through a ManualClock and a queue of callbacks,
 * so each expectation holds for one exact moment. Many steps build on the state that the steps
 * before them left, so their order within a test matters.
 */
import { describe, expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import type { LibraryAlbum } from '#platform/plugins/mediaLibrary.ts'
import { type AlbumWords, albumTitle, localizeAlbumSubtitle, visibleAlbums } from './albums.ts'
import { GridRows } from './GridRows.ts'
import { gridMetrics, keptTop, rowRange } from './gridMath.ts'
import { ScrollSpeedSampler } from './ScrollSpeedSampler.ts'
import { Thumbnails } from './Thumbnails.ts'

describe('the rows of a grid', () => {
  // At 390 px three gaps of 2 leave 384 for 4 cells of 96; at 720 five gaps leave 710 for 6. NaN
  // counts as no width, and the cell stops at 0 instead of going negative.
  test.each([
    [390, 4, 96],
    [700, 4, 173.5],
    [720, 6, 118.33],
    [Number.NaN, 4, 0],
  ])('%d px wide: %d columns of %d px', (width, cols, cell) => {
    const metrics = gridMetrics(width)
    expect(metrics.cols).toBe(cols)
    expect(metrics.cell).toBeCloseTo(cell, 1)
  })

  test('exist near the screen only', () => {
    // The page has moved 1000 px into the rows, which is row 10 at 100 px each, and 500 px more
    // end at row 15. One screen of overscan widens that to 500 to 2000 px, rows 5 to 20.
    const place = { top: 1052, height: 500, above: 52 }
    expect(rowRange(place, 0, 100, 1000)).toEqual({ first: 10, last: 15 })
    expect(rowRange(place, 1, 100, 1000)).toEqual({ first: 5, last: 20 })
    expect(rowRange({ ...place, top: 0 }, 1, 100, 7)).toEqual({ first: 0, last: 7 })
    // Without a row height there is nothing to divide by, so the span is empty.
    expect(rowRange(place, 1, 0, 7)).toEqual({ first: 0, last: 0 })
  })

  test('stay where they are when photos come above them, or the screen is turned', () => {
    const [upright, lying] = [gridMetrics(390), gridMetrics(844)]
    // Row 10, scrolled 30 px into it; its first item has index 40.
    const top = 52 + 10 * upright.rowH + 30
    // Four new items push index 40 to 44, which is row 11 of four columns. Three push it only to
    // 43, still row 10, so nothing moves.
    expect(keptTop({ top, above: 52 }, upright, upright, 4)).toBeCloseTo(top + upright.rowH)
    expect(keptTop({ top, above: 52 }, upright, upright, 3)).toBeCloseTo(top)
    // The 41st photo stands in the seventh row of six.
    expect(Math.floor((keptTop({ top, above: 52 }, upright, lying) - 52) / lying.rowH)).toBe(6)
    // Above the first row there is nothing to keep in place, so the position comes back as it was.
    expect(keptTop({ top: 40, above: 52 }, upright, upright, 4)).toBe(40)
  })
})

test('a list flies, settles, and begins anew', () => {
  const speed = new ScrollSpeedSampler()
  expect(speed.sample(0, 0, 800)).toMatchObject({ speed: 0, fast: false, settling: false })
  expect(speed.sample(80, 16, 800)).toMatchObject({ speed: 6.25, fast: true })
  // Only 4 ms after the last sample, so the speed from before is repeated.
  expect(speed.sample(90, 20, 800)).toMatchObject({ speed: 6.25, fast: true, settling: false })
  // Measured from the sample at 16 ms, not the skipped one: 8 px in 16 ms is 0.625 screens per
  // second, below 1.
  expect(speed.sample(88, 32, 800)).toMatchObject({ fast: false, settling: true })
  speed.reset()
  // Without the reset this jump would count as flying.
  expect(speed.sample(9000, 40, 800)).toMatchObject({ fast: false, settling: false })
})

describe('thumbnails', () => {
  /** Five rows with a picture each, the first two of them on screen. */
  function grid() {
    const clock = new ManualClock()
    const thumbs = new Thumbnails(clock)
    const shown: string[] = []
    const add = (row: number) => thumbs.add({ row, id: `p${row}`, show: () => shown.push(`p${row}`) })
    thumbs.look({ first: 0, last: 2 }, false)
    return { clock, thumbs, shown, add }
  }

  test('on screen come first, the others once those are there', async () => {
    const { clock, thumbs, shown, add } = grid()
    // Added out of order: within the screen and around it, cells are served in the order they were
    // added.
    for (const row of [4, 3, 1, 0]) add(row)
    await clock.advance(16)
    expect(shown).toEqual(['p1', 'p0'])
    thumbs.finish('p0', true)
    await clock.advance(16)
    expect(shown).toHaveLength(2)
    // A failure counts as done too, so it ends the hold and lets the others through.
    thumbs.finish('p1', false)
    await clock.advance(16)
    expect(shown).toEqual(['p1', 'p0', 'p4', 'p3'])
  })

  test('around the screen don’t wait for ever for one that never comes', async () => {
    const { clock, thumbs, shown, add } = grid()
    // A cell without an id is on screen but can't be done, so only the time limit of 1200 ms ends
    // the hold.
    thumbs.add({ row: 0, show: () => shown.push('nothing') })
    add(3)
    await clock.advance(1199)
    expect(shown).toEqual([])
    // One millisecond ends the hold, and the offer follows in a frame of its own, 16 ms later.
    await clock.advance(1 + 16)
    expect(shown).toEqual(['p3'])
  })

  test('aren’t fetched while the grid flies past, unless they were there', async () => {
    const { clock, thumbs, shown, add } = grid()
    add(0)
    await clock.advance(16)
    thumbs.finish('p0', true)
    thumbs.look({ first: 3, last: 5 }, true)
    // p0 is loaded already and shows at once, even in flight; 3 and 4 have to wait.
    for (const row of [3, 4, 0]) add(row)
    await clock.advance(500)
    expect(shown).toEqual(['p0', 'p0'])
    // Landing starts a new hold, so row 4, on screen, is served and row 3 beside it is not.
    thumbs.look({ first: 4, last: 5 }, false)
    await clock.advance(16)
    expect(shown).toEqual(['p0', 'p0', 'p4'])
  })

  test('that broke can be tried again', () => {
    const { thumbs } = grid()
    thumbs.finish('a', false)
    expect([thumbs.isBroken('a'), thumbs.retriesOf('a')]).toEqual([true, 0])
    thumbs.retry('a')
    expect([thumbs.isBroken('a'), thumbs.retriesOf('a')]).toEqual([false, 1])
  })
})

test('a row comes with each frame, on screen first, and while the grid flies past only with its pictures', () => {
  // Stands in for the browser's frames: each callback waits here until afterFrames runs it or its
  // answer takes it out.
  const frames: (() => void)[] = []
  const grid = new GridRows((run) => {
    frames.push(run)
    return () => void frames.splice(frames.indexOf(run), 1)
  })
  const afterFrames = (count: number) => {
    for (let frame = 0; frame < count; frame++) frames.shift()?.()
    return grid.snapshot()
  }

  grid.lay({ first: 0, last: 4 }, { first: 0, last: 2 })
  expect(grid.snapshot()).toEqual([0, 1])
  expect(afterFrames(1)).toEqual([0, 1, 2])
  grid.hasPictures = (row) => row === 21
  grid.look({ first: 18, last: 24 }, { first: 20, last: 22 }, true)
  // Of the rows on screen only 21 has pictures, so even nine frames bring no other while flying.
  expect(afterFrames(9)).toEqual([0, 1, 2, 21])
  grid.look({ first: 18, last: 24 }, { first: 20, last: 22 }, false)
  expect(afterFrames(1)).toEqual([0, 1, 2, 20, 21])
  // The rows that lie outside the new span are gone by now.
  expect(afterFrames(9)).toEqual([18, 19, 20, 21, 22, 23])
  expect(frames).toEqual([])
})

describe('albums', () => {
  const album = (kind: string, more: Partial<LibraryAlbum> = {}): LibraryAlbum => ({
    id: kind,
    kind,
    title: 'Its own name',
    count: 3,
    ...more,
  })
  const words = (locale: 'zh' | 'en', platform: 'ios' | 'android'): AlbumWords => ({
    // The brackets show what went through the translator: "Downloads" without them comes from the
    // table of English names.
    tr: (text) => (locale === 'en' ? `[${text}]` : text),
    locale,
    platform,
  })

  test.each([
    ['all', undefined, 'mixed', words('zh', 'ios'), '最近项目'],
    ['all', undefined, 'mixed', words('zh', 'android'), '图片和视频'],
    ['all', undefined, 'video', words('en', 'android'), '[所有视频]'],
    ['folder', 'downloads', 'mixed', words('en', 'android'), 'Downloads'],
    ['folder', 'downloads', 'mixed', words('zh', 'android'), '下载'],
    ['folder', 'downloads', 'mixed', words('zh', 'ios'), 'Its own name'],
    ['folder', 'selfies', 'mixed', words('en', 'ios'), '[自拍]'],
  ] as const)('%s %s of %s', (kind, key, kinds, given, title) =>
    expect(albumTitle(album(kind, { key }), kinds, given)).toBe(title),
  )

  test('are listed where they hold something', () => {
    // The whole library stands last here and yet has to be listed first.
    const albums = [album('videos'), album('folder'), album('empty', { count: 0 }), album('all')]
    const kinds = (limited: boolean, wanted: 'image' | 'mixed') =>
      visibleAlbums(albums, wanted, limited).map(({ kind }) => kind)
    expect(kinds(false, 'mixed')).toEqual(['all', 'videos', 'folder'])
    expect(kinds(false, 'image')).toEqual(['all', 'folder'])
    expect(kinds(true, 'mixed')).toEqual(['all'])
  })

  test.each([
    ['3 个文件夹', '<3> 个文件夹'],
    ['两个文件夹:手机根目录', '<两个文件夹>:<手机根目录>'],
    ['直接放在手机存储根目录的文件', '<直接放在手机存储根目录的文件>'],
  ])('the second line "%s" is translated', (text, translated) =>
    expect(
      localizeAlbumSubtitle(text, (part) => (part.includes('{n}') ? '<{n}> 个文件夹' : `<${part}>`)),
    ).toBe(translated),
  )
})
