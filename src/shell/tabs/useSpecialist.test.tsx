/*
 * Follows a colleague's conversation from one computer to another while a room lies over it. The
 * conversation opens on `mac`, a room is opened, and the reply then names `pc`. The tabs must stay
 * on `mac` until the rooms close, and only then move.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { oaSpecialistFor } from '#oa/specialist/OaSpecialist.ts'
import { settled } from '#platform/manualClock.ts'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { testRelay } from '#relay/testRelay.ts'
import { Store } from '#shared/Store.ts'
import { openRooms } from '#ui/rooms.ts'
import type { TabNavigator } from './TabNavigator.ts'
import { useSpecialist } from './useSpecialist.ts'

// `openRooms` is shared by the whole module, so a room left open would cover the next test's
// conversation.
afterEach(() => {
  openRooms.closeAll()
  vi.unstubAllGlobals()
})

/**
 * Both replies carry the same session `s1`; only the host in the lease differs.
 */
const on = (hostId: string) => ({
  colleague: { id: 'oa', sessionId: 's1', name: 'OA 专员', kind: 'oa' },
  ready: true,
  lease: { hostId, epoch: 1 },
})

/** Where conversations with colleagues open. */
class Tabs extends Store<{ tab: string; colleague?: { session: string; host: HostRow } }> {
  /**
   * Stands in for the navigator's method, so `host` shows where the hook has led.
   */
  openColleague = (host: HostRow, session: string) => this.change({ colleague: { session, host } })
  get host() {
    return this.snapshot().colleague?.host.device
  }
}

function Shell({ ctl, tabs }: { ctl: MultiNodeController; tabs: Tabs }) {
  useSpecialist(ctl, tabs as unknown as TabNavigator)
  return null
}

test('a conversation that moves on leads nobody away from what they have opened over it', async () => {
  const request = 'GET /app/colleagues/oa/session'
  const { count, ctl: relay, replies, tellColleagues } = testRelay('me', { [request]: on('mac') })
  const hosts = ['mac', 'pc'].map((device) => ({ device, online: true }) as HostRow)
  const ctl = Object.assign(relay, { changes: new Changes(), hosts }) as unknown as MultiNodeController
  const tabs = new Tabs({ tab: 'colleagues' })
  await render(<Shell ctl={ctl} tabs={tabs} />)
  await oaSpecialistFor(ctl).open('s1')
  expect(tabs.host).toBe('mac')

  openRooms.open({ room: 'office' })
  await settled()
  replies[request] = on('pc')
  count(request)
  tellColleagues()
  // That nothing happens can't be polled for, so the test waits 100 ms before it expects no
  // request and an unchanged host.
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect([count(request), tabs.host]).toEqual([0, 'mac'])
  openRooms.closeAll()
  await expect.poll(() => tabs.host).toBe('pc')
})
