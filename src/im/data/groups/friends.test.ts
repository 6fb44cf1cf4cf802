/*
 * Tests the form for friend requests and the answers to them against a sandbox server, with
 * further accounts started where the other side matters. Lost, doubled and silent answers are
 * played by replacing `ask` of the sign-in. Outcomes are read from the returned values, the
 * snapshots of the form and the contacts, and the latest notice.
 */
import { expect, test, vi } from 'vitest'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { startSandbox } from '../../../../sandbox/server.ts'
import { testGroup } from './testGroup.ts'

const it = testGroup(startSandbox)

test('whoever is typed is looked up and asked; what was typed stays until then', async () => {
  const { friends, notice, signIn } = await it.start()
  // A handle of blanks only ends without a notice.
  friends.edit({ handle: ' ', note: '我是徒步群的' })
  expect(await friends.addFriendByHandle()).toBe(false)
  expect(notice.snapshot().text).toBe('')
  // Only the handle is given, so the note from the edit before has to survive.
  friends.edit({ handle: 'nobody-here' })
  expect(await friends.addFriendByHandle()).toBe(false)
  expect(friends.snapshot()).toMatchObject({
    handle: 'nobody-here',
    note: '我是徒步群的',
    error: '没有这个用户',
    isSending: false,
  })

  // Without a phone, Yuan would accept after a moment.
  await it.start('yuan')
  // The next edit clears the old error. Blanks and the capital don't matter: the request below
  // goes to `yuan`.
  friends.edit({ handle: ' Yuan ' })
  expect(friends.snapshot().error).toBe('')
  // Both calls start before either can finish; the second finds one under way and sends nothing.
  const twice = await Promise.all([friends.addFriendByHandle(), friends.addFriendByHandle()])
  expect(twice).toEqual([true, false])
  expect(notice.snapshot().text).toBe('申请已发送')
  expect(friends.snapshot()).toMatchObject({ handle: '', note: '' })
  const contacts = contactsFor(signIn.ctl)
  await vi.waitFor(() => expect(contacts.snapshot().outgoing).toMatchObject([{ username: 'yuan' }]))
})

test('a number is asked for without what the phone’s contacts put around and into it', async () => {
  const { friends, signIn } = await it.start()
  const ask = vi.spyOn(signIn, 'ask')
  // The number stands between two invisible direction marks, U+202A and U+202C, and has spaces
  // inside.
  friends.edit({ handle: '\u202a138 0013 8000\u202c' })
  await friends.addFriendByHandle()
  // The second argument is the path; both parameters must carry the bare digits.
  expect(ask.mock.calls[0]![1]).toBe('/app/im/resolve?q=13800138000&username=13800138000')
})

test('what is typed for the next one while a request is under way isn’t lost with it, nor is its failure', async () => {
  const { friends, notice } = await it.start()
  friends.edit({ handle: 'zhou', note: '我是徒步群的' })
  // Not awaited yet, so that the next edit falls into the running request.
  const isDone = friends.addFriendByHandle()
  friends.edit({ handle: 'nobody-here', note: '一起爬山吗' })
  expect(await isDone).toBe(false)
  expect(friends.snapshot()).toMatchObject({ handle: 'nobody-here', note: '一起爬山吗', isSending: false })
  const hasFailed = friends.addFriendByHandle()
  friends.edit({ handle: 'ming' })
  expect(await hasFailed).toBe(false)
  expect(friends.snapshot()).toMatchObject({ handle: 'ming', note: '一起爬山吗', error: '' })
  // The form has moved on to `ming`, so the failure is told as a notice, with the handle it
  // belongs to.
  expect(notice.snapshot().text).toBe('nobody-here: 没有这个用户')
})

test('two who ask each other are friends, a request is answered once', async () => {
  const { friends, notice, signIn } = await it.start()
  // With a request from the other side waiting, asking back makes both friends at once.
  it.order('befriend', { from: 'zhou' })
  expect(await friends.requestFriendship('zhou')).toEqual({ accepted: true })
  expect(notice.snapshot().text).toBe('已互为好友')
  it.order('befriend', { from: 'ming' })
  const accept = () => friends.answerFriendRequest('ming', true)
  // For an answer, undefined means success and a text is the error. Two at the same moment both
  // succeed; the later one below is told that it was dealt with already.
  expect(await Promise.all([accept(), accept()])).toEqual([undefined, undefined])
  expect(notice.snapshot().text).toBe('已互为好友')
  await vi.waitFor(() =>
    expect(
      contactsFor(signIn.ctl)
        .snapshot()
        .friends.map(({ username }) => username),
    ).toEqual(expect.arrayContaining(['zhou', 'ming'])),
  )
  expect(await accept()).toMatch(/处理过/)
  await friends.loadHandles()
  expect(friends.snapshot().handles).toEqual({ username: it.username, phone: '', email: '' })
})

test('a request that was sent though the answer got lost isn’t said to have failed', async () => {
  const { friends, notice, signIn } = await it.start()
  await it.start('yuan')
  // Taken before the spy replaces it, as the replacement still calls the real one.
  const { ask } = signIn
  const lose = () =>
    vi.spyOn(signIn, 'ask').mockImplementation(async (...question) => {
      // The question reaches the server first; only the answer to a POST is thrown away. A GET
      // still works, so the request can be found afterwards.
      const answer = await ask(...question)
      return question[0] === 'POST' ? { error: 'Failed to fetch' } : answer
    })
  lose()
  expect(await friends.requestFriendship('yuan')).toEqual({ accepted: false })
  expect(notice.snapshot().text).toBe('申请已发送')
  // From here on the first request is among the known contacts, so finding it there proves nothing
  // about another one.
  await contactsFor(signIn.ctl).loadContacts()
  // Nobody knows whether a second one got there.
  expect(await friends.requestFriendship('yuan')).toEqual({ error: 'Failed to fetch' })
})

test('on a silent line the form isn’t held up by looks before and after the request', async () => {
  const { friends, signIn } = await it.start()
  const asked: string[] = []
  let waitedMs = 0
  // Nobody really waits: the time limit of each question is added up, with 20 seconds where none
  // is given.
  vi.spyOn(signIn, 'ask').mockImplementation(async (method, path, { timeoutMs = 20_000 } = {}) => {
    asked.push(`${method} ${path.split('?')[0]}`)
    waitedMs += timeoutMs
    return { error: '超时' }
  })
  // The spread still reads the real snapshot, because the spy passes calls through until its
  // return value is set.
  vi.spyOn(contactsFor(signIn.ctl), 'snapshot').mockReturnValue({
    ...contactsFor(signIn.ctl).snapshot(),
    areFriendsKnown: false,
  })
  friends.edit({ handle: 'yuan' })
  expect(await friends.addFriendByHandle()).toBe(false)
  expect(friends.snapshot()).toMatchObject({ handle: 'yuan', error: '超时', isSending: false })
  expect(asked).toEqual(['GET /app/im/resolve', 'POST /app/im/friends/request', 'GET /app/im/friends'])
  // Three questions at the default limit would make 60,000 ms, so the looks around the request
  // need shorter ones.
  expect(waitedMs).toBeLessThan(45_000)
})

test.each([true, false])('an answer (%s) that the relay got twice is given', async (accept) => {
  const { friends, notice, signIn } = await it.start()
  it.order('befriend', { from: 'ming' })
  const contacts = contactsFor(signIn.ctl)
  await contacts.loadContacts()
  const { ask } = signIn
  // The server gets the first such question twice and only its second reply is passed on, which
  // must still count as success.
  vi.spyOn(signIn, 'ask').mockImplementationOnce(async (...question) => {
    await ask(...question)
    return ask(...question)
  })
  expect(await friends.answerFriendRequest('ming', accept)).toBeUndefined()
  expect([contacts.snapshot().incoming, notice.snapshot().text]).toEqual([[], ''])
})
