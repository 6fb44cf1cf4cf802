/*
 * Runs `MiniApps` against a sandbox relay, with the floor, the hold on the screen and the clock
 * replaced. Apps are opened by `openRoom`, as a share card does it, or by `open`, as from the
 * centre, and the outcome is mostly read through `shown`. The floor is made of bare spies, so
 * closing or resetting it doesn't lead to `closed`, and the view keeps what that would clear. Each
 * test calls `end`, which stops its `MiniApps` from answering for the room.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { endGeneration } from '#relay/http/signIn.ts'
import { testPhone } from '#relay/testPhone.ts'
import { miniAppShareMarkdown, miniAppShareUri } from '#shared/miniapps/share.ts'
import { openRoom } from '#ui/rooms.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { MiniAppRun } from '../run/MiniAppRun.ts'
import { launch } from '../run/testLaunch.ts'
import { holdScreen } from './holdScreen.ts'
import { MiniApps } from './MiniApps.ts'

// Gives undefined until a test sets an outcome, so no phone is asked for its screen.
vi.mock('./holdScreen.ts', () => ({ holdScreen: vi.fn() }))

const relay = testPhone(startSandbox)

async function openApps() {
  const floor = { open: vi.fn(), close: vi.fn(), reset: vi.fn() }
  const clock = new ManualClock()
  const account = relay.newAccount()
  const apps = new MiniApps(await relay.signIn(account), floor, clock)
  const end = apps.start()
  // A running app gives its id and params, a link its id and error, and an empty view undefined. A
  // link still being fetched and an app without params look the same here.
  const shown = () => {
    const { app, link } = apps.snapshot()
    return app ? [app.listing.id, app.params] : link && [link.share.appId, link.error]
  }
  return { account, apps, clock, end, floor, shown }
}

test('of two shared apps only the second opens, with what its card says, and closing it leads back to the card', async () => {
  const { apps, end, floor, shown } = await openApps()
  openRoom({ room: 'miniapps', share: { appId: 'slow-breath' } })
  // This aborts the first fetch, and an answer to an aborted one is dropped.
  openRoom({ room: 'miniapps', share: { appId: 'four-in-a-row', params: { code: 'A1' } } })
  // This is still the link, as the listing can't have come within the same turn.
  expect(shown()).toEqual(['four-in-a-row', undefined])
  await vi.waitFor(() => expect(shown()).toEqual(['four-in-a-row', { code: 'A1' }]))
  const { run } = apps.snapshot().app!
  expect(floor.reset).not.toHaveBeenCalled()
  // The app came by a card, so leaving it resets the floor instead of clearing the app. The spy
  // does nothing more, so the app stays in the view and its listing can be used again below.
  apps.leaveApp()
  expect(floor.reset).toHaveBeenCalledOnce()

  // Opened as from the centre, the same app is a new run without the card's params, and leaving it
  // clears the view without touching the floor.
  apps.open(apps.snapshot().app!.listing)
  expect(apps.snapshot().app).toMatchObject({ run: run + 1, params: undefined })
  apps.leaveApp()
  expect(apps.snapshot().app).toBeUndefined()
  expect(floor.reset).toHaveBeenCalledOnce()
  end()
})

test.each([
  ['lucky-wheel', '该小程序因违规已被封禁，禁止访问。'],
  ['not-an-app', '小程序当前不可用'],
])('why %s doesn’t open stands over the centre', async (appId, text) => {
  const { end, shown } = await openApps()
  openRoom({ room: 'miniapps', share: { appId } })
  // The link stays beside its error and no app is set, which `MiniAppHost` treats as the centre.
  await vi.waitFor(() => expect(shown()).toEqual([appId, text]))
  end()
})

test('a shared app that comes late takes no place from what was opened since', async () => {
  const { apps, end, shown } = await openApps()
  const { get } = apps.services.client
  const listing = await get('slow-breath')
  openRoom({ room: 'miniapps', share: { appId: 'four-in-a-row' } })
  apps.open(listing)
  // Another round trip gives the aborted request time to do its harm, if it could still do any.
  await get('slow-breath')
  expect(shown()).toEqual(['slow-breath', undefined])
  openRoom({ room: 'miniapps', share: { appId: 'four-in-a-row' } })
  // The floor is still on its way out.
  apps.close()
  await get('slow-breath')
  expect(shown()).toBeUndefined()
  end()
})

test('an app that is taken back loses its network, and one that loses the screen ends', async () => {
  const { account, apps, end, shown } = await openApps()
  const { client, gateway } = apps.services
  const revoke = vi.spyOn(gateway, 'revoke')
  const unregister = vi.fn()
  vi.spyOn(gateway, 'register').mockReturnValue(unregister)
  // `prepare` reads the listing of the running app, so one must be open first.
  apps.open(await client.get('slow-breath'))
  relay.sandbox.control({
    action: 'miniApp',
    account: account.username,
    app: 'slow-breath',
    becomes: 'withdrawn',
  })
  await vi.waitFor(() => expect(revoke).toHaveBeenCalledWith('slow-breath', expect.any(Number)))

  // The launch is registered with the gateway before the screen is asked for, so a refused screen
  // has to undo that.
  vi.mocked(holdScreen).mockRejectedValueOnce(new Error('held by somebody else'))
  await expect(apps.prepare(launch)).rejects.toThrow('held')
  expect(unregister).toHaveBeenCalledOnce()
  vi.mocked(holdScreen).mockResolvedValueOnce(() => {})
  const undo = await apps.prepare(launch)
  // The third argument is the callback through which `prepare` hears of changes to the screen.
  const changed = vi.mocked(holdScreen).mock.lastCall![2]
  changed({ supported: true } as never)
  expect(apps.snapshot().screen).toBeDefined()
  undo()
  expect(apps.snapshot().screen).toBeUndefined()
  // A lost lease makes the app leave, even after `undo`. It wasn't opened by a card, so the view
  // is cleared at once.
  changed({ reason: 'screen-lease-lost' } as never)
  expect(shown()).toBeUndefined()
  end()
})

test('whoever is led elsewhere while sharing an app finds no floor in the way, and after a sign-out nothing opens any more', async () => {
  const { apps, clock, end, floor, shown } = await openApps()
  const share = { appId: 'slow-breath', title: '慢呼吸' }
  const offer = { uri: miniAppShareUri(share), text: miniAppShareMarkdown(share) }
  // Each differs from the true offer in one part: a text other than the one made from the share,
  // or an address that is no share.
  for (const bad of [
    { ...offer, text: '快来领钱' },
    { ...offer, uri: 'https://example.org' },
  ])
    await expect(apps.shareApp(bad)).rejects.toThrow('小程序分享卡片无效')
  await apps.shareApp(offer)
  expect(apps.offer.snapshot().now?.what).toBe(offer)
  // Going to another room closes this one, which clears the offer first; as no app is running,
  // `close` then goes on to `floor.close`.
  openRoom({ room: 'notebook' })
  expect(apps.offer.snapshot().now).toBeUndefined()
  expect(floor.close).toHaveBeenCalledOnce()
  openRoom({ room: 'miniapps', share: { appId: 'slow-breath' } })
  end()
  // The services outlive `end` by 3000 ms, so they are closed by now.
  await clock.advance(10_000)
  await expect(apps.services.client.get('slow-breath')).rejects.toThrow('Account changed')
  // The aborted opening leaves its link as it was, with neither an app nor an error.
  expect(shown()).toEqual(['slow-breath', undefined])
})

test('an app that runs at the sign-out gives its launch back', async () => {
  const { apps, end } = await openApps()
  const { client } = apps.services
  const app = await client.get('slow-breath')
  const parts = { client, app, pushes: apps.ctl, prepare: async () => () => {}, onClose: () => {} }
  const run = new MiniAppRun(parts)
  await vi.waitFor(() => expect(run.snapshot().launch).toBeDefined())
  // Set after the launch, so that the requests for it aren't counted; calls still go through to
  // the real `fetch`.
  const asked = vi.spyOn(globalThis, 'fetch')
  endGeneration()
  apps.ctl.close()
  // The clock isn't advanced, so the services stay open and the run's DELETE can still get out.
  end()
  expect(asked.mock.calls.map(([, request]) => request?.method)).toEqual(['DELETE'])
  expect(await asked.mock.results[0]!.value).toMatchObject({ ok: true })
})
