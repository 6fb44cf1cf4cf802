/*
 * Drives friendships, avatars and bot faces through the app's routes, with test phones as clients.
 * One sandbox is started before the first test and shared by them all, while each test connects
 * phones of its own.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../server.ts'
import { TestPhone } from '../../testPhone.ts'

let sandbox: Sandbox

beforeAll(async () => {
  sandbox = await startSandbox({ speed: 200 })
})

afterAll(() => {
  // Faults gather over the whole run, so one that any test caused shows up here and not in that
  // test.
  expect(sandbox.faults()).toEqual([])
  return sandbox.close()
})

const connect = () => TestPhone.connect(sandbox)

test('friendship is asked for, answered and ended', async () => {
  const [one, other] = await Promise.all([connect(), connect()])
  const request = { to: other.account, message: '一起徒步吧' }
  expect((await one.ask('POST', '/app/im/friends/request', request)).body).toEqual({ status: 'pending' })
  const asked = (await other.ask('GET', '/app/im/friends')).body
  expect(asked.incoming).toEqual([{ username: one.account, message: '一起徒步吧' }])
  await other.ask('POST', '/app/im/friends/respond', { username: one.account, accept: true })
  const profile = async () => (await one.ask('GET', `/app/im/profile?username=${other.account}`)).body
  expect(await profile()).toMatchObject({ friendship: 'accepted', self: false })
  await one.ask('DELETE', `/app/im/friends/${other.account}`)
  expect(await profile()).toMatchObject({ friendship: 'none' })
})

test('somebody of the cast accepts after a moment', async () => {
  const phone = await connect()
  await phone.ask('POST', '/app/im/friends/request', { to: 'yuan', message: '' })
  // The first frame tells the asker that the request went out, the second comes with the answer.
  // Reading the list after just one of them could find the request still pending.
  await phone.until(() => phone.frames.filter(({ event }) => event === 'friend').length === 2)
  const { friends } = (await phone.ask('GET', '/app/im/friends')).body
  expect(friends).toContainEqual({ username: 'yuan', kind: 'person' })
})

test('people have faces, which are sent once', async () => {
  const phone = await connect()
  const face = await phone.ask('GET', '/app/im/avatar/lin')
  // Bytes 1 to 3 of a PNG file spell its name; byte 0 is 0x89, which isn't text.
  expect(
    Buffer.from(await face.body.arrayBuffer())
      .subarray(1, 4)
      .toString(),
  ).toBe('PNG')
  // Sending the ETag back lets the server answer 304 instead of sending the picture again.
  const known = { 'if-none-match': face.headers.get('etag')! }
  expect(await phone.ask('GET', '/app/im/avatar/lin', undefined, known)).toMatchObject({ status: 304 })
  // This account isn't in the cast, so faceOf starts without a picture for it.
  expect(await phone.ask('GET', `/app/im/avatar/${phone.account}`)).toMatchObject({ status: 404 })
  await phone.ask('POST', '/app/im/avatar', Buffer.from('a picture'))
  expect(await phone.ask('GET', `/app/im/avatar/${phone.account}`)).toMatchObject({ status: 200 })
})

test('a bot gets a face from whoever owns it', async () => {
  const [demo, other] = await Promise.all([TestPhone.connect(sandbox, sandbox.demo), connect()])
  const [bot] = (await demo.ask('GET', '/app/im/bots')).body.bots
  const picture = Buffer.from('a picture')
  // Whoever doesn't own the bot gets a 404, not a refusal that would confirm the bot exists.
  expect(await other.ask('POST', `/app/im/bots/${bot.id}/avatar`, picture)).toMatchObject({ status: 404 })
  await demo.ask('POST', `/app/im/bots/${bot.id}/avatar`, picture)
  // Setting a face goes by the bot's id, reading one by a user name.
  expect(await other.ask('GET', '/app/im/avatar/wiki')).toMatchObject({ status: 200 })
})
