/*
 * Drives the whole chat page in a real browser against a scripted relay. Tests shape the replies
 * with relayWith, open a chat through openChat, and then work from outside by clicks and keys, or
 * from inside through the messaging and places that openChat hands back. A reply given as a
 * function is asked at each request, so a test can change the data behind it and call catchUp to
 * play what comes later. Several tests use a chat partner of their own, which keeps their messages
 * apart from those of other tests.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setComposerVoiceMode } from '#composer/talk/voiceMode.ts'
import { rememberImageUrl } from '#files/relay/chatMedia.ts'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { heldReply, testRelay } from '#relay/testRelay.ts'
import { agreeToAi } from '#shared/account/testAiConsent.ts'
import { clearImAux } from '#shared/im/auxStore.ts'
import { announce } from '#ui/announce.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { useStore } from '#ui/useStore.ts'
import { messagingFor } from '../../data/Messaging.ts'
import { ChatGallery } from '../../data/threads/ChatGallery.ts'
import { ImContext } from '../../Im.ts'
import { chatIn, Places } from '../../places/Places.ts'
import { ImChatPage } from './ImChatPage.tsx'

// vitest lifts this call above the imports, so the page and the tests share one mock, and a test
// can check what would be read out.
vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))

agreeToAi()

// Settings that one test leaves in localStorage would otherwise carry over into the next.
beforeEach(() => localStorage.clear())

/**
 * One number gives a message its seq, id, time and wording: message(3) is m3 with the text 第 3 条.
 * Tests find a message on the page by that number, and spread the object to replace single fields.
 */
const message = (seq: number) => ({
  seq,
  id: `m${seq}`,
  sender: 'ming',
  type: 'text',
  body: `第 ${seq} 条`,
  at: seq,
})

/**
 * Fields passed in come last and win. The lastSeq of 20 fits the twenty messages that relayWith
 * serves by default.
 */
const chat = (more: object = {}) => ({
  id: 'd:demo+ming',
  kind: 'direct',
  peer: 'ming',
  lastSeq: 20,
  unread: 0,
  ...more,
})

const juniper = { id: 'org', name: '青桐设计' }
/**
 * The organisation holds only the user, and the default list of friends is empty. That makes ming
 * a stranger unless a test says otherwise.
 */
const staff = [{ username: 'demo', realName: '叶知秋' }]

/**
 * Replies passed in replace the default of the same route and leave the others alone. A number
 * stands for an HTTP status, such as 500, and a function gives its answer when the request comes.
 * The index starts at 0, so the default messages run from 1 to 20.
 */
const relayWith = (more: Parameters<typeof testRelay>[1] = {}, row = chat()) =>
  testRelay('demo', {
    'GET /app/im/conversations': { conversations: [row] },
    'GET /app/im/pull': { messages: Array.from({ length: 20 }, (_, at) => message(at + 1)), latest: 20 },
    'GET /app/im/friends': { friends: [], incoming: [], outgoing: [] },
    'GET /app/im/bots': { bots: [] },
    'GET /app/im/blocks': { blocks: [] },
    'GET /app/oa/orgs': { orgs: [juniper] },
    'GET /app/oa/orgs/org': { members: staff },
    'POST /app/im/read': {},
    ...more,
  })

/**
 * Draws whatever visit the places hold, and nothing when there is none. The key gives each visit a
 * mount of its own, which ImChatPage relies on to keep nothing of another chat.
 */
function OpenVisit({ places }: { places: Places }) {
  const visit = useStore(places.pages, chatIn)
  return visit && <ImChatPage key={visit.key} visit={visit} wide={false} onBack={places.closeChat} />
}

/** The page of a chat as it opens from the list. */
async function openChat(relay: ReturnType<typeof testRelay>, conv = 'd:demo+ming', more: object = {}) {
  // Emptied before the messaging is made, so that it doesn't start with what an earlier test has
  // put there.
  clearImAux()
  const ctl = Object.assign(relay.ctl, {
    changes: new Changes(),
    hosts: [],
    colleagues: [],
    imStatus: 'online',
    // Never settles, so what is sent this way gets no answer and stays on its way. Tests that send
    // something therefore look for it in the thread or the outbox, and take it out again at their
    // end.
    imSend: () => new Promise(() => {}),
    ...more,
  }) as unknown as MultiNodeController
  const messaging = messagingFor(ctl)
  // The list has to be there before the chat opens, so that the page finds its row, with unread
  // count and peerBot, when it first renders. A chat such as new:emma has no row at this point.
  await messaging.chats.refreshConversations()
  const places = new Places(messaging)
  places.openChat(conv)
  const page = await render(
    <ImContext value={{ ctl, messaging, places }}>
      <div style={{ height: 700 }}>
        <OpenVisit places={places} />
      </div>
    </ImContext>,
  )
  return { messaging, page, places }
}

const friendGate = /你们不在同一企业/
const othersBot = /这是别人的机器人/

// A case gives the replies that differ, the changes to the row, and the notice expected. Where
// organisations or friends can't be fetched no gate shows: not knowing somebody's standing isn't
// taken for being strangers. With peerBot set, the list of one's own bots decides: empty by
// default, it makes the peer somebody else's.
test.each<[string, Parameters<typeof testRelay>[1], object, RegExp | undefined]>([
  ['a stranger', {}, {}, friendGate],
  ['a friend', { 'GET /app/im/friends': { friends: [{ username: 'ming' }] } }, {}, undefined],
  [
    'somebody of my organisation',
    { 'GET /app/oa/orgs/org': { members: [...staff, { username: 'ming', realName: '明明' }] } },
    {},
    undefined,
  ],
  ['somebody, while the organisations aren’t there', { 'GET /app/oa/orgs': 500 }, {}, undefined],
  ['somebody, while the friends aren’t there', { 'GET /app/im/friends': 500 }, {}, undefined],
  ['somebody who is blocked', { 'GET /app/im/blocks': { blocks: [{ username: 'ming' }] } }, {}, undefined],
  ['somebody else’s bot', {}, { peerBot: true }, othersBot],
  ['my own bot', { 'GET /app/im/bots': { bots: [{ id: 'b', name: 'Ming' }] } }, { peerBot: true }, undefined],
])('%s: what stands before writing', async (_, replies, row, gate) => {
  const relay = relayWith(replies, chat(row))
  const { page } = await openChat(relay)
  await expect.element(page.getByText('第 20 条')).toBeVisible()
  if (gate) await expect.element(page.getByText(gate)).toBeVisible()
  else
    await vi.waitFor(() =>
      expect(relay.count('GET /app/im/blocks') + relay.count('GET /app/oa/orgs')).toBe(0),
    )
  // The patterns are compared by identity, which works because the table holds these very
  // constants. Both checks run for all cases, so a stranger is also shown to keep the text field,
  // and somebody else's bot to bring no friend gate.
  expect(page.getByText(friendGate).query() !== null).toBe(gate === friendGate)
  expect(page.getByRole('textbox').query() === null).toBe(gate === othersBot)
})

test('a stranger is asked once, and the banner tells what has become of it', async () => {
  const lists = { friends: [], incoming: [], outgoing: [] as object[] }
  // Held back until give is called, so the test can look at the button while the request is on its
  // way.
  const answer = heldReply<object>()
  const request = vi.fn(() => answer.reply)
  const relay = relayWith({ 'GET /app/im/friends': () => lists, 'POST /app/im/friends/request': request })
  const { page } = await openChat(relay)
  const add = page.getByRole('button', { name: '加好友' })
  // What appears by itself takes no tap at first.
  await vi.waitFor(async () => {
    // Tried again until a tap gets through. The double click also covers an impatient second tap:
    // the comparison at the end allows a single request in all.
    await userEvent.dblClick(add)
    expect(request).toHaveBeenCalled()
  })
  await expect.element(page.getByRole('button', { name: '发送中…' })).toBeDisabled()
  // Changed before the answer is given, because FriendGate reloads the contacts as soon as it has
  // one. The other way round it could load a list without the request, and offer the button again.
  lists.outgoing.push({ username: 'ming' })
  answer.give({ status: 'pending' })
  await expect.element(page.getByText('好友申请已发出,等待对方验证')).toBeVisible()
  expect(request.mock.calls).toEqual([[{ to: 'ming', message: '' }]])
})

// Nine unread messages bring neither button, ten bring the recap, sixteen bring the jump as well.
// So the recap begins at exactly ten, while the jump is only known to begin somewhere from eleven
// to sixteen.
test.each([
  [9, false, false],
  [10, true, false],
  [16, true, true],
])('%i unread messages', async (unread, hasRecap, hasJump) => {
  // The newest message is 20, so 16 unread ones begin at 21 - 16 = 5.
  const row = chat({ unread, firstUnreadSeq: 21 - unread })
  const { page } = await openChat(relayWith({}, row))
  await expect.element(page.getByText('第 20 条')).toBeVisible()
  expect(page.getByRole('button', { name: 'AI 速览未读' }).query() !== null).toBe(hasRecap)
  expect(page.getByRole('button', { name: `${unread} 条新消息` }).query() !== null).toBe(hasJump)
})

test('Back closes the search, then the page from which it was opened, then nothing is left to close', async () => {
  const { page } = await openChat(relayWith())
  await page.getByRole('button', { name: '聊天信息' }).click()
  await page.getByRole('button', { name: '查找聊天记录' }).click()
  await expect.element(page.getByRole('searchbox')).toHaveFocus()
  // The page with the chat's details is out of sight while the search stands over it, and Escape
  // brings it back.
  expect(page.getByRole('dialog').query()).toBeNull()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('dialog', { name: '聊天信息' })).toBeVisible()
  expect(page.getByRole('searchbox').query()).toBeNull()
  expect(dispatchBack()).toBe(true)
  await vi.waitFor(() => expect(page.getByRole('dialog').query()).toBeNull())
  // True means that something took the step back. False at the end shows that no layer already
  // closed still answers.
  expect(dispatchBack()).toBe(false)
})

test('reading aloud is one wish of this phone, wherever it is switched', async () => {
  const { page } = await openChat(relayWith())
  // The same setting has a button on the page and a switch in the chat's details. It is turned on
  // at the one and off at the other, and both times the place that wasn't touched has to follow.
  const toggle = page.getByRole('button', { name: '消息自动播报' })
  await expect.element(toggle).toHaveAttribute('aria-pressed', 'false')
  await toggle.click()
  await page.getByRole('button', { name: '聊天信息' }).click()
  const row = page.getByRole('switch', { name: '消息自动播报' })
  await expect.element(row).toBeChecked()
  await row.click()
  dispatchBack()
  await expect.element(toggle).toHaveAttribute('aria-pressed', 'false')
})

test('what others write is drawn down to its end, and at once where somebody is led to it', async () => {
  const pulled = { messages: Array.from({ length: 20 }, (_, at) => message(at + 1)), latest: 20 }
  // What the phone keeps of so many messages is left to this chat.
  const row = chat({ id: 'd:demo+yuan', peer: 'yuan' })
  const relay = relayWith({ 'GET /app/im/pull': () => pulled }, row)
  const { messaging, page, places } = await openChat(relay, row.id)
  const visit = places.visit!
  // The test is about messages that come after the thread has opened, so it waits for the opening
  // to be over.
  await vi.waitFor(() => expect(visit.window.hasOpened).toBe(true))
  const write = async (last: number) => {
    // Batches of 29 that join without a gap: last 49 gives 21 to 49 after the first twenty, and
    // last 78 gives 50 to 78.
    pulled.messages = Array.from({ length: 29 }, (_, at) => message(last - 28 + at))
    pulled.latest = last
    await messaging.threads.catchUp(visit.conv, last)
    // Not on the page yet at this moment, so finding it later proves that the thread went on to it
    // by itself.
    expect(page.getByText(`第 ${last} 条`).query()).toBeNull()
  }
  await write(49)
  await expect.element(page.getByText('第 49 条')).toBeInViewport()
  await write(78)
  const field = page.getByRole('textbox', { name: '发消息' })
  await field.click()
  await userEvent.keyboard('半')
  // Not awaited, since the page is watched on the way. Message 65 lies amid the batch of 50 to 78,
  // so the thread has to reach it without waiting to be drawn to its end. The focus must stay in
  // the field, where a text is half typed.
  void visit.jumpToMessage(65)
  await expect.element(page.getByText('第 65 条')).toBeInViewport()
  await expect.poll(() => visit.snapshot().highlighted).toBe(65)
  await expect.element(field).toHaveFocus()
})

test('in a chat that was left open overnight yesterday’s messages have their date', async () => {
  // Only Date is replaced. Timers run on, and the assertions that wait for the page depend on
  // them.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  // Months count from 0, so this is 24 December, ten minutes before midnight.
  vi.setSystemTime(new Date(2026, 11, 24, 23, 50))
  const messages = [{ ...message(20), at: Date.now() }]
  const row = chat({ id: 'd:demo+chen', peer: 'chen' })
  const { page } = await openChat(relayWith({ 'GET /app/im/pull': { messages, latest: 20 } }, row), row.id)
  await expect.element(page.getByText('23:50', { exact: true })).toBeVisible()
  vi.setSystemTime(new Date(2026, 11, 25, 8))
  // The event tells the page to look at the clock again. It is now the morning of the 25th, so the
  // label 23:50 has to gain the date 12/24.
  document.dispatchEvent(new Event('visibilitychange'))
  await expect.element(page.getByText('23:50 12/24', { exact: true })).toBeVisible()
})

/**
 * The document inherits visibilityState as a getter without a setter, so a property of its own is
 * laid over it; configurable allows the next call to define it again. Defining it sends no event,
 * which is why one follows by hand. The property outlives a test, so each test that puts the page
 * away also brings it back.
 */
function putAway(isAway: boolean) {
  const visibilityState = isAway ? 'hidden' : 'visible'
  Object.defineProperty(document, 'visibilityState', { value: visibilityState, configurable: true })
  document.dispatchEvent(new Event('visibilitychange'))
}

test('in a chat that was left open overnight one finds where the night’s messages begin', async () => {
  const pulled = { messages: Array.from({ length: 20 }, (_, at) => message(at + 1)), latest: 20 }
  const row = chat({ id: 'd:demo+qin', peer: 'qin' })
  const { messaging, page, places } = await openChat(
    relayWith({ 'GET /app/im/pull': () => pulled }, row),
    row.id,
  )
  await expect.element(page.getByText('第 20 条')).toBeVisible()
  putAway(true)
  // Messages 21 to 44 come while the page is away, which makes the 24 on the button. The view goes
  // to the newest one first, and the button still has to lead back to 21, where the divider
  // stands.
  pulled.messages = Array.from({ length: 24 }, (_, at) => message(21 + at))
  pulled.latest = 44
  putAway(false)
  await messaging.threads.catchUp(places.visit!.conv, 44)
  await expect.element(page.getByText('第 44 条')).toBeInViewport()
  await page.getByRole('button', { name: '24 条新消息' }).click()
  await expect.element(page.getByText('第 21 条')).toBeInViewport()
  await expect.element(page.getByText('以下是新消息')).toBeInViewport()
})

test('whoever is called away before reading what is new still finds where it begins', async () => {
  const pulled = { messages: Array.from({ length: 30 }, (_, at) => message(at + 1)), latest: 30 }
  const row = chat({ id: 'd:demo+wei', peer: 'wei', lastSeq: 30, unread: 20 })
  const { messaging, page, places } = await openChat(
    relayWith({ 'GET /app/im/pull': () => pulled }, row),
    row.id,
  )
  await expect.element(page.getByRole('button', { name: '20 条新消息' })).toBeVisible()
  putAway(true)
  pulled.messages = [...pulled.messages, message(31)]
  pulled.latest = 31
  putAway(false)
  await messaging.threads.catchUp(places.visit!.conv, 31)
  await expect.element(page.getByText('第 31 条')).toBeInViewport()
  // At first 20 of 30 messages are unread, beginning at 11. One more comes during the absence, so
  // the count grows to 21 while the beginning stays at 11. Had the absence set a new beginning,
  // the button would lead to 31.
  await page.getByRole('button', { name: '21 条新消息' }).click()
  await expect.element(page.getByText('第 11 条')).toBeInViewport()
})

test('what was read elsewhere isn’t new, though the phone was put away before it came', async () => {
  const { give, reply } = heldReply<object>()
  const row = chat({ id: 'd:demo+tan', peer: 'tan', lastSeq: 30 })
  const { page } = await openChat(relayWith({ 'GET /app/im/pull': () => reply }, row), row.id)
  // Away and back while the first pull is still held, so all thirty messages arrive after that.
  // The row has no unread ones, so none may be offered as new merely because they came later than
  // the absence.
  putAway(true)
  putAway(false)
  give({ messages: Array.from({ length: 30 }, (_, at) => message(at + 1)), latest: 30 })
  await expect.element(page.getByText('第 30 条')).toBeInViewport()
  expect(page.getByRole('button', { name: /条新消息/ }).query()).toBeNull()
})

test('messages that don’t come can be asked for again, also while a computer has to approve the phone', async () => {
  const row = chat({ id: 'd:demo+zhou', peer: 'zhou' })
  const relay = relayWith({ 'GET /app/im/pull': 500 }, row)
  // The last argument is laid over the defaults of openChat, so the status is pending instead of
  // online. The pull that failed with 500 has to offer its retry in that state too.
  const { page } = await openChat(relay, row.id, { imStatus: 'pending' })
  await expect.element(page.getByRole('button', { name: '拉取失败 · 重试' })).toBeVisible()
})

test('a hit leads to its message, with nothing left over the thread', async () => {
  const results = [{ seq: 3, sender: 'ming', at: 3, body: '第 3 条' }]
  const { page, places } = await openChat(relayWith({ 'GET /app/im/search': { results, more: false } }))
  await page.getByRole('button', { name: '聊天信息' }).click()
  await page.getByRole('button', { name: '查找聊天记录' }).click()
  await page.getByRole('searchbox').fill('3')
  await page
    .getByRole('search')
    .getByRole('button', { name: /第 3 条/ })
    .click()
  const { visit } = places
  await vi.waitFor(() => expect(visit!.snapshot().highlighted).toBe(3))
  // The search was opened from the chat's details, so two things lay over the thread. The hit has
  // to clear away both, not just the upper one.
  expect(visit!.layers.snapshot().open).toEqual([])
  // Whoever has the screen read out goes on from there.
  await vi.waitFor(() => expect(document.activeElement).toHaveTextContent(/^第 3 条$/))
})

test('whoever was led to a message of a short chat has its end in sight, and goes along with it', async () => {
  const pulled = { messages: [message(1), message(2)], latest: 2 }
  const read = vi.fn(() => ({}))
  const row = chat({ id: 'd:demo+fang', peer: 'fang', lastSeq: 2 })
  const relay = relayWith({ 'GET /app/im/pull': () => pulled, 'POST /app/im/read': read }, row)
  const { messaging, page, places } = await openChat(relay, row.id)
  const visit = places.visit!
  await expect.element(page.getByText('第 2 条')).toBeVisible()
  await visit.jumpToMessage(1)
  // Says that somebody is looking at the chat. The jump went to message 1, but in a chat this
  // short the end is in sight as well, so seq 2 has to be reported as read.
  messaging.openChat.attend({ isVisible: true })
  await vi.waitFor(() => expect(read).toHaveBeenCalledWith({ conv: row.id, seq: 2 }))
  // Adds messages 3 to 22 to the very array that the relay serves. The earlier jump mustn't hold
  // the view back: it has to follow to 22, report it as read, and offer no button for new
  // messages.
  pulled.messages.push(...Array.from({ length: 20 }, (_, at) => message(3 + at)))
  pulled.latest = 22
  await messaging.threads.catchUp(visit.conv, 22)
  await expect.element(page.getByText('第 22 条')).toBeInViewport()
  await vi.waitFor(() => expect(read).toHaveBeenCalledWith({ conv: row.id, seq: 22 }))
  expect(page.getByRole('button', { name: /条新消息/ }).query()).toBeNull()
})

test('what was searched for is looked for again when somebody returns to the app', async () => {
  const found = { results: [] as object[], more: false }
  const { page } = await openChat(relayWith({ 'GET /app/im/search': () => found }))
  await page.getByRole('button', { name: '聊天信息' }).click()
  await page.getByRole('button', { name: '查找聊天记录' }).click()
  await page.getByRole('searchbox').fill('3')
  await expect.element(page.getByText('没有找到相关消息')).toBeVisible()
  expect(announce).toHaveBeenCalledWith('没有找到相关消息')
  // The absence is what repeats the search, as nobody touches the field again. The reply is
  // changed in between, so the hit can only come from a second request.
  putAway(true)
  found.results = [{ seq: 3, sender: 'ming', at: 3, body: '要找的那条' }]
  putAway(false)
  await expect.element(page.getByText('要找的那条')).toBeVisible()
})

test('a search that fails says so, and can be tried again', async () => {
  const results = [{ seq: 3, sender: 'ming', at: 3, body: '要找的那条' }]
  // One reply is used up for each search, in this order: a failure, a first page with more to
  // come, a failure of the next page, and an empty last page. The second failure mustn't cost the
  // hit that is already shown, and each retry has to repeat the request that failed.
  const replies: (object | number)[] = [500, { results, more: true }, 500, { results: [], more: false }]
  const { page } = await openChat(relayWith({ 'GET /app/im/search': () => replies.shift()! }))
  await page.getByRole('button', { name: '聊天信息' }).click()
  await page.getByRole('button', { name: '查找聊天记录' }).click()
  await page.getByRole('searchbox').fill('3')
  const failure = page.getByText('聊天记录暂时搜不到')
  const retry = page.getByRole('button', { name: '重试', exact: true })
  const hit = page.getByText('要找的那条')
  await retry.click()
  await expect.element(hit).toBeVisible()
  expect(failure.query()).toBeNull()
  await page.getByRole('button', { name: '加载更多结果' }).click()
  await expect.element(failure).toBeVisible()
  await retry.click()
  await expect.element(failure).not.toBeInTheDocument()
  await expect.element(hit).toBeVisible()
})

test('name and background stay when the first message gives the chat its id', async () => {
  const { messaging, page } = await openChat(relayWith(), 'new:emma')
  await page.getByRole('button', { name: '聊天信息' }).click()
  await page.getByRole('button', { name: /设置当前聊天背景/ }).click()
  await page.getByRole('button', { name: '竹青' }).click()
  // Looked up at each call, so the check after the rename sees the page as it is then and not an
  // element kept from before.
  const thread = () => document.querySelector<HTMLElement>('.im-thread-page')!
  expect(thread().dataset.background).toBe('preset')
  // Whoever signs in next calls a new chat with the same person so, too.
  expect(localStorage.getItem('im-chat-bg:new:emma')).toBeNull()
  dispatchBack()
  // Plays what the first message does: the provisional id gives way to the real one. The
  // background was chosen under the old id and has to be found under the new one.
  messaging.rename('new:emma', 'd:demo+emma')
  await expect.element(page.getByRole('heading', { name: 'emma' })).toBeVisible()
  expect(thread().dataset.background).toBe('preset')
})

test('by key one goes to a message, hears who wrote it, and opens what can be done with it', async () => {
  const messages = Array.from({ length: 21 }, (_, at) => message(at + 1))
  // Index 20 is message 21. Being revoked it is no stop for the keys, so the last one is message
  // 20, ArrowUp leads to 19 and ArrowDown back to 20.
  messages[20]!.type = 'revoked'
  const { page } = await openChat(relayWith({ 'GET /app/im/pull': { messages, latest: 21 } }))
  await expect.element(page.getByText('第 20 条')).toBeVisible()
  const newest = page.getByRole('group', { name: 'ming' }).last()
  await expect.element(newest).toHaveAttribute('tabindex', '0')
  ;(newest.element() as HTMLElement).focus()
  await userEvent.keyboard('{ArrowUp}{Enter}')
  const sheet = page.getByRole('dialog', { name: '消息操作' })
  await expect.element(sheet).toHaveTextContent('第 19 条')
  // Closing the sheet has to give the focus back to message 19, otherwise the arrow that follows
  // would have nowhere to start from.
  await userEvent.keyboard('{Escape}')
  await userEvent.keyboard('{ArrowDown}{Enter}')
  await expect.element(sheet).toHaveTextContent('第 20 条')
})

test('a text that was taken back shows no more in answers, and goes out with none', async () => {
  const quote = { seq: 18, sender: 'ming', excerpt: '门锁密码' }
  const messages = Array.from({ length: 20 }, (_, at) => ({
    ...message(at + 1),
    ...(at === 18 && { quote }),
  }))
  // Index 17 is message 18, the one that is quoted. Index 18 above is message 19, which carries
  // the quote with the words as they once were.
  messages[17]!.type = 'revoked'
  const { messaging, page } = await openChat(relayWith({ 'GET /app/im/pull': { messages, latest: 20 } }))
  await expect.element(page.getByText('第 20 条')).toBeVisible()
  messaging.sending.composers.of('d:demo+ming').setQuoteDraft(quote)
  // One stands in the answer, message 19, the other in the draft that was just given the same
  // quote. Neither may go on showing the excerpt it was made with.
  await expect.poll(() => page.getByText('[已撤回]').elements()).toHaveLength(2)
  expect(page.getByText('门锁密码').query()).toBeNull()
  await page.getByRole('textbox').fill('好的')
  await userEvent.keyboard('{Enter}')
  const sent = () =>
    messaging.threads
      .of('d:demo+ming')
      .snapshot()
      .rows.find(({ body }) => body === '好的')
  // The excerpt is replaced in what goes out too, though the draft was set with the old words. Seq
  // and sender stay, so the answer still points at its message.
  await vi.waitFor(() => expect(sent()?.quote).toEqual({ ...quote, excerpt: '[已撤回]' }))
  // The sending never ends here, so the message would otherwise be left for later tests.
  await messaging.sending.discardLocalMessage('d:demo+ming', sent()!)
})

test('nobody can be quoted with words that they never said', async () => {
  // Keyed by the seq of the message that quotes. Message 17 quotes 5, which the filter below takes
  // out of the thread; 18 quotes the true words of 16; 19 gives 16 words that it doesn't have; 20
  // quotes seq 999, though the newest is 20.
  const quotes = new Map([
    [17, { seq: 5, sender: 'ming', excerpt: '已经删掉的' }],
    [18, { seq: 16, sender: 'ming', excerpt: '第 16 条' }],
    [19, { seq: 16, sender: 'ming', excerpt: '同意，请付款' }],
    [20, { seq: 999, sender: 'ming', excerpt: '钱已收到' }],
  ])
  const messages = Array.from({ length: 20 }, (_, at) => {
    const quote = quotes.get(at + 1)
    return { ...message(at + 1), ...(quote && { sender: 'demo', quote }) }
  }).filter(({ seq }) => seq !== 5)
  const { page } = await openChat(relayWith({ 'GET /app/im/pull': { messages, latest: 20 } }))
  // The true quote and the one of the absent message 5 appear under the name of ming, as nothing
  // in the thread speaks against them. The two made-up ones keep their words, but without a name
  // in front.
  await expect.element(page.getByRole('button', { name: 'ming: 第 16 条' })).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'ming: 已经删掉的' })).toBeVisible()
  for (const madeUp of ['同意，请付款', '钱已收到']) {
    await expect.element(page.getByText(madeUp, { exact: true })).toBeVisible()
    expect(page.getByText(`ming: ${madeUp}`).query()).toBeNull()
  }
})

test('what an AI wrote stands without its notation in the menu', async () => {
  const report = {
    ...message(20),
    agent: true,
    agentId: 'c1',
    body: '**做好了**，见 `周报`',
  }
  const { page } = await openChat(relayWith({ 'GET /app/im/pull': { messages: [report], latest: 20 } }))
  const bubble = page.getByRole('group').last()
  await expect.element(bubble).toHaveTextContent('做好了')
  ;(bubble.element() as HTMLElement).focus()
  await userEvent.keyboard('{Enter}')
  const menu = page.getByRole('dialog', { name: '消息操作' })
  // The stars and backticks are gone, while the words between them and the comma stay in place.
  await expect.element(menu).toHaveTextContent('做好了，见 周报')
  expect(menu.element().textContent).not.toContain('**')
  // Nobody has a voice here, and that is told.
  await menu.getByRole('button', { name: '更多' }).click()
  await menu.getByRole('button', { name: '朗读' }).click()
  await expect.element(page.getByText('尚未连接')).toBeVisible()
})

test('a formula leaves the lines of a message as they were typed', async () => {
  const asked = { ...message(20), body: '今晚的题\n$x^2$\n谁会做' }
  const { page } = await openChat(relayWith({ 'GET /app/im/pull': { messages: [asked], latest: 20 } }))
  const last = page.getByText(/谁会做$/)
  await expect.element(last).toBeVisible()
  // Three typed lines need exactly two breaks. The formula takes up the whole middle line, and
  // neither the break before it nor the one after may get lost.
  expect(last.element().querySelectorAll('br')).toHaveLength(2)
})

test('after an emoji was picked one types on, and Escape closes the drawer', async () => {
  const { messaging, page } = await openChat(relayWith())
  const field = page.getByRole('textbox')
  await page.getByRole('button', { name: '表情', exact: true }).click()
  await page.getByRole('button', { name: '😀' }).click()
  // Typed without a click on the field, so the words arrive only if picking the emoji has left the
  // focus there.
  await userEvent.keyboard(' ok')
  await expect.element(field).toHaveValue('😀 ok')
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('button', { name: '😀' })).not.toBeInTheDocument()
  expect(messaging.sending.composers.of('d:demo+ming').snapshot().text).toBe('😀 ok')
})

test('code that was begun is there again, and is gone once it was sent', async () => {
  const { messaging, page } = await openChat(relayWith())
  const write = async () => {
    await page.getByRole('button', { name: '更多', exact: true }).click()
    await page.getByRole('menuitem', { name: '代码块' }).click()
  }
  const code = page.getByPlaceholder('粘贴或输入代码…')
  await write()
  await page.getByPlaceholder('语言(可选,如 python)').fill('python')
  await code.fill('  print(1)')
  // Closed without sending. What was typed has to survive that, and be there when the sheet opens
  // again.
  expect(dispatchBack()).toBe(true)
  await expect.element(code).not.toBeInTheDocument()
  await write()
  await expect.element(code).toHaveValue('  print(1)')
  const send = page.getByRole('dialog').getByRole('button', { name: '发送', exact: true })
  // Both ways of keeping the message fail: the outbox rejects one change, and the key-value store
  // reports that it wrote nothing. Since the message would then be kept nowhere, the sheet has to
  // stay open with its code, and the notice asks for another try.
  vi.spyOn(messaging.surroundings.outbox, 'change').mockRejectedValueOnce(new Error('full'))
  const full = vi.spyOn(messaging.surroundings.keyValue, 'set').mockReturnValue(false)
  await send.click()
  await vi.waitFor(() => expect(messaging.notice.snapshot().text).toBe('消息暂存失败，请重试'))
  expect(announce).toHaveBeenCalledWith('消息暂存失败，请重试')
  // The rejection was good for one call only, but this mock would go on failing, so it is taken
  // back before the second try.
  full.mockRestore()
  await expect.element(code).toHaveValue('  print(1)')
  await send.click()
  await expect.element(code).not.toBeInTheDocument()
  const [sent] = messaging.outbox.queue.items()
  // The body is JSON with language and code apart. The two leading spaces have to survive, since
  // indentation can carry meaning in code.
  expect(JSON.parse(String(sent?.args?.body))).toEqual({ lang: 'python', code: '  print(1)' })
  await write()
  await expect.element(code).toHaveValue('')
  // Taken out by hand, as the send that never settles would leave it in the queue.
  await messaging.outbox.queue.remove(sent!.clientId)
})

test('code for somebody new is still there when the first message has given the chat its id', async () => {
  const conversations: object[] = []
  const relay = relayWith({ 'GET /app/im/conversations': () => ({ conversations }) })
  const { messaging, page } = await openChat(relay, 'new:emma')
  const write = async () => {
    await page.getByRole('button', { name: '更多', exact: true }).click()
    await page.getByRole('menuitem', { name: '代码块' }).click()
  }
  const code = page.getByPlaceholder('粘贴或输入代码…')
  await write()
  await code.fill('print(1)')
  dispatchBack()
  await expect.element(code).not.toBeInTheDocument()
  // The row is put into the list before the rename, so a fetch of the list after it finds the chat
  // under its real id. The draft was written under new:emma and has to come along.
  conversations.push(chat({ id: 'd:demo+emma', peer: 'emma' }))
  messaging.rename('new:emma', 'd:demo+emma')
  await write()
  await expect.element(code).toHaveValue('print(1)')
})

test('a recording that the relay keeps no more still tells when it came', async () => {
  const body = JSON.stringify({ fileId: 'f20', name: '20.webm', size: 1, voice: true, durationMs: 900 })
  const spoken = { ...message(20), type: 'file', body, mediaExpired: true }
  const { page } = await openChat(relayWith({ 'GET /app/im/pull': { messages: [spoken], latest: 20 } }))
  const gone = page.getByText('文件已过期')
  await expect.element(gone).toBeVisible()
  // From the text the search goes up to the row of the message and down again to its time, so a
  // time of some other message wouldn't do.
  expect(gone.element().closest('[data-seq]')!.querySelector('time')).not.toBeNull()
})

test('a file can be dropped anywhere on the chat', async () => {
  const { page } = await openChat(relayWith())
  await expect.element(page.getByText('第 20 条')).toBeVisible()
  const dataTransfer = new DataTransfer()
  dataTransfer.items.add(new File(['a'], '路线.pdf'))
  // It has to bubble, because it is sent to a message and handled further up. It has to be
  // cancelable, because defaultPrevented would stay false otherwise; and if the drop weren't
  // prevented, the browser would deal with the file itself.
  const drop = new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer })
  page.getByText('第 20 条').element().dispatchEvent(drop)
  expect(drop.defaultPrevented).toBe(true)
  await expect.element(page.getByRole('button', { name: '路线.pdf' })).toBeVisible()
})

test('whoever talks instead of typing types again to mention somebody', async () => {
  const group = { id: 'g:1', kind: 'group', title: '徒步', lastSeq: 20, unread: 0 }
  const members = [{ username: 'ming' }, { username: 'demo' }]
  // Voice mode puts the talk button in place of the text field. The mention below has to bring the
  // field back, as there is nowhere else for it to stand.
  setComposerVoiceMode('im', true)
  const relay = relayWith({ 'GET /app/im/groups/g%3A1': { members } }, chat(group))
  const { page } = await openChat(relay, 'g:1')
  await expect.element(page.getByText('第 20 条')).toBeVisible()
  expect(page.getByRole('textbox').query()).toBeNull()
  const face = page.getByRole('button', { name: '查看资料' }).last().element()
  const press = { bubbles: true, pointerId: 1, isPrimary: true, button: 0 }
  // No release is sent until the mention has appeared, so it is the holding that puts it in and
  // not a tap. The field has to have the focus once the finger is up.
  face.dispatchEvent(new PointerEvent('pointerdown', press))
  await expect.element(page.getByRole('textbox')).toHaveValue('@ming ')
  face.dispatchEvent(new PointerEvent('pointerup', press))
  await expect.element(page.getByRole('textbox')).toHaveFocus()
})

test('words that a finger holds are not selected by the phone as well; a mouse selects them again', async () => {
  const { page } = await openChat(relayWith())
  const words = page.getByText('第 20 条')
  await expect.element(words).toBeVisible()
  // Computed anew at each call, because whether the words can be selected changes with the pointer
  // that was pressed last.
  const selectable = () => getComputedStyle(words.first().element()).userSelect
  const press = (type: string, pointerType: string) =>
    words
      .first()
      .element()
      .dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId: 1, isPrimary: true, pointerType }))
  expect(selectable()).toBe('auto')
  const menu = page.getByRole('dialog', { name: '消息操作' })
  // As long as the chat finds its place, no press is a long one.
  const hold = async () => {
    // Lets go of the press from the try before, so that each try begins with no finger down. If
    // the menu came late from that earlier press, the goal is reached and nothing more is pressed.
    press('pointerup', 'touch')
    if (menu.query()) return
    press('pointerdown', 'touch')
    expect(selectable()).toBe('none')
    await expect.element(menu, { timeout: 1000 }).toBeVisible()
  }
  // A try gives the menu one second, and the whole has twenty, in which the chat can settle.
  await vi.waitFor(hold, { timeout: 20_000 })
  press('pointerup', 'touch')
  // Lifting the finger doesn't make the words selectable again. The press of a mouse does.
  expect(selectable()).toBe('none')
  press('pointerdown', 'mouse')
  expect(selectable()).toBe('auto')
})

test('a recording that loses its finger waits unsent, for nobody but its speaker', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const waiting = /待发送语音/
  const visit = async (username: string) => {
    const relay = relayWith({}, chat({ id: `d:${username}+ming` }))
    // The relay is always made for demo, so the name is laid over its controller before openChat
    // uses it. The id of the chat carries the same name, as each of the two speakers has a chat of
    // their own with ming.
    Object.assign(relay.ctl, { username })
    const { page } = await openChat(relay, `d:${username}+ming`)
    await expect.element(page.getByText('第 20 条')).toBeVisible()
    return page
  }
  setComposerVoiceMode('im', true)
  const first = await visit('demo')
  const bar = first.getByRole('button', { name: '按住说话' }).element() as HTMLElement
  // The event is made up, with no real pointer behind it, and the browser's own method can throw
  // when it is asked to capture one that isn't active.
  bar.setPointerCapture = () => {}
  const press = { bubbles: true, pointerId: 1, isPrimary: true, button: 0 }
  bar.dispatchEvent(new PointerEvent('pointerdown', press))
  // Waits until the clock shows at least one second, so there is a recording worth keeping when
  // the finger is lost.
  await expect.element(first.getByText(/^0:0[1-9]$/)).toBeVisible()
  bar.dispatchEvent(new PointerEvent('lostpointercapture', press))
  await expect.element(first.getByText(waiting)).toBeVisible()
  await expect.element(first.getByRole('button', { name: '发送录音' })).toBeEnabled()
  await first.unmount()
  const second = await visit('yuan')
  // An absence can't be waited for. The pause gives a recording that was kept for demo time to
  // turn up with yuan, before the test says that it doesn't.
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(second.getByText(waiting).query()).toBeNull()
  await second.unmount()
  // The first speaker returns after two unmounts, so the recording can't have lived in the page
  // alone. Deleting it at the end also leaves none behind for later tests.
  const third = await visit('demo')
  await expect.element(third.getByText(waiting)).toBeVisible()
  await third.getByRole('button', { name: '删除录音' }).click()
  await expect.element(third.getByText(waiting)).not.toBeInTheDocument()
})

test('the pictures to which somebody may turn next are fetched ahead', async () => {
  const photo = (seq: number) => ({
    ...message(seq),
    type: 'file',
    body: JSON.stringify({ fileId: `f${seq}`, name: `${seq}.png`, size: 1 }),
  })
  const asked = vi.fn((_: unknown) => ({}))
  const relay = relayWith({
    'GET /app/im/pull': { messages: [photo(20)], latest: 20 },
    'GET /app/im/media': { messages: [photo(7), photo(8), photo(9)], hasMore: false },
    'GET /app/im/file/f20': {},
    'GET /app/im/file/f9': asked,
  })
  const { page, places } = await openChat(relay)
  await expect.element(page.getByRole('group', { name: 'ming' })).toBeVisible()
  const { visit } = places
  // Made outside the page around message 20, its only picture so far, so the test can load older
  // ones without any swiping.
  const gallery = ChatGallery.around(
    relay.ctl,
    visit!.conv,
    visit!.thread.snapshot().rows,
    visit!.thread.find(20)!,
  )!
  visit!.layers.show({ kind: 'images', gallery, isInChat: true })
  await gallery.loadOlderViewerImages()
  await vi.waitFor(() => expect(asked).toHaveBeenCalled())
  // The three older pictures are put in front, which moves the open one from index 0 to 3. Its
  // neighbour is now f9, which is fetched ahead; f8 lies two steps away and is left alone.
  expect([gallery.snapshot().index, relay.count('GET /app/im/file/f8')]).toEqual([3, 0])
})

test('whoever keeps a picture on the phone sees how much of it has come', async () => {
  const body = JSON.stringify({ fileId: 'f20', name: '20.png', size: 1 })
  const photo = { ...message(20), type: 'file', body }
  const { messaging, page } = await openChat(
    relayWith({ 'GET /app/im/pull': { messages: [photo], latest: 20 } }),
  )
  await expect.element(page.getByRole('group', { name: 'ming' })).toBeVisible()
  const { transfers } = messaging.sending
  // The transfers are driven by hand and no file is fetched, so the message can only follow what
  // this store says. Ending the transfer has to take the text away again.
  transfers.begin('f20', 'down', () => {})
  transfers.progress('f20', 'down', 40)
  await expect.element(page.getByText('保存中 40%')).toBeVisible()
  transfers.end('f20')
  await expect.element(page.getByText(/保存中/)).not.toBeInTheDocument()
})

test('a friend isn’t asked for help twice when the line takes the answer and the message about it', async () => {
  const rows: object[] = [message(1)]
  const session = {
    id: 's',
    direction: 'request',
    state: 'pending',
    creatorUsername: 'demo',
    ownerUsername: 'ming',
    controllerUsername: 'demo',
    conv: 'd:demo+ming',
    expiresAt: Date.now() + 600_000,
  }
  // The request arrives and leaves its message in the chat, but the asker gets a 504, as if the
  // line had broken on the way back. The message carries the session, so there is something from
  // which the phone can learn of it.
  const ask = vi.fn(() => {
    rows.push({ ...message(2), quote: { remoteAssistance: session } })
    return 504
  })
  const relay = relayWith({
    'GET /app/im/pull': () => ({ messages: rows, latest: rows.length }),
    'GET /app/remote-assistance/hosts': { hosts: [] },
    'GET /app/remote-assistance/s': { session },
    'POST /app/remote-assistance': ask,
  })
  const { page, places } = await openChat(relay, undefined, { onRemoteAssistanceState: () => () => {} })
  places.visit!.layers.show({ kind: 'askAssistance' })
  await page.getByRole('radio', { name: /申请控制对方/ }).click()
  const send = page.getByRole('button', { name: '发送申请' })
  await send.click()
  await expect.element(page.getByRole('dialog').getByRole('alert')).toBeVisible()
  // The second tap mustn't ask again. It has to come upon the session that already exists and show
  // it as pending, with a button to withdraw it, and ask is called once in all.
  await send.click()
  await expect.element(page.getByRole('button', { name: '取消邀请' })).toBeVisible()
  expect(ask).toHaveBeenCalledOnce()
})

test('the face of the AI in its own chat leads to what it is', async () => {
  // The list of colleagues is empty in openChat, so the name on the card has to come from the
  // title of this row.
  const row = chat({ id: 'p:mia', kind: 'colleague-private', colleagueId: 'mia', title: '小满' })
  const answer = { ...message(20), sender: 'agent:mia', agent: true, agentId: 'mia' }
  const relay = relayWith({ 'GET /app/im/pull': { messages: [answer], latest: 20 } }, row)
  const { page } = await openChat(relay, 'p:mia')
  await page.getByRole('button', { name: '查看资料' }).click()
  await expect.element(page.getByRole('dialog', { name: '同事资料' })).toHaveTextContent('小满')
})

test('an assistant is one in all its messages, and works with the model of its profile', async () => {
  const row = chat({ id: 'a:1', kind: 'assistant-private', assistantHostId: 'desk', title: '书房' })
  // The same assistant in two shapes: one message has an agent id, the other only the title as its
  // sender. Both have to be labelled with the model, which is found through the host desk that the
  // row names.
  const messages = [
    { ...message(19), sender: 'agent:assistant:desk', agent: true, agentId: 'assistant:desk' },
    { ...message(20), sender: '书房', agent: true },
  ]
  const profiles = [{ hostId: 'desk', name: '书房', currentModelLabel: 'Sol 5' }]
  const relay = relayWith(
    {
      'GET /app/im/pull': { messages, latest: 20 },
      'GET /app/im/assistant-private/profiles': { profiles },
    },
    row,
  )
  const { page } = await openChat(relay, 'a:1')
  await expect.poll(() => page.getByText('AI助理 · Sol 5').elements()).toHaveLength(2)
})

test('whoever couldn’t be added to a group is told of in whichever chat is open', async () => {
  const { messaging, page } = await openChat(relayWith({ 'POST /app/im/groups/g%3A1/invite': 403 }))
  // The group g:1 isn't the chat on the screen. The 403 that refuses its invitation has to be told
  // in the chat with ming all the same.
  messaging.groups.additions.startMemberAdd('g:1', [{ key: 'h:yuan', name: '阿元' }])
  await expect.element(page.getByText(/1 人失败: 阿元/)).toBeVisible()
})

test('in a forwarded record AIs have names too', async () => {
  // The record has no name for mia, and no colleague is known here. The general name AI同事 has to
  // stand in, not the raw sender agent:mia.
  const items = [{ sender: 'agent:mia', agent: true, agentId: 'mia', type: 'text', body: '三点可以' }]
  const record = {
    ...message(20),
    type: 'record',
    body: JSON.stringify({ record: { title: '周会', items } }),
  }
  const relay = relayWith({ 'GET /app/im/pull': { messages: [record], latest: 20 } })
  const { page } = await openChat(relay)
  await expect.element(page.getByRole('button', { name: /周会/ })).toHaveTextContent('AI同事：三点可以')
})

test('a tap anywhere on a message that has failed sends it again', async () => {
  const { messaging, page, places } = await openChat(relayWith())
  await expect.element(page.getByText('第 20 条')).toBeVisible()
  // Replaced so that nothing is sent: the messages stay failed, and the calls show which one a tap
  // has reached.
  const retry = vi.spyOn(messaging.sending, 'retryFailedMessage').mockResolvedValue()
  const { local } = places.visit!.thread
  const file = (name: string) => JSON.stringify({ fileId: `local:${name}`, name, size: 1 })
  const failed = { sender: 'demo', at: Date.now(), local: 'failed' } as const
  local.add({ ...failed, id: 'words', type: 'text', body: '带伞' })
  for (const name of ['瀑布.mp4', '路线.pdf'])
    local.add({ ...failed, id: name, type: 'file', body: file(name) })
  for (const text of ['带伞', '瀑布.mp4', '路线.pdf']) await page.getByText(text).click()
  // A text, a video and a document in the order of the taps. For the two files, too, a tap has to
  // mean sending again.
  expect(retry.mock.calls.map(([{ id }]) => id)).toEqual(['words', '瀑布.mp4', '路线.pdf'])
})

test('a picture tells what the phone does to send it, and can be looked at meanwhile', async () => {
  const { messaging, page, places } = await openChat(
    relayWith({ 'GET /app/im/pull': { messages: [message(20)], latest: 20 } }),
  )
  await expect.element(page.getByText('第 20 条')).toBeVisible()
  const url = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA='
  // The picture is remembered under its local id, so it can be shown before any upload has given
  // it another.
  rememberImageUrl('local:p', Promise.resolve(url))
  const image = { width: 120, height: 90 }
  const body = JSON.stringify({ fileId: 'local:p', name: '山顶.png', size: 1, image })
  const { local } = places.visit!.thread
  local.add({ id: 'p', sender: 'demo', type: 'file', body, at: Date.now(), local: 'sending' })
  const { transfers } = messaging.sending
  transfers.begin('local:p', 'prep', () => {})
  // Among the steps of a transfer this is the preparing, and 'cloud' as its source is what makes
  // the bar speak of iCloud.
  transfers.progress('local:p', 'prep', 40, 'cloud')
  await expect.element(page.getByRole('progressbar', { name: '从 iCloud 下载' })).toBeVisible()
  // Renamed because openChat is already the helper above. The thread counts as followed while the
  // chat is looked at, and no longer once the preview covers it, though the page stays mounted
  // beneath.
  const { openChat: seen } = messaging
  seen.attend({ isVisible: true })
  expect(seen.followed).toBe(places.visit!.thread)
  await page.getByRole('button', { name: '山顶.png' }).click()
  await expect.element(page.getByRole('dialog', { name: '预览' })).toBeVisible()
  // What comes in beneath it is neither read nor read aloud.
  expect(seen.followed).toBeUndefined()
})

test('a place shows the map that its sender has sent along', async () => {
  const map = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA='
  // The body names its map only by the id map-1, for which a picture is put in store here. The
  // same address on the card proves that it took the sender's map.
  rememberImageUrl('map-1', Promise.resolve(map))
  const body = JSON.stringify({ lat: 30.26, lng: 120.14, name: '断桥', thumb: 'map-1' })
  const place = { ...message(20), type: 'location', body }
  const { page } = await openChat(relayWith({ 'GET /app/im/pull': { messages: [place], latest: 20 } }))
  const card = page.getByRole('button', { name: '查看位置' })
  await expect.poll(() => card.element().querySelector('img')?.src).toBe(map)
})

test('a sticker pack is fetched although the catalogue changes meanwhile', async () => {
  const catalogue = (version: number) => ({
    version,
    packs: [{ id: 'p', name: '团子', count: 1, cover: '' }],
  })
  const late = heldReply<object>()
  // Answers go by the order of the requests: the catalogue in version 1, the stickers of the pack
  // held back, the catalogue in version 2, and from then on a pack with one sticker.
  const stickers = vi
    .fn()
    .mockReturnValueOnce(catalogue(1))
    .mockReturnValueOnce(late.reply)
    .mockReturnValueOnce(catalogue(2))
    .mockReturnValue({ stickers: [{ id: 'a', file: 'f' }] })
  const relay = relayWith({ 'GET /app/im/stickers': stickers })
  const { page } = await openChat(relay)
  await page.getByRole('button', { name: '表情', exact: true }).click()
  await page.getByRole('button', { name: '团子' }).click()
  await vi.waitFor(() => expect(stickers).toHaveBeenCalledTimes(2))
  relay.tellIm({ event: 'stickers' })
  // The change brings two more requests, one for the catalogue and one for the open pack, although
  // the first request for that pack is still waiting.
  await vi.waitFor(() => expect(stickers).toHaveBeenCalledTimes(4))
  // The oldest request for the pack is answered last, and with nothing. It was made under version
  // 1, so it mustn't wipe out the sticker that the later request has brought.
  late.give({ stickers: [] })
  await expect.element(page.getByRole('button', { name: '表情 1' })).toBeVisible()
})
