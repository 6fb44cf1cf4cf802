/*
 * Checks the logic behind a discussion without drawing anything: the order of threads, quoting,
 * who is told by a text with names in it, and how drafts are kept. The mention tests share
 * `people` and `drafted`, which goes through the same calls as typing an "@" and picking somebody.
 * `recipients` is then asked after the text, the members or the caret have changed.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import type { ResultComment } from '../records/comment.ts'
import { Workbench } from '../Workbench.ts'
import { forgetNotes, keptNotesOf } from './KeptNotes.ts'
import { MentionDraft } from './MentionDraft.ts'
import { withQuote } from './replyTarget.ts'
import { buildDiscussionThreads } from './threads.ts'

/**
 * The text equals the id, and `targetId` is left out altogether unless the comment answers
 * something.
 */
const comment = (id: string, createdAt: number, targetId?: string): ResultComment => ({
  id,
  createdAt,
  author: { kind: 'human', id: 'p1', name: '林陌' },
  text: id,
  mentions: [],
  viewedRevision: 1,
  attachments: [],
  approvals: [],
  ...(targetId && { targetId }),
})

// Threads are written as "id:depth", newest first. In the first case c answers b and b answers a,
// so they get depths 2, 1 and 0; c, written at 5, puts the thread before x of 4. In the circle
// neither comment begins a thread by itself, so the first in the list does: a gets 0 and b 1, and
// b leads as the newer one.
test.each<[string, ResultComment[], string[]]>([
  [
    'the newest answer leads its thread, and the thread with it the others',
    [comment('c', 5, 'b'), comment('x', 4), comment('b', 3, 'a'), comment('a', 1)],
    ['c:2 b:1 a:0', 'x:0'],
  ],
  ['what is answered may not be loaded', [comment('b', 3, 'old'), comment('x', 2)], ['b:0', 'x:0']],
  ['an answer written in the same moment comes first', [comment('a', 1), comment('b', 1, 'a')], ['b:1 a:0']],
  ['two that answer each other are shown once', [comment('a', 1, 'b'), comment('b', 2, 'a')], ['b:1 a:0']],
  ['threads of one moment keep their order', [comment('a', 1), comment('b', 1)], ['a:0', 'b:0']],
])('%s', (_, comments, threads) => {
  const drawn = buildDiscussionThreads(comments).map(({ items }) =>
    items.map((item) => `${item.comment.id}:${item.depth}`).join(' '),
  )
  expect(drawn).toEqual(threads)
})

// The draft is trimmed before it is joined, so one of blanks leaves the quote alone, without empty
// lines behind it.
test.each([
  ['  好的 ', undefined, '好的'],
  ['  好的 ', '一\n二', '> 一\n> 二\n\n好的'],
  [' ', '一\n二', '> 一\n> 二'],
])('%j with the quote %j is sent as %j', (draft, quotedText, text) =>
  expect(withQuote(draft, quotedText === undefined ? undefined : { quotedText })).toBe(text),
)

const mia = { kind: 'ai', id: 'c1', name: '小满', subtitle: '' } as const
/**
 * Two of them bear the same name and differ by username: typed, that name tells neither.
 */
const people = [
  mia,
  { kind: 'human', id: 'p1', name: '王伟', username: 'wang', subtitle: '' },
  { kind: 'human', id: 'p2', name: '王伟', username: 'wang2', subtitle: '' },
] as const

function drafted(name = '小满', person: { kind: 'ai' | 'human'; id: string } = mia) {
  const draft = new MentionDraft(() => people)
  draft.editDraft('看@', 2)
  expect(draft.snapshot().mention).toBeDefined()
  expect(draft.pick(name, person)).toBe(4 + name.length)
  return draft
}

// The pick stands at 2 to 5. One character typed in front moves it to 3 to 6, one behind the space
// leaves it, and one inside the name drops it. A record alone isn't enough: the text must still
// show the name there.
test.each<[string, string, number, boolean]>([
  ['before it', '先看 @小满 ', 1, true],
  ['after it', '看 @小满 的', 7, true],
  ['inside the name', '看 @小x满 ', 5, false],
  ['behind the name, so that it becomes another', '看 @小满x ', 6, false],
])('whoever was picked is told after typing %s', (_, text, caret, isTold) => {
  const draft = drafted()
  draft.editDraft(text, caret)
  expect(draft.recipients()).toMatchObject(isTold ? [{ kind: 'ai', id: 'c1' }] : [])
})

test('whoever was picked is told unless they are known to have left the group since', () => {
  const leo = { kind: 'ai', id: 'c2' } as const
  const picked = drafted('Leo', leo)
  expect(picked.recipients()).toEqual([])
  // An empty member list means that nothing is known about who is here, so the pick is kept.
  expect(new MentionDraft(() => [], picked.snapshot()).recipients()).toEqual([leo])
})

test('two people of one name can both be told', () => {
  // The record made by the pick decides between the two, by its place in the text.
  const draft = drafted('王伟', people[2])
  expect(draft.recipients()).toMatchObject([{ id: 'p2' }])
})

test.each([
  ['@小满 改到周五', ['c1']],
  ['@小满改到周五，@小满', ['c1']],
  ['@小满x 改到周五', []],
  ['@王伟 改到周五', []],
  ['@Wang2 改到周五', ['p2']],
])('a name that is typed tells its only bearer: %s', (text, told) => {
  const draft = new MentionDraft(() => people)
  draft.editDraft(text, text.length)
  expect(draft.recipients().map(({ id }) => id)).toEqual(told)
})

test('the picker closes when the caret leaves the name', () => {
  const draft = new MentionDraft(() => people)
  draft.editDraft('@小', 2)
  expect(draft.snapshot()).toMatchObject({ mentionQuery: '小' })
  // At 2, right behind what is typed, the caret still belongs to the name; at 0 it doesn't.
  draft.select(2, 2)
  expect(draft.snapshot().mention).toBeDefined()
  draft.select(0, 0)
  expect(draft.snapshot().mention).toBeUndefined()
  expect(draft.pick('小满', mia)).toBeUndefined()
})

test('what is being written outlives the page, but not its account', () => {
  const keyValue = memoryKeyValue()
  // Each call builds a new workbench, so what comes back has to come out of the shared `keyValue`.
  const notes = (me: string) =>
    keptNotesOf(new Workbench({ me } as never, 'g:1', { keyValue } as Workbench['surroundings']))
  const { mentions } = drafted().snapshot()
  const target = { ...comment('a', 1), quotedText: '一' }
  const { author, id, text } = target
  notes('lin').keep('r1', { draft: '看 @小满 ', mentions, target })
  // Kept are just the kind and id of who was picked, without name and subtitle, and of the target
  // what a reply needs, without its time.
  expect(notes('lin').get('r1')).toEqual({
    draft: '看 @小满 ',
    mentions: [{ person: { kind: 'ai', id: 'c1' }, text: '小满', start: 2, end: 5 }],
    target: { author, id, text, quotedText: '一' },
  })
  expect(notes('chen').get('r1')).toBeUndefined()
  forgetNotes({ username: 'lin' }, keyValue)
  expect(notes('lin').get('r1')).toBeUndefined()
})
