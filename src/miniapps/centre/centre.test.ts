/*
 * Tests the centre, its lists and app secrets against a fake relay, with time that moves only when
 * the test advances a ManualClock. A test sets what the relay will answer through fields such as
 * apps, recent and refusal, advances the clock so that pending work can run, and then compares
 * snapshots. Putting an unresolved promise in relay.line holds answers back until the test lets
 * them arrive, which makes late answers repeatable. The log of requests is emptied whenever it is
 * read, so each look covers only what came since.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { MiniAppError } from '../records/MiniAppError.ts'
import { AppSecret } from './AppSecret.ts'
import { centreErrorText } from './centreErrorText.ts'
import { fetchRecommended } from './fetchCentreSection.ts'
import { namesIn, testCentre } from './testCentre.ts'

/**
 * Accepts overrides such as a store or a username, so that a second centre can start from what an
 * earlier one has kept.
 */
function open(more: Parameters<typeof testCentre>[0] = {}) {
  const clock = new ManualClock()
  const opened = testCentre({ clock, ...more })
  const { centre, relay } = opened
  return {
    ...opened,
    clock,
    // A function, because a snapshot taken once would not show later changes.
    directory: () => centre.directory.snapshot(),
    /** What was asked for since the last look. */
    asked: () => relay.asked.splice(0),
  }
}

test('a centre that is pulled down shows what is kept and asks nobody; the open one goes on to the truth', async () => {
  const before = open()
  before.relay.recent = ['app-Tea', 'app-Rain']
  before.centre.show(false)
  expect(before.centre.recent.snapshot().isLoading).toBe(true)
  // Advancing by 0 moves no time, but lets answers that are ready come in, and so fills the store.
  await before.clock.advance(0)

  // A new centre over the same store stands for a later start of the app: its rows are there
  // before any request.
  const { asked, centre, clock, relay } = open({ store: before.store })
  expect(namesIn(centre.recent.snapshot())).toEqual(['Tea', 'Rain'])
  const hide = centre.show(true)
  await clock.advance(1000)
  expect(namesIn(centre.recent.snapshot())).toEqual(['Tea', 'Rain'])
  expect(asked()).toEqual([])
  hide()
  centre.show(false)
  // Rows from the store are read again quietly. The first centre, which had nothing kept, did
  // report loading at this point.
  expect(centre.recent.snapshot().isLoading).toBe(false)
  relay.recent = ['app-Chess']
  await clock.advance(0)
  expect(namesIn(centre.recent.snapshot())).toEqual(['Chess'])

  // The same store under another username yields nothing, so kept lists belong to an account.
  const stranger = open({ store: before.store, username: 'Mia' })
  expect(namesIn(stranger.centre.recent.snapshot())).toEqual([])
})

test('a search begins with what is known, asks once the typing rests, and is never kept', async () => {
  const { asked, centre, clock, directory, relay, store } = open()
  centre.show(false)
  centre.openTab('discover')
  await clock.advance(0)
  // Taken before the search, to prove at the end that no result was written to the store.
  const kept = store.keys().map((key) => store.get(key))
  asked()

  centre.search('T')
  expect(namesIn(directory())).toEqual(['Tea'])
  await clock.advance(100)
  // The spaces are trimmed, and the wait starts anew: 'T' came at 0 ms and this at 100 ms, so at
  // 279 ms nothing has been asked yet. One more millisecond completes the 180, and only 'rain'
  // goes out, once to each list.
  centre.search('  rain ')
  expect([namesIn(directory()), directory().isLoading]).toEqual([[], true])
  await clock.advance(179)
  expect(asked()).toEqual([])
  // The empty function is there only so that arrive has a value before the promise hands over its
  // resolve.
  let arrive = () => {}
  relay.line = new Promise((resolve) => {
    arrive = resolve
  })
  await clock.advance(1)
  expect(asked()).toEqual(['store rain', 'favorites rain', 'mine rain'])

  // New requests are answered at once, while those for 'rain' still hang. They are let go after
  // 'lamp' has its answer, and must not replace it.
  relay.line = Promise.resolve()
  centre.search('lamp')
  await clock.advance(180)
  arrive()
  await clock.advance(0)
  expect(namesIn(directory())).toEqual(['Lamp'])
  expect(store.keys().map((key) => store.get(key))).toEqual(kept)
  // Back ends the search but not the tab, and the directory returns to the rows it had before.
  expect(centre.back()).toBe(true)
  expect(centre.snapshot()).toMatchObject({ tab: 'discover', text: '' })
  expect(namesIn(directory())).toEqual(['Tea', 'Chess'])
})

test('an app that is added stays so in every list, with all pages where they are, whatever arrives late', async () => {
  const { centre, clock, directory, relay, revoke, store } = open()
  centre.show(false)
  centre.openTab('mine')
  await clock.advance(0)
  centre.openTab('discover')
  await clock.advance(0)
  // The directory comes in pages of two, so this makes four rows, which no later step may shorten.
  await centre.directory.more()
  expect(namesIn(directory())).toEqual(['Tea', 'Chess', 'Piano', 'Lamp'])

  let arrive = () => {}
  relay.line = new Promise((resolve) => {
    arrive = resolve
  })
  // The lists are read again, but their answers hang on the held line. They arrive after the tap
  // below and must not undo it.
  revoke()
  await clock.advance(0)
  relay.line = Promise.resolve()
  // Two taps at the same moment count as one: the second finds the app busy, and the log further
  // down holds a single request to add it, none to take it away.
  await Promise.all([
    centre.toggleFavorite(directory().apps[0]!),
    centre.toggleFavorite(directory().apps[0]!),
  ])
  arrive()
  await clock.advance(1000)
  expect(namesIn(directory())).toEqual(['Tea', 'Chess', 'Piano', 'Lamp'])
  expect(directory().apps.map(({ favorite }) => favorite)).toEqual([true, false, false, false])
  expect(relay.asked.filter((request) => request.startsWith('favorite '))).toEqual(['favorite app-Tea true'])

  // From here on the relay refuses. The removal fails, so the row must still be there, the error
  // stands in failure, and the app is no longer busy.
  relay.refusal = new Error('no line')
  centre.openTab('mine')
  expect(namesIn(centre.favorites.snapshot())).toEqual(['Tea'])
  await clock.advance(0)
  await centre.toggleFavorite(centre.favorites.snapshot().apps[0]!)
  expect(namesIn(centre.favorites.snapshot())).toEqual(['Tea'])
  expect(centre.snapshot()).toMatchObject({ failure: relay.refusal, busy: new Set() })

  // A later start shows the new mark from the store, but two rows only: further pages are not
  // kept.
  const next = open({ store })
  next.centre.openTab('discover')
  next.centre.show(true)
  expect(next.directory().apps.map(({ favorite }) => favorite)).toEqual([true, false])
})

test('an app that was just added stays so in lists that lag, and in no search for another', async () => {
  const { centre, clock, relay, revoke } = open()
  centre.show(false)
  centre.openTab('mine')
  await clock.advance(0)
  // The listings as they were before the tap. Putting them back afterwards plays a relay whose
  // lists don't know of the change yet.
  const before = relay.apps
  await centre.toggleFavorite(before[0]!)
  relay.apps = before
  revoke()
  await clock.advance(1000)
  expect(namesIn(centre.favorites.snapshot())).toEqual(['Tea'])
  // The app that was just added is held in the plain favourites, but must not slip into results
  // for a word it doesn't match.
  centre.search('rain')
  await clock.advance(1000)
  expect(namesIn(centre.favorites.snapshot())).toEqual([])
  // The local knowledge isn't kept for good. Some 13 seconds after the tap the relay still says
  // no, and its word is taken.
  await clock.advance(10_000)
  centre.openTab('mine')
  await clock.advance(1000)
  expect(namesIn(centre.favorites.snapshot())).toEqual([])
})

test('a list that is read again keeps its rows until the answer, and comes right by itself after an outage', async () => {
  const { asked, centre, clock, directory, relay, restoreLink, revoke } = open()
  const hide = centre.show(false)
  centre.openTab('discover')
  await clock.advance(0)
  // Both the next page and the reading again fail now. The two rows stay, with the error beside
  // them, and isPaging must not hang.
  relay.refusal = new Error('no line')
  await centre.directory.more()
  revoke()
  await clock.advance(0)
  expect(directory()).toMatchObject({ error: relay.refusal, isPaging: false })
  expect(namesIn(directory())).toEqual(['Tea', 'Chess'])

  relay.refusal = undefined
  relay.apps = relay.apps.map((app) => ({ ...app, available: app.name !== 'Lamp' }))
  // After one second the error still stands although the relay answers again; it goes within the
  // next 20 seconds, with no call from the test.
  await clock.advance(1000)
  expect(directory().error).toBeDefined()
  // An outage so short that the link has outlived it is told by nobody.
  await clock.advance(20_000)
  expect(directory()).toMatchObject({ error: undefined, cursor: '4' })
  restoreLink()
  await clock.advance(1000)
  // The page that didn't come is there, too.
  expect(namesIn(directory())).toEqual(['Tea', 'Chess', 'Piano', 'Lamp'])
  expect(directory()).toMatchObject({ error: undefined, cursor: '4' })
  // The relay changed this app during the outage, so the rows are fresh and not merely kept ones.
  expect(directory().apps.at(-1)!.available).toBe(false)

  // A hidden centre doesn't ask when the link returns, but it keeps its four rows.
  hide()
  asked()
  restoreLink()
  await clock.advance(1000)
  expect(asked()).toEqual([])
  expect(namesIn(directory())).toHaveLength(4)
})

test('Back closes what was opened last, and leaves the rest to the host', () => {
  const { centre } = open()
  // Before show() a tool can't be opened, so the call has no effect.
  centre.openTool('interpreter')
  expect(centre.snapshot().tool).toBeUndefined()
  const hide = centre.show(false)
  centre.showAllRecent()
  centre.search('tea')
  centre.openTool('interpreter')
  centre.credentials.open('app-Tea')
  // Counts what is still open out of four: the credentials sheet, the tool, the search text and
  // the full recent list.
  const left = () => {
    const { isAllRecent, text, tool } = centre.snapshot()
    return [centre.credentials.snapshot().now, tool, text, isAllRecent].filter(Boolean).length
  }
  // Each back() runs before its count. Four calls close one thing each, from 3 left down to 0, and
  // the fifth returns false, which tells the host to act itself.
  expect([1, 2, 3, 4, 5].map(() => [centre.back(), left()])).toEqual([
    [true, 3],
    [true, 2],
    [true, 1],
    [true, 0],
    [false, 0],
  ])
  centre.search('tea')
  centre.openTool('interpreter')
  // Hiding closes the tool but keeps the search text; only startOver() clears that, together with
  // the scroll positions.
  hide()
  expect(centre.snapshot()).toMatchObject({ text: 'tea', tool: undefined })

  centre.scrolled('home directory', 300)
  centre.startOver()
  expect([centre.snapshot().text, centre.topOf('home directory')]).toEqual(['', 0])
})

// In both cases the call to rotate throws, and what the relay holds afterwards decides. If it is
// still the old secret, the change has failed; if it is another one, the change took place and is
// no failure.
test.each([
  ['the relay has none of it', false, 'first-secret', true],
  ['the answer was lost on its way', true, 'next-first-secret', false],
])('a new secret is asked for and %s', async (_, isDone, secret, hasFailed) => {
  const { client, relay } = open()
  const appSecret = new AppSecret(
    {
      ...client,
      // With isDone the relay really changes the secret before the error, as when only the answer
      // gets lost.
      rotateCredentials: async (id) => {
        if (isDone) await client.rotateCredentials(id)
        throw new Error('no answer')
      },
    },
    'app-Tea',
  )
  await appSecret.read()
  await appSecret.rotate()
  expect(appSecret.snapshot()).toEqual({ secret, hasFailed, isBusy: false })

  // Now the secret can't be read afterwards either. Nobody knows which one is valid, so none is
  // shown rather than the old one.
  relay.refusal = new Error('no line')
  await appSecret.rotate()
  expect(appSecret.snapshot()).toEqual({ secret: undefined, hasFailed: true, isBusy: false })
})

test('each app has a secret of its own', async () => {
  const { centre, client, clock } = open()
  client.credentials = async (id) => ({ appSecret: `secret of ${id}` })
  // The second argument of map is the this for secretOf, which would lose its centre when passed
  // bare. Tea is asked for twice, with Chess in between, to show that the secrets don't mix.
  const secrets = ['app-Tea', 'app-Chess', 'app-Tea'].map(centre.secretOf, centre)
  for (const secret of secrets) void secret.read()
  await clock.advance(0)
  expect(secrets.map((secret) => secret.snapshot().secret)).toEqual([
    'secret of app-Tea',
    'secret of app-Chess',
    'secret of app-Tea',
  ])
})

test('a secret is not shown again while it is being changed, whoever looks', async () => {
  const { asked, centre, clock, relay } = open()
  let arrive = () => {}
  relay.line = new Promise((resolve) => {
    arrive = resolve
  })
  void centre.secretOf('app-Tea').rotate()
  // Got from the centre separately, yet it sees the running change, so the state is shared by app
  // and not held by each caller.
  const again = centre.secretOf('app-Tea')
  void again.read()
  expect(again.snapshot()).toEqual({ secret: undefined, hasFailed: false, isBusy: true })
  arrive()
  await clock.advance(0)
  expect(again.snapshot().secret).toBe('next-first-secret')
  // The read started during the change sent no request of its own.
  expect(asked()).toEqual(['rotate'])
})

test('only apps that are still as somebody has seen them are recommended', async () => {
  const { client, relay } = open()
  relay.apps = relay.apps.map((app) => ({ ...app, versionId: 'v1', available: app.name !== 'Lamp' }))
  const pinned = (versions: object) => new Map(Object.entries(versions))
  const { signal } = new AbortController()
  // Only Chess passes: its version is the pinned one and it is available. Tea is at v1 but pinned
  // at v2, Lamp is unavailable, and Gone can't be fetched.
  const all = pinned({ 'app-Chess': 'v1', 'app-Gone': 'v1', 'app-Lamp': 'v1', 'app-Tea': 'v2' })
  const get: typeof client.get = async (id) => {
    if (id === 'app-Gone') throw new Error('gone')
    return client.get(id)
  }
  expect(namesIn(await fetchRecommended({ get }, signal, all))).toEqual(['Chess'])
  // One app that fails among others is skipped, but when the only one fails, the error is passed
  // on, so that an outage doesn't look like an empty list.
  await expect(fetchRecommended({ get }, signal, pinned({ 'app-Gone': 'v1' }))).rejects.toThrow('gone')
})

// 401 and 404 have texts of their own; another status and an error that isn't a MiniAppError share
// the general one.
test.each([
  [new MiniAppError('', 'x', 401), '登录后即可使用小程序。'],
  [new MiniAppError('', 'x', 404), '当前服务尚未开启小程序。'],
  [new MiniAppError('', 'x', 500), '暂时无法获取小程序，请稍后重试。'],
  [new Error('no line'), '暂时无法获取小程序，请稍后重试。'],
])('%s says "%s"', (error, text) => expect(centreErrorText(error)).toBe(text))
