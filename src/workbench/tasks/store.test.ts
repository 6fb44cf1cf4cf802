/*
 * Checks the stores behind the tasks without drawing anything: the lists, the orders, live work,
 * the new task and the batch hand-over. Before each test a fresh relay is made that answers reads
 * from `tasks` and `atWork`, so a test changes what the relay knows by assigning these and having
 * the stores read again, often through `change`. Replies to orders are set in `relay.answers` by
 * their `op`, and `askedFor` gives the requests that were sent. Delays of the stores pass by
 * moving `relay.clock`, while `settled` and `vi.waitFor` let promises finish.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { heldReply } from '#relay/testRelay.ts'
import { RequestKeys } from '#shared/RequestKeys.ts'
import { showToast } from '#ui/layers/toast.ts'
import { keepWords, keptNotesOf } from '../discussion/KeptNotes.ts'
import { refuse, testRelay } from '../results/detail/testRelay.ts'
import { navigationOf } from '../screen/Navigation.ts'
import { spacesOf } from '../spaces/Spaces.ts'
import { liveTasksOf } from '../stage/liveTasks.ts'
import { batchHandOverOf, batchNote } from './BatchHandOver.ts'
import { NewTask, newTaskOf } from './NewTask.ts'
import { Tasks, tasksOf } from './Tasks.ts'
import type { TaskOrder } from './TaskWriting.ts'

vi.mock('#ui/layers/toast.ts', () => ({ showToast: vi.fn() }))

type Fields = Record<string, unknown>

let relay: ReturnType<typeof testRelay>
let tasks: Fields[]
let atWork: Fields[]

const mia = { kind: 'ai', id: 'mia' }
const running = { assignee: mia, work: { id: 'w', state: 'running' } }
/**
 * Resolves in a later turn of the event loop, after the promise callbacks that are already
 * waiting. It uses the real timer, not the relay's clock.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

beforeEach(() => {
  // A new target for each test, so that listeners left by one test hear nothing in the next.
  vi.stubGlobal('window', new EventTarget())
  relay = testRelay()
  tasks = []
  atWork = []
  // A read with an `id` gets that task, or undefined when it is gone; others get the list for
  // their `state`. A task without `done` counts as open, so `{ id: 'wb-1' }` is enough for a row.
  relay.answers.undefined = ({ id, q = '', state }) => {
    if (id) return { task: tasks.find((task) => task.id === id) }
    const rows = tasks.filter(
      ({ done = false, text }) => done === (state === 'done') && String(text).includes(String(q)),
    )
    return { tasks: rows, runningResults: atWork, workingIds: [] }
  }
})

/**
 * Subscribes as a screen would and waits for the first answer, so that tests start from a loaded
 * list.
 */
async function open() {
  const store = tasksOf(relay.workbench)
  store.subscribe(() => {})
  await vi.waitFor(() => expect(store.open.snapshot().isLoaded).toBe(true))
  return store
}
/**
 * The new tasks have to be in place before the reload reads them. The wait afterwards is for what
 * the stores do in response, such as reading an open task by its id.
 */
const change = async (...next: Fields[]) => {
  tasks = next
  await tasksOf(relay.workbench).reload()
  await settled()
}
const liveIds = () =>
  liveTasksOf(relay.workbench)
    .snapshot()
    .liveTasks.map(({ task }) => task.id)

test('in a busy group, where every answer is outdated when it comes, the list appears all the same', async () => {
  tasks = [{ id: 'wb-1' }]
  const answer = relay.answers.undefined!
  relay.answers.undefined = async (fields) => {
    await settled()
    // Each read sets off another before it answers, so a newer one is always under way. If the
    // store dropped outdated answers even for the first list, `open` would never see it loaded.
    void tasksOf(relay.workbench).reload()
    return answer(fields)
  }
  const store = await open()
  expect(store.open.snapshot().rows).toHaveLength(1)
  // With the plain answer back, reads no longer cause further ones and the chain ends.
  relay.answers.undefined = answer
})

test('an open task stays, and its work goes on, when it leaves the list or a read fails', async () => {
  tasks = [{ id: 'wb-1', revision: 1, ...running }]
  const store = await open()
  navigationOf(relay.workbench).openTask('wb-1')
  const answer = relay.answers.undefined!
  // Lists can still be read, but a single task can't. The open list loses wb-1 because it is done,
  // and nothing tells its new state, so revision 1 and its work stay on show.
  relay.answers.undefined = ({ state, ...fields }) => (state ? answer({ state, ...fields }) : refuse())
  await change({ id: 'wb-1', revision: 2, done: true })
  expect(store.find('wb-1')?.revision).toBe(1)
  expect(liveIds()).toEqual(['wb-1'])
  // Now the task can be read by itself, and revision 2 replaces the kept one. When the relay then
  // answers without a task, it is forgotten: that differs from a refused read.
  relay.answers.undefined = answer
  await change(...tasks)
  expect(store.find('wb-1')).toMatchObject({ done: true, revision: 2 })
  expect(liveIds()).toEqual([])
  await change()
  expect(store.find('wb-1')).toBeUndefined()
})

test('work on a task that no list has is read and shown; in another space it is forgotten', async () => {
  const store = await open()
  // The task is done and thus not in the open list. Only `atWork` points to it, by its id in
  // `resultId`, so the store has to read it on its own.
  tasks = [{ id: 'wb-9', done: true, activeFollowups: 1, revision: 3 }]
  atWork = [{ colleagueId: 'mia', resultId: 'wb-9' }]
  relay.workbench.news.tell()
  await vi.waitFor(() => {
    // The clock moves on with each try, because the reads follow one another and one step might
    // come too early for the next.
    relay.clock.advance(400)
    expect(liveIds()).toEqual(['wb-9'])
  })
  atWork = []
  spacesOf(relay.workbench).choose('s2')
  await vi.waitFor(() => expect(liveIds()).toEqual([]))
  await vi.waitFor(() => expect(store.find('wb-9')).toBeUndefined())
})

test('where the relay doesn’t count work of discussions, it shows for as long as somebody reads them', async () => {
  tasks = [{ id: 'wb-1' }]
  const store = await open()
  const navigation = navigationOf(relay.workbench)
  navigation.openTask('wb-1')
  // The listed task says nothing of work, so only this digest of its discussion tells that mia is
  // active. It counts while the task is open and has lapsed some time after the user goes back.
  store.talk.mergeReplyDigest('wb-1', { activeIds: ['mia'], mentionedIds: [], latestAt: 1 })
  await relay.clock.advance(3000)
  expect(liveIds()).toEqual(['wb-1'])
  navigation.backToLive()
  await relay.clock.advance(3000)
  expect(liveIds()).toEqual([])
})

test('as soon as spaces are known of, the others’ tasks leave the list and the stage', async () => {
  tasks = [{ id: 'wb-1' }, { id: 'wb-2', ...running }]
  const answer = relay.answers.undefined!
  const waiting: (() => void)[] = []
  // A read that names a space gets only wb-1. Reads with several fields get both tasks, and one
  // with fewer is held back, so the list is first drawn before anything is known of spaces.
  relay.answers.undefined = async (fields) => {
    if (fields.workbenchId !== undefined) return { tasks: fields.state === 'open' ? tasks.slice(0, 1) : [] }
    if (Object.keys(fields).length > 1) return answer(fields)
    await new Promise<void>((resolve) => waiting.push(resolve))
    return { workbenches: [] }
  }
  const { open: list } = await open()
  expect(liveIds()).toEqual(['wb-2'])
  // The held answers come now. Even an empty `workbenches` tells that there are spaces, so the
  // list is read again for one of them, and wb-2 goes together with its running work.
  for (const go of waiting) go()
  await vi.waitFor(() => expect(list.snapshot().rows.map(({ id }) => id)).toEqual(['wb-1']))
  expect(liveIds()).toEqual([])
})

test('what the user does right after a change of their own is no conflict', async () => {
  tasks = [{ id: 'wb-1', revision: 1 }]
  const store = await open()
  // The relay is at revision 2 once the first order is done, but the caller still holds 1.
  tasks = [{ id: 'wb-1', revision: 2 }]
  const order = { op: 'complete', id: 'wb-1', revision: 1 } as const
  expect(await store.writeTaskOp(order)).toBe(true)
  // The stale 1 is sent as 2, because the store knows that its own change caused the step. Sent as
  // it was given, it would look like a conflict with somebody else.
  expect(await store.writeTaskOp({ ...order, op: 'delete' })).toBe(true)
  expect([relay.askedFor('complete')[0]!.revision, relay.askedFor('delete')[0]!.revision]).toEqual([1, 2])
})

test('what the user has made, finished or deleted stays so while the relay’s lists lag', async () => {
  tasks = [{ id: 'wb-1' }, { id: 'wb-2' }, { id: 'wb-3' }]
  const store = await open()
  // `tasks` is never changed here, so the relay's lists go on showing the state before the three
  // orders.
  relay.answers.create = () => ({ task: { id: 'wb-4', text: '买咖啡豆' } })
  await store.writeTaskOp({ op: 'create', text: '买咖啡豆' })
  await store.writeTaskOp({ op: 'complete', id: 'wb-1', revision: 0 })
  await store.writeTaskOp({ op: 'delete', id: 'wb-2', revision: 0 })
  await store.reload()
  const shown = () => store.open.snapshot().rows.map(({ id }) => id)
  expect(shown()).toEqual(['wb-4', 'wb-3'])
  // The store holds to its own changes only for a while. After twelve seconds the lists count
  // again: wb-1 and wb-2 are back, and wb-4, which they never had, is gone.
  await relay.clock.advance(12_000)
  expect(shown()).toEqual(['wb-1', 'wb-2', 'wb-3'])
})

test('a task of several people stays open when the user has finished only their own part', async () => {
  tasks = [{ id: 'wb-1' }]
  const store = await open()
  // The answer says that the task isn't done although the order was to complete it. The store has
  // to go by the answer and must not hide the row.
  relay.answers.complete = () => ({ task: { id: 'wb-1', revision: 1, done: false } })
  await store.writeTaskOp({ op: 'complete', id: 'wb-1', revision: 0 })
  await store.reload()
  expect(store.open.snapshot().rows).toHaveLength(1)
})

test('a list that couldn’t be read comes with the next news, whatever they are about', async () => {
  const { open: list } = await open()
  const answer = relay.answers.undefined!
  relay.answers.undefined = () => refuse(503)
  await change({ id: 'wb-1' })
  expect(list.snapshot().error).not.toBe('')
  relay.answers.undefined = answer
  // This news says that neither records nor people have changed, which would be no reason to read
  // the list if the last read hadn't failed.
  relay.workbench.news.tell({ records: false, people: false })
  relay.clock.advance(400)
  await vi.waitFor(() => expect(list.snapshot()).toMatchObject({ error: '', rows: [{ id: 'wb-1' }] }))
})

test('whoever was put out of the group sees its tasks no more, nor who works on them', async () => {
  tasks = [{ id: 'wb-1', ...running }]
  const store = await open()
  navigationOf(relay.workbench).openTask('wb-1')
  expect(liveIds()).toEqual(['wb-1'])
  // Unlike a failure that may pass, a 403 empties the list and also takes the open task and its
  // live work away.
  relay.answers.undefined = () => refuse(403)
  await store.reload()
  await vi.waitFor(() => expect(store.open.snapshot()).toMatchObject({ rows: [], error: '不行' }))
  await settled()
  expect([store.find('wb-1'), liveIds()]).toEqual([undefined, []])
})

test('a search finds done tasks by words and by who did them, each once', async () => {
  tasks = [
    { id: 'wb-1', text: '订帐篷', done: true, createdAt: 5000 },
    { id: 'wb-2', text: '问小舟', done: true, createdAt: 9000, assignee: mia },
    { id: 'wb-3', text: '排班', done: true, createdAt: 7000, assignee: mia },
  ]
  // The name searched for belongs to mia. wb-2 matches by its words and by its assignee but may
  // come only once; wb-3 matches by its assignee alone. The newer of the two stands first.
  const member = { ...mia, kind: 'ai' as const, name: '小舟', subtitle: '' }
  vi.spyOn(relay.workbench.api, 'participants').mockResolvedValue({ participants: [member] })
  const { done } = await open()
  await settled()
  done.search(' 小舟 ')
  // The old rows go as soon as the search begins, before the delay after which the relay is asked.
  expect(done.list.snapshot().rows).toHaveLength(0)
  relay.clock.advance(200)
  await vi.waitFor(() => expect(done.list.snapshot().rows.map(({ id }) => id)).toEqual(['wb-2', 'wb-3']))
  done.clearSearch()
  await vi.waitFor(() => expect(done.list.snapshot().rows).toHaveLength(3))
})

// The number is the revision with which the second try is made. A note stays the same order
// although its task went from 1 to 2; the other two are repeated with revision 1.
test.each([
  [
    'a note, whoever has changed its task,',
    2,
    (revision: number) =>
      ({
        op: 'annotate',
        id: 'wb-1',
        revision,
        text: '快点',
        mentions: [{ kind: 'ai', id: 'mia' }],
      }) as const,
  ],
  [
    'a hand-over',
    1,
    (revision: number) =>
      ({
        op: 'batch_assign',
        tasks: [{ id: 'wb-1', revision }],
        assignee: { kind: 'ai', id: 'mia' },
      }) as const,
  ],
  [
    'an assignment',
    1,
    (revision: number) =>
      ({ op: 'assign', id: 'wb-1', revision, assignee: { kind: 'ai', id: 'mia' } }) as const,
  ],
])('%s whose answer got lost is the same when it is tried again, but not later', async (_, next, order) => {
  // Request keys of its own, kept in memory, so no ids from elsewhere can be found here.
  const store = new Tasks(relay.workbench, new RequestKeys({ store: memoryKeyValue() }))
  const { op } = order(1)
  relay.answers[op] = () => refuse()
  expect(await store.writeTaskOp(order(1))).toBe(false)
  expect(await store.writeTaskOp(order(next))).toBe(false)
  // The note's words go, and the task is shown with the colleague.
  store.forget({ op: 'annotate', id: 'wb-1' })
  // Now a new request id is due. A note gets it because it was forgotten, the others because
  // revision 2 makes them another order.
  expect(await store.writeTaskOp(order(2))).toBe(false)
  const [lost, again, another] = relay.askedFor(op).map(({ requestId }) => requestId)
  expect(again).toBe(lost)
  expect(another).not.toBe(lost)
})

const self = { kind: 'human' as const, id: 'lin', name: '林夏', subtitle: '', self: true }
const done = { assignee: self, done: true }

// After the order come its extra fields, then the task as the relay has it afterwards, where an
// empty list means that it is gone. The texts that follow are comments in its discussion. The last
// value says whether these traces prove that the order was carried out.
test.each<[string, 'assign' | 'cancel_work' | 'complete' | 'delete', Fields, Fields[], string[], boolean]>([
  ['an assignment', 'assign', { assignee: mia }, [{ assignee: mia }], [], true],
  ['an assignment in whose place came another', 'assign', { assignee: mia }, [{ assignee: self }], [], false],
  ['a deletion', 'delete', {}, [], [], true],
  ['a deletion of a task that is there', 'delete', {}, [{}], [], false],
  ['the end of some work', 'cancel_work', { workId: 'w' }, [{}], ['cancelled'], true],
  ['the end of work that goes on', 'cancel_work', { workId: 'w' }, [{}], ['running'], false],
  ['a finished task', 'complete', { text: '订好了' }, [done], ['订好了'], true],
  ['a task that was finished without a word', 'complete', { text: '订好了' }, [done], [], false],
])(
  '%s whose answer got lost: its task tells, also after an outage',
  async (_, op, fields, after, said, isMade) => {
    vi.spyOn(relay.workbench.api, 'participants').mockResolvedValue({ participants: [self] })
    tasks = [{ id: 'wb-1', revision: 1 }]
    const store = await open()
    navigationOf(relay.workbench).openTask('wb-1')
    relay.answers.replies = () => ({
      comments: said.map((text) => {
        // One text serves both as the words of the comment and as the state of the work, so
        // `cancelled` in the table ends work w.
        const approvals = [{ colleagueId: 'mia', taskId: 'w', status: 'approved', workState: text }]
        return { id: 'c', author: self, text, approvals }
      }),
    })
    const write = () => store.writeTaskOp({ ...fields, op, id: 'wb-1', revision: 1 } as TaskOrder)
    const answer = relay.answers.undefined!
    relay.answers[op] = () => {
      // The order takes effect and only its answer is lost. Reads fail from here on as well, so
      // the store can't find out at once and has to report a failure.
      tasks = after.map((task) => ({ ...task, id: 'wb-1', revision: 2 }))
      relay.answers.undefined = () => refuse()
      return refuse()
    }
    expect([await write(), store.snapshot().error]).toEqual([false, '不行'])
    relay.answers.undefined = answer
    await store.reload()
    // The first read that works settles the matter: the error is taken back only where the task
    // shows what was ordered.
    expect(store.snapshot().error).toBe(isMade ? '' : '不行')

    // This time reads work while the order is refused, so the store can look at the task before it
    // answers. Where the order shows in it, the refusal counts as success.
    relay.answers[op] = () => {
      tasks = tasks.map((task) => ({ ...task, revision: 3 }))
      return refuse()
    }
    expect(await write()).toBe(isMade)
  },
)

test('an approval pressed while something else runs waits for it', async () => {
  const store = await open()
  let finish = () => {}
  // The deletion stays unanswered until the test calls `finish`, which keeps the store busy.
  relay.answers.delete = () => new Promise<void>((resolve) => (finish = resolve))
  relay.answers.approve = () => ({ unavailable: true })
  const first = store.writeTaskOp({ op: 'delete', id: 'wb-1', revision: 1 })
  const second = store.decide('wb-2', 'w', true)
  await vi.waitFor(() => expect(relay.askedFor('delete')).toHaveLength(1))
  // The approval is neither lost nor refused meanwhile. It is sent once the deletion is through,
  // and its `unavailable` then gives false and the message.
  expect(relay.askedFor('approve')).toHaveLength(0)
  finish()
  expect([await first, await second]).toEqual([true, false])
  expect(store.snapshot()).toEqual({ isBusy: false, error: '审批已失效' })
})

test('what went wrong with a task is never told under another one', async () => {
  tasks = [{ id: 'wb-1', text: '订帐篷' }, { id: 'wb-2' }]
  const store = await open()
  const navigation = navigationOf(relay.workbench)
  relay.answers.complete = () => refuse(403)
  const complete = () => store.writeTaskOp({ op: 'complete', id: 'wb-1', revision: 1 })
  navigation.openTask('wb-1')
  await complete()
  expect(store.snapshot().error).not.toBe('')
  // An order that succeeds clears the message of the one before.
  await store.writeTaskOp({ op: 'assign', id: 'wb-1', revision: 1, assignee: null })
  expect(store.snapshot().error).toBe('')
  const late = complete()
  // The refusal arrives when wb-2 is on screen, so it must not show as that task's error.
  navigation.openTask('wb-2')
  await late
  expect(store.snapshot().error).toBe('')
  // There is just one toast, for the late refusal, and it begins with the words of the task it is
  // about. The first refusal was shown with its own task and needed none.
  expect(vi.mocked(showToast).mock.calls).toEqual([[expect.stringMatching(/^订帐篷: ./), 6000]])
})

// The fields are those of the task itself, the statuses those of approvals in its discussion. Work
// that runs or was approved proves the yes; work that still awaits it or was denied doesn't.
test.each([
  ['a part of the task', { work: { id: 'w', state: 'running' } }, [], true],
  ['a part that nobody has allowed', { work: { id: 'w', state: 'awaiting' } }, [], false],
  ['work of its discussion', {}, ['approved'], true],
  ['such work that was denied', {}, ['denied'], false],
])('leave whose answer got lost is told by %s', async (_, fields, statuses, isDone) => {
  tasks = [{ id: 'wb-1', assignee: mia, ...fields }]
  const store = await open()
  const approvals = statuses.map((status) => ({ colleagueId: 'mia', taskId: 'w', status }))
  relay.answers.replies = () => ({ comments: [{ id: 'c', author: mia, approvals }] })
  relay.answers.approve = () => refuse()
  expect(await store.decide('wb-1', 'w', true)).toBe(isDone)
  // An approval that is no longer open may have been granted by the try before, so `unavailable`
  // is judged by the same traces as a lost answer.
  relay.answers.approve = () => ({ unavailable: true })
  expect(await store.decide('wb-1', 'w', true)).toBe(isDone)
  expect(store.snapshot().error).toBe(isDone ? '' : '审批已失效')
})

test('a task lands in the space in which it was written, whatever is on screen when its files have arrived', async () => {
  relay.workbench.surroundings.keyValue.set('pemberlo:wb-spaces-supported', '1')
  const spaces = spacesOf(relay.workbench)
  spaces.choose('trip')
  navigationOf(relay.workbench).subscribe(() => {})
  const newTask = newTaskOf(relay.workbench, 'trip')
  let arrive = (_: string) => {}
  // The upload lasts until the test calls `arrive`, so the space can be changed while the task is
  // on its way.
  const upload = () => new Promise<string>((resolve) => (arrive = resolve))
  const photo = { name: 'a', kind: 'image' as const, release: vi.fn(), upload }
  vi.spyOn(relay.workbench.files, 'gallery').mockResolvedValue([photo])
  await newTask.files.pick()
  newTask.type('订票')
  relay.answers.createWithImages = () => ({ task: { id: 'wb-5', revision: 1 } })
  const made = newTask.create({ needsResult: false, assignees: [{ kind: 'ai', id: 'mia' }] })
  spaces.choose('home')
  expect(newTaskOf(relay.workbench, 'home').snapshot().text).toBe('')
  arrive('f1')
  await made
  // The task keeps the space it was written in. It isn't opened either, since the user has gone to
  // another space.
  expect(relay.askedFor('createWithImages')).toMatchObject([{ text: '订票', workbenchId: 'trip' }])
  expect(navigationOf(relay.workbench).snapshot().task).toBeUndefined()
})

test('what somebody writes for a space goes on in the default one when another member deletes that', async () => {
  const photo = { name: 'a', kind: 'image' as const, release: vi.fn(), upload: async () => 'f1' }
  vi.spyOn(relay.workbench.files, 'gallery').mockResolvedValue([photo])
  let workbenches = [{ id: '' }, { id: 'trip' }]
  relay.answers.undefined = () => ({ workbenches, tasks: [], workingIds: [] })
  const spaces = spacesOf(relay.workbench)
  await spaces.refresh()
  // The empty id is that of the default space. The variable `home` stands for this one, not for
  // the space with the id `home` that comes later.
  const [lost, home] = ['trip', ''].map((space) => newTaskOf(relay.workbench, space)) as [NewTask, NewTask]
  home.subscribe(() => {})
  const { error } = tasksOf(relay.workbench).snapshot()
  await lost.files.pick()
  lost.type('订票')
  home.type('买菜')
  workbenches = [{ id: '' }]
  await spaces.refresh()
  // Words that were already there come first and the others follow on a new line; nothing is
  // overwritten. The photo moves along, and a message tells the user about it.
  expect([lost, home].map((task) => task.snapshot().text)).toEqual(['', '买菜\n订票'])
  expect(home.files.snapshot().staged).toMatchObject([{ item: photo }])
  expect([error, tasksOf(relay.workbench).snapshot().error]).toEqual(['', '没写完的任务已移到这里。'])

  // It was on its way already.
  lost.type('租车')
  // Creation begins before the space is found to be gone. Its words therefore don't move to the
  // default space, where they would be sent a second time.
  const making = lost.create({ needsResult: false, assignees: [] })
  workbenches = [{ id: '' }, { id: 'home' }]
  await spaces.refresh()
  expect(home.snapshot().text).toBe('买菜\n订票')
  await making
  expect(relay.askedFor('create')).toEqual([expect.not.objectContaining({ workbenchId: 'trip' })])

  // Photos wait there without words, too.
  const later = newTaskOf(relay.workbench, 'home')
  await later.files.pick()
  workbenches = [{ id: '' }]
  await spaces.refresh()
  // The photo moves although no words came with it: the default space now has two, this one and
  // the one from before.
  expect([later, home].map(({ files }) => files.rows().length)).toEqual([0, 2])
})

test('a task that is written down anew is another one, also if nobody knows what came of the first', async () => {
  const newTask = new NewTask(relay.workbench)
  relay.answers.create = () => refuse()
  // Typing the same words over keeps the request id of the first try. Emptying the field ends that
  // task, so the same words afterwards get a new id.
  for (const text of ['发周报', '发周报', '', '发周报']) {
    newTask.type(text)
    await newTask.create({ needsResult: false, assignees: [] })
  }
  const [first, again, later] = relay.askedFor('create').map(({ requestId }) => requestId)
  expect([again === first, later === first]).toEqual([true, false])
})

/**
 * What the user is told when the task was made but the colleague chosen for it doesn't have it.
 */
const nobodys = '任务已添加，但还没有指派。'

test.each([
  ['nobody in particular', [], {}, ''],
  ['a colleague, who hasn’t got it', [{ kind: 'ai', id: 'mia' } as const], {}, nobodys],
  ['a colleague, who was given it since', [{ kind: 'ai', id: 'mia' } as const], running, ''],
])(
  'a task whose answer was lost leaves its field once it is listed: for %s',
  async (_, assignees, now, error) => {
    // It has the same words as the new task and is there before it, so words alone can't tell
    // whether the new one was made.
    const lastWeeks = { id: 'wb-1', text: '发周报', createdAt: 5000 }
    tasks = [lastWeeks]
    const store = await open()
    const newTask = new NewTask(relay.workbench)
    newTask.subscribe(() => {})
    const seen = () => [newTask.snapshot().text, store.snapshot().error]
    relay.answers.create = () => refuse()
    newTask.type('发周报')
    await newTask.create({ needsResult: false, assignees })
    // wb-0 is new to the list but was made at 4000, before the known task of 5000. It can't be the
    // lost one, so words and error stay.
    await change(lastWeeks, { ...lastWeeks, id: 'wb-0', createdAt: 4000 })
    expect(seen()).toEqual(['发周报', '不行'])
    // wb-2 has the same words and was made at 6000, after what was known, so it is taken for the
    // lost task. The field empties, and the message depends on whether mia has it.
    await change({ ...lastWeeks, ...now, id: 'wb-2', createdAt: 6000 }, lastWeeks)
    expect(seen()).toEqual(['', error])
    newTask.type('发周报')
    await newTask.create({ needsResult: false, assignees })
    const [first, later] = relay.askedFor('create').map(({ requestId }) => requestId)
    // The lost task is settled, so the same words are now another task and need another id. With
    // the old one they would pass for a repeat.
    expect(later).not.toBe(first)
    // Somebody has begun anew.
    newTask.type('')
    // Emptying the field cut the tie to the lost request. A task with the same words that appears
    // later, at 7000, must not take these away.
    newTask.type('发周报')
    await change({ ...lastWeeks, id: 'wb-3', createdAt: 7000 })
    expect(newTask.snapshot().text).toBe('发周报')
  },
)

test('a task that was made though the app ended before the answer came leaves its field, and is said to be nobody’s', async () => {
  tasks = [{ id: 'wb-1', text: '发周报', createdAt: 5000 }]
  const store = await open()
  const newTask = new NewTask(relay.workbench)
  newTask.type('发周报')
  // An answer that never comes stands for an app that ended while it waited.
  relay.answers.createWithDeliverable = () => new Promise(() => {})
  void newTask.create({ needsResult: true, assignees: [{ kind: 'ai', id: 'mia' }] })
  await vi.waitFor(() => expect(relay.askedFor('createWithDeliverable')).toHaveLength(1))
  // A second `NewTask` on the same workbench acts as the next start. It finds the words that were
  // kept and has to recognise the task without having sent it.
  const next = new NewTask(relay.workbench)
  next.subscribe(() => {})
  expect(next.snapshot().text).toBe('发周报')
  await change({ id: 'wb-2', text: '发周报', createdAt: 6000 }, ...tasks)
  expect([next.snapshot().text, store.snapshot().error]).toEqual(['', nobodys])
})

test.each([
  ['nobody', {}, nobodys],
  ['its colleague', running, ''],
])(
  'the app ends between a new task and its assignment: the next start looks who has it: %s',
  async (_, now, error) => {
    const store = await open()
    const newTask = new NewTask(relay.workbench)
    newTask.type('发周报')
    relay.answers.create = () => ({ task: { id: 'wb-2', revision: 1 } })
    // The task is made and known by its id, but whether the colleague got it remains open when the
    // app ends.
    relay.answers.assign = () => new Promise(() => {})
    void newTask.create({ needsResult: false, assignees: [{ kind: 'ai', id: 'mia' }] })
    await vi.waitFor(() => expect(relay.askedFor('assign')).toHaveLength(1))
    const next = new NewTask(relay.workbench)
    next.subscribe(() => {})
    await change({ id: 'wb-2', text: '发周报', createdAt: 6000, ...now })
    expect([next.snapshot().text, store.snapshot().error]).toEqual(['', error])
    // Nothing of the finished task may be left among the kept drafts, or it would return at a
    // later start.
    expect(keptNotesOf(relay.workbench).snapshot().drafts).toEqual(new Map())
  },
)

test('a photo without words whose answer was lost is known by its file, and said to be nobody’s', async () => {
  const store = await open()
  const newTask = new NewTask(relay.workbench)
  newTask.subscribe(() => {})
  const photo = { name: 'a', kind: 'image' as const, release: vi.fn(), upload: async () => 'f1' }
  vi.spyOn(relay.workbench.files, 'gallery').mockResolvedValue([photo])
  await newTask.files.pick()
  relay.answers.createWithImages = () => refuse()
  await newTask.create({ needsResult: false, assignees: [{ kind: 'ai', id: 'mia' }] })
  // Without words only the files can tell tasks apart: f9 belongs to somebody else's photo, while
  // f1 is the id that the upload gave.
  const others = { id: 'wb-1', text: '', createdAt: 5000, attachments: [{ fileId: 'f9', name: 'b' }] }
  await change(others)
  expect([newTask.files.rows().length, store.snapshot().error]).toEqual([1, '不行'])
  await change({ ...others, id: 'wb-2', attachments: [{ fileId: 'f1', name: 'a' }] }, others)
  expect([newTask.files.rows().length, store.snapshot().error]).toEqual([0, nobodys])
})

test.each([
  ['all of them', 'running', true],
  ['only this one', 'awaiting', false],
])('leave for a batch whose answer got lost is told by its tasks: %s', async (_, state, isDone) => {
  // Both works belong to batch b, which counts two.
  const work = (id: string, state: string) => ({ id, state, canDecide: true, batch: { id: 'b', total: 2 } })
  const waiting = (id: string, state = 'awaiting') => ({
    id: `wb-${id}`,
    assignee: mia,
    work: work(id, state),
  })
  tasks = [waiting('1'), waiting('2')]
  const store = await open()
  relay.answers.approve = () => {
    // The first task runs in both cases. A yes for the whole batch is proven only if the second
    // runs too; if it still awaits its answer, the decision counts as not made.
    tasks = [waiting('1', 'running'), waiting('2', state)]
    return refuse()
  }
  expect(await store.decide('wb-1', '1', true, { batch: true })).toBe(isDone)
})

test('a task whose second photo doesn’t arrive is tried again with that one only, and made once', async () => {
  const newTask = new NewTask(relay.workbench)
  const uploaded: string[] = []
  let isOffline = true
  const photo = (name: string) => ({
    name,
    kind: 'image' as const,
    release: vi.fn(),
    // Notes each try, also one that fails, so the order and number of the uploads can be checked.
    upload: async () => {
      uploaded.push(name)
      if (isOffline && name === 'b') throw new Error('没有网络')
      return name
    },
  })
  const photos = [photo('a'), photo('b')]
  vi.spyOn(relay.workbench.files, 'gallery').mockResolvedValue(photos)
  await newTask.files.pick()
  newTask.type(' 看看 ')
  await newTask.create({ needsResult: true, assignees: [{ kind: 'ai', id: 'mia' }] })
  expect(newTask.snapshot()).toMatchObject({ canRetry: true, text: ' 看看 ' })
  expect(new NewTask(relay.workbench).snapshot().text).toBe(' 看看 ')
  // Other words may be for somebody else.
  newTask.type('看看 ')
  // Changing ' 看看 ' to '看看 ' already ends the retry, and `submit` gives true instead of sending,
  // so the choice of people has to be made again.
  expect([newTask.snapshot().canRetry, newTask.submit()]).toEqual([false, true])
  await newTask.create({ needsResult: true, assignees: [{ kind: 'ai', id: 'mia' }] })

  isOffline = false
  const made = { task: { id: 'wb-5', revision: 4 } }
  relay.answers.createWithImagesAndDeliverable = () => made
  // After a failed try with unchanged words, `submit` alone sends again with the same people and
  // the same wish for a result.
  newTask.submit()
  await vi.waitFor(() => expect(newTask.snapshot()).toMatchObject({ isSending: false, text: '' }))
  // Photo a went through at the first try and kept its id. Photo b failed twice and arrived at the
  // third, which makes one a and three b.
  expect(uploaded).toEqual(['a', 'b', 'b', 'b'])
  expect(relay.askedFor('createWithImagesAndDeliverable')).toMatchObject([
    { text: '看看', fileIds: ['a', 'b'] },
  ])
  // The assignment uses revision 4 from the answer that made the task, so no read has to come
  // between the two.
  expect(relay.askedFor('assign')).toMatchObject([{ id: 'wb-5', revision: 4, assignee: mia }])
  expect(photos[0]!.release).toHaveBeenCalledOnce()
  expect(navigationOf(relay.workbench).snapshot().task).toBe('wb-5')
})

test('emptied files end the retry, and where no more fit nobody is asked to choose some', async () => {
  const newTask = new NewTask(relay.workbench)
  const upload = async () => Promise.reject(new Error('没有网络'))
  const files = (count: number, kind: 'file' | 'image') =>
    Array.from({ length: count }, () => ({ name: 'a', kind, release: () => {}, upload }))
  const gallery = vi.spyOn(relay.workbench.files, 'gallery')
  // Both limits are reached exactly, 99 images and 5 other files. With room for either kind the
  // gallery would still open the second time.
  gallery.mockResolvedValue([...files(99, 'image'), ...files(5, 'file')])
  await newTask.files.pick()
  await newTask.files.pick()
  expect(gallery).toHaveBeenCalledOnce()
  expect(tasksOf(relay.workbench).snapshot().error).toBe('最多可选 99 张图片')
  await newTask.create({ needsResult: false, assignees: [] })
  expect(newTask.snapshot().canRetry).toBe(true)
  newTask.files.clear()
  // Without words or files there is nothing left that could be sent again.
  expect(newTask.snapshot().canRetry).toBe(false)
})

test('at most twenty tasks go to a colleague together, and none that somebody has begun', async () => {
  tasks = Array.from({ length: 25 }, (_, at) => ({ id: `wb-${at}`, revision: 1 }))
  const store = await open()
  const batch = batchHandOverOf(relay.workbench)
  batch.subscribe(() => {})
  const count = () => batch.tasks().length
  const isAsking = () => batch.asking.snapshot().now !== undefined
  batch.start('wb-3')
  batch.toggleAll()
  // The task with which the choice began stays first, and the others fill it up to twenty of the
  // 25.
  expect([count(), batch.tasks()[0]!.id]).toEqual([20, 'wb-3'])
  // One more would make twenty-one. It is left out and the user is told why; going on to the
  // question clears that message.
  batch.toggle(store.find('wb-24')!)
  expect([count(), store.snapshot().error]).toEqual([20, '单次批量委派最多选择 20 项任务。'])
  batch.ask()
  expect(store.snapshot().error).toBe('')
  // wb-3 has begun and seventeen others have left the list. wb-4 and wb-5 remain chosen, so the
  // question stays open.
  await change({ ...tasks[3], ...running }, ...tasks.slice(4, 6))
  expect([count(), isAsking()]).toEqual([2, true])
  // The only task left has begun, so nothing is chosen and the question closes, but choosing goes
  // on. It ends when the list is empty.
  await change({ ...tasks[0], ...running })
  expect([batch.snapshot(), isAsking()]).toMatchObject([{ isOn: true, selected: [] }, false])
  await change()
  expect(batch.snapshot().isOn).toBe(false)
})

/**
 * Leaves two tasks chosen, the question open and mia picked, so that `handOver` can follow
 * directly. The subscription lets the batch follow changes of the list.
 */
async function chooseAll() {
  tasks = [1, 2].map((at) => ({ id: `wb-${at}`, revision: 1 }))
  await open()
  const batch = batchHandOverOf(relay.workbench)
  batch.subscribe(() => {})
  batch.start()
  batch.toggleAll()
  batch.ask()
  batch.choose('mia')
  return batch
}

test('a hand-over whose answer got lost ends the choice once the tasks tell of it', async () => {
  const batch = await chooseAll()
  relay.answers.batch_assign = () => refuse()
  await batch.handOver()
  expect(batch.snapshot().isOn).toBe(true)
  relay.answers.batch_assign = () => ({})
  const work = { id: 'w', state: 'running', batch: { id: 'b', total: 2, index: 1 } }
  // Only wb-1 shows the batch, whose total of 2 matches the two tasks chosen. That ends the choice
  // without a second request, as the count below proves.
  await change({ id: 'wb-1', revision: 2, assignee: mia, work }, { id: 'wb-2', revision: 2 })
  await vi.waitFor(() => expect(batch.snapshot().isOn).toBe(false))
  expect(relay.askedFor('batch_assign')).toHaveLength(1)
})

test('what the colleague is to know outlives a drawer that closes, and is told once', async () => {
  const batch = await chooseAll()
  keepWords(relay.workbench, batchNote, ' 先订帐篷 ')
  // Opening another drawer ends the choice, but the note is kept apart from it and is still there
  // when choosing starts again.
  navigationOf(relay.workbench).toggleDrawer('results')
  expect(batch.snapshot().isOn).toBe(false)
  batch.start()
  batch.toggleAll()
  batch.choose('mia')
  await batch.handOver()
  expect(relay.askedFor('batch_assign')).toMatchObject([{ note: '先订帐篷' }])
  // The note was sent without its outer spaces and is then dropped, so the next colleague doesn't
  // get it.
  expect(keptNotesOf(relay.workbench).has(batchNote)).toBe(false)
})

test.each([
  ['comes', () => ({})],
  ['gets lost', () => refuse()],
])(
  'what a colleague was told isn’t there for the next, though the drawer was left before the answer %s',
  async (_, answer) => {
    const batch = await chooseAll()
    keepWords(relay.workbench, batchNote, '先订帐篷')
    relay.answers.batch_assign = () => {
      // The drawer changes while the request is on its way, so the answer comes when the choice it
      // belongs to has already ended.
      navigationOf(relay.workbench).toggleDrawer('results')
      return answer()
    }
    await batch.handOver()
    const work = { id: 'w', state: 'running', batch: { id: 'b', total: 2, index: 1 } }
    await change({ id: 'wb-1', revision: 2, assignee: mia, work }, { id: 'wb-2', revision: 2 })
    // When the answer is lost, only the reloaded tasks can tell that the note was delivered, so
    // the wait comes after them.
    await vi.waitFor(() => expect(keptNotesOf(relay.workbench).has(batchNote)).toBe(false))
  },
)

test('a hand-over leaves alone what somebody has chosen since', async () => {
  const batch = await chooseAll()
  const late = heldReply<object>()
  relay.answers.batch_assign = () => late.reply
  const done = batch.handOver()
  // The choice is emptied and wb-3 taken into it while the first hand-over is unanswered. Its
  // answer may end only the choice that it was made for.
  batch.clear()
  await change(...tasks, { id: 'wb-3', revision: 1 })
  batch.toggle(tasksOf(relay.workbench).find('wb-3')!)
  late.give({})
  await done
  expect(batch.snapshot()).toMatchObject({ isOn: true, selected: ['wb-3'] })
})

test('a hand-over ends the choice also when all its tasks have begun before the answer', async () => {
  const batch = await chooseAll()
  relay.answers.batch_assign = async () => {
    // Both tasks leave the choice because they have begun, before the answer arrives. An emptied
    // choice alone would stay on, so the hand-over itself has to end it.
    await change(...tasks.map((task) => ({ ...task, ...running })))
    return {}
  }
  await batch.handOver()
  expect(batch.snapshot().isOn).toBe(false)
})
