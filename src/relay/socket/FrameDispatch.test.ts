/*
 * Feeds frames through a scripted socket into a real Controller and checks which listeners hear
 * them, in what shape, and which frames are dropped. Before each test a fresh relay greets a new
 * controller with an empty list of computers. Frames that need no decryption are handed on
 * synchronously, so the expectations can follow a delivery without waiting.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { Controller } from '../controller.ts'
import { ScriptedRelay } from '../scriptedRelay.ts'

let relay: ScriptedRelay
let ctl: Controller

beforeEach(async () => {
  relay = await ScriptedRelay.start()
  ctl = new Controller(relay.adapters)
  ctl.connectWithKey('wss://relay.example.org', 'token', 'ann', relay.key, 'phone')
  relay.greet()
})

/**
 * The route repeats the org and the day, with the colon of a:b escaped as %3A. A row that changes
 * only the day to 2026-02-27 therefore no longer matches its route and goes unheard.
 */
const notice = {
  t: 'oa',
  event: 'att-notice',
  org: 'a:b',
  day: '2026-02-28',
  kind: 'missed',
  title: '缺卡',
  body: '上班',
  route: 'oa-att:a%3Ab:2026-02-28',
}
const revoked = { t: 'miniapp', event: 'revoked', appId: 'app', revision: 2, reason: 'banned' }
const signal = {
  t: 'miniapp-room',
  appId: 'app',
  code: 'ABCD2345',
  event: 'signal',
  seat: 7,
  playerId: 'p',
  data: null,
}

type Registration =
  'onIm' | 'onOa' | 'onDocs' | 'onDrive' | 'onMiniApp' | 'onMiniAppRoom' | 'onNotebookChanged'

// Undefined means that the listener isn't called, while an empty list means one call without
// arguments. The day 2026-02-30 comes with a matching route, so it is the calendar that rules it
// out.
test.each<[Registration, object, unknown[] | undefined]>([
  ['onIm', { t: 'im', event: 'nickname', nickname: 'N', extra: 1 }, [{ event: 'nickname', nickname: 'N' }]],
  ['onIm', { t: 'im', event: 'friend', request: true }, [{ event: 'friend', request: true }]],
  ['onOa', { t: 'oa', event: 'approval', org: 'o' }, [{ event: 'approval', org: 'o' }]],
  ['onOa', { ...notice, extra: 1 }, [notice]],
  ['onOa', { ...notice, day: '2026-02-27' }, undefined],
  ['onOa', { ...notice, day: '2026-02-30', route: 'oa-att:a%3Ab:2026-02-30' }, undefined],
  ['onOa', { ...notice, body: 'two\nlines' }, undefined],
  ['onOa', { ...notice, kind: 'other' }, undefined],
  ['onDocs', { t: 'docs', event: 'ops', doc: 'd', rev: 3 }, [{ event: 'ops', doc: 'd', rev: 3 }]],
  ['onDrive', { t: 'drive', event: 'changed', conv: '' }, [{ event: 'changed', conv: '' }]],
  ['onMiniApp', revoked, [revoked]],
  ['onMiniApp', { ...revoked, reason: 'expired' }, undefined],
  ['onMiniAppRoom', signal, [signal]],
  ['onMiniAppRoom', { ...signal, seat: 8 }, undefined],
  ['onMiniAppRoom', { ...signal, code: 'ABCD234O' }, undefined],
  ['onNotebookChanged', { t: 'notebook', event: 'changed' }, []],
  ['onNotebookChanged', { t: 'notebook', event: 'opened' }, undefined],
])('%s hears of %j', (registration, frame, heard) => {
  const listener = vi.fn()
  const stop = ctl[registration](listener)
  relay.socket.deliver(frame)
  expect(listener.mock.calls).toEqual(heard ? [heard] : [])
  stop()
  relay.socket.deliver(frame)
  expect(listener).toHaveBeenCalledTimes(heard ? 1 : 0)
})

test('a request for the user reaches who watches its computer, and the whole app', () => {
  const watcher = vi.fn()
  const everyone = vi.fn()
  ctl.watchHost('mac', { attention: watcher })
  ctl.onAttention(everyone)
  relay.socket.deliver({ t: 'attention', attention: { id: 'a', host: 'mac' } })
  relay.socket.deliver({ t: 'attention', attention: { id: 'b', host: 'pc' } })
  expect(watcher).toHaveBeenCalledExactlyOnceWith({ id: 'a', host: 'mac' })
  expect(everyone).toHaveBeenCalledTimes(2)
})

// onMessage calls startsWith on the type, so a number such as 5 must be stopped before it gets
// there. The name toString is inherited by any plain object, so a bare lookup in the handler table
// would find a function.
test.each([
  'not json',
  '[]',
  '"text"',
  '{"t":5}',
  '{"t":"unheard-of"}',
  '{"t":"toString"}',
  '{"t":"from-host"}',
])('%s changes nothing', (text) => {
  relay.socket.deliver(text)
  expect(ctl.status).toBe('online')
})
