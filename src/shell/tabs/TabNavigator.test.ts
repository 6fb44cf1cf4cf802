/*
 * Drives TabNavigator with a hand-made controller, cloud list and key-value store, and checks
 * which conversation is open, which computer is selected and what is stored. The helpers list and
 * cloud change the data and then tell the listeners, which makes the navigator settle within the
 * same call. Most expectations can therefore follow directly; only where a question is answered by
 * a promise does a test have to wait.
 */
import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { settled } from '#platform/manualClock.ts'
import { Changes } from '#relay/changes.ts'
import type { CloudHostRow } from '#relay/cloud/discovery.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { TabNavigator } from './TabNavigator.ts'

const row = (device: string, online = true): HostRow => ({ device, name: device, online })
const inCloud: CloudHostRow = { ...row('cloud-1'), cloudGeneration: 1, cloudCode: 1 }

/**
 * The navigator is started in here, so with "workspace" stored and a computer online a
 * conversation is already open when this returns.
 */
function setUp(hosts: HostRow[], stored: Record<string, string> = {}) {
  const changes = new Changes()
  const ctl = {
    hosts,
    hostsSeen: true,
    host: undefined as string | undefined,
    changes,
    selectHost(device: string) {
      ctl.host = device
      changes.tell()
    },
  }
  const store = memoryKeyValue(stored)
  const clouds = { list: { hosts: [] as CloudHostRow[], isKnown: true }, changes: new Changes() }
  const { subscribe } = clouds.changes
  const kept = { cloud: false }
  const seen = { snapshot: () => clouds.list, subscribe }
  const navigator = new TabNavigator(ctl, seen, () => kept.cloud, store)
  navigator.start()
  const list = (...rows: HostRow[]) => {
    ctl.hosts = rows
    changes.tell()
  }
  /** What is known of the assistant in the cloud; the same as before while its list is asked for anew. */
  const cloud = (state: 'online' | 'offline' | 'asked for') => {
    // While the list is asked for anew, the old rows stay but isKnown is false: the assistant
    // doesn't count as gone, yet it can't be selected.
    const isKnown = state !== 'asked for'
    const row = { ...inCloud, online: state === 'online' }
    clouds.list = { hosts: isKnown ? [row] : clouds.list.hosts, isKnown }
    clouds.changes.tell()
  }
  return { ctl, store, navigator, list, cloud, kept, open: () => navigator.snapshot().assistant?.device }
}

test.each([
  ['workspace', 'workspace'],
  ['me', 'me'],
  ['claude', 'code'],
  ['', 'code'],
])('a stored tab "%s" starts with %s', (stored, tab) =>
  expect(setUp([], { 'tovra.lastTab': stored }).navigator.snapshot().tab).toBe(tab),
)

test.each([
  ['the last one, even offline', 'nas', 'nas'],
  ['else the first that is online', 'gone', 'pc'],
])('the assistant tab opens %s', (_, last, device) => {
  // The remembered "nas" wins although it is offline. "gone" isn't listed, so the choice falls to
  // "pc", the first one online, past the offline "nas".
  const hosts = [row('nas', false), row('pc'), row('mac')]
  const { navigator, ctl, store, open } = setUp(hosts, { 'tovra.assistantDefault': last })
  navigator.selectTab('workspace')
  expect([open(), ctl.host, store.get('tovra.lastTab')]).toEqual([device, device, 'workspace'])
})

test('a computer that turns up later opens by itself, unless the user went to the list', () => {
  const { navigator, list, open } = setUp([], { 'tovra.lastTab': 'workspace' })
  list(row('mac'))
  expect(open()).toBe('mac')
  // Going back ends the waiting for a computer, so the "pc" that turns up next must not open.
  navigator.goBack()
  list(row('mac'), row('pc'))
  expect(open()).toBeUndefined()
})

test('the conversation that one left opens again, although another computer is on by now', () => {
  const { store, open } = setUp([row('mac'), row('pc')], { 'tovra.lastTab': 'workspace' })
  expect(open()).toBe('mac')
  // A second navigator stands for a later start: just the stored default is carried over, and
  // "mac" wins though only "pc" is online.
  const later = setUp([row('mac', false), row('pc')], {
    'tovra.lastTab': 'workspace',
    'tovra.assistantDefault': store.get('tovra.assistantDefault')!,
  })
  expect(later.open()).toBe('mac')
})

test('back and forth between the conversation and the list', () => {
  const { navigator, ctl, store, open } = setUp([row('mac'), row('pc')])
  navigator.openAssistant(row('pc'))
  expect([open(), ctl.host, store.get('tovra.assistantDefault')]).toEqual(['pc', 'pc', 'pc'])
  navigator.goBack()
  expect([open(), ctl.host]).toEqual([undefined, undefined])
  expect(navigator.returnToLastAssistant()).toBe(true)
  expect([open(), ctl.host]).toEqual(['pc', 'pc'])
  // The conversation is open again by now, so there is nothing to return to.
  expect(navigator.returnToLastAssistant()).toBe(false)
})

test('a conversation that asks first is left once the user agrees, whoever leads away', async () => {
  const { navigator, open } = setUp([row('mac'), row('pc')])
  navigator.openAssistant(row('mac'))
  // The first attempt to leave is refused and the second allowed, which is why the loop below
  // expects "mac" and then "pc".
  const answers = [false, true]
  const ask = vi.fn(async () => answers.shift()!)
  const withdraw = navigator.questions.assistant.add(ask)
  navigator.selectTab('me')
  navigator.selectTab('workspace')
  // Changing tabs keeps the conversation open, so nobody is asked.
  expect([ask.mock.calls.length, open()]).toEqual([0, 'mac'])
  for (const left of ['mac', 'pc']) {
    navigator.openAssistant(row('pc'))
    // The answer comes through a promise, so the old conversation must still be open right after
    // the call.
    expect(open()).toBe('mac')
    await settled()
    expect(open()).toBe(left)
  }
  answers.push(false)
  expect(await navigator.mayEnd()).toBe(false)
  // With the question withdrawn, going back takes effect without waiting.
  withdraw()
  navigator.goBack()
  expect(open()).toBeUndefined()
})

test.each(['workspace', 'me'] as const)(
  'a computer may be away as long as it is listed, whichever tab shows (%s)',
  (tab) => {
    const { navigator, ctl, list, open } = setUp([row('mac'), row('pc')])
    navigator.selectTab('workspace')
    navigator.selectTab(tab)
    list(row('mac', false), row('pc'))
    expect([open(), ctl.host]).toEqual(['mac', 'mac'])
    // Being offline was no reason to leave; missing from the list is, and the selection goes with
    // it.
    list(row('pc'))
    expect([open(), ctl.host]).toEqual([undefined, undefined])
  },
)

test('an assistant in the cloud stays open beside the other tabs, and the default one stays a computer', () => {
  const { navigator, ctl, store, cloud, open } = setUp([row('mac')], { 'tovra.assistantDefault': 'mac' })
  cloud('online')
  navigator.openAssistant(inCloud)
  navigator.selectTab('code')
  navigator.selectTab('workspace')
  // The conversation in the cloud survives the change of tabs, while the stored default is still
  // "mac".
  expect([open(), ctl.host, store.get('tovra.assistantDefault')]).toEqual(['cloud-1', 'cloud-1', 'mac'])
})

test('it is left at once when it goes off, and Back leads there only while it is there', () => {
  const { navigator, ctl, cloud, open } = setUp([row('mac')])
  cloud('online')
  navigator.openAssistant(inCloud)
  cloud('offline')
  expect([open(), ctl.host]).toEqual([undefined, undefined])

  cloud('online')
  navigator.openAssistant(inCloud)
  navigator.goBack()
  cloud('offline')
  // Should this step bring the conversation back, settle finds the assistant gone in the same call
  // and drops it again.
  navigator.returnToLastAssistant()
  expect([open(), ctl.host]).toEqual([undefined, undefined])
})

test('a renewed sign-in, which forgets the selection, leaves it open until its list is there again', () => {
  const { navigator, ctl, cloud, open } = setUp([row('mac')])
  cloud('online')
  navigator.openAssistant(inCloud)
  cloud('asked for')
  // Plays the sign-in that forgets the selection. It stays undefined until the list is known
  // again, and then settle selects the assistant anew.
  ctl.host = undefined
  navigator.selectTab('me')
  expect([open(), ctl.host]).toEqual(['cloud-1', undefined])
  cloud('online')
  expect([open(), ctl.host]).toEqual(['cloud-1', 'cloud-1'])
})

test('each tab has a computer of its own, and the one of the open tab is selected', () => {
  const { navigator, ctl, list } = setUp([row('mac'), row('pc')], { 'tovra.lastTab': 'workspace' })
  navigator.selectTab('code')
  navigator.openComputer(row('pc'), 's1')
  const now = () => [ctl.host, navigator.snapshot().computer?.device, navigator.panels.snapshot().open]
  // The session opened with the computer shows as a chat panel, and it must still be there after a
  // visit to the other tab.
  expect(now()).toEqual(['pc', 'pc', [{ kind: 'chat', id: 's1' }]])
  navigator.selectTab('workspace')
  expect(now()[0]).toBe('mac')
  navigator.selectTab('code')
  expect(now()).toEqual(['pc', 'pc', [{ kind: 'chat', id: 's1' }]])
  list(row('mac'))
  // Losing "pc" closes its panels, and the selection falls to "mac", whose conversation is still
  // open.
  expect(now()).toEqual(['mac', undefined, []])
})

test('an assistant in the cloud that is started anew stays open, and is spoken to again when it is back', () => {
  const { navigator, ctl, cloud, kept, open } = setUp([row('mac')])
  cloud('online')
  navigator.openAssistant(inCloud)
  // From here on isCloudKept answers true, so going offline takes away the selection but not the
  // conversation.
  kept.cloud = true
  cloud('offline')
  expect([open(), ctl.host]).toEqual(['cloud-1', undefined])
  cloud('online')
  expect([open(), ctl.host]).toEqual(['cloud-1', 'cloud-1'])
})

test('without any computer the assistant in the cloud opens by itself, once', () => {
  const { navigator, ctl, cloud, list, open } = setUp([])
  // Until the computers have been seen, an empty list proves nothing, so the assistant in the
  // cloud must not open yet.
  ctl.hostsSeen = false
  cloud('online')
  navigator.selectTab('workspace')
  expect(open()).toBeUndefined()
  ctl.hostsSeen = true
  // Tells of a list that is still empty but now counts as seen.
  list()
  expect([open(), ctl.host]).toEqual(['cloud-1', 'cloud-1'])
  navigator.goBack()
  navigator.selectTab('code')
  navigator.selectTab('workspace')
  // It has opened by itself once, so coming back to the tab shows the list.
  expect(open()).toBeUndefined()
})
