/*
 * Covers knowledge bases apart from their documents: which hosts are offered, the guarded way to
 * send commands, the stores for libraries and question pairs, and the reading of search hits. The
 * scope tests change a fake controller while a command is under way. The store tests hand in a
 * small call function that plays the computer, losing answers or changing rows between calls, and
 * then look at the result and the snapshot. Drafts are kept in the shared hostDrafts under a place
 * made by hostDraftId, outside the stores themselves.
 */
import { expect, test, vi } from 'vitest'
import type { CloudHostRow } from '#relay/cloud/discovery.ts'
import { UnconfirmedError } from '#relay/errors.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import type { CloudIdentity } from '#shared/hosts/cloudIdentity.ts'
import { changedElsewhere, hostDraftId, hostDrafts, stillMeant, writtenOver } from '../hostDrafts.ts'
import { KnowledgeLibraries } from './KnowledgeLibraries.ts'
import { KnowledgePairs } from './KnowledgePairs.ts'
import { type KnowledgeController, knowledgeBaseScope } from './knowledgeBaseScope.ts'
import { firstKnowledgeHost, knowledgeBaseHosts } from './knowledgeHosts.ts'
import { readHits } from './knowledgeRecords.ts'

const pc = { device: 'pc', name: '书房', online: true }
const cloudRow: CloudHostRow = {
  device: 'cloud-w',
  name: '云',
  online: true,
  cloudGeneration: 2,
  cloudKnowledge: 1,
}
const identity: CloudIdentity = {
  kind: 'cloud-nimbra',
  workspaceId: 'w',
  hostDeviceId: 'cloud-w',
  generation: 2,
}

/**
 * Both results are the same object: state is the loosely typed handle that a test changes, and ctl
 * is what the code under test is given.
 */
function world() {
  const state = {
    ...testReach('a').ctl,
    hosts: [pc],
    moduleHosts: [cloudRow],
    identity: identity as CloudIdentity | undefined,
    // Read at each call, so replacing state.identity later takes effect at once.
    moduleIdentity: () => state.identity,
    command: vi.fn(async (): Promise<unknown> => 'done'),
  }
  return { state, ctl: state as unknown as KnowledgeController }
}

test('where knowledge bases can be, and why not elsewhere', () => {
  const { state, ctl } = world()
  state.hosts = [{ ...pc, online: false }]
  expect(knowledgeBaseHosts(ctl).map(({ status }) => status)).toEqual(['离线', ''])
  // The computer was chosen but is offline, so the first usable host wins over the choice.
  expect(firstKnowledgeHost(knowledgeBaseHosts(ctl), 'pc')).toBe('cloud-w')
  state.moduleHosts = [{ ...cloudRow, cloudKnowledge: undefined }]
  expect(knowledgeBaseHosts(ctl)[1]!.status).toBe('请升级云 Nimbra 以管理知识库。')
  // Now neither can be used, and the first of the list is taken all the same, so that there is
  // something to show.
  expect(firstKnowledgeHost(knowledgeBaseHosts(ctl), undefined)).toBe('pc')
})

type State = ReturnType<typeof world>['state']

test.each<[string, string, (state: State) => void, string]>([
  ['somebody else signed in', 'pc', (state) => (state.username = 'b'), '设备连接已变化，请重试。'],
  [
    'the assistant was replaced',
    'cloud-w',
    (state) => (state.identity = { ...identity, generation: 3 }),
    '云 Nimbra 环境已更换，请重试',
  ],
])('an answer counts for nothing once %s, and nothing more is asked', async (_, host, change, text) => {
  const { state, ctl } = world()
  const call = knowledgeBaseScope(ctl, host)
  // The change happens inside the command, after the first owner check has passed, so it is the
  // check after the answer that throws.
  state.command.mockImplementationOnce(async () => change(state))
  await expect(call('kb.list')).rejects.toThrow(text)
  // This time the check before the command throws, which is why the command count stays at one.
  await expect(call('kb.list')).rejects.toThrow(text)
  expect(state.command).toHaveBeenCalledTimes(1)
})

test.each<[string, string, (state: State) => void, string]>([
  ['computer', 'pc', (state) => (state.hosts = []), '请先连接一台电脑'],
  [
    'assistant',
    'cloud-w',
    (state) => (state.identity = undefined),
    '云 Nimbra 暂时不可用，请重新连接后重试。',
  ],
])(
  'the last answer of a %s that goes away still counts, and nothing more is asked',
  async (_, host, change, text) => {
    const { state, ctl } = world()
    const call = knowledgeBaseScope(ctl, host)
    // A host that merely goes away is noticed by troubleOf, which runs before a command and not
    // after it. So the answer already under way is returned, and the next call is refused before
    // anything is sent.
    state.command.mockImplementationOnce(async () => {
      change(state)
      return 'done'
    })
    expect(await call('kb.create')).toBe('done')
    await expect(call('kb.list')).rejects.toThrow(text)
    expect(state.command).toHaveBeenCalledTimes(1)
  },
)

/** A computer that keeps what it is told, and whose answers to additions are lost `times` times. */
function forgetfulComputer(times: number, isDone: boolean) {
  // One row serves as library and as pair. It has the very texts that are added later, so finding
  // equal texts on the computer doesn't by itself prove that an addition was made.
  const rows: object[] = [{ id: '0', name: '制度', question: '几点上班', answer: '九点' }]
  let isAway = false
  const call = async (method: string, params: object = {}) => {
    if (isAway) throw new Error('请先连接一台电脑')
    // Matches kb.list and kb.qaList alike; whatever else is called counts as an addition.
    if (method.endsWith('ist')) return { libraries: rows, qa: rows }
    // With times at 1 the first addition is lost (1 > 0) and the next is not (0 > 0).
    const isLost = times-- > 0
    if (!isLost || isDone) rows.push({ id: `${rows.length}`, ...params })
    // After a lost answer readings fail too until comeBack, so the store can't find out right away
    // what became of the addition.
    isAway = isLost
    if (isLost) throw new UnconfirmedError('该电脑已离线')
    return {}
  }
  return { rows, call, comeBack: () => (isAway = false) }
}

test.each([
  ['done', true],
  ['not done', false],
])('what got no answer and was %s is there once after the next try', async (_, isDone) => {
  const pairsOn = forgetfulComputer(1, isDone)
  const librariesOn = forgetfulComputer(1, isDone)
  const openPage = () => ({
    pairs: new KnowledgePairs(pairsOn.call, 'k', (id) => hostDraftId('ann', 'pc', 'k', id)),
    libraries: new KnowledgeLibraries(librariesOn.call, (...place) => hostDraftId('ann', 'pc', ...place)),
  })
  // Reassigned below by new stores, which stand for the page being opened again.
  let { pairs, libraries } = openPage()
  const add = async () => [
    await pairs.save({ question: '几点上班', answer: '九点' }),
    await libraries.create('制度'),
  ]
  await Promise.all([pairs.load(), libraries.load()])
  expect(await add()).toEqual([false, false])
  pairsOn.comeBack()
  librariesOn.comeBack()
  // Whoever has left the page finds what they wrote, not what became of it.
  ;({ pairs, libraries } = openPage())
  await Promise.all([pairs.load(), libraries.load()])
  // The same call must now end with one new row in both cases: where the addition had been done it
  // isn't repeated, and where it hadn't it is made.
  expect(await add()).toEqual([true, true])
  expect([pairs.snapshot().pairs?.length, libraries.snapshot().libraries?.length]).toEqual([2, 2])
  // With the doubt settled, the same texts are a fresh addition again: one row at the start, one
  // from the first round and one from this make three.
  expect(await add()).toEqual([true, true])
  expect([pairsOn.rows.length, librariesOn.rows.length]).toEqual([3, 3])
})

test('the same addition from two visits is made once', async () => {
  const qa: object[] = []
  const call = async (method: string, params?: object) => {
    // A copy, so that a row pushed later doesn't turn up in a list that was already handed out.
    if (method === 'kb.qaList') return { qa: [...qa] }
    // The pause keeps the first addition unfinished while the second visit asks for the same.
    await new Promise((resolve) => setTimeout(resolve, 20))
    return qa.push({ id: String(qa.length), ...params })
  }
  const visit = () => new KnowledgePairs(call, 'k', (id) => hostDraftId('ann', 'pc', 'k', id))
  const pair = { question: '几点开门', answer: '八点' }
  // Both visits are told that it worked, though only one row results.
  expect(await Promise.all([visit().save(pair), visit().save(pair)])).toEqual([true, true])
  expect(qa).toHaveLength(1)
})

test('what is written in another window while a pair is being saved stays there', async () => {
  const place = hostDraftId('ann', 'pc', 'k', '')
  const call = async (method: string) => {
    // The draft is replaced in the middle of the addition, as another window would do.
    if (method === 'kb.qaAdd') hostDrafts.keep(place, { question: '周末几点开门', answer: '九点' })
    return { qa: [] }
  }
  const pairs = new KnowledgePairs(call, 'k', (id) => hostDraftId('ann', 'pc', 'k', id))
  const texts = { question: '几点开门', answer: '九点' }
  // The draft starts out equal to what is saved. A save that dropped the draft without comparing
  // it would lose the newer question.
  hostDrafts.keep(place, texts)
  expect(await pairs.save(texts)).toBe(true)
  expect(hostDrafts.get(place)?.question).toBe('周末几点开门')
})

const lost = new UnconfirmedError('电脑端无响应')

// The third column is what the computer still holds after the order. The outcome has to follow
// from that list and not from the kind of error: a pair that is gone counts as deleted, whoever
// did it.
test.each([
  ['got no answer though it was done', lost, [], true],
  ['got no answer and wasn’t done', lost, [{ id: '1', question: 'q', answer: 'a' }], false],
  ['somebody else was faster with', new Error('没有这个条目'), [], true],
])('a deletion that %s shows as it is', async (_, error, left, isDone) => {
  let qa = [{ id: '1', question: 'q', answer: 'a' }]
  const call = async (method: string) => {
    if (method === 'kb.qaList') return { qa }
    // Set before the throw, so the next reading shows the true state.
    qa = left
    throw error
  }
  const pairs = new KnowledgePairs(call, 'k', hostDraftId)
  await pairs.load()
  expect(await pairs.delete(pairs.snapshot().pairs![0]!)).toBe(isDone)
  expect(pairs.snapshot().pairs).toHaveLength(left.length)
  expect(pairs.snapshot().error === undefined).toBe(isDone)
})

test('a change without an answer is told as done though the page still reads the pairs', async () => {
  const pair = { id: '1', question: 'q', answer: 'a', tags: [] }
  let qa = [pair]
  let readings = 0
  const call = async (method: string) => {
    if (method === 'kb.qaUpdate') {
      qa = [{ ...pair, answer: 'b' }]
      throw new UnconfirmedError('连接已断开')
    }
    const reading = ++readings
    // The second reading starts a third one that never ends. A save that waited for the page's
    // latest reading would hang here.
    if (reading === 2) void pairs.load()
    return reading === 3 ? new Promise(() => {}) : { qa }
  }
  const pairs = new KnowledgePairs(call, 'k', hostDraftId)
  await pairs.load()
  expect(await pairs.save({ question: 'q', answer: 'b' }, pair)).toBe(true)
})

test('what another device has made of a pair stays where nothing was typed, and is read where something was', async () => {
  const pair = { id: '1', question: '几点关门', answer: '十点', tags: [] }
  let now = pair
  const updates: object[] = []
  const call = async (method: string, params?: object) => {
    if (method === 'kb.qaUpdate') updates.push(params!)
    return { qa: [now] }
  }
  const pairs = new KnowledgePairs(call, 'k', hostDraftId)
  pairs.edit(pair)
  // Another device changes the question while the user changes only the answer, so the two don't
  // collide.
  now = { ...pair, question: '周末几点关门' }
  const typed = { question: pair.question, answer: '九点半' }
  expect(await pairs.save(typed, pair)).toBe(true)
  // The update takes the question from the computer and the answer from the user; sending the
  // typed question would have undone the other device's change.
  expect(updates).toEqual([{ ...now, answer: '九点半' }])

  pairs.edit(pair)
  // Now both sides have changed the answer: 十点 became 八点 on the computer and 九点半 on the page.
  now = { ...pair, answer: '八点' }
  const place = hostDraftId(pair.id)
  // The draft also records what the text was typed over, from which stillMeant can later tell what
  // the user still wants.
  hostDrafts.keep(place, writtenOver({ answer: typed.answer }, { answer: pair.answer }))
  expect(await pairs.save(typed, pair)).toBe(false)
  // Also for whoever leaves the page to think about it.
  expect(stillMeant(hostDrafts.get(place)!, { answer: now.answer })).toEqual({ answer: typed.answer })
  // The newer pair becomes the one being edited, and the field in conflict is named, so the user
  // can decide with both in view.
  expect(pairs.snapshot()).toMatchObject({
    edited: now,
    newer: ['answer'],
    error: { message: changedElsewhere },
  })
  expect(updates).toHaveLength(1)
  // Saving against the newer pair means that its answer has been seen, so this time it is
  // overwritten.
  expect(await pairs.save(typed, now)).toBe(true)
  expect(updates[1]).toEqual({ ...pair, answer: '九点半' })
})

test('what was saved without an answer isn’t taken for another device’s when it is changed once more', async () => {
  const pair = { id: '1', question: 'q', answer: 'a', tags: [] }
  let qa = [pair]
  let isDown = false
  const call = async (method: string, params?: object) => {
    if (method === 'kb.qaUpdate') {
      // True just for the first update, as the next line puts a new object in place of pair. That
      // update takes effect, yet its answer and the readings after it are lost.
      isDown = qa[0] === pair
      qa = [{ ...pair, ...params }]
    }
    if (isDown) throw lost
    return { qa }
  }
  const pairs = new KnowledgePairs(call, 'k', hostDraftId)
  pairs.edit(pair)
  expect(await pairs.save({ question: 'q', answer: 'b' }, pair)).toBe(false)
  isDown = false
  // The call still names the old pair while the computer already holds b. The store has to know b
  // as its own earlier attempt, or it would report a conflict.
  expect(await pairs.save({ question: 'q', answer: 'c' }, pair)).toBe(true)
  expect(qa[0]?.answer).toBe('c')
})

test('a renewed token changes nothing, and an assistant in the cloud is told the world', async () => {
  const { state, ctl } = world()
  const call = knowledgeBaseScope(ctl, 'cloud-w')
  // The token differs but the sign-in is the same, which must not count as somebody else.
  state.httpAuth = () => ({ ...testReach().ctl.httpAuth(), token: 'renewed' })
  await expect(call('kb.create', { name: 'x' })).resolves.toBe('done')
  expect(state.command).toHaveBeenCalledWith('kb.create', { name: 'x', world: 'code' }, undefined, 'cloud-w')
})

test('a library that is deleted on the computer closes, and a failed reading leaves the rest', async () => {
  // The row without an id is left out of the list, as the snapshot below shows.
  let reply: unknown = { libraries: [{ id: 'a', name: 'A' }, { name: 'broken' }], inboxDir: '/in' }
  const answer = async () => {
    if (reply instanceof Error) throw reply
    return reply
  }
  const libraries = new KnowledgeLibraries(answer, hostDraftId)
  await libraries.load()
  libraries.open('a')
  // A failed reading sets the error but keeps both the known list and the open library.
  reply = new Error('no')
  await libraries.load()
  expect(libraries.snapshot()).toMatchObject({ openId: 'a', error: 'no', libraries: [{ id: 'a' }] })
  // An empty list that was really read is different: the open library is no longer in it, so it
  // closes, and the old error goes.
  reply = { libraries: [] }
  await libraries.load()
  expect(libraries.snapshot()).toMatchObject({ openId: undefined, error: undefined, libraries: [] })
})

test('questions that can’t be read aren’t taken for none', async () => {
  const pairs = new KnowledgePairs(async () => Promise.reject(new Error('超时')), 'k', hostDraftId)
  await pairs.load()
  // The error is kept in the snapshot, so the page can tell a failed reading from a library
  // without questions.
  expect(pairs.snapshot().error).toEqual(new Error('超时'))
})

test('a hit says where it stands, by its name where the path leads elsewhere', () => {
  const hits = readHits({
    hits: [
      { kind: 'qa', question: 'q', text: 'a' },
      { kind: 'doc', text: 't', relativePath: '../x.md', filename: 'x.md', loc: '2' },
      { kind: 'doc' },
    ],
  })
  // The path ../x.md leads out of the library, so the file name takes its place; the hit without a
  // text is dropped.
  expect(hits).toEqual([
    { question: 'q', text: 'a' },
    { text: 't', source: 'x.md · 2' },
  ])
})
