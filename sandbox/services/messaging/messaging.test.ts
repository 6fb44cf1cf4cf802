/*
 * Drives a running sandbox through its HTTP routes and phone sockets, and checks what the people
 * in a conversation get to see. The tests share one sandbox, started before the first and closed
 * after the last, so what one does to a named account such as `lin` or `demo` is still there for
 * the next. Those that need a clean start connect without credentials and count messages from 1.
 * Besides the answers, many check the faults that the sandbox has noted for an account, which stay
 * empty for proper requests.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../server.ts'
import { type Credentials, TestPhone } from '../../testPhone.ts'
import { request } from '../../testRequest.ts'
import { nextDue } from './todos.ts'

/**
 * Set in `beforeAll`, so it may be used inside tests and helpers, but not while the file is being
 * loaded.
 */
let sandbox: Sandbox

beforeAll(async () => {
  // The clock has to run faster than real time: one test waits 20,000 ms on it and another a to-do
  // 10 seconds ahead, while vitest by default gives a test 5 seconds.
  sandbox = await startSandbox({ speed: 200 })
})

afterAll(() => sandbox.close())

type Phone = Awaited<ReturnType<typeof TestPhone.connect>>

const connect = (given?: Credentials) => TestPhone.connect(sandbox, given)
/**
 * The password follows from the name: `lin` signs in with `sandbox-lin`.
 */
const signInAs = (username: string) => connect({ username, password: `sandbox-${username}` })

const rows = async (phone: Phone): Promise<Record<string, unknown>[]> =>
  (await phone.ask('GET', '/app/im/conversations?private=1&activityVersion=3')).body.conversations
/**
 * Gives undefined when the conversation is not listed, which is how tests see that it was left or
 * hidden. It asks anew on each call, so the row is as of that moment.
 */
const row = async (phone: Phone, conv: string) => (await rows(phone)).find(({ id }) => id === conv)
/**
 * The id must be encoded, since it may hold characters such as the plus in `d:a+b`, which a query
 * would read as a space. No more than 50 messages come back.
 */
const pull = async (phone: Phone, conv: string): Promise<Record<string, unknown>[]> =>
  (await phone.ask('GET', `/app/im/pull?conv=${encodeURIComponent(conv)}&since=0&limit=50`)).body.messages

test('two people see the same messages, and who has read them', async () => {
  const [writer, reader] = await Promise.all([connect(), connect()])
  // Listening starts before the message is sent, as the frame may arrive while the request is
  // still under way.
  const arrival = reader.next('im')
  const first = { id: 'message-1', to: reader.account, body: '在吗' }
  const sent = await writer.ask('POST', '/app/im/send', first)
  const { conv } = sent.body
  expect(await arrival).toMatchObject({ event: 'message', conv, seq: 1, from: writer.account })
  expect(await row(reader, conv)).toMatchObject({ peer: writer.account, unread: 1, last: { body: '在吗' } })
  expect(await row(writer, conv)).toMatchObject({ unread: 0, peerReadSeq: 0 })
  await reader.ask('POST', '/app/im/read', { conv, seq: 1 })
  expect(await row(reader, conv)).toMatchObject({ unread: 0 })
  expect(await row(writer, conv)).toMatchObject({ peerReadSeq: 1 })

  const ack = reader.next('im-ack')
  const args = { id: 'message-2', to: writer.account, body: '在' }
  reader.send({ t: 'im-send', id: args.id, args })
  expect(await ack).toMatchObject({ id: args.id, conv, seq: 2 })
  // The same id was already sent over the socket, so sending it again over HTTP gives back seq 2
  // and adds no third message.
  expect((await reader.ask('POST', '/app/im/send', args)).body.seq).toBe(2)
  expect(await pull(writer, conv)).toEqual(await pull(reader, conv))
})

test('a file is described by the relay, a withdrawn message leaves nothing but its place', async () => {
  const [writer, reader] = await Promise.all([connect(), connect()])
  const file = (await writer.ask('POST', '/app/im/upload?name=a.png', Buffer.from('picture'))).body
  const args = { id: 'message-1', to: reader.account, type: 'file', fileId: file.id }
  const image = { width: 30, height: 20 }
  const { conv } = (await writer.ask('POST', '/app/im/send', { ...args, image })).body
  const [message] = await pull(reader, conv)
  // The body is JSON in a string. Name and size come from the upload, `picture` being 7 bytes
  // long, while the measures of the image are the sender's own.
  expect(JSON.parse(String(message!.body))).toEqual({ fileId: file.id, name: 'a.png', size: 7, image })
  await writer.ask('POST', '/app/im/revoke', { conv, seq: 1 })
  // The withdrawn message keeps seq 1 with an empty body. A second entry is added whose body names
  // the seq that was withdrawn, as a string.
  expect(await pull(reader, conv)).toMatchObject([
    { seq: 1, type: 'revoked', body: '' },
    { seq: 2, type: 'revoke', body: '1' },
  ])
})

test.each([
  ['an id that is too short', { id: 'm1', to: 'lin', body: 'hi' }, 'must have 8 to 64'],
  ['a direct chat by its conversation', { id: 'message-1', conv: 'd:a+b', body: 'hi' }, 'name the peer'],
  ['neither text nor file', { id: 'message-1', to: 'lin', body: ' ' }, 'has no text'],
  ['a file without its id', { id: 'message-1', to: 'lin', type: 'file' }, 'needs a fileId'],
  ['a mention outside groups', { id: 'message-1', to: 'lin', body: 'hi', mentions: ['chen'] }, 'mentions'],
])('%s is refused as a fault', async (_, args, reason) => {
  const phone = await connect()
  expect(await phone.ask('POST', '/app/im/send', args)).toMatchObject({ status: 400 })
  // The list must hold exactly one fault, so each case connects anew and doesn't see the faults of
  // the cases before it.
  expect(sandbox.faults(phone.account)).toMatchObject([{ what: expect.stringContaining(reason) }])
})

test('a friend reads, types and answers', async () => {
  const phone = await connect()
  const { conv } = (await phone.ask('POST', '/app/im/send', { id: 'message-1', to: 'lin', body: '去吗？' }))
    .body
  // Seq 1 is the phone's own message, so seq 2 is Lin's answer. Once that is here, the typing
  // frame must be among the frames already received.
  await phone.until(() => phone.frames.some(({ event, seq }) => event === 'message' && seq === 2))
  expect(phone.frames.some(({ event, from }) => event === 'typing' && from === 'lin')).toBe(true)
  // Her own answer counts as read by her, hence `peerReadSeq` 2, while it is the one unread
  // message on this side.
  expect(await row(phone, conv)).toMatchObject({ unread: 1, peerReadSeq: 2, last: { sender: 'lin' } })
})

test('whoever was blocked can’t write to that person, but in their groups', async () => {
  const [writer, reader] = await Promise.all([connect(), connect()])
  const body = { title: '徒步', members: [writer.account], agents: [], groupKind: 'personal' }
  // The group is made before the block, so that both are in it when the block begins.
  const group = (await reader.ask('POST', '/app/im/groups', body)).body.conv
  await reader.ask('POST', '/app/im/blocks', { username: writer.account })
  const send = (args: object) => writer.ask('POST', '/app/im/send', { body: '在吗', ...args })
  const refused = { status: 403, body: { code: 'blocked' } }
  expect(await send({ id: 'message-1', to: reader.account })).toMatchObject(refused)
  const direct = { id: 'message-2', to: reader.account }
  // This also shows that the group stays open to the blocked writer: the seq forwarded is that of
  // a message just posted there.
  const forward = { ...direct, fromConv: group, seq: (await send({ id: 'message-3', conv: group })).body.seq }
  expect(await writer.ask('POST', '/app/im/forward', forward)).toMatchObject(refused)
  const error = writer.next('im-err')
  writer.send({ t: 'im-send', id: direct.id, args: { ...direct, body: '在吗' } })
  expect(await error).toMatchObject({ id: direct.id, code: 'blocked', retryable: false })
  await reader.ask('DELETE', `/app/im/blocks/${writer.account}`)
  // `message-2` was refused twice, as a forward and over the socket, and goes through now: a
  // refused message doesn't use up its id.
  expect(await send(direct)).toMatchObject({ status: 200 })
})

test('nobody speaks for a person at whose phone somebody sits', async () => {
  const [phone, lin] = await Promise.all([connect(), signInAs('lin')])
  const { conv } = (await phone.ask('POST', '/app/im/send', { id: 'message-1', to: 'lin', body: '去吗？' }))
    .body
  // There is no event to wait for when nothing should happen, so the test lets time pass on the
  // sandbox's clock, in which Lin would otherwise have answered.
  await sandbox.world.clock.wait(20_000)
  expect(await pull(lin, conv)).toHaveLength(1)
  // Left open, this phone would keep somebody sitting at Lin's in the tests that follow.
  lin.close()
})

test('a group has members with their parts, and tells what happens in it', async () => {
  const [owner, guest] = await Promise.all([connect(), connect()])
  const order = { title: '露营', members: ['yuan'], agents: ['col-mia'], groupKind: 'temp', dissolveDays: 7 }
  const { conv } = (await owner.ask('POST', '/app/im/groups', order)).body
  const path = `/app/im/groups/${conv}`
  // To an outsider the group doesn't exist, hence 404. As a member without the owner's part, the
  // same guest gets 403 for the kick further down.
  expect(await guest.ask('GET', path)).toMatchObject({ status: 404 })
  await owner.ask('POST', `${path}/invite`, { username: guest.account })
  expect((await guest.ask('GET', path)).body).toMatchObject({
    conv,
    title: '露营',
    members: [{ username: owner.account, role: 'owner' }, { username: 'yuan' }, { username: guest.account }],
    agents: [{ colleagueId: 'col-mia', owner: owner.account }],
    dissolveAt: expect.any(Number),
  })
  expect(await guest.ask('POST', `${path}/kick`, { username: 'yuan' })).toMatchObject({ status: 403 })

  const args = { id: 'message-1', conv, body: `@${guest.account} 带帐篷`, mentions: [guest.account] }
  await owner.ask('POST', '/app/im/send', args)
  // The three members are the owner, `yuan` and the guest. The assistant is counted apart from
  // them.
  expect(await row(guest, conv)).toMatchObject({ title: '露营', atMe: true, memberCount: 3, agentCount: 1 })
  await guest.ask('POST', `${path}/leave`, {})
  expect(await row(guest, conv)).toBeUndefined()
})

test('a to-do that is due is called out in the group, and everybody named in it', async () => {
  const [owner, guest] = await Promise.all([connect(), connect()])
  const group = { title: '露营', members: [guest.account], agents: [], groupKind: 'personal' }
  const { conv } = (await owner.ask('POST', '/app/im/groups', group)).body
  const due = { conv, text: '带水', dueAt: Date.now() + 10_000, repeat: '', remind: guest.account }
  // A `firedAt` of 0 stands for a to-do that has not been called out yet.
  expect((await owner.ask('POST', '/app/im/todos', due)).body.todos).toMatchObject([{ firedAt: 0 }])
  await guest.until(() => guest.frames.some(({ mentioned }) => mentioned === true))
  expect((await pull(guest, conv)).at(-1)).toMatchObject({
    bot: 'todo',
    body: expect.stringContaining('带水'),
  })
  const { todos } = (await guest.ask('GET', `/app/im/todos?conv=${encodeURIComponent(conv)}`)).body
  expect(todos).toMatchObject([{ text: '带水', firedAt: expect.any(Number) }])
  expect(sandbox.faults(owner.account)).toEqual([])
  // `lin` is not in this group, so she can't be reminded in it. The list was empty just before,
  // which ties the fault to this request.
  await owner.ask('POST', '/app/im/todos', { ...due, remind: 'lin' })
  expect(sandbox.faults(owner.account)).toMatchObject([{ what: expect.stringContaining('lin') }])
})

test('what is to be done each month on the 31st is due on the last day of a shorter one, and then on the 31st', () => {
  const first = new Date(2026, 0, 31, 9).getTime()
  // Months count from 0, so `first` is 31 January. 2026 is no leap year, and the due day falls
  // back to 28 February.
  const february = nextDue({ dueAt: first, repeat: 'monthly' }, first)
  // This starts from the shortened date. A result of 28 March would mean that one short month had
  // moved the day for good.
  const march = nextDue({ dueAt: february, repeat: 'monthly' }, first)
  expect([february, march]).toEqual([new Date(2026, 1, 28, 9), new Date(2026, 2, 31, 9)].map(Number))
})

test('a message that somebody deletes is gone for them alone, on all their phones', async () => {
  const [one, friend] = await Promise.all([connect(), connect()])
  // A second phone on the same account, to show that the deletion reaches it too.
  const other = await connect({ username: one.account, password: one.password })
  const send = (id: string, body: string) => friend.ask('POST', '/app/im/send', { id, to: one.account, body })
  const { conv } = (await send('message-1', 'first')).body
  await send('message-2', 'second')
  const news = other.until(() => other.frames.some(({ event, seq }) => event === 'hide' && seq === 2))
  await one.ask('POST', '/app/im/hide', { conv, seq: 2 })
  await news
  expect(await pull(other, conv)).toMatchObject([{ body: 'first' }])
  // `lastSeq` stays 2, as the place of the deleted message remains taken, but it no longer counts
  // as unread and the preview falls back to the first.
  expect(await row(other, conv)).toMatchObject({ unread: 1, lastSeq: 2, last: { body: 'first' } })
  expect(await pull(friend, conv)).toHaveLength(2)
})

test('a chat is emptied for one of the two, and listed again when somebody writes', async () => {
  const [one, friend] = await Promise.all([connect(), connect()])
  const send = (id: string) => friend.ask('POST', '/app/im/send', { id, to: one.account, body: id })
  const { conv } = (await send('message-1')).body
  await one.ask('POST', '/app/im/conversations/clear', { conv })
  // The empty pattern `{}` fits whatever message is there, so this checks the counts alone: none
  // for one, still one for the friend.
  expect([await pull(one, conv), await pull(friend, conv)]).toMatchObject([[], [{}]])
  await one.ask('POST', '/app/im/conversations/hide', { conv })
  expect(await row(one, conv)).toBeUndefined()
  await send('message-2')
  // Unread is 1 and not 2, since the message that was cleared away doesn't come back with the new
  // one.
  expect(await row(one, conv)).toMatchObject({ unread: 1, last: { body: 'message-2' } })
})

test('a long conversation is read from either end, a broken message in it is something broken', async () => {
  const phone = await connect()
  const order = (action: string, more: object) => sandbox.control({ action, account: phone.account, ...more })
  const [conv = ''] = order('chats', { count: 1, messages: 300 }) as string[]
  order('damage', { conv, seq: 299 })
  const ask = async (query: string) =>
    (await phone.ask('GET', `/app/im/pull?conv=${encodeURIComponent(conv)}&${query}`)).body
  // `since` leaves out the seq it names: 200 messages after 100 are 101 to 300.
  expect(await ask('since=100&limit=200')).toMatchObject({
    messages: { length: 200, 0: { seq: 101 } },
    latest: 300,
  })
  // With a bound far above the latest seq, `before` reads from the end. The last two come in
  // rising order, and the damaged 299 is null in its place.
  expect((await ask('before=2147483647&limit=2')).messages).toEqual([
    null,
    expect.objectContaining({ seq: 300 }),
  ])
  expect(sandbox.faults(phone.account)).toEqual([])
  // Each query breaks one rule: it names no end to read from, names both, or asks for 201 where
  // 200 was still accepted above.
  for (const query of ['limit=5', 'since=1&before=9&limit=5', 'since=0&limit=201']) await ask(query)
  expect(sandbox.faults(phone.account)).toHaveLength(3)
})

test('the demo account starts among people', async () => {
  const demo = await signInAs('demo')
  const chats = await rows(demo)
  // Sorted, so that the order in which the chats are listed doesn't matter, only how many there
  // are of each kind.
  expect(chats.map(({ kind }) => kind).sort()).toEqual([
    'direct',
    'direct',
    'direct',
    'group',
    'group',
    'group',
    'self',
  ])
  expect(chats.find(({ peer }) => peer === 'lin')).toMatchObject({ unread: 1 })
  expect((await demo.ask('GET', '/app/im/friends')).body).toMatchObject({ incoming: [{ username: 'ming' }] })
  expect(sandbox.faults('demo')).toEqual([])
})

test('an assistant gets a text with its files as one message, however often it is sent', async () => {
  const phone = await connect()
  const { id: fileId } = (await phone.ask('POST', '/app/im/upload?name=a.png', Buffer.from('picture'))).body
  const image = { width: 30, height: 20 }
  const message = {
    id: 'message-1',
    colleagueId: 'col-mia',
    text: ' 看看 ',
    files: [fileId, { fileId, image }],
  }
  const send = (more: object = {}) =>
    phone.ask('POST', '/app/im/colleague-private/send', { ...message, ...more })
  const sent = await send()
  expect(sent.body).toMatchObject({
    ok: true,
    messages: [
      { seq: 1, type: 'text', body: ' 看看 ' },
      { seq: 2, type: 'file' },
      { seq: 3, type: 'file' },
    ],
  })
  // The id is the same, so the whole answer is too: the seqs stay 1 to 3 and nothing is posted
  // twice.
  expect((await send()).body).toEqual(sent.body)
  const { conv } = sent.body
  const opened = await phone.ask(
    'GET',
    '/app/im/colleague-private/messages?colleagueId=col-mia&after=2&open=1',
  )
  // Her answer may be there already.
  expect(opened.body).toMatchObject({
    conv,
    messages: expect.arrayContaining([expect.objectContaining({ seq: 3 })]),
  })
  await phone.until(() => phone.frames.some(({ from }) => from === 'agent:col-mia'))
  expect(await pull(phone, conv)).toMatchObject([{}, {}, {}, { agent: true, agentId: 'col-mia' }])
  // Only her answer, the fourth message, is unread, and by then the run that wrote it is over.
  expect(await row(phone, conv)).toMatchObject({
    kind: 'colleague-private',
    title: '小满',
    unread: 1,
    privateActivity: { runtime: { status: 'live', inProgress: false, runId: null } },
  })

  expect(await send({ id: 'message-2', colleagueId: 'nobody' })).toMatchObject({ status: 404 })
  // Checked before the empty message is sent: an unknown assistant is answered with 404 but is no
  // fault.
  expect(sandbox.faults(phone.account)).toEqual([])
  expect(await send({ id: 'message-3', text: '', files: [] })).toMatchObject({ status: 400 })
})

test('the assistant in the cloud has a private chat like that of a computer', async () => {
  const phone = await connect()
  await phone.ask('POST', '/cloud/claim', { requestKey: 'k' })
  // The host's id is known only after the claim, and the requests below need it to name the chat.
  const [{ hostDeviceId: host }] = (await phone.ask('GET', '/cloud/workspaces')).body.workspaces
  const open = `/app/im/assistant-private/messages?host=${host}&after=0&open=1`
  const { conv } = (await phone.ask('GET', open)).body
  await phone.ask('POST', '/app/im/assistant-private/send', { id: 'message-1', host, text: '在吗' })
  expect(await row(phone, conv)).toMatchObject({ kind: 'assistant-private', assistantHostId: host })
  const activity = await phone.ask('GET', `/app/im/assistant-private/activity?host=${host}&activityVersion=3`)
  expect(activity.body.runtime).toMatchObject({ status: 'live' })
  expect(sandbox.faults(phone.account)).toEqual([])
})

test('the computer behind a bot does what it is asked', async () => {
  const demo = await signInAs('demo')
  const runtime = async () => (await demo.ask('GET', '/app/im/bot/runtime')).body.runtimes[0]
  const { botId } = await runtime()
  const control = (op: string, more: object = {}) =>
    demo.ask('POST', '/app/im/bot/control', { botId, op, ...more })
  // Puts the bot to work first, so that the stop and the killed job below have something to
  // change.
  sandbox.control({ action: 'botRuntime', state: 'working', conv: 'g:1' })
  expect(await runtime()).toMatchObject({
    state: 'working',
    activeConv: 'g:1',
    jobs: [{ status: 'running' }],
  })
  await control('setModel', { model: 'deep' })
  await control('stop', { conv: 'g:1' })
  await control('killJob', { jobId: 'job-1' })
  // One look checks all three requests: the stop turned `working` into `online`, the job went from
  // `running` to `stopped`, and the model is the one just set.
  expect(await runtime()).toMatchObject({ state: 'online', model: 'deep', jobs: [{ status: 'stopped' }] })
  expect((await control('refreshUsage')).body.result.subscription).toMatchObject({ planLabel: 'Team' })
  expect(sandbox.faults('demo')).toEqual([])
  expect(await control('dance')).toMatchObject({ status: 400 })
})

test('a program writes as a bot with its token, until there is another one', async () => {
  const owner = await connect()
  // Goes past the phone and its session: the token in the header alone says who is asking.
  const as = (token: string, method: string, path: string, body?: object) =>
    request(sandbox.url, method, path, body, { authorization: `Bearer ${token}` })
  const { token } = (await owner.ask('POST', '/app/im/bots', { name: 'Orders' })).body
  const arrival = owner.next('im')
  const words = { id: 'message-1', to: owner.account, body: '新订单 #5' }
  expect((await as(token, 'POST', '/app/im/send', words)).status).toBe(200)
  expect(await arrival).toMatchObject({ event: 'message', from: 'orders' })
  const [row] = (await rows(owner)).filter(({ peer }) => peer === 'orders')
  expect(row).toMatchObject({ peerBot: true, last: { body: '新订单 #5' } })
  // The bot made as `Orders` writes as `orders`, and either spelling reaches it: this answer lands
  // in the same conversation, which then holds two messages.
  await owner.ask('POST', '/app/im/send', { id: 'message-2', to: 'Orders', body: '好' })
  const [bot] = (await owner.ask('GET', '/app/im/bots')).body.bots
  const next = (await owner.ask('POST', `/app/im/bots/${bot.id}/token`)).body.token
  const pull = `/app/im/pull?conv=${encodeURIComponent(String(row!.id))}&since=0&limit=50`
  // A new token puts an end to the old one at once. Deleting the bot does the same to the new one
  // below.
  expect((await as(token, 'GET', pull)).status).toBe(401)
  expect((await as(next, 'GET', pull)).body.messages).toHaveLength(2)
  await owner.ask('DELETE', `/app/im/bots/${bot.id}`)
  expect((await as(next, 'GET', pull)).status).toBe(401)
})
