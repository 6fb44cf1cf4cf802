/*
 * Drives a running sandbox through played phones and checks storage, bans, and rooms with two
 * people or a computer opponent. All tests share one server, which starts before them and closes
 * after the last. Each test connects its own phones and launches an app first, because storage and
 * room requests need the launch id. Pushed frames arrive on their own time, so tests wait for them
 * with `until` before they look at the outcome.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../server.ts'
import { TestPhone } from '../../testPhone.ts'

let sandbox: Sandbox
beforeAll(async () => {
  sandbox = await startSandbox()
})
afterAll(() => sandbox.close())

const connected = () => TestPhone.connect(sandbox)

/**
 * Adds the app's path to the launch answer, since the later requests go below it.
 */
async function launched(phone: Awaited<ReturnType<typeof connected>>, app: string) {
  const { body } = await phone.ask('POST', `/app/miniapps/${app}/launch`)
  return { ...body, path: `/app/miniapps/${app}` }
}

test('an app stores what it is told, and hears when another phone was faster', async () => {
  const phone = await connected()
  const { launchId, path } = await launched(phone, 'shopping-list')
  // The revision is the one the writer believes to be current; 0 stands for a key not yet written.
  const store = (expectedRevision: number, value: unknown) =>
    phone.ask('POST', `${path}/storage`, { launchId, key: 'list', op: 'set', expectedRevision, value })
  expect((await store(0, ['milk'])).body).toMatchObject({ revision: 1 })
  // The first write made it revision 1, so a second one that still expects 0 is refused and told
  // the current revision.
  expect(await store(0, ['tea'])).toMatchObject({
    status: 409,
    body: { code: 'storage_conflict', revision: 1 },
  })
  // Reading again shows that the refused write left neither a value nor a higher revision.
  const read = await phone.ask('POST', `${path}/storage`, { launchId, key: 'list', op: 'get' })
  expect(read.body).toEqual({ key: 'list', revision: 1, value: ['milk'] })
})

test('a banned app goes on for nobody, until it is let in with a new revision', async () => {
  const phone = await connected()
  const { launchId, path } = await launched(phone, 'shopping-list')
  const authorize = () => phone.ask('POST', `${path}/launch/${launchId}/authorize`)
  expect((await authorize()).body.authorization).toMatchObject({ launchId, revision: 1 })
  const order = { action: 'miniApp', account: phone.account }
  sandbox.control({ ...order, becomes: 'banned' })
  // The ban is pushed to the phone, so its frame shows that the order got through.
  await phone.until(() => phone.frames.some(({ t }) => t === 'miniapp'))
  expect(await authorize()).toMatchObject({ status: 410, body: { code: 'miniapp_banned' } })
  sandbox.control({ ...order, becomes: 'allowed' })
  // The same launch goes on, but under revision 2 instead of the 1 it had before the ban.
  expect((await authorize()).body.authorization).toMatchObject({ revision: 2 })
})

test('two people play in one room and hear of each move', async () => {
  const [one, other] = [await connected(), await connected()]
  const play = async (phone: typeof one) => {
    const { launchId, path } = await launched(phone, 'four-in-a-row')
    return (op: string, params: object = {}) =>
      phone.ask('POST', `${path}/room`, { launchId, op, ...params }).then(({ body }) => body)
  }
  // Each phone launches the app for itself; a launch id is not shared between players.
  const [first, second] = [await play(one), await play(other)]
  const { code } = await first('create', { seats: 2, turnBased: true, name: 'Lin' })
  await second('join', { code })
  await first('start', { code })
  await first('move', { code, payload: 3 })
  // Joining, starting and moving push one frame each to the second player, which makes 3. Creating
  // pushes none.
  await other.until(() => other.frames.filter(({ t }) => t === 'miniapp-room').length >= 3)
  const seen = await second('poll', { code })
  // Seats count from 0, so the one who joined has seat 1, and after the move of seat 0 it is their
  // turn.
  expect(seen).toMatchObject({ you: 1, turn: 1, moves: [{ seat: 0, payload: 3 }] })
  expect(await first('move', { code, payload: 4 })).toMatchObject({ code: 'not_your_turn' })
  expect(sandbox.faults(one.account)).toEqual([])
})

test('somebody may join a game and answer each move', async () => {
  const phone = await connected()
  const { launchId, path } = await launched(phone, 'four-in-a-row')
  const play = async (op: string, params: object) =>
    (await phone.ask('POST', `${path}/room`, { launchId, op, ...params })).body
  // Without `seats` the room gets 2, which leaves one free for the opponent.
  const { code } = await play('create', { turnBased: true })
  expect(sandbox.control({ action: 'miniAppOpponent', account: phone.account })).toEqual({ code })
  await play('move', { code, payload: 3 })
  const seen = () => phone.frames.filter(({ event }) => event === 'changed').length
  // Four changes: the opponent joins, the game starts, the host moves, the opponent answers.
  await phone.until(() => seen() >= 4)
  expect((await play('poll', { code })).moves).toMatchObject([{ seat: 0 }, { seat: 1 }])
})
