/*
 * Checks how Contacts brings together the relay's lists, its events and the user's own changes,
 * and which names result from them. testRelay answers each path from a table that tests rewrite
 * midway, where a number is an HTTP error status. A lagging list is played by leaving an old entry
 * in place, a lost answer by a 502. Tests that send events subscribe first and stop at the end,
 * and those about lag pass a ManualClock.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { copyPrefix } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import { testRelay } from '#relay/testRelay.ts'
import { clearImAux } from '#shared/im/auxStore.ts'
import { Contacts, contactsFor } from './Contacts.ts'
import { parseBlockList } from './contactRecords.ts'
import { imNotifyNames, peopleNames } from './names.ts'

/**
 * A function, so that each test gets objects of its own to change. Some rows are unusable on
 * purpose: {} and null among the friends, a text for outgoing, a bot without a name.
 */
const replies = () => ({
  'GET /app/im/friends': {
    friends: [{ username: 'Lin', kind: 'person' }, {}, null],
    incoming: [{ username: 'ming', message: '你好' }],
    outgoing: 'none',
  },
  'GET /app/im/remarks': { remarks: [{ username: 'lin', remark: '老林' }] },
  'GET /app/im/nicknames': {
    nicknames: [
      { username: 'lin', nickname: '林夏' },
      { username: 'chen', nickname: 'Rachel' },
    ],
  },
  'GET /app/im/bots': { bots: [{ id: 1 }, { id: 'b', name: 'Wiki' }] },
  'GET /app/im/blocks': { blocks: [{ username: 'Zhou' }] },
})

// Most tests sign in as demo, so contacts kept by one would be the starting point of the next.
beforeEach(() => clearImAux())

test('contacts are read part by part, and there at the next start', async () => {
  // Nicknames fail in the middle of the load, yet bots and blocks after them must still arrive.
  // isReady asks for friends and bots only.
  const relay = testRelay('demo', { ...replies(), 'GET /app/im/nicknames': 500 })
  const contacts = contactsFor(relay.ctl)
  expect(contacts.snapshot()).toMatchObject({ areFriendsKnown: false, friends: [] })
  await contacts.loadContacts()
  expect(contacts.snapshot()).toMatchObject({
    friends: [{ username: 'lin', kind: 'person' }],
    incoming: [{ username: 'ming', message: '你好' }],
    outgoing: [],
    bots: [{ id: 'b', name: 'Wiki', createdAt: 0 }],
    isReady: true,
  })
  expect([...contacts.snapshot().blocked]).toEqual(['zhou'])

  // The same account with a relay that has no replies plays the next start: whatever shows now was
  // kept by the phone.
  const next = contactsFor(testRelay('demo', {}).ctl)
  await next.loadContacts()
  expect(next.snapshot()).toMatchObject({
    areFriendsKnown: true,
    friends: [{ username: 'lin' }],
    isReady: false,
  })
  expect(next.snapshot().remarks.get('lin')).toBe('老林')
  expect([...next.snapshot().blocked]).toEqual(['zhou'])
  // Friends and bots both failed, but lin and Wiki were kept, so nothing is lacking.
  expect(next.snapshot().isLacking).toBe(false)
  // Another account sees nothing of what demo kept. Its bots can't be read and none were kept,
  // hence isLacking after the load.
  const other = contactsFor(testRelay('lin', { 'GET /app/im/friends': replies()['GET /app/im/friends'] }).ctl)
  expect(other.snapshot().friends).toEqual([])
  await other.loadContacts()
  expect(other.snapshot()).toMatchObject({ friends: [{ username: 'lin' }], isLacking: true })
})

test('what others change shows at once', async () => {
  const relay = testRelay('demo', replies())
  const contacts = contactsFor(relay.ctl)
  const stop = contacts.subscribe(() => {})
  // Subscribing starts the load and gives no promise to await, so the state is polled.
  await vi.waitFor(() => expect(contacts.snapshot().isReady).toBe(true))
  // Checked without waiting, since the name is applied straight from the event. Chen is stored as
  // chen, and the direction mark is dropped.
  relay.tellIm({ event: 'nickname', username: 'Chen', nickname: 'R. \u202eChen' })
  expect(contacts.snapshot().nicknames.get('chen')).toBe('R. Chen')
  relay.tellIm({ event: 'nickname', username: 'chen' })
  expect(contacts.snapshot().nicknames.has('chen')).toBe(false)
  relay.replies['GET /app/im/friends'] = { friends: [] }
  relay.tellIm({ event: 'friend' })
  await vi.waitFor(() => expect(contacts.snapshot().friends).toEqual([]))
  // A phone that waits for a computer's approval hears the relay, too.
  relay.replies['GET /app/im/friends'] = { friends: [{ username: 'yuan' }] }
  relay.tellStatus('pending')
  await vi.waitFor(() => expect(contacts.snapshot().friends).toMatchObject([{ username: 'yuan' }]))
  // Nobody tells who was blocked in another window, but that one stores it.
  relay.replies['GET /app/im/blocks'] = { blocks: [{ username: 'ming' }] }
  // Browsers send this event only to windows other than the one that wrote, so it is dispatched by
  // hand. It merely starts a load: ming comes from the relay's list set above, not from newValue.
  const [key, newValue] = [`${copyPrefix}demo:blocked`, '["ming"]']
  dispatchEvent(new StorageEvent('storage', { storageArea: localStorage, key, newValue }))
  await vi.waitFor(() => expect([...contacts.snapshot().blocked]).toEqual(['ming']))
  stop()
})

test('a request shows though the relay’s lists lag behind their events, and an answered one doesn’t come back', async () => {
  const relay = testRelay('demo', { ...replies(), 'POST /app/im/friends/respond': {} })
  const [before, asked] = [{ friends: [] }, replies()['GET /app/im/friends']]
  relay.replies['GET /app/im/friends'] = before
  const clock = new ManualClock()
  const contacts = new Contacts(signedInTo(relay.ctl), clock)
  const stop = contacts.subscribe(() => {})
  await vi.waitFor(() => expect(contacts.snapshot().isReady).toBe(true))
  relay.tellIm({ event: 'friend' })
  await contacts.loadContacts()
  relay.replies['GET /app/im/friends'] = asked
  // The load right after the event still read the old list. The later look that the event planned
  // finds the request once the clock moves.
  await clock.advance(10_000)
  await vi.waitFor(() => expect(contacts.snapshot().incoming).toHaveLength(1))
  // The relay goes on listing ming as somebody who asks, so without the remembered change the next
  // load would bring the request back. The capital letter checks that the account is normalized.
  await contacts.answerFriendRequest('Ming', true)
  await contacts.loadContacts()
  expect(contacts.snapshot()).toMatchObject({
    friends: [{ username: 'lin' }, { username: 'ming' }],
    incoming: [],
  })
  // What the relay says after a while counts.
  await clock.advance(10_000)
  await contacts.loadContacts()
  // The remembered change has run out by now, and the relay's unchanged list shows the request
  // again.
  expect(contacts.snapshot().incoming).toHaveLength(1)
  stop()
})

test('a new remark and who was blocked stay though the relay’s lists lag', async () => {
  const relay = testRelay('demo', {
    ...replies(),
    'POST /app/im/remarks': {},
    'POST /app/im/blocks': {},
    'DELETE /app/im/blocks/zhou': {},
  })
  const clock = new ManualClock()
  const contacts = new Contacts(signedInTo(relay.ctl), clock)
  await contacts.loadContacts()
  await contacts.saveRemark('Lin', '小林')
  await contacts.block('Chen')
  await contacts.unblock('zhou')
  await contacts.loadContacts()
  const shown = () => [contacts.snapshot().remarks.get('lin'), ...contacts.snapshot().blocked]
  // The relay's lists still say 老林 and zhou. Over them lie the three changes: the remark becomes
  // 小林, chen is added to [zhou], then zhou is taken out, which leaves [chen].
  expect(shown()).toEqual(['小林', 'chen'])
  // What the relay says after a while counts.
  await clock.advance(10_000)
  // Nothing here calls loadContacts: FreshChanges was given it and starts the load itself when the
  // changes run out.
  await vi.waitFor(() => expect(shown()).toEqual(['老林', 'zhou']))
})

test('what was loaded once more and says the same is no change', async () => {
  const contacts = contactsFor(testRelay('demo', replies()).ctl)
  await contacts.loadContacts()
  const before = contacts.snapshot()
  await contacts.loadContacts()
  // Identity, not equality: a load builds new arrays and maps, and if they say the same, the old
  // snapshot has to stay.
  expect(contacts.snapshot()).toBe(before)
})

test('what the relay took of my own changes shows at once, what it refused never does', async () => {
  const relay = testRelay('demo', {
    ...replies(),
    'DELETE /app/im/blocks/zhou': {},
    'POST /app/im/blocks': 403,
    'POST /app/im/remarks': {},
  })
  const contacts = contactsFor(relay.ctl)
  await contacts.loadContacts()
  // With this list unreadable, the loads that follow can't correct blocked, so what shows comes
  // from the changes themselves.
  relay.replies['GET /app/im/blocks'] = 503
  await contacts.unblock('zhou')
  expect(contacts.snapshot().blocked.size).toBe(0)
  // The look after the 403 meets the 503 and gives undefined, so the refusal is what the caller
  // gets.
  expect(await contacts.block('lin')).toMatchObject({ status: 403 })
  expect(contacts.snapshot().blocked.size).toBe(0)
  await contacts.saveRemark('Chen', '陈姐')
  expect(contacts.snapshot().remarks.get('chen')).toBe('陈姐')
  // A new start without replies: the unblocking must have reached the phone's store, too.
  expect(contactsFor(testRelay('demo', {}).ctl).snapshot().blocked.size).toBe(0)
})

test('who was blocked, let back in, renamed or is no friend any more isn’t said to have failed, though the answer got lost', async () => {
  const relay = testRelay('demo', {
    ...replies(),
    'POST /app/im/blocks': 502,
    'DELETE /app/im/blocks/lin': 502,
    'DELETE /app/im/friends/lin': 502,
    'POST /app/im/remarks': 502,
  })
  const { block, removeFriend, saveRemark, unblock } = contactsFor(relay.ctl)
  // The relay's list already has 老林 for lin, so the 502 counts as a lost answer. The empty name on
  // the next line doesn't match it, so there the 502 stays.
  expect(await saveRemark('Lin', '老林')).toEqual({ ok: {} })
  expect(await saveRemark('lin', '')).toMatchObject({ status: 502 })
  expect(await removeFriend('lin')).toMatchObject({ status: 502 })
  expect(await block('lin')).toMatchObject({ status: 502 })
  relay.replies['GET /app/im/friends'] = { friends: [] }
  expect(await removeFriend('lin')).toEqual({ ok: {} })
  // Spelled Lin here and lin in the calls, so the look must not depend on case.
  relay.replies['GET /app/im/blocks'] = { blocks: [{ username: 'Lin' }] }
  expect(await block('lin')).toEqual({ ok: {} })
  expect(await unblock('lin')).toMatchObject({ status: 502 })
  relay.replies['GET /app/im/blocks'] = { blocks: [] }
  expect(await unblock('lin')).toEqual({ ok: {} })
})

test('people have the name that I gave them, else their real one, else their own', () => {
  const contacts = {
    bots: [{ id: 'b1', name: 'Wiki', createdAt: 0 }],
    remarks: new Map([['a', 'A!']]),
    nicknames: new Map([
      ['a', 'An'],
      ['b', 'Ben'],
      ['c', 'Cy'],
      ['d', 'd'],
    ]),
  }
  const members = [
    { username: 'a', realName: 'Anna' },
    { username: 'b', realName: 'Benjamin', jobTitle: 'Cook', deptName: 'Kitchen' },
  ]
  const orgs = [{ id: 'o', name: 'O', members }]
  const { displayNameOf, fieldsOf, subtitleOf } = peopleNames(contacts, orgs)
  // B finds the entry of b, but somebody without any name is shown as typed, hence E and not e.
  expect(['a', 'B', 'c', 'E'].map(displayNameOf)).toEqual(['A!', 'Benjamin', 'Cy', 'E'])
  // c is shown as Cy, so the account adds something; E is already shown by its account and gets
  // nothing.
  expect(['b', 'c', 'E'].map(subtitleOf)).toEqual(['Kitchen · Cook', 'c', ''])
  expect(fieldsOf('a')).toMatchObject({ remark: 'A!', realName: 'Anna', nickname: 'An' })
  // d is left out because its nickname equals its account.
  expect(imNotifyNames(contacts, orgs)).toEqual({ a: 'A!', b: 'Benjamin', c: 'Cy' })
})

test('a list of blocked people is read with care', () => {
  // A time that is no number becomes 0, while a row without a username is dropped.
  expect(parseBlockList({ blocks: [{ username: 'a', at: 'now' }, { at: 5 }] })).toEqual([
    { username: 'a', at: 0 },
  ])
  // Not an empty list: undefined keeps the blocked accounts that are already shown.
  expect(parseBlockList({ blocks: {} })).toBeUndefined()
})
