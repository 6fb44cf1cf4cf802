/*
 * Drives an open result through its stores, without drawing it, against a relay whose replies are
 * set by each test. A test assigns functions to answers, lets the result read, send or choose, and
 * then compares store snapshots and the requests that askedFor has recorded. Time passes only when
 * clock.advance is called, so what the polling does can be counted exactly. Every test gets a new
 * relay from beforeEach, so replies that one has replaced don't reach the next.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import { heldReply } from '#relay/testRelay.ts'
import { showToast } from '#ui/layers/toast.ts'
import type { DraftAttachment } from '../../files/draftAttachment.ts'
import { peopleOf } from '../../people/People.ts'
import { readResultComment } from '../../records/comment.ts'
import type { Workbench } from '../../Workbench.ts'
import { discussionColleagues, discussionPresenceOf } from './discussionColleagues.ts'
import { OpenResult, openResult, shownResult } from './OpenResult.ts'
import { comment, type Fields, weekly as item, page, refuse, testRelay } from './testRelay.ts'

// Vitest hoists this above the imports, so the modules under test get the fake. Tests that look at
// its calls clear it first, as the one fake serves the whole run.
vi.mock('#ui/layers/toast.ts', () => ({ showToast: vi.fn() }))

/**
 * The state of work repeats the status unless it is given: approval('denied') is denied in both,
 * approval('approved', 'running') was let begin and is still busy.
 */
const approval = (status: string, workState = status) => ({
  colleagueId: 'c1',
  taskId: 't1',
  status,
  canDecide: true,
  workState,
})

let relay: ReturnType<typeof testRelay>
/**
 * This is the relay's own object. Assigning to a property changes the next reply, while assigning
 * to the variable would change nothing for the relay.
 */
let answers: (typeof relay)['answers']
let clock: (typeof relay)['clock']
let askedFor: (typeof relay)['askedFor']

beforeEach(() => {
  relay = testRelay()
  ;({ answers, askedFor, clock } = relay)
})

const open = () => openResult(relay.workbench, item)

/**
 * Comes back when the first read is through, so replies set afterwards apply to later requests
 * only. ids takes a new snapshot on each call.
 */
async function followed() {
  const result = open()
  const stop = result.follow()
  await settled()
  return { result, stop, ids: () => result.discussion.snapshot().comments.map(({ id }) => id) }
}

/**
 * The upload answers with the name, so the fileIds of a comment tell which recordings went with
 * it.
 */
const recording = (id: string) =>
  ({ name: id, kind: 'file', release: vi.fn(), upload: async () => id }) satisfies DraftAttachment

/**
 * Makes p1, marked as self, the only member. Tests in which a comment that turns up has to be
 * taken for one's own call this before sending.
 */
function knowMyself(workbench: Workbench) {
  const me = { kind: 'human', id: 'p1', self: true, name: '林陌', subtitle: '' }
  vi.spyOn(peopleOf(workbench), 'snapshot').mockReturnValue({ members: [me] } as never)
}

test('after the first read only what is new is asked for', async () => {
  // Requests with after get the new comment and the update that ends the work on the old one. The
  // first read has no after and gets a colleague who is running.
  answers.comments = ({ after }) =>
    after
      ? page([comment('b')], { approvalUpdates: { a: [approval('approved', 'done')] } })
      : page([comment('a', { approvals: [approval('approved', 'running')] })], { nextCursor: 'older' })
  const { ids, result, stop } = await followed()
  expect(discussionPresenceOf(result.workbench).snapshot()).toMatchObject({ activeIds: ['c1'] })
  await clock.advance(3000)
  expect(askedFor('comments').at(-1)).toMatchObject({ after: 'w', watch: 'a', sync: '1' })
  // The new comment comes first. The second page was given no nextCursor, yet more stays true, as
  // there are still older comments to read from the first one.
  expect([ids(), result.discussion.snapshot().more]).toEqual([['b', 'a'], true])
  expect(discussionPresenceOf(result.workbench).snapshot()).toMatchObject({ activeIds: [] })
  // Nobody is at work any more.
  await clock.advance(11_000)
  // The first read and the one after 3 seconds. Elsewhere 12 seconds are what it takes to get a
  // read while nobody works, so 11 stay just short of a third.
  expect(askedFor('comments')).toHaveLength(2)
  stop()
  // Whoever stops following also takes back the presence.
  expect(discussionPresenceOf(result.workbench).snapshot().resultId).toBeUndefined()
})

test('so many watched comments are asked about in parts', async () => {
  const rows = Array.from({ length: 250 }, (_, at) => comment(`c${at}`, { approvals: [approval('denied')] }))
  answers.comments = ({ after }) => (after ? page() : page(rows))
  await followed()
  await clock.advance(12_000)
  // Counts the ids in each request. The first read watches nothing and adds no entry, so 250
  // comments leave 100, 100 and 50.
  const watched = askedFor('comments').flatMap(({ watch }) => (watch ? String(watch).split(',').length : []))
  expect(watched).toEqual([100, 100, 50])
})

test('a relay that can’t tell what is new is asked for all pages that were opened', async () => {
  // String(cursor) turns a cursor that isn't there into 'undefined', which makes that the key of
  // the first page.
  const pages: Fields = { undefined: 'a', p2: 'b', p3: 'c' }
  answers.comments = ({ cursor }) => ({
    comments: [comment(String(pages[String(cursor)]))],
    nextCursor: cursor === 'p3' ? 'p4' : cursor ? 'p3' : 'p2',
  })
  answers.versions = () => ({ versions: [{ ...item, revision: 2 }] })
  const { ids, result } = await followed()
  // The comments came without a revision, so the newest version had to be asked for separately.
  expect(shownResult(result.version.snapshot()).revision).toBe(2)
  await result.discussion.readOlder()
  const before = askedFor('comments').length
  await clock.advance(12_000)
  // Pages a and b were open, so the next round makes two requests. The third page is on offer but
  // isn't fetched, as nobody has opened it.
  expect([ids(), askedFor('comments').length - before]).toEqual([['a', 'b'], 2])
})

test('a failed read leaves everything as it is; only a result that is gone empties the page, until it is back', async () => {
  answers.comments = () => page([comment('a')])
  const { ids, result } = await followed()
  result.writing.draft.editDraft('半句话', 3)
  // A 503 says nothing about the result itself, so the comment stays and only the error is set.
  // The 404 below is what empties the list.
  answers.comments = () => refuse(503)
  await result.read()
  expect([ids(), result.discussion.snapshot().error]).toEqual([['a'], '不行'])
  answers.comments = () => refuse(404)
  await result.read()
  expect([ids(), result.discussion.snapshot().isGone]).toEqual([[], true])
  // The comment comes back only if the read after a 404 starts from the beginning: with after set,
  // this reply is empty.
  answers.comments = ({ after }) => page(after ? [] : [comment('a')])
  await result.read()
  expect(result.discussion.snapshot()).toMatchObject({ isGone: false, error: '' })
  expect([ids(), result.writing.draft.snapshot().draft]).toEqual([['a'], '半句话'])
})

test('where the relay has no discussions an open result is followed all the same', async () => {
  answers.capabilities = () => ({})
  answers.versions = () => ({ versions: [{ ...item, revision: 2 }] })
  const { result } = await followed()
  expect(shownResult(result.version.snapshot()).revision).toBe(2)
  // Without discussions no comments are asked for, so the versions have to tell both that there is
  // a newer one and that the result is gone.
  answers.versions = () => refuse(404)
  await result.read()
  expect(result.discussion.snapshot().isGone).toBe(true)
  expect(askedFor('comments')).toEqual([])
})

test('an answer to a colleague tells them, and a try whose answer got lost is the same comment again', async () => {
  const { result } = await followed()
  const { draft } = result.writing
  result.writing.answer({
    id: 'a',
    author: { kind: 'ai', id: 'c1', name: '小满' },
    text: '',
    quotedText: '一',
  })
  draft.editDraft('好', 1)
  // A refusal without a status plays the answer that got lost. The draft has to stay, because
  // nobody can tell whether the comment arrived.
  answers.comment = () => refuse()
  await result.send()
  expect(result.acts.snapshot()).toMatchObject({ problem: { wasPost: true }, isBusy: false })
  expect(draft.snapshot().draft).toBe('好')
  answers.comment = () => ({ comment: comment('mine', { targetId: 'a' }) })
  result.search.toggle()
  await result.send()
  expect(result.search.snapshot().isOpen).toBe(false)
  expect(result.acts.snapshot().problem).toBeUndefined()
  const [first, second] = askedFor('comment')
  // Compares the whole request, requestId included, which is what makes the second try the same
  // comment.
  expect(second).toEqual(first)
  // The quoted words go in front of the draft, with an empty line between, and the colleague who
  // is answered is mentioned without being named in the text.
  expect(second).toMatchObject({ text: '> 一\n\n好', targetId: 'a', mentions: [{ kind: 'ai', id: 'c1' }] })
  expect([draft.snapshot().draft, result.writing.snapshot().reply]).toEqual(['', undefined])
  expect(result.snapshot().mark).toMatchObject({ id: 'mine', scrolls: true })
  draft.editDraft('好', 1)
  await result.send()
  // The same word again after a success is another comment, so it needs an id of its own.
  expect(askedFor('comment')[2]!.requestId).not.toBe(first!.requestId)
  answers.comment = () => refuse()
  draft.editDraft('收到', 2)
  await result.send()
  // Emptying the field gives up the failed try. The same words typed afterwards are a new comment.
  draft.editDraft('', 0)
  draft.editDraft('收到', 2)
  await result.send()
  // Skips the lost try, its repetition and the second '好', which leaves the two with '收到'.
  const [today, tomorrow] = askedFor('comment').slice(3)
  expect(tomorrow!.requestId).not.toBe(today!.requestId)
})

// The field is emptied only if it still holds what was sent. Once somebody has written on, the
// whole text stays, and in both cases the problem goes.
test.each([
  ['好', ''],
  ['好，还有一句', '好，还有一句'],
])('a comment that turns up though its answer got lost is done with: %s', async (text, left) => {
  const { result } = await followed()
  knowMyself(result.workbench)
  const { draft } = result.writing
  draft.editDraft('好', 1)
  answers.comment = () => refuse()
  await result.send()
  draft.editDraft(text, text.length)
  answers.comments = () => page([comment('mine', { text: '好' })])
  await result.read()
  expect([draft.snapshot().draft, result.acts.snapshot().problem]).toEqual([left, undefined])
})

test('a comment that was seen to arrive before its answer got lost is done with', async () => {
  const { result } = await followed()
  knowMyself(result.workbench)
  const { draft } = result.writing
  draft.editDraft('好', 1)
  // The read happens while send still waits for its answer. Afterwards the page is empty again, so
  // a later read can't find the comment: that it was seen in between has to be remembered.
  answers.comment = async () => {
    answers.comments = () => page([comment('mine', { text: '好' })])
    await result.read()
    answers.comments = () => page()
    refuse()
  }
  await result.send()
  expect([draft.snapshot().draft, result.acts.snapshot().problem]).toEqual(['', undefined])
})

test('a comment that was on its way when the app ended is gone from the field once it stands there', async () => {
  answers.comments = () => page([comment('old', { createdAt: 5 })])
  const { result } = await followed()
  knowMyself(result.workbench)
  // A promise that never settles leaves the comment on its way for good, as when the app ends in
  // the middle of sending.
  answers.comment = () => new Promise(() => {})
  result.writing.draft.editDraft('好', 1)
  void result.send()
  await vi.waitFor(() => expect(askedFor('comment')).toHaveLength(1))

  // Built directly, not through openResult, so that it can't be the object that is still sending.
  // What it knows of the draft has to come from what was kept.
  const { writing } = new OpenResult(relay.workbench, item)
  // An empty discussion proves nothing, so the draft stays. The comment at 6, later than the old
  // one at 5, then clears it.
  writing.look([])
  expect(writing.draft.snapshot().draft).toBe('好')
  writing.look([readResultComment(comment('mine', { createdAt: 6, text: '好' }))!])
  expect(writing.draft.snapshot().draft).toBe('')
})

test.each([
  ['its answer got lost', 'approved', {}, false],
  ['somebody was faster', 'approved', { unavailable: true }, false],
  ['it has been taken back', 'awaiting', { unavailable: true }, true],
])('leave to work is told by the discussion when %s', async (_, status, answer, fails) => {
  answers.comments = () => page([comment('a', { approvals: [approval('awaiting')] })])
  const { result } = await followed()
  answers.comments = () => page([], { approvalUpdates: { a: [approval(status)] } })
  // An empty case loses the answer, the others get a reply that says unavailable. Either way the
  // approvalUpdates decide: approved means it is done, whoever did it, and awaiting leaves a
  // problem.
  answers.approve = () => ('unavailable' in answer ? answer : refuse())
  await result.decide(result.discussion.snapshot().comments[0]!.approvals[0]!, true)
  expect(result.acts.snapshot().problem !== undefined).toBe(fails)
})

test('whoever a comment names is told, though the members weren’t known yet', async () => {
  const mia = { kind: 'ai', id: 'mia' } as const
  const member = { ...mia, name: '小舟', subtitle: '' }
  vi.spyOn(relay.workbench.api, 'participants').mockResolvedValue({ participants: [member] })
  const { result } = await followed()
  // The text has only a name. Its kind and id can come from nowhere but the participants.
  result.writing.draft.editDraft('@小舟 看看', 6)
  await result.send()
  expect(askedFor('comment')).toMatchObject([{ mentions: [mia] }])
})

test('two recordings in a row both arrive', async () => {
  const { result } = await followed()
  answers.comment = () => ({})
  // Both start before either has finished, and each still has to go in a comment of its own, in
  // order.
  await Promise.all([result.record(recording('f1')), result.record(recording('f2'))])
  expect(askedFor('comment').map(({ fileIds }) => fileIds)).toEqual([['f1'], ['f2']])
})

test.each([
  ['when the line is back', false],
  ['on a line that is still down', true],
])('a recording that arrived without an answer doesn’t go again with one made %s', async (_, isDown) => {
  const { result } = await followed()
  knowMyself(result.workbench)
  // With the discussion failing as well, there is no way yet to find out that f1 has arrived.
  answers.comment = answers.comments = () => refuse()
  await result.record(recording('f1'))
  if (isDown) await result.record(recording('f2'))
  answers.comment = () => ({})
  answers.comments = () => page([comment('mine', { text: '', attachments: [{ fileId: 'f1' }] })])
  // On the line that was down f2 is waiting already, so a read has to find f1 in the discussion
  // before send takes what is left. In the other case recording f2 has to notice it without that.
  if (isDown) await result.read()
  await (isDown ? result.send() : result.record(recording('f2')))
  expect(askedFor('comment').at(-1)).toMatchObject({ fileIds: ['f2'] })
  expect(result.writing.uploads.snapshot().uploads).toEqual([])
})

test('a file that can’t be sent holds the comment back, and is still there when the result is opened again', async () => {
  const { result, stop } = await followed()
  // Fails on the first call only, so the retry further down gets f1.
  const upload = vi.fn(async () => 'f1').mockRejectedValueOnce(new Error('没网'))
  await result.record({ name: 'a', kind: 'file', release: vi.fn(), upload })
  expect(askedFor('comment')).toEqual([])
  stop()
  // Opening the same result again has to bring back the upload with its error, not an empty field.
  const again = openResult(result.workbench, item)
  const [kept] = again.writing.uploads.snapshot().uploads
  expect(kept).toMatchObject({ error: '没网' })
  again.writing.uploads.retry(kept!.key)
  await settled()
  expect(again.writing.uploads.snapshot().uploads).toMatchObject([{ id: 'f1' }])
})

test('a file that is picked while a comment is on its way goes with the next one', async () => {
  const { result } = await followed()
  // The reply stays open until give is called, which leaves time to pick a file in between.
  const late = heldReply<object>()
  answers.comment = () => late.reply
  result.writing.draft.editDraft('好', 1)
  const sending = result.send()
  await settled()
  void result.add([{ name: 'a', kind: 'file', release: vi.fn(), upload: async () => 'f1' }])
  await settled()
  late.give({})
  await sending
  await settled()
  await result.send()
  // The first request carries the text and no files, the second the file and an empty text.
  expect(askedFor('comment').map(({ fileIds, text }) => [text, fileIds])).toEqual([
    ['好', undefined],
    ['', ['f1']],
  ])
})

test('what was being said when somebody left the result is there when it is opened again', async () => {
  const { result, stop } = await followed()
  stop()
  // Added after stop, so the upload runs and ends while nobody follows the result.
  await result.add([{ name: 'voice', kind: 'file', release: vi.fn(), upload: async () => 'f1' }])
  await settled()
  expect(open().writing.uploads.snapshot().uploads).toMatchObject([{ id: 'f1' }])
})

test.each([
  ['somebody who has left is told', true, [['周报: 不行', 6000]]],
  ['somebody who is still there reads it there alone', false, []],
])('when a comment hasn’t arrived, %s', async (_, leaves, told) => {
  vi.mocked(showToast).mockClear()
  const { result, stop } = await followed()
  // Leaving from inside the reply makes sure that the comment was on its way already. The toast
  // then names the result and stays 6000 ms, and the draft is kept in both cases.
  answers.comment = () => {
    if (leaves) stop()
    return refuse(403)
  }
  result.writing.draft.editDraft('到了吗', 3)
  await result.send()
  expect(vi.mocked(showToast).mock.calls).toEqual(told)
  expect(result.writing.draft.snapshot().draft).toBe('到了吗')
})

test('whoever leaves while what they have said into it is being sent is told when that fails', async () => {
  vi.mocked(showToast).mockClear()
  const { result, stop } = await followed()
  // Here the upload fails, so there is no comment yet, but somebody who has left has to hear of it
  // all the same.
  const upload = async () => {
    stop()
    throw new Error('没网')
  }
  await result.record({ ...recording('voice'), upload })
  expect(showToast).toHaveBeenCalledExactlyOnceWith('周报: 没网', 6000)
})

test('a search leaves the discussion as it is, and leads to a comment far back', async () => {
  // Every page holds one comment and points to the next without an end: c0, then c1, and so on.
  // Only requests with q get the hit.
  answers.comments = ({ cursor = '0', q }) =>
    q ? page([comment('c5')]) : page([comment(`c${cursor}`)], { nextCursor: String(Number(cursor) + 1) })
  const { ids, result } = await followed()
  result.search.search('五'.repeat(600))
  expect(result.search.snapshot().text).toHaveLength(512)
  // The search waits this long after the last change before it asks.
  await clock.advance(180)
  expect(result.search.snapshot().hits?.snapshot().comments).toMatchObject([{ id: 'c5' }])
  expect(ids()).toEqual(['c0'])
  // The filter could hide the comment that is looked for, so locate has to take it off again.
  result.setOnlyAwaiting(true)
  await result.locate({ id: 'c5' })
  expect(result.search.snapshot().hits).toBeUndefined()
  expect(ids()).toHaveLength(6)
  expect(result.snapshot()).toMatchObject({ mark: { id: 'c5', kind: 'hit' }, onlyAwaiting: false })
  await result.locate({ id: 'never' })
  // An id that doesn't exist can't send it through endless pages: it gives up after 12 more, and 6
  // and 12 make 18.
  expect(ids()).toHaveLength(18)
})

test('an older version is shown until somebody wants the newest again', async () => {
  // The revision comes as a string here, so 3 is compared as '3'.
  answers.version = ({ revision }) => (revision === '3' ? refuse(404) : { version: { ...item, revision: 1 } })
  const { result } = await followed()
  const revision = () => shownResult(result.version.snapshot()).revision
  result.version.learn({ ...item, revision: 4 })
  expect([await result.viewResultVersion(1), revision()]).toEqual([true, 1])
  result.version.learn({ ...item, revision: 5 })
  // Revision 5 is known as the newest by now, but learn leaves the viewed one in place.
  expect(revision()).toBe(1)
  // Asked through the result, a failure becomes false and a problem in acts. Through the history
  // it goes into the version store, where the sheet shows it.
  expect([await result.viewResultVersion(3), revision()]).toEqual([false, 1])
  expect(result.acts.snapshot().problem).toEqual({ text: '不行', wasPost: false })
  await result.version.viewFromHistory(3)
  expect(result.version.snapshot().problem).toBe('不行')
  result.version.openHistory()
  expect(result.version.snapshot().problem).toBe('')
  result.version.viewNewest()
  expect(revision()).toBe(5)

  // Somebody has closed the list before the version came.
  result.version.openHistory()
  // Not awaited, so the list closes while the version is being loaded. That raises the turn, and
  // the version that comes is dropped.
  const choosing = result.version.viewFromHistory(1)
  result.version.choosing.clear()
  await choosing
  expect(revision()).toBe(5)
})

test('colleagues count as they were last engaged, and at work only while they are', () => {
  const { discussion } = open()
  // The id doubles as the time, so row 2 is the later one though it is listed last.
  const row = (id: number, more: object) => ({ ...comment(`c${id}`), createdAt: id, mentions: [], ...more })
  const approvals = [
    { ...approval('approved', 'running'), colleagueId: 'b' },
    { ...approval('approved', 'running'), colleagueId: 'waits', waitingForReply: true },
    { ...approval('denied'), colleagueId: 'no' },
  ]
  const comments = [
    row(1, { approvals: [], author: { kind: 'ai', id: 'a' } }),
    row(2, { approvals }),
  ] as unknown as ReturnType<typeof discussion.snapshot>['comments']
  // The later row comes first with b and waits, then a, then z from outside. Whoever was denied is
  // left out, and one who waits for a reply counts as engaged but not as active.
  expect(discussionColleagues(comments, ['z'])).toEqual({
    activeIds: ['b'],
    mentionedIds: ['b', 'waits', 'a', 'z'],
    poll: true,
  })
})
