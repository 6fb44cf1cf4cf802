/*
 * Tests groups from end to end against a sandbox server: single changes, adding and removing
 * members, and the making of a group. Several accounts, or one account started twice, show what
 * others see and what happened elsewhere. Lost answers come from the sandbox's `hinder` order or
 * from a replaced `ask` or `fetch`, and the tests then check that the outcome follows the real
 * state of the group. For most changes undefined means success and a text is the error.
 */
import { expect, test, vi } from 'vitest'
import type { Over } from '#ui/layers/Over.tsx'
import { startSandbox } from '../../../../sandbox/server.ts'
import { memoryPhone } from '../testSurroundings.ts'
import { testGroup } from './testGroup.ts'

const it = testGroup(startSandbox)

/**
 * Goes through the creation sheets to make a group that the user owns, with `yuan` as the other
 * member. It returns only once the record has been loaded, so tests can compare with it straight
 * away.
 */
async function ownGroup() {
  const messaging = await it.start()
  const { creation } = messaging.groups
  creation.openGroupTypeSheet()
  creation.next()
  // The blanks around the name are expected to be gone in the loaded title.
  creation.edit({ title: ' 露营 ' })
  creation.toggleMember('yuan')
  const conv = (await creation.createGroupChat())!
  messaging.openChat.loadOpenedThread(conv)
  const group = messaging.groups.of(conv)
  await vi.waitFor(() => expect(group.snapshot().info?.title).toBe('露营'))
  return { conv, group, messaging }
}

const opened = <What>(over: Over<What>) => over.snapshot().now?.what

/**
 * Gives each member as name and role, in the order of the record, such as `yuan member`.
 */
const membersOf = (group: Awaited<ReturnType<typeof ownGroup>>['group']) =>
  group.snapshot().info?.members.map(({ role, username }) => `${username} ${role}`)

test('the open group tells who is in it, and what others change there', async () => {
  const { groups, openChat } = await it.start()
  openChat.loadOpenedThread(it.conv)
  const group = groups.of(it.conv)
  const roles = () => group.snapshot().info?.members.map(({ role }) => role)
  await vi.waitFor(() => expect(roles()).toEqual(['owner', 'member', 'member']))
  // A second account looks at the same group; its changes must reach the first one, which does
  // nothing but keep the chat open.
  const lin = (await it.start('lin')).groups.of(it.conv)
  expect(await lin.renameGroupChat('去爬山')).toBeUndefined()
  await vi.waitFor(() => expect(group.snapshot().info?.title).toBe('去爬山'))
  await lin.setRole('yuan', 'admin')
  await vi.waitFor(() => expect(roles()).toEqual(['owner', 'admin', 'member']))
  // Being taken out by somebody else marks the group as gone, just as leaving it does.
  await lin.kick(it.username)
  await vi.waitFor(() => expect(group.snapshot().isGone).toBe(true))
})

test('what is announced shows to whoever has the group open', async () => {
  const { groups, openChat } = await it.start()
  openChat.loadOpenedThread(it.conv)
  const group = groups.of(it.conv)
  // The record has to be there first, so that the announcement arrives as a change and not with
  // the first load.
  await vi.waitFor(() => expect(group.snapshot().info).toBeDefined())
  await (await it.start('lin')).groups.of(it.conv).publishAnnouncement('带水')
  await vi.waitFor(() => expect(group.snapshot().info?.announcement).toBe('带水'))
})

test('what the relay refuses stays as it was, and is told once', async () => {
  const { groups, notice } = await it.start()
  const group = groups.of(it.conv)
  await group.loadGroupInfo()
  const before = group.snapshot().info
  expect(await group.renameGroupChat('我的')).toMatch(/群主/)
  // A refused rename is only returned to the caller; the refused voice setting below gives a
  // notice as well.
  expect(notice.snapshot().text).toBe('')
  expect(await group.setVoiceAutoAgent(true)).toMatch(/管理员/)
  expect(notice.snapshot().text).toMatch(/管理员/)
  expect(group.snapshot().info).toEqual(before)
})

// Each row pairs the request whose answer gets lost with the call that sends it.
test.each<[string, (group: Awaited<ReturnType<typeof ownGroup>>['group']) => Promise<string | undefined>]>([
  ['POST /app/im/groups/:conv/title', (group) => group.renameGroupChat('徒步')],
  ['POST /app/im/groups/:conv/announcement', (group) => group.publishAnnouncement('带水')],
  ['POST /app/im/groups/:conv/transfer', (group) => group.transfer('yuan')],
  ['POST /app/im/groups/:conv/kick', (group) => group.kick('yuan')],
  ['POST /app/im/groups/:conv/voice-auto-agent', (group) => group.setVoiceAutoAgent(true)],
  ['POST /app/im/groups/:conv/dissolve', (group) => group.commitDissolveDays('5')],
  ['POST /app/im/groups/:conv/leave', (group) => group.leave()],
  ['DELETE /app/im/groups/:conv', (group) => group.dissolve()],
])('%s is done, though the answer got lost', async (request, change) => {
  const { group, messaging } = await ownGroup()
  it.order('hinder', { request })
  // The array is filled from left to right, so the notice is read only after the change has ended.
  expect([await change(group), messaging.notice.snapshot().text]).toEqual([undefined, ''])
})

test('whoever has left a group isn’t told of a lost answer because news ask for it as well', async () => {
  const { conv, group, messaging } = await ownGroup()
  it.order('hinder', { request: 'POST /app/im/groups/:conv/leave' })
  const { ask } = messaging.signIn
  let isAskedAgain = false
  vi.spyOn(messaging.signIn, 'ask').mockImplementation(async (...request) => {
    const reply = ask(...request)
    // A path that ends with the group's id asks for its record. The flag is set before the news
    // goes out, so the question that the news brings about doesn't set off another round.
    if (!isAskedAgain && request[1].endsWith(encodeURIComponent(conv))) {
      isAskedAgain = true
      // Runs after this question has been sent but while its answer is still open, so that both
      // look at the group at the same time.
      queueMicrotask(() => messaging.news.tell('group', conv))
    }
    return reply
  })
  expect([await group.leave(), messaging.notice.snapshot().text]).toEqual([undefined, ''])
})

test('what was to change in a group that is gone meanwhile isn’t said to be done', async () => {
  const { conv, group } = await ownGroup()
  // The group is dissolved from a second start, while the first one still holds its record.
  await (await it.start()).groups.of(conv).dissolve()
  expect(await group.publishAnnouncement('带水')).toBeTruthy()
  expect(await group.commitDissolveDays('5')).toBeTruthy()
  // Leaving a group that no longer exists counts as done, unlike the two changes above: the user
  // is out of it either way.
  expect(await group.leave()).toBeUndefined()
})

test('what was changed shows, though the answer got lost', async () => {
  const { group } = await ownGroup()
  it.order('hinder', { request: 'POST /app/im/groups/:conv/voice-auto-agent' })
  await group.setVoiceAutoAgent(true)
  // The change may show only with a later look at the group, hence the wait.
  await vi.waitFor(() => expect(group.snapshot().info?.voiceAutoAgent).toBe(true))
})

test('owners give parts, pass the group on and leave it', async () => {
  const { group, messaging } = await ownGroup()
  await group.setRole('yuan', 'admin')
  expect(membersOf(group)).toEqual([`${it.username} owner`, 'yuan admin'])
  // The announcement is expected back without the blanks around it.
  await group.publishAnnouncement(' 带水 ')
  await group.setVoiceAutoAgent(true)
  expect(group.snapshot().info).toMatchObject({ announcement: '带水', voiceAutoAgent: true })
  await group.transfer('yuan')
  // Passing the group on changes two roles at once: the former owner becomes a plain member.
  expect(membersOf(group)).toEqual([`${it.username} member`, 'yuan owner'])
  expect(await group.leave()).toBeUndefined()
  expect(group.snapshot().isGone).toBe(true)
  expect(messaging.chats.find(group.conv)).toBeUndefined()
})

test('a dissolved group is gone for everybody', async () => {
  const { conv, group } = await ownGroup()
  const yuan = await it.start('yuan')
  // The chat must have been in the other list first, or its absence at the end would prove
  // nothing.
  await vi.waitFor(() => expect(yuan.chats.find(conv)).toBeDefined())
  await group.dissolve()
  expect(group.snapshot().isGone).toBe(true)
  await vi.waitFor(() => expect(yuan.chats.find(conv)).toBeUndefined())
})

test('a group whose chat was deleted from the list is still one’s own', async () => {
  const { chats, groups, signIn } = await it.start()
  const group = groups.of(it.conv)
  // Takes the chat off the list but leaves the membership alone.
  await signIn.ask('POST', '/app/im/conversations/hide', { body: { conv: it.conv } })
  await chats.refreshConversations()
  expect(chats.find(it.conv)).toBeUndefined()
  // The missing row alone can't tell a hidden chat from a group that was left, so the record
  // decides.
  await vi.waitFor(() => expect(group.snapshot()).toMatchObject({ info: { title: '徒步' }, isGone: false }))
  // The second refresh finds the row missing again, which must not turn the group into one that is
  // gone.
  await chats.refreshConversations()
  expect(group.snapshot().isGone).toBe(false)
  await group.leave()
  expect(group.snapshot().isGone).toBe(true)
})

test('a group that was deleted from the list elsewhere is still found, and one that was left elsewhere isn’t', async () => {
  const second = (it.order('group', { title: '露营', members: ['lin'] }) as { conv: string }).conv
  const elsewhere = await it.start()
  const { chats, signIn } = await it.start()
  // Both groups have to be in a list before they vanish, because only rows of the previous list
  // are looked up.
  await vi.waitFor(() => expect(chats.find(second)).toBeDefined())
  const ask = vi.spyOn(signIn, 'ask')
  await elsewhere.signIn.ask('POST', '/app/im/conversations/hide', { body: { conv: it.conv } })
  await elsewhere.groups.of(second).leave()
  await chats.refreshConversations()
  // Only the hidden group can still be found; the one that was left isn't kept.
  await vi.waitFor(() => expect(chats.snapshot().unlisted.map(({ id }) => id)).toEqual([it.conv]))
  await chats.refreshConversations()
  // The pattern matches questions for a group's record only, with nothing after the id. Two groups
  // vanished, so there are two; the second refresh must add none.
  expect(ask.mock.calls.filter(([, path]) => /groups\/[^/]+$/.test(path))).toHaveLength(2)
})

// The values lie just below and just above the range of 1 to 365, or are no whole number, or no
// number at all.
test.each([['0'], ['366'], ['7.5'], ['soon']])('a group does not end in "%s" days', async (typed) => {
  const { groups, notice } = await it.start()
  expect(await groups.of(it.conv).commitDissolveDays(typed)).toBe('解散天数只能填 1-365')
  expect(notice.snapshot().text).toBe('解散天数只能填 1-365')
})

test('an answer that was under way doesn’t undo a change', async () => {
  const { group, messaging } = await ownGroup()
  const { ask } = messaging.signIn
  // A placeholder until the promise below puts its resolver here, which it does at once.
  let isTold = () => {}
  const hold = new Promise<void>((resolve) => {
    isTold = resolve
  })
  // Only the first question is held up. Its answer is made before the change below and handed over
  // after it, so it still names `yuan` as a member.
  vi.spyOn(messaging.signIn, 'ask').mockImplementationOnce(async (...request) => {
    const reply = await ask(...request)
    await hold
    return reply
  })
  const loading = group.loadGroupInfo()
  // The question must be on its way before the change, or the case wouldn't arise.
  await vi.waitFor(() => expect(messaging.signIn.ask).toHaveBeenCalled())
  group.apply({ kind: 'kick', username: 'yuan' })
  isTold()
  await loading
  // The late answer would bring `yuan` back if it simply replaced the record.
  expect(membersOf(group)).toEqual([`${it.username} owner`])
})

test('the roster is asked for once in five seconds', async () => {
  const { groups, signIn } = await it.start()
  const ask = vi.spyOn(signIn, 'ask')
  const group = groups.of(it.conv)
  // Two calls at once share a single question, and the third comes soon enough to need none.
  await Promise.all([group.loadRoster(), group.loadRoster()])
  expect(await group.loadRoster()).toBe(true)
  expect(ask).toHaveBeenCalledTimes(1)
  // Asking for the record directly isn't held back by that limit, so the count goes from 1 to 2.
  await group.loadGroupInfo()
  expect(ask).toHaveBeenCalledTimes(2)
})

test('members get in one after the other; who failed can be tried again', async () => {
  const { conv, group, messaging } = await ownGroup()
  const { additions } = messaging.groups
  const batch = () => additions.snapshot().batches[0]
  // Keys of people begin with `h:`, the key of an AI colleague below with `a:`.
  const picked = ['lin', 'nobody', 'chen'].map((name) => ({ key: `h:${name}`, name }))
  const mia = { colleagueId: 'col-mia', name: '小满', title: '', avatar: '', owner: it.username }
  additions.startMemberAdd(conv, [...picked, { key: 'a:col-mia', name: '小满', agent: mia }])
  // All three are under way already, so this call adds nothing; the single batch below shows it.
  additions.startMemberAdd(conv, picked)
  expect(additions.isUnderWay(conv, 'h:lin')).toBe(true)
  // Of the four targets, `lin`, `chen` and the colleague get in, and `nobody` fails.
  await vi.waitFor(() => expect(batch()).toMatchObject({ isPending: false, added: 3 }))
  expect(additions.snapshot().batches).toMatchObject([{ title: '露营', failed: [{ name: 'nobody' }] }])
  expect(membersOf(group)).toEqual([`${it.username} owner`, 'yuan member', 'lin member', 'chen member'])
  expect(group.snapshot().info?.agents).toMatchObject([{ name: '小满' }])

  additions.retry(batch()!.id)
  // The retry marks the batch as pending at once, so this can't be met by the state from before.
  // `nobody` fails again and the count stays at 3.
  await vi.waitFor(() => expect(batch()).toMatchObject({ isPending: false, added: 3, failed: [{}] }))
  additions.close(batch()!.id)
  expect(batch()).toBeUndefined()

  const out = [...picked, { key: 'a:col-mia', name: '小满' }]
  // `nobody` was never in the group, so being absent afterwards doesn't count as removed: 4 picked
  // less 1 failed makes 3.
  expect(await messaging.groups.removePickedMembers(conv, out)).toEqual(['h:nobody'])
  expect(messaging.notice.snapshot().text).toMatch(/^已移出 3 人;1 人失败:nobody\(.+\)$/)
  // The owner and `yuan` are left.
  expect(group.snapshot().info).toMatchObject({ members: { length: 2 }, agents: [] })
})

test('whoever was taken out or got in isn’t said to have failed, though the answer got lost', async () => {
  const { conv, messaging } = await ownGroup()
  const { additions } = messaging.groups
  it.order('hinder', { request: 'POST /app/im/groups/:conv/invite' })
  additions.startMemberAdd(conv, [{ key: 'h:lin', name: '林夏' }])
  // The invitation seemed to fail, but the look at the group finds `lin` in it, which moves the
  // one refused over to those added.
  const outcome = { isPending: false, added: 1, failed: [] }
  await vi.waitFor(() => expect(additions.snapshot().batches).toMatchObject([outcome]))
  it.order('hinder', { request: 'POST /app/im/groups/:conv/kick' })
  expect(await messaging.groups.removePickedMembers(conv, [{ key: 'h:yuan', name: '阿元' }])).toEqual([])
  expect(messaging.notice.snapshot().text).toBe('已移出 1 人')
})

test('whoever got in before the line broke isn’t invited again', async () => {
  const { conv, messaging } = await ownGroup()
  const { additions } = messaging.groups
  const { ask } = messaging.signIn
  const invited: unknown[] = []
  let isOffline = true
  messaging.signIn.ask = async (...request) => {
    const [, path, { body } = {}] = request
    // The invitation gets through to the sandbox before its answer is replaced, so `lin` really is
    // in the group.
    const reply = await ask(...request)
    if (path.endsWith('/invite')) invited.push(body)
    return isOffline ? { error: 'offline' } : reply
  }
  additions.startMemberAdd(conv, [{ key: 'h:lin', name: '林夏' }])
  const batch = () => additions.snapshot().batches[0]
  // The look at the group fails on the broken line as well, so the failure has to stand for now.
  await vi.waitFor(() => expect(batch()).toMatchObject({ isPending: false, failed: [{ name: '林夏' }] }))
  isOffline = false
  additions.retry(batch()!.id)
  await vi.waitFor(() => expect(batch()).toMatchObject({ isPending: false, failed: [], added: 1 }))
  // The retry finds `lin` in the record and counts it without sending a second invitation.
  expect(invited).toEqual([{ username: 'lin' }])
})

test('a new group needs a name, somebody in it, and days that can be', async () => {
  // Shared by two starts below, so that the second one finds what the first one kept.
  const phone = memoryPhone()
  const { groups } = await it.start(it.username, phone)
  const { creation } = groups
  const step = () => opened(creation.sheet)
  creation.openGroupTypeSheet()
  creation.edit({ kind: 'temp', days: '400' })
  creation.next()
  // 400 days is over the limit, so the sheet stays on its first step; 365 is the highest that
  // passes.
  expect([step(), creation.snapshot().error]).toEqual(['kind', '解散天数只能填 1-365'])
  creation.edit({ days: '365' })
  creation.next()
  expect([step(), creation.snapshot().error]).toEqual(['members', ''])
  await creation.createGroupChat()
  // The name is checked before the members: both are missing here, and only the name is complained
  // about.
  expect(creation.snapshot()).toMatchObject({ error: '请设置群名', isTitleMissing: true })
  creation.edit({ title: '露营' })
  await creation.createGroupChat()
  expect(creation.snapshot()).toMatchObject({ error: '至少选一位成员或 AI 同事', isTitleMissing: false })
  creation.toggleMember('yuan')
  expect(creation.snapshot().error).toBe('')
  // Closing the sheet ends the step but not the draft; what was typed is there again, even after a
  // restart.
  creation.sheet.snapshot().now?.close()
  expect([step(), creation.snapshot().title]).toEqual([undefined, '露营'])
  const afterRestart = (await it.start(it.username, phone)).groups.creation.snapshot()
  expect(afterRestart).toMatchObject({ title: '露营', members: new Set(['yuan']) })
  // Both calls start together, and only the first may make a group.
  const [conv, twice] = await Promise.all([creation.createGroupChat(), creation.createGroupChat()])
  expect([conv, twice]).toEqual([expect.stringMatching(/^g:/), undefined])
  expect(creation.snapshot()).toMatchObject({ title: '', members: new Set() })
  // Once the group is made, the draft must be gone from the phone too, or a restart would bring it
  // back.
  expect(phone.keyValue.keys().filter((key) => key.startsWith('tovra.im.forms.'))).toEqual([])
  expect((await groups.of(conv!).loadGroupInfo())?.dissolveAt).toBeGreaterThan(Date.now())
})

test('whoever has to prove their name first goes on where they were stopped', async () => {
  const { groups, notice } = await it.start()
  const { creation } = groups
  it.order('real-name', { required: true })
  // When the callback answers false, neither sheet opens.
  await creation.startGroupCreation(() => false)
  expect([opened(creation.sheet), opened(creation.realName)]).toEqual([undefined, undefined])
  await creation.startGroupCreation(() => true)
  // The sheet for the name remembers what was interrupted: `open` for the first step here,
  // `retry-create` for the making of the group further down.
  expect([opened(creation.sheet), opened(creation.realName)]).toMatchObject([undefined, { next: 'open' }])
  await creation.realNameVerified()
  expect(notice.snapshot().text).toBe('实名认证已完成')
  expect([opened(creation.sheet), opened(creation.realName)]).toEqual(['kind', undefined])

  creation.next()
  creation.edit({ title: '露营' })
  creation.toggleMember('lin')
  // The order is still in force, so the making is stopped as well, and the draft is kept.
  expect(await creation.createGroupChat()).toBeUndefined()
  expect([creation.snapshot().title, opened(creation.realName)]).toMatchObject([
    '露营',
    { next: 'retry-create' },
  ])
  it.order('real-name', { required: false })
  // Going on from `retry-create` makes the group right away, so the id comes back from this call.
  expect(await creation.realNameVerified()).toMatch(/^g:/)
})

test('a group whose making got no answer is found by the next try, not made twice', async () => {
  const { chats, groups } = await it.start()
  const { creation } = groups
  creation.openGroupTypeSheet()
  creation.edit({ title: '徒步' })
  creation.toggleMember('yuan')
  const network = globalThis.fetch
  let isDown = false
  // The first POST for a group reaches the server, then its answer is thrown away. From then on
  // `isDown` keeps all questions from being sent at all.
  vi.stubGlobal('fetch', async (...[url, init]: Parameters<typeof fetch>) => {
    const reply = !isDown && (await network(url, init))
    if (init?.method === 'POST' && String(url).endsWith('/app/im/groups')) isDown = true
    if (!reply || isDown) throw new TypeError('offline')
    return reply
  })
  expect(await creation.createGroupChat()).toBeUndefined()
  // The second try meets a dead line, so it can neither find the group nor make one.
  expect(await creation.createGroupChat()).toBeUndefined()
  expect(creation.snapshot()).toMatchObject({ title: '徒步', error: expect.stringContaining('offline') })
  // Now the line works, except for paths below a single group. The group may be in the list, but
  // its record can't be read.
  vi.stubGlobal('fetch', async (...[url, init]: Parameters<typeof fetch>) =>
    String(url).includes('/app/im/groups/') ? new Response('{}', { status: 503 }) : network(url, init),
  )
  // With that doubt left, the try has to give up and not make a second group.
  expect(await creation.createGroupChat()).toBeUndefined()
  vi.stubGlobal('fetch', network)
  const conv = await creation.createGroupChat()
  // The owner and `yuan` alone show that this is the new group and not the sandbox's own one of
  // the same name, which has three members.
  expect((await groups.of(conv!).loadGroupInfo())?.members).toMatchObject([
    { role: 'owner' },
    { username: 'yuan' },
  ])
  // One is the sandbox's own group and one the new one; a group made twice would give three.
  expect(chats.snapshot().rows.filter(({ title }) => title === '徒步')).toHaveLength(2)
})

test('a new group opens although the answer got lost', async () => {
  const { chats, groups } = await it.start()
  // However long the list takes here.
  vi.spyOn(chats, 'lookAgain').mockImplementation(chats.refreshConversations)
  groups.creation.edit({ title: '露营' })
  groups.creation.toggleMember('yuan')
  // The group gets made, but the answer with its id never arrives, so the id has to be found in
  // the list.
  it.order('hinder', { request: 'POST /app/im/groups' })
  const conv = await groups.creation.createGroupChat()
  expect((await groups.of(conv!).loadGroupInfo())?.title).toBe('露营')
})
