/*
 * Checks how the adapter grants, replaces, pings and gives back leases, against a plug-in made of
 * plain functions and a clock moved by hand. The plug-in notes its calls in one list, and the
 * states told to the caller go into another, so that their order is compared too. Flags let a test
 * make acquiring or pinging fail.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import type { MiniAppScreenPlugin, ScreenLeaseState } from '#platform/plugins/miniAppScreen.ts'
import { createMiniAppScreenAdapter } from './screenLease.ts'

const insets = { top: 0, right: 0, bottom: 0, left: 0 }

function screen() {
  const calls: string[] = []
  const told: ScreenLeaseState[] = []
  const clock = new ManualClock()
  let tell: (state: ScreenLeaseState) => void = () => {}
  const native = { fails: false, pings: true, removed: vi.fn(async () => {}) }
  const state = (runId: string): ScreenLeaseState => ({
    supported: true,
    orientation: 'landscape',
    insets,
    runId,
  })
  const plugin: MiniAppScreenPlugin = {
    acquire: async ({ runId, orientation }) => {
      calls.push(`acquire ${runId} ${orientation}`)
      if (native.fails) throw new Error('screen busy')
      return state(runId)
    },
    release: async ({ runId }) => calls.push(`release ${runId}`),
    ping: async ({ runId }) => {
      calls.push(`ping ${runId}`)
      if (!native.pings) throw new Error('no lease')
    },
    getState: async () => state('other'),
    setHeaderChrome: async () => {},
    addListener: async (_, listener) => {
      tell = listener
      return { remove: native.removed }
    },
  }
  const adapter = createMiniAppScreenAdapter(plugin, (next) => told.push(next), clock)
  // `tell` is looked up at each call, since the adapter replaces the empty function when it
  // registers its listener.
  return { adapter, calls, told, clock, native, state, tell: (next: ScreenLeaseState) => tell(next) }
}

test('a lease is granted, kept alive and given back', async () => {
  const { adapter, calls, told, clock, state, tell } = screen()
  await expect(adapter.acquire('landscape', 'a')).resolves.toEqual(state('a'))
  tell(state('stranger'))
  tell({ ...state('a'), orientation: 'portrait' })
  expect(told.map(({ runId, orientation }) => `${runId} ${orientation}`)).toEqual([
    'a landscape',
    'a portrait',
  ])

  // Ten seconds hold two pings at 5000 ms. Releasing b does nothing while a is held, and the ten
  // seconds after the release of a add no ping.
  await clock.advance(10_000)
  await adapter.release('b')
  await adapter.release('a')
  await clock.advance(10_000)
  expect(calls).toEqual(['acquire a landscape', 'ping a', 'ping a', 'release a'])
})

test('a newer request overtakes the older one, whose lease is given back', async () => {
  const { adapter, calls } = screen()
  const first = adapter.acquire('landscape', 'a')
  // Asked before the first queued step has run: a is then refused without reaching the plug-in,
  // yet its release is sent, as b is the current run id by then.
  const second = adapter.acquire('portrait', 'b')
  await expect(first).rejects.toMatchObject({ name: 'AbortError', message: 'Mini app changed' })
  await expect(second).resolves.toMatchObject({ runId: 'b' })
  await settled()
  expect(calls).toContain('release a')
  expect(calls).not.toContain('release b')
})

test('a lease asked for again under the same run id is not lost to the older request', async () => {
  const { adapter, calls } = screen()
  const first = adapter.acquire('landscape', 'a')
  await settled()
  // Whether the first request is granted or overtaken is left open; either way no release may go
  // out while its run id is in use again.
  const [, second] = await Promise.allSettled([first, adapter.acquire('portrait', 'a')])
  await settled()
  expect(second.status).toBe('fulfilled')
  expect(calls).toEqual(['acquire a landscape', 'acquire a portrait'])
})

test('a refusal is passed on', async () => {
  const { adapter, calls, native, clock } = screen()
  native.fails = true
  await expect(adapter.acquire('landscape', 'a')).rejects.toThrow('screen busy')
  await settled()
  // The release is sent after a refusal too, and no ping timer was started.
  expect(calls).toEqual(['acquire a landscape', 'release a'])
  expect(clock.pending).toBe(0)
})

test('a lost lease is told once', async () => {
  const { adapter, told, native, clock } = screen()
  await adapter.acquire('landscape', 'a')
  native.pings = false
  // Four pings would fit into this time, but the first that fails stops the timer. The undefined
  // reason belongs to the grant.
  await clock.advance(20_000)
  expect(told.map(({ reason }) => reason)).toEqual([undefined, 'screen-lease-lost'])
})

test('disposing gives the lease back and ends everything', async () => {
  const { adapter, calls, native } = screen()
  await adapter.acquire('landscape', 'a', { hideSystemStatus: false })
  await adapter.dispose()
  await settled()
  expect(calls.filter((call) => call.startsWith('release'))).toEqual(['release a'])
  expect(native.removed).toHaveBeenCalledOnce()
  await expect(adapter.acquire('portrait', 'b')).rejects.toThrow('miniapp-screen-closed')
})
