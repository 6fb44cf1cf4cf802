/*
 * Runs Stickers against a scripted relay and a store in memory, and checks its snapshots.
 * `stickersWith` answers by path, notes each call, and hands out `answers` and `reconnect`, so
 * that a test can change what the relay says halfway. Replies that are held back put requests in
 * an awkward order on purpose. The last test needs none of this and checks peekPlace by its
 * numbers.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { heldReply } from '#relay/testRelay.ts'
import { peekPlace } from './peekPlace.ts'
import { Stickers } from './Stickers.ts'

type Reply = { ok: Record<string, unknown> } | { error: string }

const pack = { id: 'p', name: '团子', count: 40, cover: 'c' }
const sticker = (id: string) => ({ id, file: `f-${id}` })

/** Answers each path as the test says; a function may answer later. */
function stickersWith(answers: Record<string, Reply | (() => Promise<Reply>)>, store = memoryKeyValue()) {
  const asked: string[] = []
  const signIn = {
    me: 'demo',
    isCurrent: () => true,
    ask: async (_: string, path: string, { body }: { body?: object | undefined } = {}) => {
      // The key of a call with a body is the path, a space and the JSON, so an entry in `answers`
      // must match that text exactly.
      const call = body ? `${path} ${JSON.stringify(body)}` : path
      asked.push(call)
      // Looked up at each call, so a test may swap an answer between two calls. A path without an
      // entry fails as offline.
      const answer = answers[call] ?? { error: 'offline' }
      return typeof answer === 'function' ? answer() : answer
    },
  }
  // Until `follow` is called there is no listener, and `reconnect` does nothing. It passes no
  // event name, as stickersFor does when the link is back.
  let hear = (_?: string) => {}
  const follow = (listener: typeof hear) => {
    hear = listener
    return () => {}
  }
  const stickers = new Stickers({ clock: new ManualClock(), signIn, store, follow })
  return { asked, answers, stickers, reconnect: () => hear() }
}

test('packs and stickers may have numbers for names', async () => {
  const { stickers } = stickersWith({
    '/app/im/stickers?v=': { ok: { version: 0, packs: [{ ...pack, id: 3 }] } },
    '/app/im/stickers?pack=3': { ok: { stickers: [{ id: 0, file: 'f' }] } },
  })
  await stickers.loadPacks()
  // The id is taken from the snapshot because it has become text: 3 is asked for as '3'. The
  // default only serves the types, should the list be empty.
  const [{ id } = pack] = stickers.snapshot().packs
  await stickers.loadMore(id)
  expect(stickers.snapshot().pages.get(id)?.items).toEqual([{ id: '0', file: 'f' }])
})

test('a pack grows page by page, and ends with a page that brings nothing new', async () => {
  const { asked, stickers } = stickersWith({
    '/app/im/stickers?v=': { ok: { version: 7, packs: [null, pack] } },
    '/app/im/stickers?v=7': { ok: { unchanged: true } },
    '/app/im/stickers?pack=p': { ok: { stickers: [sticker('a'), null, { id: 'x' }, sticker('b')] } },
    '/app/im/stickers?pack=p&offset=2': { ok: { stickers: [sticker('b')] } },
  })
  await stickers.loadPacks()
  // Two calls at once must share one request. The next page starts at offset 2, which counts the
  // stickers that were kept and not the four rows that came.
  await Promise.all([stickers.loadMore('p'), stickers.loadMore('p')])
  await stickers.loadPacks()
  await stickers.loadMore('p')
  // The page at offset 2 brought only 'b', which was there already, so the pack is whole and this
  // call asks nothing. That leaves four requests: two for the catalogue and two for pages.
  await stickers.loadMore('p')
  expect(stickers.snapshot().pages.get('p')).toMatchObject({
    items: [sticker('a'), sticker('b')],
    isWhole: true,
  })
  expect(asked).toHaveLength(4)
})

test('a page of an older catalogue is dropped, and one that failed can be asked for again', async () => {
  const late = heldReply<Reply>()
  const { answers, stickers } = stickersWith({
    '/app/im/stickers?v=': { ok: { version: 1, packs: [pack] } },
    '/app/im/stickers?v=1': { ok: { version: 2, packs: [pack] } },
    '/app/im/stickers?pack=p': () => late.reply,
  })
  await stickers.loadPacks()
  const loading = stickers.loadMore('p')
  // The catalogue goes from version 1 to 2 while the page is still on its way, so the page that
  // arrives afterwards must leave `pages` empty.
  await stickers.loadPacks()
  late.give({ ok: { stickers: [sticker('old')] } })
  await loading
  expect(stickers.snapshot().pages.size).toBe(0)
  answers['/app/im/stickers?pack=p'] = { error: 'offline' }
  await stickers.loadMore('p')
  expect(stickers.snapshot().pages.get('p')).toMatchObject({ hasFailed: true, isLoading: false })
  answers['/app/im/stickers?pack=p'] = { ok: { stickers: [sticker('new')] } }
  await stickers.loadMore('p')
  expect(stickers.snapshot().pages.get('p')).toMatchObject({ items: [sticker('new')], hasFailed: false })
})

test('a catalogue that comes late doesn’t take the place of a newer one', async () => {
  const late = heldReply<Reply>()
  const first = '/app/im/stickers?v='
  const { answers, stickers } = stickersWith({ [first]: () => late.reply })
  const loading = stickers.loadPacks()
  // The first request already waits for the held reply, so only the second call to the same path
  // gets version 2. Version 1 then arrives last and must change nothing.
  answers[first] = { ok: { version: 2, packs: [pack] } }
  await stickers.loadPacks()
  late.give({ ok: { version: 1, packs: [] } })
  await loading
  expect(stickers.snapshot()).toMatchObject({ packs: [{ id: 'p' }], isLoading: false })
})

test('after an outage a pack that couldn’t be fetched is to be had again', async () => {
  const { reconnect, stickers } = stickersWith({
    '/app/im/stickers?v=': { ok: { version: 1, packs: [pack] } },
  })
  stickers.subscribe(() => {})
  await stickers.loadPacks()
  // No answer is scripted for this page, so it fails as offline.
  await stickers.loadMore('p')
  const hasFailed = () => stickers.snapshot().pages.get('p')?.hasFailed
  expect(hasFailed()).toBe(true)
  reconnect()
  // Checked without waiting: the failure is cleared at once when the link returns, before any new
  // reply.
  expect(hasFailed()).toBe(false)
})

test('of two favourites that are deleted at once only the one that the relay keeps comes back', async () => {
  const { stickers } = stickersWith({
    '/app/im/favs': { ok: { favs: ['a', 'b', 'c'].map((file) => ({ file })) } },
    '/app/im/favs/delete {"fileId":"b"}': { ok: {} },
  })
  await stickers.loadFavourites()
  // Both are gone from the list before either reply comes. Deleting 'a' has no scripted answer and
  // fails, so 'a' returns to its place before 'c', while 'b' stays away.
  const deletions = [stickers.deleteFavourite('a'), stickers.deleteFavourite('b')]
  expect(stickers.snapshot().favourites).toEqual(['c'])
  await Promise.all(deletions)
  expect(stickers.snapshot().favourites).toEqual(['a', 'c'])
})

test('favourites are as the user has just changed them, also in a list that doesn’t know it yet', async () => {
  const { stickers } = stickersWith({
    '/app/im/favs': { ok: { favs: ['a', 'b'].map((file) => ({ file })) } },
    '/app/im/favs/delete {"fileId":"b"}': { ok: {} },
  })
  // Kept from a message before the panel was ever open.
  stickers.addFavourite('c')
  // The early favourite doesn't make the list known. It shows once the relay's list has come, and
  // then stands first.
  expect(stickers.snapshot()).toMatchObject({ favourites: [], favouritesAre: 'unknown' })
  await stickers.loadFavourites()
  await stickers.deleteFavourite('b')
  // The relay still lists 'a' and 'b', yet the user's own changes hold: 'c' stays and 'b' doesn't
  // return.
  await stickers.loadFavourites()
  expect(stickers.snapshot().favourites).toEqual(['c', 'a'])
})

test('nobody is said to have kept no stickers before the relay has told', async () => {
  const { answers, stickers } = stickersWith({})
  expect(stickers.snapshot().favouritesAre).toBe('unknown')
  await stickers.loadFavourites()
  expect(stickers.snapshot().favouritesAre).toBe('failed')
  answers['/app/im/favs'] = { ok: { favs: [] } }
  await stickers.loadFavourites()
  expect(stickers.snapshot().favouritesAre).toBe('known')
})

test('what was sent last comes first, once, and outlives the app', () => {
  const store = memoryKeyValue()
  const { stickers } = stickersWith({}, store)
  // The ids '0' to '16' are one more than the 16 that are kept, so '0' falls out. Using '5' again
  // moves it to the front, before '16', without a second entry.
  for (let at = 0; at < 17; at++) stickers.used(sticker(String(at)))
  stickers.used(sticker('5'))
  const { recent } = stickersWith({}, store).stickers.snapshot()
  expect(recent).toHaveLength(16)
  expect(recent.slice(0, 2).map(({ id }) => id)).toEqual(['5', '16'])
  expect(recent.some(({ id }) => id === '0')).toBe(false)
})

// In a window of 390 the first case gives 200 − 88 = 112 and 600 − 176 − 12 = 412. At x 20 the
// left would be −68 and becomes 8. At x 380 it stops at 390 − 176 − 8 = 206, and top 100 would
// give −88 and becomes 8.
test.each([
  ['over its sticker', { x: 200, top: 600 }, { left: 112, top: 412 }],
  ['at the left edge', { x: 20, top: 600 }, { left: 8, top: 412 }],
  ['at the right and the top edge', { x: 380, top: 100 }, { left: 206, top: 8 }],
])('the large picture stands %s', (_, cell, place) => expect(peekPlace(cell, 390)).toEqual(place))
