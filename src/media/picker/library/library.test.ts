import { describe, expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import type { LibraryItem } from '#platform/plugins/mediaLibrary.ts'
import { accessView, readAccessOrAsk } from './access.ts'
import { type ExportPlugin, MediaExportHub } from './MediaExportHub.ts'
import { MediaLibrarySession } from './MediaLibrarySession.ts'
import { isExportUrl, mediaItemUrl, previewPixels, rangeRequest, thumbPixels } from './mediaUrls.ts'

/**
 * 22 characters are the fewest that the pattern for local addresses takes after the prefix.
 */
const base = `http://localhost/_tovra_media/${'a'.repeat(22)}`

const itemsFrom = (first: number, count: number): LibraryItem[] =>
  Array.from({ length: count }, (_, at) => ({ id: `i${first + at}`, kind: 'image' }))

/**
 * Opens a listing of 1000 items of which the first 120 came along with the opening. Index and id
 * agree, i0 to i119, so a misplaced item shows at once.
 */
function openLibrary(total = 1000, first = 120) {
  const clock = new ManualClock()
  // Answers with exactly what was asked for; the mock keeps its calls, which `askedFor` reads back
  // as pairs of offset and limit.
  const page = vi.fn(async ({ offset, limit }: { offset: number; limit: number }) => ({
    items: itemsFrom(offset, limit),
  }))
  const closeSession = vi.fn(async () => {})
  const plugin = { page, closeSession }
  const opened = { sessionId: 's', total, mediaBase: base, items: itemsFrom(0, first) }
  return { clock, page, closeSession, plugin, session: new MediaLibrarySession(plugin, opened, { clock }) }
}

const askedFor = (page: ReturnType<typeof openLibrary>['page']) =>
  page.mock.calls.map(([{ offset, limit }]) => [offset, limit])

describe('a listing', () => {
  test('is fetched where somebody looks, no part of it twice', async () => {
    const { session, page } = openLibrary()
    expect(session.ensure(0, 100)).toBe(false)
    // True means that something in the range is still on its way, even when the call itself starts
    // no request: the second call for 0 to 600 adds no page.
    expect([session.ensure(0, 600), session.ensure(0, 600), session.ensure(900, 2000)]).toEqual([
      true,
      true,
      true,
    ])
    // From 120 to 600 there are 480 items missing, which makes two pages of 240. The range up to
    // 2000 is cut at the total of 1000, which leaves 100 from 900.
    expect(askedFor(page)).toEqual([
      [120, 240],
      [360, 240],
      [900, 100],
    ])
    await settled()
    expect(session.itemAt(599)?.id).toBe('i599')
    expect(session.indexOf('i950')).toBe(950)
    expect(session.itemAt(1000)).toBeUndefined()
  })

  test('waits longer after each page that fails, and not at all after one that came', async () => {
    const { session, page, clock } = openLibrary()
    const heard = vi.fn()
    session.subscribe(heard)
    // The first page is refused and the second comes back empty. Both count as failures, since an
    // empty page inside the total would otherwise be asked for again without end.
    page.mockRejectedValueOnce(new Error('offline')).mockResolvedValueOnce({ items: [] })
    session.ensure(200, 201)
    await settled()
    expect([session.lastError, session.ensure(200, 201)]).toEqual(['offline', false])
    await clock.advance(1000)
    expect(session.ensure(200, 201)).toBe(true)
    // The first failure is over after 1000 ms, but 1999 ms after the second one the session still
    // waits, so the pause has grown.
    await clock.advance(1999)
    expect([session.lastError, session.ensure(200, 201)]).toEqual(['empty page', false])
    // Ends the pause at once; without it the next call would answer false, as the one before did.
    session.retryNow()
    expect(session.ensure(200, 201)).toBe(true)
    await settled()
    // A page that came clears the error, and another range may be fetched without any time passing
    // on the clock.
    expect([session.lastError, session.ensure(600, 601)]).toEqual([undefined, true])
    expect(heard).toHaveBeenCalledTimes(5)
  })

  test('that the phone has dropped can be read but fetches nothing more', async () => {
    const { session, page } = openLibrary()
    // The code, not the message, marks the listing as expired. What was loaded before stays
    // readable, hence i5.
    page.mockRejectedValueOnce(Object.assign(new Error('gone'), { code: 'SESSION_GONE' }))
    session.ensure(200, 201)
    await settled()
    expect([session.expired, session.ensure(200, 201), session.itemAt(5)?.id]).toEqual([true, false, 'i5'])
  })

  test('is closed once, and hears of nothing afterwards', async () => {
    const { session, closeSession } = openLibrary()
    const heard = vi.fn()
    session.subscribe(heard)
    // Leaves a page in flight when the session closes. Its answer must neither reach the listener
    // nor fill index 200.
    session.ensure(200, 201)
    session.close()
    session.close()
    await settled()
    expect(closeSession).toHaveBeenCalledTimes(1)
    expect(heard).not.toHaveBeenCalled()
    expect(session.itemAt(200)).toBeUndefined()
  })

  const fresh = (...ids: string[]): LibraryItem[] => ids.map((id) => ({ id, kind: 'image' }))

  // Each row gives the first items of the new listing, the difference and the ids expected by
  // index. With two inserted, i5 moves from 5 to 7 and i119 to 121. With i1 removed, i119 moves to
  // 118 and 119 stays open. Where the new items contradict the old ones, or there are none to
  // compare, nothing is taken over.
  test.each<
    [string, string[], { inserted: number; removedIds: string[] }, Record<number, string | undefined>]
  >([
    [
      'photos came',
      ['new1', 'new0', 'i0'],
      { inserted: 2, removedIds: [] },
      { 2: 'i0', 7: 'i5', 121: 'i119' },
    ],
    [
      'one has gone',
      ['i0', 'i2'],
      { inserted: 0, removedIds: ['i1'] },
      { 1: 'i2', 118: 'i119', 119: undefined },
    ],
    ['something else happened', ['i0', 'x'], { inserted: 0, removedIds: [] }, { 2: undefined }],
    ['nothing can be compared', [], { inserted: 1, removedIds: [] }, { 3: undefined }],
  ])('takes over what the one before it knew: %s', (_, first, difference, expected) => {
    const { session: from, plugin } = openLibrary()
    const opened = { sessionId: 't', total: 1000, mediaBase: base, items: fresh(...first) }
    const session = new MediaLibrarySession(plugin, opened, { seed: { from, ...difference } })
    for (const [index, id] of Object.entries(expected)) expect(session.itemAt(Number(index))?.id).toBe(id)
  })

  // The old listing knows 0 to 119 and something around 400, with a gap between. As i300 was never
  // seen, it could have stood in any gap, so nothing behind the first gap has a certain place:
  // i119 stays, 399 is left open.
  test('takes over only its beginning when something was removed that nobody had seen', async () => {
    const { session: from, plugin } = openLibrary()
    from.ensure(400, 401)
    await settled()
    const opened = { sessionId: 't', total: 999, mediaBase: base, items: itemsFrom(0, 5) }
    const seed = { from, inserted: 0, removedIds: ['i300'] }
    const session = new MediaLibrarySession(plugin, opened, { seed })
    expect([session.itemAt(119)?.id, session.itemAt(399)]).toEqual(['i119', undefined])
  })
})

describe('exports', () => {
  type Listener = (event: unknown) => void

  function exportingPhone() {
    const listeners = new Map<string, Listener>()
    const calls: string[] = []
    const plugin = {
      addListener: async (event: string, listener: Listener) => {
        listeners.set(event, listener)
        return { remove: async () => {} }
      },
      export: async () => {
        // Tells of progress before the caller has the export's id. The listener must therefore be
        // registered before `export` is called, and the hub has to keep the event until it can be
        // matched to a job.
        listeners.get('exportProgress')!({ exportId: 'e1', id: 'a', phase: 'cloud', fraction: 0.5 })
        return { exportId: 'e1' }
      },
      cancelExport: async ({ exportId }: { exportId: string }) => void calls.push(`cancel ${exportId}`),
      releaseExport: async ({ exportId }: { exportId: string }) => void calls.push(`release ${exportId}`),
    }
    return { hub: new MediaExportHub(plugin as unknown as ExportPlugin), tell: listeners, calls }
  }

  const options = { mode: 'original', stripGps: true, video: 'original' } as const

  test('hear also what was told before they had a name', async () => {
    const { hub, tell } = exportingPhone()
    const job = await hub.start('a', options)
    const steps: number[] = []
    job.onProgress(({ fraction }) => steps.push(fraction))
    // Belongs to the same export but to another item, so the job for 'a' must not report 0.7.
    tell.get('exportProgress')!({ exportId: 'e1', id: 'other', phase: 'copy', fraction: 0.7 })
    tell.get('exportProgress')!({ exportId: 'e1', id: 'a', phase: 'copy', fraction: 0.9 })
    tell.get('exportItem')!({ exportId: 'e1', id: 'a', ok: true })
    expect(steps).toEqual([0.5, 0.9])
    expect(await job.result).toMatchObject({ ok: true })
  })

  test('end when they are called off', async () => {
    const { hub, calls } = exportingPhone()
    const job = await hub.start('a', options)
    job.cancel()
    job.release()
    expect(await job.result).toMatchObject({ ok: false, reason: 'cancelled' })
    expect(calls).toEqual(['cancel e1', 'release e1'])
  })
})

describe('addresses', () => {
  // Ids are encoded whole, so a slash can't open another path segment. Encoding leaves '..' as it
  // is and throws on half a surrogate pair, so both give an empty address, as does a base that
  // doesn't fit the pattern.
  test.each([
    [base, { id: 'a/b ü' }, `${base}/t/a%2Fb%20%C3%BC?s=128`],
    [base, { id: 'a', v: 'x&y' }, `${base}/t/a?s=128&v=x%26y`],
    [`tovra-media://${'a1'.repeat(11)}`, { id: 'a' }, `tovra-media://${'a1'.repeat(11)}/t/a?s=128`],
    ['https://example.org/media', { id: 'a' }, ''],
    [`${base}/../x`, { id: 'a' }, ''],
    [base, { id: '..' }, ''],
    [base, { id: '\ud800' }, ''],
  ])('below %s of %j', (mediaBase, item, url) => expect(mediaItemUrl(mediaBase, 't', item, 128)).toBe(url))

  test.each([
    [`${base}/x/e_1-2/IMG.1.jpg`, true],
    [`${base}/x/e1/..`, false],
    [`${base}/x/e1/a/b.jpg`, false],
    [`${base}/t/a`, false],
    ['https://example.org/x/e1/a.jpg', false],
  ])('%s is that of an export: %s', (url, is) => expect(isExportUrl(url)).toBe(is))

  test('parts are asked for in a way that every web view hands on', () => {
    // The end is exclusive while both forms of a range are inclusive, so 5 to 10 asks for bytes 5
    // to 9: in the query for the http base, in a header for the other scheme.
    expect(rangeRequest(`${base}/x/e/a`, 5, 10)).toEqual([`${base}/x/e/a?start=5&end=9`])
    expect(rangeRequest('tovra-media://a/x/e/a', 5, 10)).toEqual([
      'tovra-media://a/x/e/a',
      { headers: { Range: 'bytes=5-9' } },
    ])
  })

  test('pictures have few sizes', () => {
    // 96 × 3 is 288, rounded up to the next multiple of 64: 320. 400 × 3 runs into the upper bound
    // of 384, and a cell of 0 with no usable ratio ends at the lower one, 64.
    expect([thumbPixels(96, 2), thumbPixels(96, 3), thumbPixels(400, 3), thumbPixels(0, Number.NaN)]).toEqual(
      [192, 320, 384, 64],
    )
    expect([previewPixels(844, 2), previewPixels(844, 3, 4), previewPixels(0, 0)]).toEqual([1688, 4096, 64])
  })
})

describe('access', () => {
  // Writes a view as its name followed by the flags that are true, in the order in which
  // `accessView` lists them, so that a row of the table stays one short text.
  const view = (access: string, canAsk: boolean, video: boolean, kinds: 'image' | 'video' | 'mixed') => {
    const { view: name, ...more } = accessView({ access, canAsk, video }, kinds)
    const marks = Object.entries(more).filter(([, value]) => value)
    return [name, ...marks.map(([mark]) => mark)].join(' ')
  }

  // 'prompt' leads to asking even when `canAsk` is false, whereas a refusal needs `canAsk` for
  // that and otherwise points to the settings. Missing videos are only marked when the picker
  // wants them.
  test.each([
    ['full', false, true, 'mixed', 'grid'],
    ['limited', true, true, 'image', 'grid limited canAsk'],
    ['full', true, false, 'mixed', 'grid videoMissing canAsk'],
    ['full', true, false, 'image', 'grid canAsk'],
    ['full', true, false, 'video', 'ask videoOnly'],
    ['limited', false, false, 'video', 'settings videoOnly'],
    ['prompt', false, false, 'mixed', 'ask'],
    ['denied', true, false, 'mixed', 'ask'],
    ['restricted', false, false, 'mixed', 'settings'],
  ] as const)('%s, can ask %s, videos %s, for %s', (access, canAsk, video, kinds, shown) =>
    expect(view(access, canAsk, video, kinds)).toBe(shown),
  )

  test('is asked for only when it never was', async () => {
    const answer = { access: 'full', canAsk: false, video: true }
    const requestAccess = vi.fn(async () => answer)
    const prompted = vi.fn()
    const phone = (access: string) => ({ getAccess: async () => ({ ...answer, access }), requestAccess })
    await readAccessOrAsk(phone('denied'), 'image', prompted)
    expect(prompted).not.toHaveBeenCalled()
    // `toBe` shows that the answer to the request is handed on, not the 'prompt' that was read
    // first.
    expect(await readAccessOrAsk(phone('prompt'), 'image', prompted)).toBe(answer)
    expect(requestAccess).toHaveBeenCalledWith({ video: false })
  })
})
