/*
 * Tests how chats and pages take each other's place, and how requests to open a chat are carried
 * out, against a sandbox relay. Each test gets a new account with its own `Messaging`, `Places`
 * and started `OpenRequests`; the helpers read these shared variables at the moment they are
 * called. Tests that depend on the relay's answer refresh the list or poll with `vi.waitFor`,
 * while the others check the state right after the call.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { testPhone } from '#relay/testPhone.ts'
import { requestImOpen } from '#shared/pendingRoutes.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import type { Messaging } from '../data/Messaging.ts'
import { signInTo } from '../data/testSignIn.ts'
import { hideChat } from '../home/chats/chatActions.ts'
import { OpenRequests } from './OpenRequests.ts'
import { type ImPage, Places } from './Places.ts'

vi.stubGlobal('window', new EventTarget())

const phones = testPhone(startSandbox)
let username: string
let messaging: Messaging
let places: Places

beforeEach(async () => {
  const account = phones.newAccount()
  username = account.username!
  const it = await signInTo(phones, account)
  messaging = it.messaging
  places = new Places(messaging)
  const stop = new OpenRequests(places, messaging).start()
  // Vitest runs the returned function after each test, so the listener of one test can't open
  // chats in the `Places` of the next.
  return () => {
    stop()
    it.close()
  }
})

/**
 * Creates the group in the sandbox only. The client's list doesn't know it yet, which the tests of
 * early requests depend on.
 */
const newGroup = () => {
  const group = { action: 'group', account: username, title: '徒步', members: ['lin'] }
  return (phones.sandbox.control(group) as { conv: string }).conv
}
const open = () => places.visit?.conv
const kinds = () => places.pages.snapshot().open.map(({ kind }) => kind)
const ask = (conv: string, seq?: number) => requestImOpen(messaging.signIn.ctl.account, conv, seq)

test('a chat takes the place of pages, but lies over a post that is being written, which Back finds again', () => {
  places.openPage({ kind: 'person', username: 'lin' })
  places.openPage({ kind: 'moments', author: 'lin' })
  // The profile is open already, beneath the moments. Asking for it again uncovers it instead of
  // stacking a second one, so one page is left.
  places.openPage({ kind: 'person', username: 'lin' })
  expect(kinds()).toEqual(['person'])
  places.choosePage({ kind: 'notices' })
  places.openPage({ kind: 'compose' })
  // The name is given as `Lin` but the chat is `new:lin`, so the spelling is normalised. Of the
  // pages, only the post being written stays beneath.
  places.openDirectChat('Lin')
  expect([open(), kinds()]).toEqual(['new:lin', ['compose', 'chat']])
  // Leaves whichever page is on top, by its visit. The first call takes the chat away and with it
  // `places.visit`; the second takes the post.
  const leave = () => places.pages.leave(places.pages.visitOf(places.pages.snapshot().open.at(-1)!))
  leave()
  expect([open(), kinds()]).toEqual([undefined, ['compose']])
  leave()
  expect([open(), kinds()]).toEqual([undefined, []])
})

test('a page that closes late takes no other one with it, and questions end with their place', () => {
  const person: ImPage = { kind: 'person', username: 'lin' }
  places.openPage(person)
  // The signal has to be taken while the profile is open, because it belongs to that place;
  // opening the next page aborts it.
  const { left } = places
  places.openPage({ kind: 'compose' })
  places.closePage(person)
  expect([kinds(), left.aborted]).toEqual([['compose'], true])
  // The profile is gone by now, so closing it a second time must not fall back on the page that is
  // on top.
  places.closePage(person)
  expect(kinds()).toEqual(['compose'])
})

test('a chat that is open comes to light when it is asked for again', () => {
  places.openDirectChat('lin')
  const { visit } = places
  // Covers the chat with a page of its own. Asking for the same chat must clear that page and keep
  // the same visit object, not build a new one.
  visit!.pages.open({ kind: 'info' })
  places.openDirectChat('lin')
  expect([places.visit, visit!.pages.snapshot().open]).toEqual([visit, []])
})

test('whoever follows a notification of the chat that is open has read it at once', async () => {
  const { chats, openChat, threads } = messaging
  const conv = newGroup()
  ask(conv)
  await vi.waitFor(() => expect(open()).toBe(conv))
  openChat.attend({ isVisible: true })
  // The promise never resolves, so the user stays led away from the chat. That is why the message
  // counts as unread, 1, although the chat is open and visible.
  void openChat.leadAway(new Promise(() => {}))
  phones.sandbox.control({ action: 'message', account: username, from: 'lin', conv, text: '八点走' })
  await chats.refreshConversations()
  await threads.catchUp(conv)
  expect(chats.find(conv)?.unread).toBe(1)
  // Nothing is awaited before the next check: the count has to drop from 1 to 0 within the request
  // itself.
  ask(conv)
  expect(chats.find(conv)?.unread).toBe(0)
})

test('what a notification names opens as soon as the list has it', async () => {
  const conv = newGroup()
  ask(conv)
  // The request came before the list had the group, so it waits; it is carried out once the row
  // arrives.
  expect(open()).toBeUndefined()
  await vi.waitFor(() => expect(open()).toBe(conv))
  places.openPage({ kind: 'notices' })
  // A target beginning with `view:` chooses a view of the home instead of a chat, and closes the
  // pages that are open.
  ask('view:contacts')
  expect([places.snapshot().view, kinds()]).toEqual(['contacts', []])
})

test('but not once the user has gone elsewhere, nor for somebody else', async () => {
  const conv = newGroup()
  ask(conv)
  places.openDirectChat('lin')
  // Now the list does have the group, which would have fulfilled the waiting request if the direct
  // chat had not replaced it.
  await messaging.chats.refreshConversations()
  requestImOpen('somebody', conv)
  expect([messaging.chats.find(conv)?.id, open()]).toEqual([conv, 'new:lin'])
})

test('a friend’s chat that was deleted from the list opens with what was said there', async () => {
  phones.sandbox.control({ action: 'message', account: username, from: 'lin', text: '八点走' })
  const [row] = (await messaging.chats.refreshConversations())!.filter(({ peer }) => peer === 'lin')
  expect(await hideChat(messaging, row!)).toBe(true)
  // The row must be out of the list first; otherwise the test would only show that a listed chat
  // can be opened.
  await vi.waitFor(() => expect(messaging.chats.snapshot().rows).not.toContain(row))
  places.openDirectChat('Lin')
  // The old id comes back rather than `new:lin`, and that is what lets the earlier message load
  // again.
  expect(open()).toBe(row!.id)
  const words = () => places.visit!.thread.snapshot().rows.map(({ body }) => body)
  await vi.waitFor(() => expect(words()).toEqual(['八点走']))
})

const desk = { device: 'desk', name: 'Desk', version: '3.2.0', platform: 'linux' }

test('the first opening begins the chat with an assistant, unless the user has gone on meanwhile', async () => {
  phones.sandbox.control({ action: 'computer', account: username, ...desk })
  // Hides the helper of the same name within this test. The spy still calls through, so the
  // sandbox gives real answers while the requests are counted.
  const ask = vi.spyOn(messaging.signIn, 'ask')
  places.openAssistantChat('desk')
  // Asked twice before the first answer is there, the relay must still get a single `open=1`
  // request.
  places.openAssistantChat('desk')
  await vi.waitFor(() => expect(open()).toMatch(/^a:/))
  expect(ask.mock.calls.filter(([, path]) => path.includes('open=1'))).toHaveLength(1)
  const [conv, visit] = [open(), places.visit]
  expect(messaging.chats.find(conv!)).toMatchObject({ assistantHostId: 'desk' })
  places.openAssistantChat('desk')
  await vi.waitFor(() => expect(places.visit).toBe(visit))

  // Nobody has this id, so the opening fails. The direct chat opened meanwhile must stay in place
  // when that answer arrives.
  places.openColleagueChat('nobody')
  places.openDirectChat('lin')
  await messaging.chats.refreshConversations()
  expect([open(), messaging.notice.snapshot().text]).toEqual(['new:lin', ''])
  // This time the user goes nowhere else, so the failure is told in a notice, and the direct chat
  // still stays open.
  places.openColleagueChat('nobody')
  await vi.waitFor(() => expect(messaging.notice.snapshot().text).not.toBe(''))
  expect(open()).toBe('new:lin')
})
