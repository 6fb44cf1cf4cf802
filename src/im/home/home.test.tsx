/*
 * Runs the whole messaging screen in a real browser against a relay with fixed answers, and checks
 * what somebody sees and can tap. start prepares the relay, loads the chats and renders App; each
 * test replaces just the answers it is about. App also shows by its test id whether an overlay is
 * open, which tells a chat that covers the tabs from one that stands beside the list. Back is
 * tried through dispatchBack, whose result says whether anything was there to take it. Replies
 * that are held back, or that change during a test, stand for a relay that is slow, fails or
 * recovers.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page as browser } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { prepareEnglish, setLocale } from '#i18n/locale.ts'
import { rosterFor } from '#people/roster/Roster.ts'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { heldReply, testRelay } from '#relay/testRelay.ts'
import { clearImAux } from '#shared/im/auxStore.ts'
import { requestImOpen } from '#shared/pendingRoutes.ts'
import { announce } from '#ui/announce.ts'
import { dispatchBack, useAnyOverlayOpen } from '#ui/layers/back.ts'
import { PaneShown } from '#ui/layers/PaneShown.tsx'
import { messagingFor } from '../data/Messaging.ts'
import { MobileIM } from '../MobileIM.tsx'

// A mock, so that tests can look up which words were announced and how often.
vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))

/**
 * The higher the number, the older the last message, so 群 1 has the newest one.
 */
const chat = (at: number) => ({
  id: `g:${at}`,
  kind: 'group',
  title: `群 ${at}`,
  memberCount: 2,
  lastSeq: 1,
  last: { seq: 1, id: `m${at}`, sender: 'lin', type: 'text', body: '好', at: 10_000 - at },
})
const surnames = [...'安陈丁方高何蒋林马倪欧潘秦任沈唐王许叶周']
/**
 * Each of the 20 surnames comes 50 times. Number 19 falls on the last of them, so u19 is 周19, whom
 * a search for zhou19 has to find.
 */
const members = Array.from({ length: 1000 }, (_, at) => ({
  username: `u${at}`,
  realName: `${surnames[at % surnames.length]}${at}`,
}))

function App({ ctl, wide, shown = true }: { ctl: MultiNodeController; wide: boolean; shown?: boolean }) {
  // Read outside MobileIM, so it shows what the rest of an app would learn about open layers.
  const isCovered = useAnyOverlayOpen()
  return (
    <div style={{ display: 'flex', height: 780 }} data-testid={isCovered ? 'covered' : 'free'}>
      <PaneShown value={shown}>
        <MobileIM ctl={ctl} wide={wide} />
      </PaneShown>
    </div>
  )
}

/**
 * Answers in more win over the usual ones, as they are spread last. Among them a number stands for
 * a failing status, and a function is asked anew at each request, which lets a test change its
 * answer midway.
 */
async function start(more: Parameters<typeof testRelay>[1] = {}, wide = false) {
  // What an earlier test kept in the browser would otherwise show up in this one.
  clearImAux()
  localStorage.clear()
  const relay = testRelay('demo', {
    'GET /app/im/conversations': { conversations: Array.from({ length: 300 }, (_, at) => chat(at + 1)) },
    'GET /app/im/pull': { messages: [], latest: 0 },
    'GET /app/im/friends': {
      friends: [{ username: 'lin' }],
      incoming: [{ username: 'ming', message: '我是明明' }],
      outgoing: [],
    },
    'GET /app/im/bots': { bots: [] },
    'GET /app/im/blocks': { blocks: [] },
    'GET /app/oa/orgs': { orgs: [{ id: 'org', name: '青桐设计' }] },
    'GET /app/oa/orgs/org': { members },
    'GET /app/im/search': { convs: [], groups: [] },
    ...more,
  })
  const ctl = Object.assign(relay.ctl, {
    changes: new Changes(),
    hosts: [],
    hostsSeen: true,
    colleagues: [],
    imStatus: 'online',
  }) as unknown as MultiNodeController
  const messaging = messagingFor(ctl)
  // The list is asked for before anything is rendered, so a test normally starts with its chats in
  // place; where the relay answers 500, the screen is rendered all the same.
  await messaging.chats.refreshConversations()
  const page = await render(<App ctl={ctl} wide={wide} />)
  // Renders the same tree with shown turned off: the screen stays mounted but is no longer in
  // sight.
  const leave = () => page.rerender(<App ctl={ctl} wide={wide} shown={false} />)
  return Object.assign(page, { leave, messaging })
}

test('of 300 chats those in sight are drawn; an open one covers the tabs until Back', async () => {
  const page = await start()
  // The space after the number keeps 群 10 or 群 100 from matching.
  const first = page.getByRole('button', { name: /^群 1 / })
  await expect.element(first).toBeVisible()
  // Far fewer than 300 rows may exist in the document, though the exact number depends on the
  // height.
  expect(page.getByRole('button', { name: /^群 \d+ / }).elements().length).toBeLessThan(40)
  await first.click()
  await expect.element(page.getByRole('heading', { name: /^群 1/ })).toBeVisible()
  await expect.element(page.getByTestId('covered')).toBeInTheDocument()
  expect(dispatchBack()).toBe(true)
  await expect.element(first).toBeVisible()
  await expect.element(page.getByTestId('free')).toBeInTheDocument()
  // The first Back closed the chat; with nothing left open the second finds no taker and returns
  // false.
  expect(dispatchBack()).toBe(false)
})

test('chats with AI colleagues stay in the list when nobody can tell who these are', async () => {
  const mia = { id: 'p:mia', kind: 'colleague-private', colleagueId: 'mia', title: '小满' }
  const page = await start({
    'GET /app/im/conversations': { conversations: [chat(1), mia] },
    'GET /app/colleagues': 503,
  })
  const roster = rosterFor(page.messaging.signIn.ctl as MultiNodeController)
  // Waits until the request for colleagues has really failed; before that, the row might be there
  // only because no answer had come.
  await vi.waitFor(() => expect(roster.snapshot().errored).toBe(true))
  await expect.element(page.getByRole('button', { name: /小满/ })).toBeVisible()
})

test('a time without its date is of today, also in a list that was left open overnight', async () => {
  // Only Date is faked. Timers go on as usual, since waiting for elements depends on them.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  // Months count from 0, so 11 is December: ten minutes before midnight on the 24th.
  vi.setSystemTime(new Date(2026, 11, 24, 23, 50))
  const last = { ...chat(1).last, at: Date.now() }
  const page = await start({ 'GET /app/im/conversations': { conversations: [{ ...chat(1), last }] } })
  const row = page.getByRole('button', { name: /^群 1 / })
  await expect.element(row).toHaveTextContent('23:50')
  expect(row.element().textContent).not.toContain('12/24')
  vi.setSystemTime(new Date(2026, 11, 25, 8))
  // Moving the clock tells the page nothing. This event is what a browser sends when somebody
  // returns to it, and the row has to show the date from then on.
  document.dispatchEvent(new Event('visibilitychange'))
  await expect.element(row).toHaveTextContent('12/24 23:50')
})

test('in two columns a notification opens its chat beside the list', async () => {
  await browser.viewport(1024, 780)
  // The size of the window outlasts a test, so it is put back to that of a phone for the tests
  // that follow.
  onTestFinished(() => browser.viewport(390, 844))
  const page = await start({}, true)
  await expect.element(page.getByText('选择一个会话开始聊天')).toBeVisible()
  requestImOpen('', 'g:2')
  await expect.element(page.getByRole('heading', { name: /^群 2/ })).toBeVisible()
  await expect.element(page.getByRole('button', { name: /^群 2 / })).toHaveAttribute('aria-current', 'true')
  // Beside the list the chat covers nothing, unlike in one column, where the same step gives
  // covered.
  await expect.element(page.getByTestId('free')).toBeInTheDocument()
})

test('a long press opens the sheet of a chat, which the lifted finger doesn’t touch', async () => {
  const page = await start({ 'POST /app/im/conversations/clear': 500 })
  // The button is held for 700 ms, so the sheet is already open when the finger is lifted and must
  // not take that as a tap.
  await page.getByRole('button', { name: /^群 3 / }).click({ delay: 700 })
  const sheet = page.getByRole('dialog', { name: '群 3' })
  await expect.element(sheet).toBeVisible()
  await expect.element(page.getByTestId('covered')).toBeInTheDocument()
  await sheet.getByRole('button', { name: '清空聊天记录' }).click()
  // This button confirms the question that the sheet's button has opened. Without exact, 清空聊天记录
  // would match as well.
  await page.getByRole('button', { name: '清空', exact: true }).click()
  // What the relay refused is told, and nothing is gone.
  await expect.element(page.getByText('HTTP 500')).toBeVisible()
  await expect.element(page.getByRole('button', { name: /^群 3 / })).toHaveTextContent('好')
})

test('a question about a chat closes as soon as something else is in sight', async () => {
  const page = await start()
  await page.getByRole('button', { name: /^群 3 / }).click({ delay: 700 })
  await page.getByRole('button', { name: '清空聊天记录' }).click()
  const question = browser.getByRole('alertdialog')
  await expect.element(question).toBeVisible()
  // The question has to go with the screen it belongs to, or it would ask about a chat that nobody
  // sees.
  await page.leave()
  await expect.element(question).not.toBeInTheDocument()
})

test('a token that is shown only once isn’t taken away without a word', async () => {
  const page = await start({
    'GET /app/oa/orgs': { orgs: [] },
    'GET /app/im/bots': { bots: [{ id: 'b1', name: '订单通知' }] },
    'GET /app/im/profile': { username: '订单通知', kind: 'bot', orgs: [] },
    'POST /app/im/bots/b1/token': { token: 'tok-9f2c' },
  })
  // The 1 in the name is the one friend request that start lets come in.
  await page.getByRole('button', { name: '通讯录 1' }).click()
  await page.getByRole('button', { name: /订单通知/ }).click()
  await page.getByRole('button', { name: /轮换 Token/ }).click()
  // The same words stand on the page and in the dialog it opens; looking inside the dialog picks
  // the button that really asks for a new token.
  await page
    .getByRole('dialog', { name: '订单通知' })
    .getByRole('button', { name: /轮换 Token/ })
    .click()
  await expect.element(page.getByText('tok-9f2c')).toBeVisible()
  // A notification would now lead to another chat and take the token with it. A question has to
  // come first, and cancelling it must leave the token in sight.
  requestImOpen('', 'g:2')
  await browser.getByRole('alertdialog').getByRole('button', { name: '取消' }).click()
  await expect.element(page.getByText('tok-9f2c')).toBeVisible()
})

test('a chat in which something wasn’t sent has a mark, and its row is as large as texts are wanted', async () => {
  const page = await start()
  const row = page.getByRole('button', { name: /^群 2 / })
  await expect.element(row).toBeVisible()
  // Measured at the usual text size, to be compared with the height after the scale has been
  // doubled.
  const { height } = row.element().getBoundingClientRect()
  const message = {
    clientId: 'm',
    queuedAt: 1,
    pendingSince: 1,
    args: { id: 'm', conv: 'g:2', body: '在吗' },
  }
  const { queue } = page.messaging.outbox
  // An error on the queued message is what makes it count as not sent; once it is removed from the
  // queue, the mark has to go too.
  await queue.enqueue({ ...message, convKey: 'g:2', error: '没有网络' })
  await expect.element(row.getByRole('img', { name: '发送失败' })).toBeVisible()
  await queue.remove('m')
  await expect.element(row.getByRole('img', { name: '发送失败' })).not.toBeInTheDocument()

  const { style } = document.documentElement
  // The property sits on the root element, which all tests share, so it is removed even if this
  // test fails.
  onTestFinished(() => void style.removeProperty('--im-font-scale'))
  style.setProperty('--im-font-scale', '2')
  await vi.waitFor(() => expect(row.element().getBoundingClientRect().height).toBeGreaterThan(1.5 * height))
  const [second, third] = [/^群 2 /, /^群 3 /].map((name) => page.getByRole('button', { name }).element())
  // Rows that have grown must also be placed anew: the third begins exactly where the second ends,
  // with no gap and no overlap.
  expect(third!.getBoundingClientRect().top).toBe(second!.getBoundingClientRect().bottom)
})

test('a request to somebody stays in sight until it is answered', async () => {
  // The reply stays open until give is called, which leaves time to press Back while the request
  // is under way.
  const { give, reply } = heldReply<object>()
  const page = await start({
    'GET /app/im/resolve': { exists: true, username: 'zhou' },
    'POST /app/im/friends/request': () => reply,
    'GET /app/im/me': {},
  })
  await page.getByRole('button', { name: '添加', exact: true }).click()
  await page.getByRole('menuitem', { name: '添加好友' }).click()
  const field = page.getByPlaceholder('用户名 / 手机号 / 邮箱')
  await field.fill('zhou')
  await page.getByRole('button', { name: '添加好友', exact: true }).click()
  // Back is taken, yet it must not close the dialog: the field still holds zhou while no answer
  // has come.
  expect(dispatchBack()).toBe(true)
  await expect.element(field).toHaveValue('zhou')
  give({ status: 'pending' })
  await expect.element(page.getByText('申请已发送')).toBeInTheDocument()
  await expect.element(field).not.toBeInTheDocument()
  // It comes while the dialog still lies over its place.
  const told = vi.mocked(announce).mock.calls.flat()
  // Counted over all calls, so words that were announced a second time would show.
  expect(told.filter((words) => words === '申请已发送')).toHaveLength(1)
})

test('whoever was chosen for a new group and is gone since can be left out', async () => {
  // lin is a friend, but nobody knows zoe, and with an empty list of colleagues c1 is unknown as
  // well.
  const page = await start({ 'GET /app/colleagues': { colleagues: [] } })
  const { creation } = page.messaging.groups
  for (const username of ['lin', 'zoe']) creation.toggleMember(username)
  creation.toggleAgent('c1')
  creation.openGroupTypeSheet()
  creation.next()
  // The number counts people and AI colleagues together: lin, zoe and c1.
  await expect.element(page.getByRole('button', { name: '创建 (3)' })).toBeVisible()
  // An AI colleague who can't be looked up has no name of its own and stands there as AI 同事.
  for (const name of ['zoe', 'AI 同事']) await page.getByRole('checkbox', { name, exact: true }).click()
  await expect.element(page.getByRole('button', { name: '创建 (1)' })).toBeVisible()
  expect([...creation.snapshot().members]).toEqual(['lin'])
  // Whatever lies below them doesn't move up under a second tap.
  await expect.element(page.getByRole('checkbox', { name: 'zoe', exact: true })).not.toBeChecked()
})

test('what is typed finds people by pinyin, and Back ends the search', async () => {
  const page = await start()
  const field = page.getByRole('searchbox', { name: '搜索联系人、群聊、聊天记录' })
  await field.fill('zhou19')
  await expect.element(page.getByText('查看全部', { exact: false })).toBeVisible()
  await page.getByText('查看全部', { exact: false }).click()
  await expect.element(page.getByRole('heading', { name: '全部联系人' })).toBeVisible()
  // Two steps lead back: the first closes the list of all people, the second empties the search
  // and shows the chats again.
  expect(dispatchBack()).toBe(true)
  await expect.element(page.getByRole('heading', { name: '全部联系人' })).not.toBeInTheDocument()
  expect(dispatchBack()).toBe(true)
  await expect.element(field).toHaveValue('')
  await expect.element(page.getByRole('button', { name: /^群 1 / })).toBeVisible()
})

test('a message that was found before the list of chats is there opens in its chat all the same', async () => {
  // Read at each request, so the list of chats fails with 500 until this is turned over.
  let isThere = false
  const page = await start({
    'GET /app/im/conversations': () => (isThere ? { conversations: [chat(1)] } : 500),
    'GET /app/im/search': { convs: [{ conv: 'g:1', count: 1, latest: { seq: 1, at: 1, body: '周五见' } }] },
  })
  await page.getByRole('searchbox', { name: '搜索联系人、群聊、聊天记录' }).fill('周五')
  const hit = page.getByRole('button', { name: /周五见/ })
  await expect.element(hit).toHaveTextContent('聊天记录')
  // From now on the relay has the chat, so the tap on the hit can still lead there although the
  // list was missing when it was found.
  isThere = true
  await hit.click()
  await expect.element(page.getByRole('heading', { name: /^群 1/ })).toBeVisible()
})

test('a group that was deleted from the list is found by its name, and opens at what was said there', async () => {
  let conversations = [chat(1), chat(2)]
  const page = await start({
    'GET /app/im/conversations': () => ({ conversations }),
    'POST /app/im/conversations/hide': () => {
      // The relay drops the chat from its list as it would after hiding, so a later refresh can't
      // bring it back.
      conversations = [chat(1)]
      return { ok: true }
    },
    'GET /app/im/search': { convs: [{ conv: 'g:2', count: 1, latest: { seq: 1, at: 1, body: '群 2 见' } }] },
    'GET /app/im/groups/g%3A2': { conv: 'g:2', title: '群 2', members: [{ username: 'demo' }] },
  })
  await page.getByRole('button', { name: /^群 2 / }).click({ delay: 700 })
  await page.getByRole('button', { name: '删除会话' }).click()
  await expect.element(page.getByRole('button', { name: /^群 2 / })).not.toBeInTheDocument()
  // The first round takes the hit that begins with the name, the second the one for the message;
  // each ends with Back, so the next starts from the list.
  for (const hit of [/^群 2/, /群 2 见/]) {
    await page.getByRole('searchbox', { name: '搜索联系人、群聊、聊天记录' }).fill('群 2')
    await expect.element(page.getByText('没有找到', { exact: false })).not.toBeInTheDocument()
    await page.getByRole('button', { name: hit }).first().click()
    await expect.element(page.getByRole('heading', { name: /^群 2/ })).toBeVisible()
    expect(dispatchBack()).toBe(true)
  }
})

test('contacts begin with who asks for friendship; a letter leads to its people', async () => {
  const page = await start()
  await page.getByRole('button', { name: '通讯录 1' }).click()
  await expect.element(page.getByText('ming', { exact: true })).toBeVisible()
  // W is the letter of 王, far below the first people of the organisation.
  await page.getByRole('button', { name: '跳到 W' }).click()
  await expect.element(page.getByRole('heading', { name: 'W', exact: true })).toBeVisible()
  // The heading for 安 is not in the document any more, which shows that the list moved and didn't
  // just draw more.
  expect(page.getByRole('heading', { name: 'A', exact: true }).elements()).toEqual([])
  // An old search doesn't hide them at the next visit.
  await page.getByRole('searchbox', { name: '搜索通讯录' }).fill('zhou19')
  await expect.element(page.getByText('ming', { exact: true })).not.toBeInTheDocument()
  await page.getByRole('button', { name: '会话' }).click()
  await page.getByRole('button', { name: '通讯录 1' }).click()
  await expect.element(page.getByText('ming', { exact: true })).toBeVisible()
})

test('nobody is said to have no friends until the relay has told', async () => {
  // As long as this reply is held back, the number of friends is unknown, and an empty list would
  // be a false statement.
  const friends = heldReply<object>()
  const page = await start({ 'GET /app/im/friends': () => friends.reply })
  // The number after the name is left open here, since no request has been told of yet.
  await page.getByRole('button', { name: /^通讯录/ }).click()
  await expect.element(page.getByText('加载中…').first()).toBeVisible()
  expect(page.getByText(/还没有/).elements()).toEqual([])
  friends.give({ friends: [], incoming: [], outgoing: [] })
  await expect.element(page.getByText(/还没有好友/)).toBeVisible()
  await expect.element(page.getByText(/还没有机器人/)).toBeVisible()
})

test('nobody is said to be missing until the organisations have told who is there', async () => {
  const people = heldReply<object>()
  const page = await start({ 'GET /app/oa/orgs/org': () => people.reply })
  // A locator looks again at each use, so this one serves both for the search among the chats and
  // for the one in the contacts.
  const waiting = page.getByText('加载中…')
  await page.getByRole('searchbox', { name: '搜索联系人、群聊、聊天记录' }).fill('周敏')
  await expect.element(waiting).toBeVisible()
  await page.getByRole('button', { name: /^通讯录/ }).click()
  const search = page.getByRole('searchbox', { name: '搜索通讯录' })
  await search.fill('周敏')
  await expect.element(waiting.last()).toBeVisible()
  // Only now is there somebody to find; the same search that was waiting has to take up the answer
  // without being typed again.
  people.give({ members: [{ username: 'min', realName: '周敏', jobTitle: '经理', deptName: '人事部' }] })
  // One person is found in three ways: by name, by part of the department 人事部, and by part of the
  // organisation 青桐设计.
  for (const text of ['周敏', '人事', '青桐']) {
    await search.fill(text)
    await expect.element(page.getByRole('button', { name: /^周敏/ })).toBeVisible()
  }
  // Now that everybody is known, nobody fits 财务, so it may be said, and it is announced as well.
  await search.fill('财务')
  await expect.element(page.getByText('没有找到「财务」')).toBeVisible()
  expect(announce).toHaveBeenCalledWith(expect.stringContaining('没有找到「财务」'))
})

test('a search in one chat that fails can be tried again', async () => {
  const latest = { seq: 1, sender: 'lin', at: 1, body: '周五见' }
  // Two messages in one chat come as a single hit with a number, and the messages themselves are
  // asked for only when it is opened.
  let reply: object | number = { convs: [{ conv: 'g:1', count: 2, latest }] }
  const page = await start({ 'GET /app/im/search': () => reply })
  await page.getByRole('searchbox', { name: '搜索联系人、群聊、聊天记录' }).fill('周五')
  const many = page.getByRole('button', { name: /共 2 条相关聊天记录/ })
  await expect.element(many).toBeVisible()
  // The same address now fails, so the search that found the chat has worked while the one inside
  // it doesn't.
  reply = 503
  await many.click()
  const hits = page.getByRole('region', { name: '群 1' })
  await expect.element(hits.getByRole('button', { name: '重试' })).toBeVisible()
  // Both searches share this address, but the one inside a chat reads results where the first read
  // convs.
  reply = { results: [latest], more: false }
  await hits.getByRole('button', { name: '重试' }).click()
  await expect.element(hits.getByRole('button', { name: /周五见/ })).toBeVisible()
})

test('the name by which others find the user is copied where the browser keeps its clipboard to itself, too', async () => {
  // Stands for a browser that refuses access to the clipboard; copying has to succeed by another
  // way.
  vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error())
  const page = await start({ 'GET /app/im/me': {} })
  await page.getByRole('button', { name: '添加', exact: true }).click()
  await page.getByRole('menuitem', { name: '添加好友' }).click()
  await page.getByRole('button', { name: '复制', exact: true }).click()
  await expect.element(page.getByRole('button', { name: '已复制' })).toBeVisible()
})

test('in English one of a kind is one', async () => {
  // The English texts have to be loaded before the language is switched.
  await prepareEnglish()
  setLocale('en')
  // The language holds for the whole page, and the other tests look for Chinese words.
  onTestFinished(() => setLocale('zh'))
  const page = await start({
    'GET /app/im/bots': { bots: [{ id: 'b1', name: 'orders' }] },
    'GET /app/oa/orgs': { orgs: [] },
  })
  await page.getByRole('button', { name: 'Contacts' }).click()
  // The space after friend and the lookahead after bot both refuse a plural s, so 1 friends or 1
  // bots would fail.
  await expect.element(page.getByText(/1 friend · 1 bot(?!s)/)).toBeInTheDocument()
})
