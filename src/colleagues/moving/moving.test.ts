/*
 * Runs the steering of a colleague's move to another computer, and of a hand-over to another
 * account, against scripted replies. `testComputers` notes what was asked and takes its answers
 * from the front of a list, repeating the last one. Splicing into that list changes what is said
 * next, so answers must stand in the order of the commands, counting the read that follows an
 * action. Held replies let a test decide which of two answers arrives first. Hand-over records are
 * read through a stubbed `fetch`, while hand-over commands draw on the same list as the moves.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { HostReplyError, UnconfirmedError } from '#relay/errors.ts'
import { heldReply } from '#relay/testRelay.ts'
import { RequestKeys } from '#shared/RequestKeys.ts'
import { Choices } from './choices.ts'
import { HandoverOffer } from './HandoverOffer.ts'
import { HandoverSteering } from './HandoverSteering.ts'
import { handoverPercent, readColleagueHandover } from './handoverRecord.ts'
import { MoveSteering } from './MoveSteering.ts'
import { TargetFolder } from './TargetFolder.ts'
import { testComputers } from './testComputers.ts'

// Some tests replace `fetch`; without this their replies would reach the tests after them.
afterEach(() => void vi.unstubAllGlobals())

const order = { targetHostId: 'b', cwd: '/new', includeWorkspace: true, acknowledgeKbDetach: false }
const idle = { pending: false, running: false }
/**
 * The status repeats the order, so a move can be followed, or taken up again, from what the
 * computer tells alone.
 */
const moving = { pending: true, running: true, ...order }
/**
 * The null stands for a warning that can't be read: the first test expects only 'w' to be left of
 * the two.
 */
const result = { ok: true, targetHostId: 'b', sessionId: 's', warnings: ['w', null] }

/**
 * A timer fires after the promise callbacks that are already waiting, so whatever an action has
 * set off without being awaited gets to run first.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

/**
 * `home.host` is what `findHome` finds, and can be changed in the middle of a test to let the
 * colleague live elsewhere. The answers are the live list, so a splice acts on the very next
 * command.
 */
function setUpMove(colleague: ConstructorParameters<typeof MoveSteering>[1], ...answers: object[]) {
  const computers = testComputers(...answers)
  const home = { host: colleague.hostId }
  const findHome = vi.fn(async () => home.host)
  const move = new MoveSteering(computers.ctl, colleague, findHome)
  const stage = async () => {
    // Each action is followed by a read of its own.
    await settled()
    await move.refresh()
    return move.snapshot().value.stage
  }
  return { ...computers, findHome, home, move, stage }
}

test('a move is started, followed and told of once it is done', async () => {
  const { asked, answers, findHome, move, stage } = setUpMove({ id: 'c', hostId: 'a' }, idle)
  expect(await stage()).toBe('idle')
  // Replaces the lone idle answer by two: the start takes the first, and the read after it takes
  // `moving`, which then repeats. That is why the start is found at `asked.at(-2)` and not at the
  // end.
  answers.splice(0, 1, { ok: true }, moving)
  expect(await move.start(order)).toBe(true)
  expect(asked.at(-2)).toEqual(['a', { action: 'migration.start', id: 'c', ...order }])
  expect(await stage()).toBe('moving')
  findHome.mockClear()
  // Nine is more than the list ever holds here, so whatever is left goes and only the new answer
  // remains.
  answers.splice(0, 9, { ...idle, result })
  expect(await stage()).toBe('done')
  expect(await stage()).toBe('done')
  expect(move.snapshot().value).toMatchObject({ order, status: { result: { warnings: ['w'] } } })
  // Two reads said "done", but the colleague's home was looked up for the first of them only.
  expect(findHome).toHaveBeenCalledOnce()
})

// A result counts for the new move if it wasn't there before the start. When the same result was
// already told before, it can't tell the two moves apart, and where the colleague lives decides:
// on 'b', the target, the move is done; still on 'a', the stage falls back to idle.
test.each([
  [
    'whose start had no answer is told of once it is done',
    {},
    new UnconfirmedError('连接已断开'),
    'a',
    'done',
  ],
  [
    'that may never have begun isn’t taken for an earlier one',
    { result },
    new UnconfirmedError('连接已断开'),
    'a',
    'idle',
  ],
  ['to where the last one led is done once the colleague lives there', { result }, { ok: true }, 'b', 'done'],
  ['to where the last one led was called off elsewhere', { result }, { ok: true }, 'a', 'idle'],
])('a move %s', async (_, before, answer, host, stage) => {
  const set = setUpMove({ id: 'c', hostId: 'a' }, { ...idle, ...before })
  expect(await set.stage()).toBe('idle')
  set.home.host = host
  // The start takes `answer`, thrown if it is an error, and the reads after it find a computer
  // that is idle again and tells a result.
  set.answers.splice(0, 1, answer, { ...idle, result })
  await set.move.start(order)
  expect(await set.stage()).toBe(stage)
})

// Once cancelling was asked for, an idle computer means "cancelled" unless it tells a result that
// is new. The status before carries session 'old', so 'old' again proves nothing, while 's' shows
// that the move got through. An error on a move that no longer runs ends the cancelling and leads
// back to "moving".
test.each([
  ['was cancelled', idle, 'cancelled'],
  [
    'was cancelled while an earlier result is still told',
    { ...idle, result: { ...result, sessionId: 'old' } },
    'cancelled',
  ],
  ['was done all the same, for it was too late', { ...idle, result }, 'done'],
  ['could not be cancelled', { ...moving, running: false, error: '没成功' }, 'moving'],
  ['is still being cancelled', moving, 'cancelling'],
])('a move that is to be cancelled %s', async (_, answer, stage) => {
  const former = { ...moving, result: { ...result, sessionId: 'old' } }
  const set = setUpMove({ id: 'c', hostId: 'a' }, former)
  expect(await set.stage()).toBe('moving')
  // The read that follows the cancelling still gets the former status, so the outcome arrives only
  // with a later read.
  set.answers.splice(0, 1, { ok: true }, former)
  await set.move.cancel()
  set.answers.splice(0, 9, answer)
  await vi.waitFor(async () => expect(await set.stage()).toBe(stage))
})

test('what has stopped half-way goes on to where it was going, and back no more once the new computer takes over', async () => {
  const stopped = { ...moving, running: false, error: '磁盘空间不足' }
  const { answers, asked, move, stage } = setUpMove({ id: 'c', hostId: 'a' }, stopped)
  await stage()
  answers.splice(0, 1, { ok: true }, { ...moving, progress: { phase: 'committing' } })
  // Another target and folder are asked for on purpose: what is sent must be the order that the
  // stopped move already has.
  await move.start({ ...order, targetHostId: 'elsewhere', cwd: '/other' })
  expect(asked.at(-2)).toEqual(['a', { action: 'migration.start', id: 'c', ...order }])
  await stage()
  // In the phase 'committing' the cancelling is turned down before any command leaves, as the list
  // of what was asked shows.
  expect(await move.cancel()).toBe(false)
  expect(asked.some(([, { action }]) => action === 'migration.cancel')).toBe(false)
})

test('an answer from before a start changes nothing any more, and a start is made once', async () => {
  const { answers, asked, move, stage } = setUpMove({ id: 'c', hostId: 'a' }, idle)
  await stage()
  const [early, confirmed] = [heldReply<object>(), heldReply<object>()]
  // The read takes the first held reply, the start the second, and the read after the start gets
  // `moving`.
  answers.splice(
    0,
    1,
    () => early.reply,
    () => confirmed.reply,
    moving,
  )
  void move.refresh()
  // Lets the early read take its answer before the start asks; the other way round, the two held
  // replies would be swapped.
  await settled()
  // Both are called before either is answered. The second gives false at once and sends nothing,
  // so a double press starts one move.
  const starts = [move.start(order), move.start(order)]
  confirmed.give({ ok: true })
  expect(await Promise.all(starts)).toEqual([true, false])
  // This idle status was asked for before the start but arrives after it. If it were taken, the
  // running move would seem to have ended.
  early.give(idle)
  await settled()
  expect(move.snapshot().value.stage).toBe('moving')
  expect(asked.filter(([, { action }]) => action === 'migration.start')).toHaveLength(1)
})

test.each(['read', 'start'])('whoever signs in next sees nothing of a late %s', async (what) => {
  const late = heldReply<object>()
  const { answers, ctl, move, stage } = setUpMove({ id: 'c', hostId: 'a' }, idle)
  await stage()
  answers.splice(0, 9, () => late.reply)
  const done = what === 'read' ? move.refresh() : move.start(order)
  // The account changes while the reply is still out, so the reply belongs to somebody who is no
  // longer signed in.
  ctl.account = ctl.username = 'somebody else'
  // One reply serves both cases: `ok` confirms a start, and the other fields are a status. Neither
  // may show, nor may the steering stay busy.
  late.give({ ...moving, ok: true })
  await done
  expect(move.snapshot()).toMatchObject({ isBusy: false, value: { stage: 'idle' } })
})

// The result was there at the first read and nothing was started here, so it is no news and the
// stage stays idle.
test('what came of an earlier move says nothing about the next one', async () => {
  const { stage } = setUpMove({ id: 'c', hostId: 'a' }, { ...idle, result })
  expect(await stage()).toBe('idle')
})

test('a move past its middle is steered by the computer that the colleague leaves', async () => {
  const migration = {
    id: 'm',
    state: 'committed',
    sourceHostId: 'a',
    targetHostId: 'b',
    sessionId: 's',
  } as const
  // The colleague is already listed on 'b', yet the questions go to 'a', the source in the
  // migration record. The second read checks that this holds after a status has come in as well.
  const { asked, move } = setUpMove({ id: 'c', hostId: 'b', migration }, moving)
  await move.refresh()
  await move.refresh()
  expect(asked.map(([host]) => host)).toEqual(['a', 'a'])
})

test('why a start was refused is told until things go on by themselves', async () => {
  const { answers, move, stage } = setUpMove({ id: 'c', hostId: 'a' }, idle)
  await stage()
  answers.splice(0, 1, { ok: false }, idle)
  expect(await move.start(order)).toBe(false)
  await stage()
  // An idle read came in between and did not wipe the message; the running move further down does.
  expect(move.snapshot().actionError).toBe('未收到迁移启动确认，请重新读取状态。')
  answers.splice(0, 9, moving)
  await stage()
  expect(move.snapshot()).toMatchObject({ actionError: '', isBusy: false, value: { stage: 'moving' } })
})

/** Choices that are kept nowhere else. */
function notedChoices(noted: Record<string, string> = {}) {
  return {
    noted,
    get: (name: string) => noted[name],
    set: (fields: object) => void Object.assign(noted, fields),
  }
}

// The folder that is taken is the one the computer names: '/e' is picked, but the answer '/Empty'
// becomes `cwd`. A listing with entries, or one without a path, leaves the target not ready and
// says why.
test.each([
  ['an empty folder', { path: '/Empty', entries: [] }, { cwd: '/Empty', ready: true, error: '' }],
  [
    'a full one',
    { path: '/e', entries: [{}] },
    { ready: false, error: '请选择空文件夹，避免覆盖已有文件。' },
  ],
  ['one that is told badly', { entries: [] }, { ready: false, error: '无法确认目录内容，请重新选择。' }],
])('%s is looked into before it is taken', async (_, listing, view) => {
  const target = new TargetFolder(testComputers(listing).ctl, notedChoices())
  target.chooseHost('b')
  await target.pick('/e')
  expect(target.snapshot()).toMatchObject({ hostId: 'b', isChecking: false, ...view })
})

test('what was sent is forgotten, and nothing that was chosen since', () => {
  const choices = new Choices(testComputers({}).ctl, 'move', 'c')
  choices.set({ hostId: 'b', cwd: '/e' })
  // Remembers what is being sent; calling the function that comes back forgets it, but only where
  // the choice is still the same. So '/f', chosen in between, outlives the first call and goes
  // with the second, which was made after it.
  const forget = choices.sending()
  // Be it in another window.
  choices.set({ cwd: '/f' })
  forget()
  expect(choices.get('cwd')).toBe('/f')
  choices.sending()()
  expect(choices.get('cwd')).toBeUndefined()
})

test('the computer that was chosen already keeps its folder', async () => {
  const target = new TargetFolder(testComputers({ path: '/e', entries: [] }).ctl, notedChoices())
  target.chooseHost('b')
  await target.pick('/e')
  // Choosing 'b' a second time must not empty the folder or undo the check, as choosing another
  // computer does.
  target.chooseHost('b')
  expect(target.snapshot()).toMatchObject({ hostId: 'b', cwd: '/e', ready: true })
})

test('a folder that is told late makes nothing ready on another computer', async () => {
  const late = heldReply<object>()
  const choices = notedChoices({ hostId: 'b', cwd: '/e' })
  const target = new TargetFolder(testComputers(() => late.reply).ctl, choices)
  target.recheck()
  // The listing of '/e' on 'b' is still out. The new choice empties the folder, and the late
  // answer must neither fill it again nor make it ready.
  target.chooseHost('c')
  late.give({ path: '/e', entries: [] })
  await settled()
  expect(target.snapshot()).toMatchObject({ hostId: 'c', cwd: '', ready: false })
  expect(choices.noted).toEqual({ hostId: 'c', cwd: '' })
})

const record = {
  id: 'h',
  state: 'offered',
  name: '小满',
  senderAccountId: 'you',
  recipientAccountId: 'me',
  sourceHostId: 'a',
}

// The request id is kept in `keys`, which outlives the single offers. A lost answer and an empty
// one leave the id in use, so sends one to three share it. The record then ends it, and so does
// the refusal of the fourth, which makes the fifth a new request. The sixth is for somebody else:
// four ids in six sends.
test('the same offer is made again until the computer has answered, and another one for somebody else', async () => {
  const lost = new UnconfirmedError('该电脑已离线')
  const refused = new HostReplyError('忙')
  const { asked, ctl } = testComputers(lost, { handover: null }, { handover: record }, refused, lost, lost)
  const keys = new RequestKeys({ store: memoryKeyValue() })
  const [lin, chen] = [
    { name: '林夏', username: 'lin' },
    { name: '陈', username: 'chen' },
  ]
  const results = []
  for (const recipient of [lin, lin, lin, lin, lin, chen]) {
    const offer = new HandoverOffer(ctl, { id: 'c', hostId: 'a' }, keys)
    results.push(await offer.send(recipient))
  }
  expect(results).toEqual([false, false, true, false, false, false])
  const ids = asked.map(([, { id }]) => id)
  expect(new Set(ids.slice(0, 3)).size).toBe(1)
  expect(new Set(ids).size).toBe(4)
})

// The second send repeats the lost request under its old id and learns that it was declined. On a
// new `HandoverOffer` that leads to one more request with a fresh id, so three are sent with two
// ids. On the same one the declined record is shown, after two requests with one id.
test.each([
  ['whoever opens the sheet anew makes another offer', true, 'offered', 3],
  ['a try again tells so', false, 'declined', 2],
])('when an offer whose answer got lost was declined since, %s', async (_, isAnew, state, count) => {
  const lost = new UnconfirmedError('该电脑已离线')
  const { asked, ctl } = testComputers(
    lost,
    { handover: { ...record, state: 'declined' } },
    { handover: record },
  )
  const keys = new RequestKeys({ store: memoryKeyValue() })
  const open = () => new HandoverOffer(ctl, { id: 'c', hostId: 'a' }, keys)
  const lin = { name: '林夏', username: 'lin' }
  const first = open()
  await first.send(lin)
  const second = isAnew ? open() : first
  await second.send(lin)
  expect(second.snapshot().value?.state).toBe(state)
  const ids = asked.map(([, { id }]) => id)
  expect([ids.length, new Set(ids).size]).toEqual([count, count - 1])
})

test('a refused acceptance is explained, and the truth read again', async () => {
  const replies = [{ handover: record, viewerRole: 'recipient' }]
  // Reads the last reply at the time of the call, so pushing another one changes the record from
  // then on.
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify(replies.at(-1))))
  const { asked, ctl } = testComputers(new Error('文件夹不见了'), {
    handover: { ...record, state: 'accepted' },
  })
  const onRosterChange = vi.fn()
  const handover = new HandoverSteering(ctl, 'h', onRosterChange)
  await handover.refresh()
  const place = { hostId: 'b', cwd: '/e', ready: true }
  expect(await handover.accept(place, ' 麦子 ')).toBe(false)
  await handover.refresh()
  // The reason for the refusal has to outlast the reads that follow it.
  expect(handover.snapshot()).toMatchObject({ actionError: '文件夹不见了', value: { role: 'recipient' } })
  expect(await handover.accept(place, ' 麦子 ')).toBe(true)
  // The command goes to the chosen computer, and the name has lost the spaces around it.
  expect(asked.at(-1)).toEqual(['b', { action: 'handover.accept', id: 'h', cwd: '/e', targetName: '麦子' }])
  replies.push({ handover: { ...record, state: 'completed' }, viewerRole: 'recipient' })
  await vi.waitFor(async () => {
    await handover.refresh()
    // Once over the whole course: a call at the acceptance and another at the completion would
    // fail here.
    expect(onRosterChange).toHaveBeenCalledOnce()
  })
})

test.each([
  ['sender', 'a'],
  ['recipient', 'b'],
])('the %s has their own computer go on', async (viewerRole, host) => {
  const handover = { ...record, state: 'uploading', targetHostId: 'b' }
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify({ handover, viewerRole })))
  const { asked, ctl } = testComputers({ ok: true })
  const steering = new HandoverSteering(ctl, 'h', () => {})
  // Who is looking on, and which computers take part, is known only from the record, so it is read
  // before anything is run.
  await steering.refresh()
  expect(await steering.run()).toBe(true)
  expect(asked).toEqual([[host, { action: 'handover.run', id: 'h' }]])
})

// The reply is well-formed JSON, but its id is 'x' where 'h' was asked for, so it counts as a
// failed read and nothing is shown as read.
test('a record of another hand-over is not taken', async () => {
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify({ handover: { ...record, id: 'x' } })))
  const handover = new HandoverSteering(testComputers({}).ctl, 'h', () => {})
  await handover.refresh()
  expect(handover.snapshot()).toMatchObject({
    readError: '转交记录暂时无法读取，请重试。',
    value: { isRead: false },
  })
})

// Percentages of a package of 100 bytes, unless a row says otherwise. A recipient sees the upload
// until something was downloaded, then the download: 100 up and 20 down give 20. More bytes than
// the size stop at 100, as 700 does, and a size of 0 gives no percentage instead of a division by
// zero.
test.each([
  ['a sender waits for it to leave', 'sender', { uploadedBytes: 100, downloadedBytes: 20 }, 100],
  ['a recipient first for that', 'recipient', { uploadedBytes: 30 }, 30],
  ['and then for it to arrive', 'recipient', { uploadedBytes: 100, downloadedBytes: 20 }, 20],
  ['both for that without a relay between', 'sender', { transport: 'direct', downloadedBytes: 700 }, 100],
  ['nobody knows without a size', 'sender', { bytes: 0 }, undefined],
] as const)('how far a package has come: %s', (_, role, fields, percent) => {
  const read = readColleagueHandover({ ...record, bytes: 100, warnings: null, ...fields })!
  expect(handoverPercent(read, role)).toBe(percent)
})
