/*
 * Plays several starts of the app over one key-value store, with a clock that is moved by hand. An
 * earlier start fills the store through usedBefore, and a later one reads it when startApp calls
 * rememberHosts. From there each test lets time pass or lets regions answer, and compares the rows
 * that the controller shows.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import type { RelayNodeId } from '#relay/http/relayNodes.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { rememberHosts } from './rememberHosts.ts'

const mac: HostRow = { device: 'mac', name: '书房', online: true, version: '3.8.2' }
const nas: HostRow = { device: 'nas', name: '仓库', online: false }
const pc: HostRow = { device: 'pc', name: '办公', online: true }

/** One start of the app, on a phone that keeps what earlier ones left. */
function startApp(store = memoryKeyValue(), username = 'ann') {
  const ctl = new MultiNodeController({}, store)
  const clock = new ManualClock()
  ctl.username = username
  // A region without a connection is passed over by rememberHosts, so each gets one before it is
  // called.
  for (const region of ctl.children.values()) region.conn = { url: 'wss://r', token: 't', deviceId: 'd' }
  const stop = rememberHosts(ctl, store, clock)
  const tell = (id: RelayNodeId, ...hosts: HostRow[]) => {
    // An answer is both the rows and hostsSeen; changed() then announces them, or the subscriber
    // would not look again.
    const region = ctl.children.get(id)!
    Object.assign(region, { hosts, hostsSeen: true })
    region.changed()
  }
  const shown = () => ctl.hosts.map(({ device, online }) => `${device} ${online ? 'on' : 'off'}`)
  return { ctl, clock, store, stop, tell, shown }
}

/**
 * The computer that is off is told first, so that the later order, mac before nas, proves the
 * sorting by who was last online.
 */
function usedBefore() {
  const { store, tell, stop } = startApp()
  tell('cn', nas, mac)
  tell('intl', pc)
  stop()
  return store
}

test('a start without a network shows the last list a moment later, as offline', async () => {
  const { clock, shown, ctl, tell } = startApp(usedBefore())
  // The wait is 1000 ms: at 999 nothing shows yet, and one more millisecond brings the remembered
  // rows.
  await clock.advance(999)
  expect(shown()).toEqual([])
  await clock.advance(1)
  // Remembered rows do not count as an answer, so hostsSeen stays false while they show.
  expect([shown(), ctl.hostsSeen, ctl.nodeOf('pc')]).toEqual([
    ['mac off', 'nas off', 'pc off'],
    false,
    'intl',
  ])
  expect(ctl.hosts[0]).toEqual({ ...mac, online: false })

  // An empty answer is an answer too: it takes away the remembered mac and nas.
  tell('cn')
  tell('intl', pc)
  expect(shown()).toEqual(['pc on'])
})

test('a computer that is removed without a network stays away, also the last one', async () => {
  const { clock, shown, ctl } = startApp(usedBefore())
  await clock.advance(1000)
  // pc is the only row of its region, and removing it must not bring the remembered list back.
  for (const device of ['pc', 'mac', 'nas']) ctl.forgetHost(device)
  expect(shown()).toEqual([])
})

test('once one region has told its computers, those of the others are not missing', () => {
  const { shown, tell } = startApp(usedBefore())
  // The clock stands still here: the first answer of one region ends the wait for the others, so
  // pc shows at once as off.
  tell('cn', mac)
  expect(shown()).toEqual(['mac on', 'pc off'])
})

test('another user sees nothing of it, nor does anyone after the sign-out', async () => {
  // The stored list carries the name ann, so it is read as empty for bob.
  const other = startApp(usedBefore(), 'bob')
  await other.clock.advance(5000)
  expect(other.shown()).toEqual([])

  const { ctl, clock, shown } = startApp(usedBefore())
  ctl.close()
  await clock.advance(5000)
  expect(shown()).toEqual([])
})
