/*
 * Checks the parts behind an opened task's discussion and the note written there. The first tests
 * call pure helpers on rows built in memory; from `beforeEach` on, each test gets a new fake relay
 * and an `OpenTask` upon it, sets handlers in `relay.answers`, acts, and then looks at snapshots
 * and at the requests kept by `askedFor`. The row `current` is what the relay hands out as the
 * task. It is shared and never rebuilt between tests, so a change to it lasts until something sets
 * it back.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { setLocale } from '#i18n/locale.ts'
import { showToast } from '#ui/layers/toast.ts'
import type { DraftAttachment } from '../../files/draftAttachment.ts'
import { peopleOf } from '../../people/People.ts'
import { readResultComment } from '../../records/comment.ts'
import { readTask } from '../../records/task.ts'
import { type Fields, refuse, testRelay } from '../../results/detail/testRelay.ts'
import { navigationOf } from '../../screen/Navigation.ts'
import { spacesOf } from '../../spaces/Spaces.ts'
import { tasksOf } from '../Tasks.ts'
import { countSaid, historyBlocks } from './historyBlocks.ts'
import { noteWords, taskNoteMode } from './noteMode.ts'
import { OpenTask } from './OpenTask.ts'
import { searchMatches, searchMatchSnippet } from './searchMatches.ts'
import { nextMatch } from './TaskSearch.ts'

// Vitest hoists this above the imports, so the modules under test get the mock as well, and its
// calls can be checked.
vi.mock('#ui/layers/toast.ts', () => ({ showToast: vi.fn() }))

const mia = { kind: 'ai', id: 'mia' }
const lin = { kind: 'human', id: 'p1', name: '林陌' }
/**
 * The text is the id unless a case gives one, so a row says the task's own words only where a test
 * wants it to.
 */
const reply = (id: string, createdAt: number, more: Fields = {}) => ({
  id,
  createdAt,
  author: lin,
  text: id,
  ...more,
})
/**
 * Rows go through the real reader, as they would when they come from the relay. The `!` holds
 * because each row here is one the reader accepts.
 */
const read = (rows: readonly Fields[]) => rows.map((row) => readResultComment(row)!)
const task = (fields: Fields = {}) => readTask({ id: 'wb-1', text: '订帐篷', ...fields })!

test('what answers an assignment begins a thread; who was given the task stands between', () => {
  // Two ids count as assignments: 'assigned', which the task itself names, and 'again', which
  // repeats the task's words and mentions somebody. 'to mia' mentions her too, but with other
  // words, so it is talk.
  const blocks = historyBlocks(
    task({ assignmentId: 'assigned' }),
    read([
      reply('c', 9, { targetId: 'b' }),
      reply('late', 7, { targetId: 'assigned' }),
      reply('again', 7, { text: '订帐篷', mentions: [mia] }),
      reply('to mia', 6, { text: '@小舟 改到周五', mentions: [mia] }),
      reply('b', 5, { targetId: 'a' }),
      reply('a', 4, { targetId: 'not loaded' }),
      reply('assigned', 3, { mentions: [mia] }),
    ]),
  )
  // Each entry is shown with the parent found for it and the target it still carries. 'late' has
  // lost its target, since that was an assignment; 'a' keeps 'not loaded' but has no parent.
  const shown = blocks.map((block) =>
    block.kind === 'thread'
      ? block.thread.items.map(({ comment, parent }) => [comment.id, parent?.id, comment.targetId])
      : block.reply.id,
  )
  // The order follows the latest time of each block: 9, 7, 7, 6, 3. 'late' and 'again' tie at 7;
  // the thread stands first because threads are listed before assignments and the sort is stable.
  expect(shown).toEqual([
    [
      ['c', 'b', 'b'],
      ['b', 'a', 'a'],
      ['a', undefined, 'not loaded'],
    ],
    [['late', undefined, undefined]],
    'again',
    [['to mia', undefined, undefined]],
    'assigned',
  ])
  // Three entries in the long thread and one each in those of 'late' and 'to mia'; the two
  // assignments add nothing.
  expect(countSaid(blocks)).toBe(5)
})

// In the third case the hit starts at 30 and ends at 33 of 93 characters. The excerpt runs from 30
// − 24 = 6 to 33 + 56 = 89, so both ends are cut and both get an ellipsis.
test.each([
  ['nothing is searched for', '  两行\n  文字 ', '', ['两行 文字', '', '']],
  ['it stands elsewhere', '长'.repeat(91), '短', [`${'长'.repeat(90)}…`, '', '']],
  [
    'it stands in the middle',
    `${'前'.repeat(30)}Box${'后'.repeat(60)}`,
    'box',
    [`…${'前'.repeat(24)}`, 'Box', `${'后'.repeat(56)}…`],
  ],
  ['it stands in front', 'Box 里', 'box', ['', 'Box', ' 里']],
])('the excerpt when %s', (_, text, query, [lead, hit, rest]) =>
  expect(searchMatchSnippet(text, query)).toEqual({ lead, hit, rest }),
)

// Both matches are found by their author 林陌, as neither needs the query in its text. '订好' is
// loaded and found at once but counts once, and '指派' drops out as an assignment.
test('a search finds words and authors, but no assignments, and goes round', () => {
  const loaded = read([reply('订好', 2), reply('指派', 3, { text: '订帐篷', mentions: [mia] })])
  const found = read([reply('订好', 2), reply('旧', 1, { text: '林陌说的' })])
  const matches = searchMatches(task(), '林', loaded, found, ({ name }) => name)
  expect(matches.map(({ id }) => id)).toEqual(['订好', '旧'])
  // With nothing active a step forward takes the first match and a step back the last. Past either
  // end it goes round, and an id that is no longer among the matches is treated like none.
  const steps = [
    [undefined, 1],
    [undefined, -1],
    ['旧', 1],
    ['订好', -1],
    ['gone', 1],
  ] as const
  expect(steps.map(([active, by]) => nextMatch(matches, active, by)?.id)).toEqual([
    '订好',
    '旧',
    '订好',
    '旧',
    '订好',
  ])
})

// The order of the checks matters here: done wins over waiting, and waiting wins over running
// although the work's state says running. Failed work takes no notes, so that task reads like one
// for people.
test.each<[Fields, string]>([
  [{ done: true, work: { id: 'w', state: 'running', waitingForReply: true } }, 'done'],
  [{ assignee: mia, work: { id: 'w', state: 'running', waitingForReply: true } }, 'ai-waiting'],
  [{ assignee: mia, work: { id: 'w', state: 'pending' } }, 'ai-running'],
  [{ assignee: mia, work: { id: 'w', state: 'failed' } }, 'human-open'],
  [{ assignee: { kind: 'bot', id: 'b' } }, 'bot-running'],
])('a note to %j is "%s"', (fields, mode) => expect(taskNoteMode(task(fields))).toBe(mode))

test('the hint names two of those at work', () => {
  // The translator gives English only where a text has it. The hint itself has none, which is why
  // the English case mixes a Chinese sentence with the English way of listing names.
  const hint = (names: string[], isEnglish: boolean) =>
    noteWords('ai-running', names, isEnglish, (chinese, english) => (isEnglish && english) || chinese).hint
  expect([hint(['甲', '乙', '丙'], false), hint(['甲', '乙', '丙'], true), hint([], false)]).toEqual([
    '中途补充要求给 甲、乙 等（实时插话注入）…',
    '中途补充要求给 甲, 乙…（实时插话注入）…',
    '中途补充要求给 AI 同事（实时插话注入）…',
  ])
})

let relay: ReturnType<typeof testRelay>
let open: OpenTask
const current: Fields = { id: 'wb-1', revision: 4, text: '订帐篷', assignee: mia, assignmentId: 'as' }
/**
 * One turn of the timer queue. Promise chains that can go on without another timer or answer have
 * run to their end by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

beforeEach(async () => {
  vi.stubGlobal('window', new EventTarget())
  setLocale('zh')
  relay = testRelay()
  navigationOf(relay.workbench).openTask('wb-1')
  // The handler reads `current` at the time of each request, so a test can change the row and have
  // the next reading show it. The task stands only in the list of open ones.
  relay.answers.undefined = ({ id, state }) =>
    id
      ? { task: current }
      : {
          conv: 'g:1',
          members: [{ username: 'lin' }],
          agents: [],
          tasks: state === 'open' ? [current] : [],
          workingIds: [],
        }
  tasksOf(relay.workbench).subscribe(() => {})
  // `OpenTask` is made only once the store knows the task, so no test starts from an empty list.
  await vi.waitFor(() => expect(tasksOf(relay.workbench).find('wb-1')).toBeDefined())
  open = new OpenTask(relay.workbench, 'wb-1')
})

const rows = () => open.discussion.list.snapshot().rows.map(({ id }) => id)

test('an entry far back is read up to and marked for a while', async () => {
  const pages: Record<string, Fields> = {
    '': { comments: [reply('a', 9)], nextCursor: '2' },
    '2': { comments: [reply('b', 8)], nextCursor: '3' },
    '3': { comments: [reply('c', 7)], nextCursor: '4' },
  }
  // The first page is asked for without a cursor, which the default turns into the key ''.
  relay.answers.replies = ({ cursor = '' }) => pages[String(cursor)]
  await open.read()
  // Only 'a' is loaded at this point. Two more pages have to be read to reach 'c', and reading
  // stops there although that page names a further cursor.
  await open.locate('c')
  expect([rows(), open.snapshot().mark?.id]).toEqual([['a', 'b', 'c'], 'c'])
  await relay.clock.advance(2200)
  expect(open.snapshot().mark).toBeUndefined()
})

test('work that goes on is followed, however slow the relay is, and a failure takes nothing away', async () => {
  const answers: ((value: unknown) => void)[] = []
  // The count marks the task as having work under way; the reload brings it into the store before
  // `follow` looks at it.
  current.activeFollowups = 1
  await tasksOf(relay.workbench).reload()
  await settled()
  const leave = open.follow()
  await vi.waitFor(() => expect(open.discussion.list.snapshot().isLoaded).toBe(true))
  // The answers are held back, and their resolvers collected, so that the length of the list tells
  // how many requests are open at once.
  relay.answers.replies = () => new Promise((resolve) => answers.push(resolve))
  await relay.clock.advance(9000)
  await settled()
  // Nine seconds pass without an answer and still only one request is out: the next reading waits
  // for the last to end.
  expect(answers).toHaveLength(1)
  answers[0]!({ comments: [reply('new', 9)] })
  await vi.waitFor(() => expect(rows()).toEqual(['new']))
  // A refused reading in the background leaves the rows as they were and puts no error on the
  // list.
  relay.answers.replies = () => refuse(503)
  await relay.clock.advance(3000)
  await settled()
  expect([rows(), open.discussion.list.snapshot().error]).toEqual([['new'], ''])
  leave()
  // After `leave` the number of requests must stand still, however much time passes.
  const { length } = relay.askedFor('replies')
  await relay.clock.advance(9000)
  expect(relay.askedFor('replies')).toHaveLength(length)
  current.activeFollowups = 0
})

/**
 * The upload runs only when it is called, not when the file is made, so a test decides when it
 * ends. Both functions are spies, because their calls are counted.
 */
const file = (name: string, upload: () => Promise<string>): DraftAttachment => ({
  name,
  kind: 'file',
  release: vi.fn(),
  upload: vi.fn(upload),
})

test('a note goes out once with all its files, though one failed and an approval was under way', async () => {
  const first = file('a.pdf', async () => 'f1')
  const second = file('b.pdf', async () => 'f2')
  // Only the first try fails; the next falls through to the upload given above and yields 'f2'.
  vi.mocked(second.upload).mockRejectedValueOnce(new Error('断线'))
  const waiting = [first, second]
  Object.assign(relay.workbench.files, { gallery: async () => waiting })
  relay.answers.annotate = () => ({})
  const { note } = open
  await note.files.pick()
  note.draft.editDraft('照这张来', 4)
  note.answer({ id: 'r', author: { ...mia, name: '小舟' } as never, text: '哪张？', quotedText: '哪\n张' })
  // The failed upload stops the note before anything is sent. The words stay in the field and the
  // reason stands at the note.
  expect(await note.send()).toBe(false)
  expect([note.snapshot().problem, note.draft.snapshot().draft]).toEqual(['断线', '照这张来'])

  // The approval hangs until the test lets it go. Meanwhile the second try has to wait, with no
  // request sent and the old problem cleared.
  let approved = (_: unknown) => {}
  relay.answers.approve = () => new Promise((resolve) => (approved = resolve))
  const decision = tasksOf(relay.workbench).decide('wb-1', 'w', true)
  const sent = note.send()
  await settled()
  expect([relay.askedFor('annotate'), note.snapshot().problem]).toEqual([[], ''])
  // The approval raises the revision. The note must read it afterwards: sent with 4, it would rest
  // on a state that is gone. The row keeps 5 from here on.
  current.revision = 5
  approved({})
  expect([await decision, await sent]).toEqual([true, true])
  // Each line of the quoted text gets its own mark, then an empty line and the note follow. The
  // ids stand in the order in which the files were picked.
  expect(relay.askedFor('annotate')).toMatchObject([
    {
      id: 'wb-1',
      revision: 5,
      text: '> 哪\n> 张\n\n照这张来',
      mentions: [mia],
      fileIds: ['f1', 'f2'],
      targetId: 'r',
    },
  ])
  // The file that had arrived at the first try isn't uploaded again; its id is used for the
  // second.
  expect(first.upload).toHaveBeenCalledTimes(1)
  expect([first.release, note.snapshot().reply, note.isUnderWay()]).toEqual([
    expect.toSatisfy((release) => release.mock.calls.length === 1),
    undefined,
    false,
  ])
})

test('a note whose file takes long is sent though somebody has gone to another space', async () => {
  let arrive = (_: string) => {}
  const photo = file('a.jpg', () => new Promise((resolve) => (arrive = resolve)))
  Object.assign(relay.workbench.files, { gallery: async () => [photo] })
  await open.note.files.pick()
  // The send takes the files staged at this moment. It hangs in the upload until `arrive` is
  // called, which must be after the upload has begun and replaced the empty function.
  const sent = open.note.send()
  // From a slow folder, chosen before.
  const late = file('b.pdf', async () => 'f2')
  Object.assign(relay.workbench.files, { gallery: async () => [late] })
  await open.note.files.pick()
  // The lists are empty now, but the task can still be read by its id, so the note can go to it
  // though the store has lost it.
  relay.answers.undefined = ({ id }) => (id ? { task: current } : { tasks: [], workingIds: [] })
  navigationOf(relay.workbench).backToLive()
  spacesOf(relay.workbench).choose('s2')
  await vi.waitFor(() => expect(tasksOf(relay.workbench).find('wb-1')).toBeUndefined())
  arrive('f1')
  expect(await sent).toBe(true)
  expect(relay.askedFor('annotate')).toMatchObject([{ id: 'wb-1', fileIds: ['f1'] }])
  // The file picked during the send was no part of that note, so it must neither be sent nor
  // cleared away with it.
  expect(open.note.files.snapshot().staged.map(({ item }) => item)).toEqual([late])
})

test('files that were chosen for a note are still there when its task is opened again', async () => {
  Object.assign(relay.workbench.files, { gallery: async () => [file('a.jpg', async () => 'f1')] })
  const leave = open.follow()
  await open.note.files.pick()
  leave()
  // Staged files belong to the workbench and the task rather than to one `OpenTask`: a second one
  // for the same id finds them.
  expect(new OpenTask(relay.workbench, 'wb-1').note.files.snapshot().staged).toHaveLength(1)
})

test('whoever has left is told that the file of their note hasn’t arrived', async () => {
  let fail = (_: Error) => {}
  const photo = file('a.jpg', () => new Promise((_, reject) => (fail = reject)))
  Object.assign(relay.workbench.files, { gallery: async () => [photo] })
  const leave = open.follow()
  await open.note.files.pick()
  const sent = open.note.send()
  // Leaving comes before the failure, so there is no field any more in which the problem could be
  // read.
  leave()
  navigationOf(relay.workbench).backToLive()
  await settled()
  fail(new Error('断线'))
  expect(await sent).toBe(false)
  // The toast names the task, since its reader is elsewhere by now. The store's own error stays
  // empty, so the failure isn't told twice.
  expect(showToast).toHaveBeenCalledExactlyOnceWith('订帐篷: 断线', 6000)
  expect(tasksOf(relay.workbench).snapshot().error).toBe('')
})

test('whoever a note names is told, though the members weren’t known yet', async () => {
  const member = { ...mia, kind: 'ai' as const, name: '小舟', subtitle: '' }
  // The people arrive only through this call, after the note was written. The name in the text can
  // therefore be matched no earlier than during the send.
  vi.spyOn(relay.workbench.api, 'participants').mockResolvedValue({ participants: [member] })
  relay.answers.annotate = () => ({})
  open.note.draft.editDraft('@小舟 到了吗', 7)
  expect(await open.note.send()).toBe(true)
  expect(relay.askedFor('annotate')).toMatchObject([{ mentions: [mia] }])
})

test('what a refused note said stays, and waits for whoever comes back', async () => {
  relay.answers.annotate = () => refuse(409)
  open.note.draft.editDraft('再等等', 3)
  expect(await open.note.send()).toBe(false)
  expect(tasksOf(relay.workbench).snapshot().error).toMatch(/刚刚已被更新/)
  const again = new OpenTask(relay.workbench, 'wb-1')
  expect(again.note.draft.snapshot().draft).toBe('再等等')
  // One request is in the log, so the refusal led to no second try. Without a chosen reply the
  // note answers the task's current assignment.
  expect(relay.askedFor('annotate')).toMatchObject([{ targetId: 'as' }])
})

test.each([
  ['arrives all the same', {}, true],
  ['waits where somebody else has the task by now', { assignee: lin }, false],
])('a note to a task about which somebody else has just said something %s', async (_, change, arrives) => {
  const before = { ...current }
  // Taken from the row and not written as 4 and 5, because an earlier test leaves the revision
  // raised.
  const [seen, newest] = [Number(before.revision), Number(before.revision) + 1]
  relay.answers.annotate = ({ revision }) => (revision === newest ? {} : refuse(409))
  open.note.draft.editDraft('到了吗', 3)
  // The relay moves on while the store still holds the old revision, so the first request is bound
  // to be refused.
  Object.assign(current, change, { revision: newest })
  expect(await open.note.send()).toBe(arrives)
  // After the refusal the note is sent again with the newest revision, but only where the task
  // still has the same assignee.
  expect(relay.askedFor('annotate').map(({ revision }) => revision)).toEqual(
    arrives ? [seen, newest] : [seen],
  )
  Object.assign(current, before)
})

test.each([
  ['holds up no completion', 'complete', true],
  ['keeps others from deleting the task unseen', 'delete', false],
] as const)('what somebody else has just said %s', async (_, op, isDone) => {
  const before = { ...current }
  const [seen, newest] = [Number(before.revision), Number(before.revision) + 1]
  relay.answers[op] = ({ revision }) => (revision === newest ? {} : refuse(409))
  Object.assign(current, { revision: newest })
  // The caller passes the outdated revision on purpose. A completion gets through at the newest
  // one, while a deletion stays refused, as it would take away words nobody here has read.
  expect(await tasksOf(relay.workbench).writeTaskOp({ op, id: 'wb-1', revision: seen })).toBe(isDone)
  Object.assign(current, before)
})

test('an entry that can’t be read up to is asked for once', async () => {
  relay.answers.replies = ({ cursor }) => (cursor ? refuse() : { comments: [reply('a', 9)], nextCursor: '2' })
  await open.read()
  await open.locate('c')
  // The first page is asked for without a cursor, so this counts only the tries to get further
  // back. One failure ends the search for 'c' instead of repeating it.
  expect(relay.askedFor('replies').filter(({ cursor }) => cursor)).toHaveLength(1)
})

test('a search that fails says so, and not that there is nothing', async () => {
  relay.answers.replies = () => refuse()
  open.search.search('灯')
  // The search goes out only after a short pause in typing, which the clock has to pass.
  await relay.clock.advance(150)
  expect(open.search.snapshot()).toMatchObject({ hasFailed: true, isSearching: false })
  relay.answers.replies = () => ({ comments: [reply('n', 9)] })
  await open.search.read()
  // `found` holds what the relay gave, as it is: the text 'n' doesn't contain the query. Sifting
  // is left to `searchMatches`.
  expect(open.search.snapshot()).toMatchObject({ hasFailed: false, found: [{ id: 'n' }] })
})

test('a note whose answer was lost goes out once, though somebody else has the task by the next try', async () => {
  relay.answers.annotate = () => refuse()
  open.note.draft.editDraft('到了吗', 3)
  expect(await open.note.send()).toBe(false)
  // The assignment changes between the two tries. A target worked out anew would now be 'another'.
  current.assignmentId = 'another'
  await tasksOf(relay.workbench).reload()
  relay.answers.annotate = () => ({})
  expect(await open.note.send()).toBe(true)
  const [first, second] = relay.askedFor('annotate')
  // Both tries carry the same request id and the same target, so the second can be known as a
  // repetition of the first and not as another note.
  expect(second).toMatchObject({ requestId: first?.requestId, targetId: 'as' })
  current.assignmentId = 'as'
})

test('a note whose answer was lost is gone from the field once it stands in the discussion', async () => {
  relay.answers.participants = () => ({ participants: [{ ...lin, name: 'lin' }] })
  await peopleOf(relay.workbench).retry()
  const leave = open.follow()
  relay.answers.annotate = () => refuse()
  open.note.draft.editDraft('到了吗', 3)
  expect(await open.note.send()).toBe(false)
  relay.answers.annotate = () => ({})
  relay.answers.replies = () => ({ comments: [reply('n', 9, { text: '到了吗' })] })
  await open.read()
  // The row with the same words shows that the note had arrived after all, so both the field and
  // the error are cleared without another send.
  await vi.waitFor(() => expect(open.note.draft.snapshot().draft).toBe(''))
  expect(tasksOf(relay.workbench).snapshot().error).toBe('')
  // The same words once more are another note.
  open.note.draft.editDraft('到了吗', 3)
  expect(await open.note.send()).toBe(true)
  const [first, second, ...more] = relay.askedFor('annotate')
  // The earlier note is settled, so equal words get a new request id. With the old one they could
  // be taken for a repetition and lost.
  expect(second?.requestId).not.toBe(first?.requestId)
  expect(more).toEqual([])
  leave()
})

test.each([
  ['is gone from the field where it has arrived', 9, ''],
  ['stays there where only an older one says the same', 3, '到了吗'],
])('a note that was on its way when the app ended %s', async (_, createdAt, left) => {
  relay.answers.participants = () => ({ participants: [{ ...lin, name: 'lin' }] })
  await peopleOf(relay.workbench).retry()
  // This answer never comes, so the send never settles and must not be awaited.
  relay.answers.annotate = () => new Promise(() => {})
  // The newest entry seen before sending is from 5. That is the mark by which a row with the same
  // words is judged: 9 is later and can be this note, 3 is older and can't.
  open.note.look(read([reply('assigned', 5)]))
  open.note.draft.editDraft('到了吗', 3)
  void open.note.send()
  await vi.waitFor(() => expect(relay.askedFor('annotate')).toHaveLength(1))

  // A new `OpenTask` stands for the next start. It brings the unsettled words back first, and only
  // a look at the discussion decides whether they go.
  const again = new OpenTask(relay.workbench, 'wb-1')
  expect(again.note.draft.snapshot().draft).toBe('到了吗')
  again.note.look(read([reply('n', createdAt, { text: '到了吗' }), reply('assigned', 5)]))
  expect(again.note.draft.snapshot().draft).toBe(left)
})
