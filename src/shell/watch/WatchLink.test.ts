/*
 * Drives a WatchLink through a made-up bridge that records its calls, so neither a watch nor a
 * native plugin takes part. Each call of `watch` builds a new bridge and link, so what was told
 * last starts out empty. Routes reach the link in two ways: as the answer of takePendingRoute, and
 * through the listener that the link hands to addListener. The last test leaves the link aside and
 * follows a tapped route from openWatched to takeAttentionOpen.
 */
import { expect, test, vi } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import type { WatchBridge } from '#platform/plugins/watchBridge.ts'
import { takeAttentionOpen } from '#shared/pendingRoutes.ts'
import { openWatched } from './useWatch.ts'
import { type WatchedSession, WatchLink, watchAuthPayload } from './WatchLink.ts'

const session = {
  httpAuth: () => ({ base: 'http://relay.test/', token: ' t1 ' }),
  relayUrl: '',
  account: 'a1',
  username: 'demo',
  e2eKeyB64: 'a2V5',
  primaryNode: 'cn',
  host: undefined,
} as unknown as WatchedSession

function watch(pending?: string) {
  const remove = vi.fn(async () => {})
  // Does nothing until the link registers. The `tap` that is returned reads this variable at each
  // call, so it reaches a listener that came after `watch` had returned.
  let tap = (_: { route?: unknown }) => {}
  const bridge = {
    syncAuth: vi.fn(async () => {}),
    clearAuth: vi.fn(async () => {}),
    takePendingRoute: vi.fn(async () => ({ route: pending })),
    addListener: vi.fn(async (_: string, listener: typeof tap) => {
      tap = listener
      return { remove }
    }),
  }
  const link = new WatchLink(() => bridge as unknown as WatchBridge)
  return { bridge, link, remove, tap: (route: unknown) => tap({ route }) }
}

test('the record names both addresses, and there is none without a sign-in', () => {
  expect(watchAuthPayload(session)).toEqual({
    token: 't1',
    httpBase: 'http://relay.test',
    wsUrl: 'ws://relay.test',
    account: 'a1',
    username: 'demo',
    e2eKeyB64: 'a2V5',
    primaryNode: 'cn',
    selectedHost: '',
  })
  expect(watchAuthPayload({ ...session, httpAuth: () => null })).toBeUndefined()
})

test('a sign-in is told once, again after a failure, and again after it was cleared', async () => {
  const { bridge, link } = watch()
  // The first call fails and empties the memory, the second tells the same record again, and the
  // third finds it unchanged: two calls of the bridge. Clearing empties the memory too, which
  // makes the third.
  bridge.syncAuth.mockRejectedValueOnce(new Error('out of reach'))
  await link.syncWatchAuth(session)
  await link.syncWatchAuth(session)
  await link.syncWatchAuth(session)
  expect(bridge.syncAuth).toHaveBeenCalledTimes(2)
  await link.clearWatchAuth()
  await link.syncWatchAuth(session)
  expect(bridge.syncAuth).toHaveBeenCalledTimes(3)
})

test('a tap that started the app and later ones arrive, until nobody listens', async () => {
  const { link, remove, tap } = watch('im:c1')
  const routes: string[] = []
  const stop = link.listenWatchRoutes((route) => routes.push(route))
  // Registering and asking for the pending route take several promise turns. A tap before that
  // would go to the empty function and be lost.
  await settled()
  tap('code:h1')
  tap('')
  stop()
  tap('im:late')
  expect(routes).toEqual(['im:c1', 'code:h1'])
  expect(remove).toHaveBeenCalledOnce()
})

test('who leaves before the watch answers leaves no listener behind', async () => {
  const { bridge, link, remove } = watch('im:c1')
  const handle = vi.fn()
  // Stops in the same turn, while addListener is still pending and the link has no registration to
  // remove. So the link has to look again once the registration arrives, remove it then, and not
  // ask for the pending route.
  link.listenWatchRoutes(handle)()
  await settled()
  expect(remove).toHaveBeenCalledOnce()
  expect(bridge.takePendingRoute).not.toHaveBeenCalled()
  expect(handle).not.toHaveBeenCalled()
})

test.each([
  ['signed in', session, false, { host: 'h', id: 'a' }],
  ['signed in again in a moment', { httpAuth: () => null }, true, { host: 'h', id: 'a' }],
  ['signed out', { httpAuth: () => null }, false, undefined],
])('a request that is tapped there waits for whoever is %s', (_, ctl, remember, waiting) => {
  vi.stubGlobal('window', new EventTarget())
  // Passing `remember` keeps the test off the real stored session. With neither a sign-in nor a
  // remembered one, the route is dropped and not queued.
  openWatched(ctl, 'attention:h:a', { remember })
  expect(takeAttentionOpen()).toEqual(waiting)
})
