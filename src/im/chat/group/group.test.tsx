/*
 * Drives a group's chat, settings, members and to-dos in a real browser against a stubbed relay.
 * openGroup loads the conversations, opens the chat and returns the handles with which a test
 * opens pages and layers or changes the data underneath. A test overrides just the replies it is
 * about. Some change the info object after opening, and count on the relay stub to answer later
 * reads from that same object. Others hold a reply back, so as to type, close or tap while a
 * request is under way.
 */
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { heldReply, testRelay } from '#relay/testRelay.ts'
import { clearImAux } from '#shared/im/auxStore.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { bringLineBack } from '#ui/testLineBack.ts'
import { useStore } from '#ui/useStore.ts'
import { type Messaging, messagingFor } from '../../data/Messaging.ts'
import { ImContext } from '../../Im.ts'
import { chatIn, Places } from '../../places/Places.ts'
import { ImChatPage } from '../page/ImChatPage.tsx'

/**
 * The relay's paths below have it encoded, with %3A for the colon.
 */
const conv = 'g:hike'
const mia = { colleagueId: 'mia', name: 'Mia', title: '', avatar: '', owner: 'demo' }

/**
 * The role is that of demo, who is signed in. lin takes the owner's part unless demo has it, so
 * the group has exactly one owner; yuan stays a plain member. What is in more replaces these
 * defaults.
 */
const groupWith = (role: string, more: object = {}) => ({
  conv,
  title: '徒步',
  announcement: '',
  members: [
    { username: 'demo', role, joinedAt: 1 },
    { username: 'lin', role: role === 'owner' ? 'admin' : 'owner', joinedAt: 1 },
    { username: 'yuan', role: 'member', joinedAt: 1 },
  ],
  agents: [],
  orgId: '',
  dissolveAt: 0,
  voiceAutoAgent: false,
  ...more,
})

/**
 * The key makes another visit mount a new page, so no state of one chat's page carries over to the
 * next.
 */
function OpenVisit({ places }: { places: Places }) {
  const visit = useStore(places.pages, chatIn)
  return visit && <ImChatPage key={visit.key} visit={visit} wide={false} onBack={places.closeChat} />
}

/** The group's chat with its settings open. */
async function openGroup(info: object, more: Parameters<typeof testRelay>[1] = {}) {
  // Comes before the relay and Messaging are made, so that what an earlier test has stored isn't
  // picked up by this one.
  clearImAux()
  const row = { id: conv, kind: 'group', title: '徒步', lastSeq: 0, unread: 0, memberCount: 3 }
  // more is spread last, so that a test's reply wins over the default for the same path.
  const relay = testRelay('demo', {
    'GET /app/im/conversations': { conversations: [row] },
    'GET /app/im/pull': { messages: [], latest: 0 },
    'GET /app/im/friends': { friends: [], incoming: [], outgoing: [] },
    'GET /app/im/bots': { bots: [] },
    'GET /app/im/todos': { todos: [] },
    'GET /app/im/groups/g%3Ahike': info,
    ...more,
  })
  // The pages read these fields from the controller as well, and the relay stub's own controller
  // is extended with them.
  const ctl = Object.assign(relay.ctl, {
    changes: new Changes(),
    hosts: [],
    colleagues: [],
    imStatus: 'online',
  }) as unknown as MultiNodeController
  const messaging = messagingFor(ctl)
  // The group's row is loaded before its chat is opened.
  await messaging.chats.refreshConversations()
  const places = new Places(messaging)
  places.openChat(conv)
  const page = await render(
    <ImContext value={{ ctl, messaging, places }}>
      <div style={{ height: 800 }}>
        <OpenVisit places={places} />
      </div>
    </ImContext>,
  )
  // openChat has set the visit by now. Its layers and pages belong to this one chat, so what a
  // test opens through them lands there.
  const { layers, pages } = places.visit!
  return { layers, messaging, page, pages, places }
}

// The actions are listed in the order of the rows. For the owner, lin as admin gives the first
// three and yuan as member the other three. An admin can act on yuan but not on lin, who is the
// owner then. A plain member gets actions just for the colleague that is their own.
test.each([
  ['the owner', 'owner', [], ['撤管', '转让', '移出', '设管', '转让', '移出'], '解散群聊', true],
  ['an admin', 'admin', [], ['移出'], '退出群聊', true],
  ['a member', 'member', [], [], '退出群聊', false],
  ['a member with a colleague there', 'member', [mia], ['@', '移出'], '退出群聊', true],
])('what %s may do', async (_, role, agents, actions, leave, mayRemove) => {
  const { page, pages } = await openGroup(groupWith(role, { agents }))
  pages.open({ kind: 'groupSettings' })
  await expect.element(page.getByRole('button', { name: leave })).toBeVisible()
  // query doesn't wait, but the wait for the leave button above means that the settings have been
  // drawn.
  expect(page.getByRole('button', { name: '移出成员' }).query() !== null).toBe(mayRemove)
  await page.getByRole('button', { name: /查看全部成员/ }).click()
  const members = page.getByRole('dialog', { name: /群成员/ })
  await expect.element(members.getByText('yuan')).toBeVisible()
  // elements takes what is there at that moment, so this must come after yuan's row is visible.
  const offered = members
    .getByRole('button')
    .elements()
    .map(({ textContent }) => textContent)
  // Other buttons of the dialog are left out; what remains must agree in number and order too.
  expect(offered.filter((text) => ['@', '撤管', '设管', '转让', '移出'].includes(text))).toEqual(actions)
})

test('a refused name stays as it was typed, with the reason beside it', async () => {
  const { page, pages } = await openGroup(groupWith('owner'), { 'POST /app/im/groups/g%3Ahike/title': 403 })
  pages.open({ kind: 'groupSettings' })
  await page.getByRole('button', { name: /群聊名称/ }).click()
  const field = page.getByRole('textbox', { name: '群聊名称' })
  await field.fill('去爬山')
  await userEvent.keyboard('{Enter}')
  await expect.element(field).toHaveAttribute('aria-invalid', 'true')
  // The refused text must not be replaced by the old title, or it would have to be typed again.
  await expect.element(field).toHaveValue('去爬山')
})

test('a name that was left half typed is there again, and a look at it saves nothing', async () => {
  const rename = vi.fn(() => ({ ok: true }))
  const { messaging, page, pages } = await openGroup(groupWith('owner'), {
    'POST /app/im/groups/g%3Ahike/title': rename,
  })
  // Kept under the key that the title field reads, as if it had been typed on an earlier visit.
  messaging.forms.keep(`title ${conv}`, { text: '去爬' })
  pages.open({ kind: 'groupSettings' })
  const row = page.getByRole('button', { name: /群聊名称/ })
  const field = page.getByRole('textbox', { name: '群聊名称' })
  await row.click()
  await expect.element(field).toHaveValue('去爬')
  ;(field.element() as HTMLElement).blur()
  // The blur before this closed the field. It must neither save the half typed name nor forget it.
  await row.click()
  await expect.element(field).toHaveValue('去爬')
  expect(rename).not.toHaveBeenCalled()
  await field.fill('去爬山')
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect(rename).toHaveBeenCalledWith({ title: '去爬山' }))
  await row.click()
  // Once a name was saved, the kept half has to be gone, or the next look would offer it again.
  await expect.element(field).not.toHaveValue('去爬')
})

test('an announcement that was begun is there again after its page was left', async () => {
  const { page, pages } = await openGroup(groupWith('owner'))
  const write = async () => {
    pages.open({ kind: 'groupSettings' })
    await page.getByRole('button', { name: /群公告/ }).click()
    await page.getByRole('button', { name: '编辑' }).click()
  }
  // A locator looks its element up on each use, so it can be made before the page is open and
  // serves again after a reopening.
  const field = page.getByRole('textbox', { name: '群公告' })
  await write()
  await field.fill('周六八点')
  pages.closeAll()
  // Waits until the old field is gone; otherwise the second write could find that one and prove
  // nothing about what was kept.
  await vi.waitFor(() => expect(field.query()).toBeNull())
  await write()
  await expect.element(field).toHaveValue('周六八点')
})

test('an announcement that is too long loses no word, and waits to be shortened', async () => {
  const { page, pages } = await openGroup(groupWith('owner'))
  pages.open({ kind: 'announcement' })
  await page.getByRole('button', { name: '编辑' }).click()
  const field = page.getByRole('textbox', { name: '群公告' })
  const publish = page.getByRole('button', { name: '发布' })
  // The phrase has 6 characters with its comma, so 95 times 6 plus the last 2 make 572, and the
  // limit is 500. The field has to take them all instead of cutting them off.
  await field.fill(`${'各位邻居好，'.repeat(95)}停电`)
  await expect.element(page.getByText('572/500')).toBeVisible()
  await expect.element(publish).toBeDisabled()
  await field.fill('停电')
  await expect.element(publish).toBeEnabled()
})

test('what is typed while an announcement is published stays, and can be published next', async () => {
  const { give, reply } = heldReply<object>()
  const info = groupWith('owner')
  // The reply is held, so the publish stays under way until give is called.
  const publish = vi.fn((_: unknown) => reply)
  const { page, pages } = await openGroup(info, { 'POST /app/im/groups/g%3Ahike/announcement': publish })
  pages.open({ kind: 'groupSettings' })
  await page.getByRole('button', { name: /群公告/ }).click()
  await page.getByRole('button', { name: '编辑' }).click()
  const field = page.getByRole('textbox', { name: '群公告' })
  await field.fill('周六八点')
  await page.getByRole('button', { name: '发布' }).click()
  await field.fill('周六八点，带伞')
  // Set before the reply is given, so that a read which follows the publish finds the published
  // text, as on a real relay.
  info.announcement = '周六八点'
  give({ ok: true })
  // The button comes back because the longer text differs from the one that was just published.
  await expect.element(page.getByRole('button', { name: '发布' })).toBeEnabled()
  await expect.element(field).toHaveValue('周六八点，带伞')
  // Also after its page was left.
  pages.closeAll()
  await vi.waitFor(() => expect(field.query()).toBeNull())
  pages.open({ kind: 'groupSettings' })
  await page.getByRole('button', { name: /群公告/ }).click()
  await page.getByRole('button', { name: '编辑' }).click()
  await expect.element(field).toHaveValue('周六八点，带伞')
})

test('an announcement over which somebody else has written stands beside theirs', async () => {
  const info = groupWith('owner', { announcement: '周六八点' })
  const publish = vi.fn(() => ({ ok: true }))
  const { page, pages } = await openGroup(info, {
    'POST /app/im/groups/g%3Ahike/announcement': publish,
  })
  pages.open({ kind: 'announcement' })
  await page.getByRole('button', { name: '编辑' }).click()
  const field = page.getByRole('textbox', { name: '群公告' })
  await field.fill('周六九点')
  // The page isn't told of this change, so it still takes the old text for the current one when
  // the button is tapped.
  info.announcement = '改到周日'
  const send = page.getByRole('button', { name: '发布' })
  await send.click()
  await expect.element(page.getByText('改到周日')).toBeVisible()
  await expect.element(field).toHaveValue('周六九点')
  // The first tap must send nothing: the text that the edit began with is no longer the group's,
  // and sending would wipe out the other one unseen.
  expect(publish).not.toHaveBeenCalled()
  // With the other text in view, a second tap is a decision to replace it.
  await send.click()
  await vi.waitFor(() => expect(publish).toHaveBeenCalledWith({ text: '周六九点' }))
})

// The two cases differ in whether the group's info is read again between the lost answer and the
// next edit.
test.each([
  ['before anybody has read it', async () => {}],
  ['once it was read', (messaging: Messaging) => messaging.groups.of(conv).loadGroupInfo()],
])('an announcement whose answer got lost isn’t taken for somebody else’s, %s', async (_, read) => {
  const info = groupWith('owner')
  let isDown = false
  // The first publish finds no announcement, so the relay goes down, yet the text is taken before
  // the 502 is returned. Reads fail as well from then on, so the page can't learn at once that it
  // was taken. The second publish finds a text and is answered normally. isDown has to be worked
  // out before the announcement is set, or it would be false both times.
  const { messaging, page, pages } = await openGroup(info, {
    'GET /app/im/groups/g%3Ahike': () => (isDown ? 502 : info),
    'POST /app/im/groups/g%3Ahike/announcement': (body) => {
      isDown = !info.announcement
      info.announcement = (body as { text: string }).text
      return isDown ? 502 : { ok: true }
    },
  })
  // The info is read before anything is written, so that the edit starts from a known, empty
  // announcement.
  await messaging.groups.of(conv).loadGroupInfo()
  const write = async (text: string) => {
    pages.open({ kind: 'announcement' })
    await page.getByRole('button', { name: '编辑' }).click()
    await field.fill(text)
  }
  const field = page.getByRole('textbox', { name: '群公告' })
  const publish = page.getByRole('button', { name: '发布' })
  await write('周六八点')
  await publish.click()
  // To the user the publish has failed, although the relay has the text.
  await expect.element(field).toHaveAttribute('aria-invalid', 'true')
  isDown = false
  await read(messaging)
  pages.closeAll()
  await vi.waitFor(() => expect(field.query()).toBeNull())
  await write('周六八点，带伞')
  // The group's text differs from the empty one that the first edit began with, but it is what
  // this user sent. A warning about somebody else would be wrong.
  expect(page.getByText(/已被别人修改/).query()).toBeNull()
  await publish.click()
  await expect.element(field).not.toBeInTheDocument()
  expect(info.announcement).toBe('周六八点，带伞')
})

test('a question about one group closes when it is handed over, or another chat opens', async () => {
  const { messaging, page, pages, places } = await openGroup(groupWith('owner'))
  const question = page.getByRole('alertdialog')
  pages.open({ kind: 'groupSettings' })
  await page.getByRole('button', { name: '解散群聊' }).click()
  await expect.element(question).toBeVisible()
  // demo stops being the owner while the question about dissolving is open. An answer to it would
  // then concern something demo may no longer do, so it has to close.
  messaging.groups.of(conv).apply({ kind: 'transfer', username: 'lin', me: 'demo' })
  await expect.element(question).not.toBeInTheDocument()
  // The same settings now offer leaving, which is what a member who isn't the owner gets.
  await page.getByRole('button', { name: '退出群聊' }).click()
  await expect.element(question).toBeVisible()
  // This time the group stays as it is and the chat changes. A question left open would stand over
  // the wrong chat.
  places.openChat('g:books')
  await expect.element(question).not.toBeInTheDocument()
  expect(places.visit?.conv).toBe('g:books')
})

test('something to do is sent once, and what fails stays in the form', async () => {
  // The first request fails and the second brings the list. A third would get undefined, so the
  // double click must not use up both.
  const replies = [500, { todos: [{ id: 't', text: '订营地', byName: 'demo' }] }]
  const add = vi.fn(() => replies.shift()!)
  const { layers, page } = await openGroup(groupWith('member'), { 'POST /app/im/todos': add })
  layers.show({ kind: 'todos' })
  const field = page.getByPlaceholder('加一条待办…')
  await field.fill('订营地')
  const button = page.getByRole('button', { name: '添加', exact: true })
  await userEvent.dblClick(button)
  await vi.waitFor(() => expect(add).toHaveBeenCalledTimes(1))
  // The button is enabled again once the failed request is over; looking at the field earlier
  // would just show that nothing was answered yet.
  await expect.element(button).toBeEnabled()
  await expect.element(field).toHaveValue('订营地')
  await button.click()
  await expect.element(page.getByText('订营地')).toBeVisible()
  await expect.element(field).toHaveValue('')
})

test('a name that is refused after its page was left is told all the same', async () => {
  const { page, pages } = await openGroup(groupWith('owner'), {
    'POST /app/im/groups/g%3Ahike/title': async () => {
      // The pages are closed from within the reply, and the 403 is returned after the field has
      // gone, so no field is left to show the refusal.
      pages.closeAll()
      await vi.waitFor(() => expect(page.getByRole('textbox', { name: '群聊名称' }).query()).toBeNull())
      return 403
    },
  })
  pages.open({ kind: 'groupSettings' })
  await page.getByRole('button', { name: /群聊名称/ }).click()
  await page.getByRole('textbox', { name: '群聊名称' }).fill('去爬山')
  await userEvent.keyboard('{Enter}')
  // Any text in a status will do; the test doesn't fix the wording.
  await expect.element(page.getByRole('status').getByText(/./).first()).toBeVisible()
})

test('to-dos that could not be had are asked for until they are there', async () => {
  // Each failed request takes one of these away; when none is left, the reply falls through to the
  // list.
  const replies: unknown[] = [502, 502]
  const { layers, page } = await openGroup(groupWith('member'), {
    'GET /app/im/todos': () => replies.shift() ?? { todos: [{ id: 't', text: '订营地', byName: 'demo' }] },
  })
  layers.show({ kind: 'todos' })
  await expect.element(page.getByText('加载中…')).toBeVisible()
  // No count is shown yet, since an unloaded list isn't an empty one.
  expect(page.getByText(/项未完成/).query()).toBeNull()
  // Nothing is tapped in between, so the row can come from the sheet's own polling alone.
  await expect.element(page.getByText('订营地')).toBeVisible()
})

test('what comes again is only ticked off by whoever wants no more reminders of it', async () => {
  const todos = [
    { id: 'r', text: '倒垃圾', byName: 'demo', dueAt: 4_000_000_000_000, repeat: 'daily' },
    { id: 'o', text: '订营地', byName: 'demo' },
  ]
  // Answers with the same list, so both rows stay open and keep their places for the next steps.
  const tick = vi.fn(() => ({ todos }))
  const replies = { 'GET /app/im/todos': { todos }, 'POST /app/im/todos/done': tick }
  const { layers, page } = await openGroup(groupWith('member'), replies)
  layers.show({ kind: 'todos' })
  const boxes = page.getByRole('checkbox', { name: '标记完成' })
  const question = page.getByRole('alertdialog')
  // Both boxes have the same name; the description, which is the to-do's text, tells which is
  // which.
  await expect.element(boxes.nth(1)).toHaveAccessibleDescription('订营地')
  await boxes.nth(0).click()
  await expect.element(question).toHaveTextContent('这是重复的待办，完成后不再提醒。')
  await question.getByRole('button', { name: '取消' }).click()
  await boxes.nth(1).click()
  // Exactly one call, and for the single to-do: the cancelled question before it has sent nothing.
  await vi.waitFor(() => expect(tick).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ id: 'o' })))
  await boxes.nth(0).click()
  await question.getByRole('button', { name: '标记完成' }).click()
  await vi.waitFor(() => expect(tick).toHaveBeenLastCalledWith(expect.objectContaining({ id: 'r' })))
})

test('a to-do that the group still has to do is deleted only after a question that names it', async () => {
  const todos = [
    { id: 'o', text: '订营地', byName: 'lin' },
    { id: 'd', text: '买水', byName: 'lin', done: true },
  ]
  // The list comes back unchanged, so the rows stay for the steps that follow.
  const remove = vi.fn(() => ({ todos }))
  const replies = { 'GET /app/im/todos': { todos }, 'POST /app/im/todos/delete': remove }
  const { layers, page } = await openGroup(groupWith('member'), replies)
  layers.show({ kind: 'todos' })
  const button = page.getByRole('button', { name: '删除' })
  const question = page.getByRole('alertdialog')
  // The done one is still folded away, so there is a single delete button and no nth is needed.
  // After the unfolding below there are two.
  await button.click()
  await expect.element(question).toHaveTextContent('订营地')
  await question.getByRole('button', { name: '取消' }).click()
  await page.getByRole('button', { name: /^已完成/ }).click()
  await expect.element(button.nth(1)).toHaveAccessibleDescription('买水')
  await button.nth(1).click()
  // One call, for the done to-do: it went without a question, and the cancelled one was not sent.
  await vi.waitFor(() => expect(remove).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ id: 'd' })))
  await button.nth(0).click()
  await question.getByRole('button', { name: '删除' }).click()
  await vi.waitFor(() => expect(remove).toHaveBeenLastCalledWith(expect.objectContaining({ id: 'o' })))
})

test('a reminder for one of two AI colleagues of a name tells whose it is', async () => {
  // This gives mia-demo and mia-lin, two colleagues with the same name but different owners.
  const agents = ['demo', 'lin'].map((owner) => ({ ...mia, colleagueId: `mia-${owner}`, owner }))
  const { layers, messaging, page } = await openGroup(groupWith('member', { agents }))
  messaging.forms.keep(`todo ${conv}`, { text: '订营地', due: '2099-01-01T09:00', remind: ['agent:mia-lin'] })
  layers.show({ kind: 'todos' })
  // The reminder chip names the owner too, as the bare name would fit both. Tapping it unfolds the
  // list.
  await page.getByRole('button', { name: '@Mia (lin)' }).click()
  await expect.element(page.getByRole('checkbox', { name: 'Mia (demo) · AI同事' })).not.toBeChecked()
  await expect.element(page.getByRole('checkbox', { name: 'Mia (lin) · AI同事' })).toBeChecked()
})

test('two AI colleagues of a name that are both the user’s are told apart by their computers', async () => {
  const agents = ['mac', 'pc'].map((host) => ({ ...mia, colleagueId: `mia-${host}` }))
  // slice(4) drops 'mia-', so the hosts are mac and pc. Both colleagues belong to demo, which
  // leaves the host as the sole difference.
  const colleagues = agents.map(({ colleagueId: id, name }) => ({ id, name, hostId: id.slice(4) }))
  const replies = { 'GET /app/colleagues': { colleagues } }
  const { page, pages } = await openGroup(groupWith('member', { agents }), replies)
  pages.open({ kind: 'memberPicker', mode: 'remove' })
  for (const note of ['demo · mac', 'demo · pc']) await expect.element(page.getByText(note)).toBeVisible()
})

test('whoever has left since a reminder was meant for them is named and can be unticked', async () => {
  const add = vi.fn(() => ({ todos: [] }))
  const { layers, messaging, page } = await openGroup(groupWith('member'), { 'POST /app/im/todos': add })
  // lin is a member of this group and ann isn't. The due time matters as well: without it the form
  // shows no list to untick in.
  messaging.forms.keep(`todo ${conv}`, { text: '订营地', due: '2099-01-01T09:00', remind: ['lin', 'ann'] })
  layers.show({ kind: 'todos' })
  await expect.element(page.getByRole('alert')).toHaveTextContent('ann 已不在这个群')
  // The list is open without a tap on its chip, because somebody in the draft is gone. Unticking
  // ann takes away both the notice and her entry.
  await page.getByRole('checkbox', { name: 'ann' }).click()
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
  await page.getByRole('button', { name: '添加', exact: true }).click()
  // The relay gets the reminders as one string, here with the one that was left.
  await vi.waitFor(() => expect(add).toHaveBeenCalledWith(expect.objectContaining({ remind: 'lin' })))
})

test('what is typed while a to-do is on its way is the next one', async () => {
  const { give, reply } = heldReply<object>()
  const { layers, page } = await openGroup(groupWith('member'), { 'POST /app/im/todos': () => reply })
  layers.show({ kind: 'todos' })
  const field = page.getByPlaceholder('加一条待办…')
  await field.fill('订营地')
  // The sent text stays in the field until the answer, so for a moment it reads 订营地带水. After the
  // answer the draft cuts the 3 characters that were sent from its front and leaves 带水.
  await userEvent.keyboard('{Enter}带水')
  give({ todos: [{ id: 't', text: '订营地', byName: 'demo' }] })
  await expect.element(page.getByText('订营地')).toBeVisible()
  await expect.element(field).toHaveValue('带水')
})

test('a to-do that is on its way isn’t added again from a sheet that was closed meanwhile', async () => {
  const { give, reply } = heldReply<object>()
  const add = vi.fn(() => reply)
  const { layers, page } = await openGroup(groupWith('member'), { 'POST /app/im/todos': add })
  const field = page.getByPlaceholder('加一条待办…')
  layers.show({ kind: 'todos' })
  await field.fill('订营地')
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect(add).toHaveBeenCalled())
  // Going back closes the sheet, and its component with it, while the add is still unanswered.
  dispatchBack()
  await expect.element(field).not.toBeInTheDocument()
  layers.show({ kind: 'todos' })
  await field.click()
  // The reopened form gets the same draft, whose isAdding is still true, so this Enter does
  // nothing. A draft made anew for each sheet would send the to-do twice.
  await userEvent.keyboard('{Enter}')
  give({ todos: [{ id: 't', text: '订营地', byName: 'demo' }] })
  await expect.element(page.getByText('订营地')).toBeVisible()
  await expect.element(field).toHaveValue('')
  // Counted after the answer has emptied the field, when a second request would have gone out
  // already.
  expect(add).toHaveBeenCalledTimes(1)
})

test('what fails on a page over the chat is told there', async () => {
  const { page, pages } = await openGroup(groupWith('owner'), { 'POST /app/im/groups/g%3Ahike/kick': 403 })
  pages.open({ kind: 'groupSettings' })
  // The member list lies over the settings, which lie over the chat. A message shown in the chat
  // underneath would not be seen.
  pages.open({ kind: 'members' })
  const members = page.getByRole('dialog', { name: /群成员/ })
  await members.getByRole('button', { name: '移出' }).first().click()
  await expect.element(page.getByText('HTTP 403')).toBeVisible()
})

test('a second tap never removes whoever moves up', async () => {
  const info = groupWith('owner')
  // Removing lin from the info makes the next list shorter, so yuan moves up to where lin's button
  // was.
  const kick = vi.fn(({ username }: { username: string }) => {
    info.members = info.members.filter((member) => member.username !== username)
    return { ok: true }
  })
  const { page, pages } = await openGroup(info, { 'POST /app/im/groups/g%3Ahike/kick': kick })
  pages.open({ kind: 'groupSettings' })
  await page.getByRole('button', { name: /查看全部成员/ }).click()
  const members = page.getByRole('dialog', { name: /群成员/ })
  const remove = members.getByRole('button', { name: '移出' })
  // As soon as the next one has moved up: the button rests for a moment only.
  const secondTap = new Promise<void>((resolve) => {
    // The observer runs right after the change that removed lin's row, well before a person could
    // tap. While lin is still shown it waits on, and it disconnects before its own tap, so that
    // the changes this causes don't set off another.
    const rows = new MutationObserver(() => {
      if (members.getByText('lin').query()) return
      rows.disconnect()
      ;(remove.element() as HTMLElement).click()
      resolve()
    })
    // The promise's function runs at once, so the observing has begun before the first tap below.
    rows.observe(document.body, { childList: true, subtree: true })
  })
  await remove.first().click()
  await secondTap
  // The second tap met yuan's button while it was resting and must not have reached the relay.
  expect(kick).toHaveBeenCalledTimes(1)
  // The rest has to end, or yuan could not be removed on purpose either.
  await expect.element(remove).toBeEnabled()
})

test('whoever has lost the group reads so, beside what they were writing', async () => {
  const { messaging, page, pages } = await openGroup(groupWith('member'))
  await page.getByRole('textbox', { name: '发消息' }).fill('我带帐篷')
  pages.open({ kind: 'groupSettings' })
  await page.getByRole('button', { name: /查看全部成员/ }).click()
  await expect.element(page.getByRole('dialog', { name: /群成员/ })).toBeVisible()
  // Without a row the conversation is no longer in the user's list, which is how the loss of the
  // group is noted here.
  messaging.groups.of(conv).noteRow(undefined)
  await expect.element(page.getByText('你已不在这个群')).toBeVisible()
  // The unsent message stays readable, although it can't go to this group any more.
  await expect.element(page.getByRole('textbox', { name: '发消息' })).toHaveTextContent('我带帐篷')
  expect(page.getByRole('button', { name: '群设置' }).query()).toBeNull()
})

test('what is typed on while a name is being taken can be saved next', async () => {
  const { give, reply } = heldReply<object>()
  const rename = vi.fn((_: unknown) => reply)
  const { page, pages } = await openGroup(groupWith('owner'), {
    'POST /app/im/groups/g%3Ahike/title': rename,
  })
  pages.open({ kind: 'groupSettings' })
  await page.getByRole('button', { name: /群聊名称/ }).click()
  await page.getByRole('textbox', { name: '群聊名称' }).fill('爬山')
  // The last character is typed after Enter, while the first title is still unanswered.
  await userEvent.keyboard('{Enter}去')
  give({ ok: true })
  // Nothing visible tells when the first save is settled, so Enter is pressed again on each try
  // until the longer name goes out.
  await vi.waitFor(async () => {
    await userEvent.keyboard('{Enter}')
    expect(rename).toHaveBeenLastCalledWith({ title: '爬山去' })
  })
})

test('looking at how long a group still lasts changes nothing', async () => {
  const dissolve = vi.fn(() => ({ ok: true }))
  // The group has 6.9 days left, at 86,400,000 milliseconds a day, and the field shows whole days,
  // rounded down to 6. If a mere look saved that, the group would lose most of a day.
  const { page, pages } = await openGroup(groupWith('owner', { dissolveAt: Date.now() + 6.9 * 86_400_000 }), {
    'POST /app/im/groups/g%3Ahike/dissolve': dissolve,
  })
  pages.open({ kind: 'groupSettings' })
  const row = page.getByRole('button', { name: /剩余时间/ })
  const field = page.getByRole('textbox', { name: '剩余时间' })
  await row.click()
  await expect.element(field).toHaveValue('6')
  ;(field.element() as HTMLElement).blur()
  await row.click()
  expect(dissolve).not.toHaveBeenCalled()
  // A value that was really changed is saved on leaving the field, without Enter.
  await field.fill('30')
  ;(field.element() as HTMLElement).blur()
  await vi.waitFor(() => expect(dissolve).toHaveBeenCalledWith({ days: 30 }))
})

// Each row gives the path, the field's label, a half typed value, the whole one and what is to be
// sent. The days are typed in full-width digits, which have to arrive as the number 14.
test.each([
  ['a name', 'title', '群聊名称', '周末', '周末去爬山', { title: '周末去爬山' }],
  ['the days that a group has left', 'dissolve', '剩余时间', '1', '１４', { days: 14 }],
] as const)(
  '%s half typed is kept to oneself while the phone is put away',
  async (_, path, label, half, whole, sent) => {
    const save = vi.fn(() => ({ ok: true }))
    const { page, pages } = await openGroup(
      groupWith('owner', { dissolveAt: Date.now() + 6.9 * 86_400_000 }),
      {
        [`POST /app/im/groups/g%3Ahike/${path}`]: save,
      },
    )
    pages.open({ kind: 'groupSettings' })
    await page.getByRole('button', { name: label }).click()
    const field = page.getByRole('textbox', { name: label })
    await field.fill(half)
    // The page loses the focus, but the field is still the one that has it there.
    field.element().dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
    // The field is still there and takes the rest, as it would when the user comes back to the
    // page.
    await field.fill(whole)
    await userEvent.keyboard('{Enter}')
    await vi.waitFor(() => expect(save).toHaveBeenCalled())
    // Compares all calls and not just the last, so a half typed value that was saved on the way
    // would show up. For the days, that would have left the group a single one.
    expect(save.mock.calls).toEqual([[sent]])
  },
)

test('settings and hits that could not be had come by themselves once the line is back', async () => {
  let isDown = true
  // The replies are functions, so isDown is looked at on each request and can be switched while
  // the page is open.
  const { layers, page, pages } = await openGroup(() => (isDown ? 502 : groupWith('owner')), {
    'GET /app/im/search': () => (isDown ? 502 : { results: [] }),
  })
  pages.open({ kind: 'groupSettings' })
  await expect.element(page.getByText('加载失败')).toBeVisible()
  isDown = false
  // No retry is tapped: the line's return alone has to make the page load again.
  bringLineBack()
  await expect.element(page.getByRole('button', { name: /群公告/ })).toBeVisible()

  // The same once more for the search, which loads by what was typed. The words must still be
  // searched for when the line is back.
  isDown = true
  pages.closeAll()
  layers.show({ kind: 'search' })
  await page.getByRole('searchbox').fill('七点')
  await expect.element(page.getByText('聊天记录暂时搜不到')).toBeVisible()
  isDown = false
  bringLineBack()
  // An empty result is told in other words than a failed search, so this text proves that the
  // second request was answered.
  await expect.element(page.getByText('没有找到相关消息')).toBeVisible()
})
