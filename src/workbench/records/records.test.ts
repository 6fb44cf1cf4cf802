/*
 * Feeds the record readers with damaged or incomplete relay data and checks what is left of it.
 * Several tests mix one shared list of unreadable rows with good ones, and expect that just the
 * good ones come out, with defaults in place of their faulty fields.
 */
import { expect, test } from 'vitest'
import { readActivity } from './activity.ts'
import { readCommentsPage, readFileTicket } from './comment.ts'
import { readResultPage } from './result.ts'
import { readHubGroup, readSpace } from './space.ts'
import { readTask } from './task.ts'

/**
 * No records, no id, an id that is no text, an empty id. The last would do for a space, so this
 * list doesn't suit `readSpace`.
 */
const odd = [null, 7, 'x', [], {}, { id: {} }, { id: '' }]

test('one row that can’t be read costs only itself; tags and blocks that would no longer fit their rows go', () => {
  // The unknown kind becomes "text", the number as title becomes empty, and so does a name that
  // merely repeats `createdBy`.
  const rows = [{ id: 'r1', revision: 2, kind: 'song', createdBy: 'ann', createdName: 'ann', title: 5 }]
  const blocks = [{ length: 1, digest: 'd', end: 'c' }]
  expect(readResultPage({ results: rows, tags: ['t1'], prefix: { digest: 'd', blocks } })).toEqual({
    results: [
      {
        id: 'r1',
        conv: '',
        revision: 2,
        kind: 'text',
        title: '',
        text: '',
        createdBy: 'ann',
        createdName: '',
        createdAt: 0,
        updatedAt: 0,
        workbenchId: '',
      },
    ],
    tags: ['t1'],
    prefix: { digest: 'd', hasMore: false, blocks },
  })
  // Eight rows and eight tags, so the counts agree; the tags go because just one row of the eight
  // can be read. Of the two blocks, the one with length 0 is refused, and the other goes with it.
  const broken = readResultPage({
    results: [...odd, ...rows],
    tags: [...odd.map(() => 't'), 't1'],
    prefix: { digest: 'd', blocks: [{ length: 0 }, ...blocks] },
  })
  expect([broken.results.length, broken.tags, broken.prefix?.blocks]).toEqual([1, undefined, undefined])
})

test('no name turns its letters around, as that of a program would', () => {
  // U+202E shows what follows from right to left, so this name would look like "exe.pdf".
  const row = { id: 'r1', title: '\u202efdp.exe', attachment: { fileId: 'f', name: '\u202efdp.exe' } }
  expect(readResultPage({ results: [row] }).results).toMatchObject([
    { title: 'fdp.exe', attachment: { name: 'fdp.exe' } },
  ])
  expect(readFileTicket({ url: '/f', name: '\u202efdp.exe' }).name).toBe('fdp.exe')
  expect(readHubGroup({ conv: 'g:1', title: '\u202efdp.exe' })?.title).toBe('fdp.exe')
})

test('comments and tasks keep what can be read of them', () => {
  const approval = { colleagueId: 'mia', taskId: 't', status: 'awaiting', canDecide: 1 }
  const { approvalUpdates, comments } = readCommentsPage({
    comments: [
      ...odd,
      { id: 'c1', author: { kind: 'alien', name: 'A' }, mentions: odd, approvals: [approval] },
    ],
    approvalUpdates: { c1: [approval, null], c2: 7 },
  })
  expect(comments).toMatchObject([
    { author: { kind: 'human', id: '', name: 'A' }, mentions: [], approvals: [{ canDecide: false }] },
  ])
  expect([approvalUpdates.get('c1')?.length, approvalUpdates.get('c2')]).toEqual([1, []])

  // `r1` is a filled id, but those of tasks begin with "wb-".
  expect([...odd, { id: 'r1' }].map(readTask)).toEqual(Array(odd.length + 1).fill(undefined))
  // "dancing" is no known state, so the work is dropped while the leg stays.
  const leg = { assignee: { kind: 'ai', id: 'mia' }, work: { id: 'w', state: 'dancing' } }
  // A `createdAt` of 12 isn't above 1000 and therefore counts as unknown, which is 0.
  expect(readTask({ id: 'wb-1', createdAt: 12, assignments: [leg, ...odd] })).toMatchObject({
    createdAt: 0,
    done: false,
    assignments: [{ assignee: leg.assignee, assignmentId: '', done: false }],
  })
})

test('the default space has an empty id; activity may miss everything', () => {
  expect(readSpace({ id: '', name: '默认工作台', runningCount: -1 })).toMatchObject({
    isDefault: true,
    runningCount: 0,
  })
  expect(
    readActivity({ summaries: odd, botActivities: odd, body: { stream: odd, jobs: odd } }),
  ).toMatchObject({
    owner: false,
    workingIds: [],
    summaries: [],
    activeResults: [],
  })
})
