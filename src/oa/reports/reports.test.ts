/*
 * Tests the reading and saving behind reports without drawing anything. Small fakes of `ask` stand
 * in for the relay: one pages through lists and notes what it was asked for, while others hold
 * answers back or let them fail. Most of the tests are about order, such as late answers, choices
 * made during a save, or a list that shrinks between two loads.
 */
import { expect, test } from 'vitest'
import type { Answer, Question } from '#relay/http/askRelay.ts'
import { heldReply } from '#relay/testRelay.ts'
import { Listeners } from '#shared/Listeners.ts'
import type { Organisation } from '../Organisation.ts'
import { OpenReport } from './OpenReport.ts'
import { Recipients } from './Recipients.ts'
import { ReportComments } from './ReportComments.ts'
import { loadReportPage } from './ReportDesk.ts'
import { readReport, reportRecipientCandidates } from './report.ts'

/**
 * The number serves as id and as time alike, so `row(1e18)` is a row with an impossible time.
 * `fields` comes last and can replace either.
 */
const row = (id: number, fields: object = {}) => ({ id: `${id}`, createdAt: id, ...fields })

/** An organisation whose relay pages through lists; what it was asked for is noted. */
function office(lists: Record<string, object[]>, more: object = {}) {
  const asked: string[] = []
  const ask = async (_: string, address: string): Promise<Answer> => {
    // The base is there because `URL` refuses a bare path. The last part of the path names the
    // list to answer from.
    const { pathname, searchParams } = new URL(address, 'https://relay.example.org')
    const name = pathname.split('/').at(-1)!
    const [offset, limit] = ['offset', 'limit'].map((key) => Number(searchParams.get(key))) as [
      number,
      number,
    ]
    asked.push(`${offset}+${limit}`)
    // Looked up at each request, so a test can shorten its array between two loads.
    const rows = lists[name]!
    // The extra fields come last, so they can overrule the computed `more`. The broken relay
    // further down relies on that.
    return {
      ok: {
        [name]: rows.slice(offset, offset + limit),
        more: rows.length > offset + limit,
        [`${name}Count`]: rows.length,
        ...more,
      },
    }
  }
  return { ask, path: '/o', asked, signIn: { me: 'me' } as never }
}

const numbered = (count: number) => Array.from({ length: count }, (_, at) => row(at))

test('comments are a window that grows, jumps to the newest, and outlives deletions', async () => {
  const comments = numbered(61)
  const { ask, asked, path } = office({ comments })
  const report = readReport(row(1, { comments: comments.slice(0, 30), commentsCount: 61 }))!
  const window = new ReportComments({ ask, path }, report)
  const shown = () => {
    const { end, more, rows, start } = window.snapshot()
    return [start, end, rows.length, more]
  }
  // The report itself brought 30 of its 61 comments, so the window begins filled, before anything
  // is asked.
  expect(shown()).toEqual([0, 30, 30, true])
  await window.load('latest')
  expect(shown()).toEqual([60, 61, 1, false])
  await window.load('earlier')
  expect(shown()).toEqual([30, 61, 31, false])
  // One row is asked for to learn the count, 61. The newest page of 30 then begins at 60 and holds
  // a single comment. Going earlier moves the start to 30, and the window from there is read in
  // two pages.
  expect(asked).toEqual(['0+1', '60+30', '30+30', '60+30'])
  // Now the window's start, 30, lies beyond the end of the list. The refresh has to fall back to
  // the start and show the 25 that are left.
  comments.length = 25
  await window.load('refresh')
  expect(shown()).toEqual([0, 25, 25, false])
})

test('an older answer about comments leaves the newest in sight', async () => {
  const { ask, asked, path } = office({ comments: numbered(61) })
  const late = heldReply<void>()
  const askLate: typeof ask = async (...question) => {
    const answer = await ask(...question)
    // Holds back just the refresh, which is the load that asks for '0+30'. The jump to the newest
    // goes through at once.
    if (asked.at(-1) === '0+30') await late.reply
    return answer
  }
  const window = new ReportComments({ ask: askLate, path }, readReport(row(1, { commentsCount: 61 }))!)
  const refreshed = window.load('refresh')
  // The refresh must have asked before the jump begins, or there would be no older answer to come
  // late.
  await expect.poll(() => asked).toEqual(['0+30'])
  await window.load('latest')
  late.give()
  await refreshed
  expect(window.snapshot()).toMatchObject({ start: 60, isLoading: false })
})

test('why comments can’t be read stays in sight while they are asked for again', async () => {
  const answers: Answer[] = [{ error: '网络不可用' }, { ok: { comments: [] } }]
  const window = new ReportComments({ ask: async () => answers.shift(), path: '/o' }, readReport(row(1))!)
  await window.load('refresh')
  const again = window.load('refresh')
  // Looked at before the second load is awaited: the old reason is still there although loading
  // has begun again.
  expect(window.snapshot()).toMatchObject({ error: '网络不可用', isLoading: true })
  await again
  expect(window.snapshot().error).toBe('')
})

test('a report shows the newest answer, in whichever order they come', async () => {
  const replies = [heldReply<Answer>(), heldReply<Answer>()] as const
  // Hands out the replies in the order of asking, so the first refresh waits for reply 0 and the
  // second for reply 1.
  const asked = replies.values()
  const organisation = { path: '/o', ask: () => asked.next().value!.reply } as unknown as Organisation
  const report = new OpenReport(readReport(row(1))!, {
    organisation,
    abilities: () => ({ toMeFilter: true, reportDetail: true, commentsPagination: false }),
    reloadList: async () => {},
  })
  const loads = [report.refresh(), report.refresh()]
  // Answered the wrong way round. Title 0 comes last but belongs to the older question, so title 1
  // has to stay.
  for (const at of [1, 0]) replies[at]!.give({ ok: { report: row(1, { title: `${at}` }) } })
  await Promise.all(loads)
  expect(report.snapshot()).toMatchObject({ report: { title: '1' }, isLoading: false })
})

test('a relay that can’t tell which reports are mine is read further, but not for ever', async () => {
  const reports = numbered(200).map((report, at) => ({ ...report, toMe: at === 100 }))
  const old = office({ reports })
  const page = await loadReportPage(old, { kind: '', scope: 'toMe' }, 0)
  // The one match is at 100. Pages of 30 from 0, 30, 60 and 90 make four requests, and the next
  // one would begin at 120. Reading stops there although 80 reports remain.
  expect([page?.rows.length, page?.next, old.asked.length]).toEqual([1, 120, 4])
  const able = office({ reports }, { capabilities: { toMeFilter: true } })
  // The same reports from a relay that says it can filter: one page is enough, so the next begins
  // at 30.
  expect((await loadReportPage(able, { kind: '', scope: 'toMe' }, 0))?.next).toBe(30)
  // A page without rows that still promises more would leave the offset where it is. It has to be
  // an error, not a reason to ask again.
  const broken = office({ reports: [] }, { more: true })
  await expect(loadReportPage(broken, { kind: '', scope: 'all' }, 0)).rejects.toThrow('分页数据异常')
})

test('of several choices made during a save the newest is saved last', async () => {
  const saved: unknown[] = []
  let answer = () => {}
  const ask = async (_method: string, _path: string, question?: Question): Promise<Answer> => {
    saved.push((question!.body as { to: string[] }).to)
    await new Promise<void>((resolve) => {
      answer = resolve
    })
    return { ok: {} }
  }
  const recipients = new Recipients({ ask, path: '/o', ctl: {} as never })
  for (const to of [['a'], ['a', 'b'], ['b']]) recipients.choose(to)
  // Works only because the first choice is sent at once: before that, `answer` is still the empty
  // function. The second choice is replaced by the third while the first is under way, so ['a',
  // 'b'] isn't sent.
  answer()
  await expect.poll(() => saved).toEqual([['a'], ['b']])
  answer()
  await expect.poll(() => recipients.snapshot().isSaving).toBe(false)
})

test('a choice that could not be saved is saved once the line is back', async () => {
  const line = new Listeners()
  const saved: unknown[] = []
  let answer: Answer = { error: '网络不可用' }
  const ask = async (method: string, _path: string, question?: Question): Promise<Answer> => {
    if (method === 'GET') return { ok: { to: [] } }
    saved.push((question!.body as { to: string[] }).to)
    return answer
  }
  const recipients = new Recipients({ ask, path: '/o', ctl: { onLinkRestored: line.add } as never })
  recipients.subscribe(() => {})
  recipients.choose(['a'])
  await expect.poll(() => recipients.snapshot().saveError).toBe('网络不可用')
  answer = { ok: {} }
  line.tell()
  await expect.poll(() => recipients.snapshot().saveError).toBe('')
  // Nothing is left to save by now, so this must not send a third time. The two entries are the
  // failed attempt and its repetition.
  line.tell()
  expect(saved).toEqual([['a'], ['a']])
})

test('a time that no calendar has costs only its own row', () => {
  // 1e18 milliseconds is far beyond what a `Date` can hold, which ends at 8.64e15.
  expect(readReport(row(1e18))).toBeUndefined()
  const report = readReport(row(1, { updatedAt: 1e18, comments: [row(1e18)] }))
  expect(report).toMatchObject({ updatedAt: 1, comments: [{ createdAt: 0 }] })
})

test('a report goes to people other than oneself', () => {
  const member = {
    realName: '',
    jobTitle: '',
    deptName: '',
    role: 'member',
    agent: false,
    deleted: false,
  } as const
  // 'Me' is the reader in spite of the capital letter, '小满' is an agent, and '(已注销)' is turned
  // down although its `deleted` is false. That leaves 'zhou'.
  const members = [
    { ...member, username: 'Me' },
    { ...member, username: 'zhou' },
    { ...member, username: '小满', agent: true },
    { ...member, username: '(已注销)' },
  ]
  expect(reportRecipientCandidates(members, 'me').map(({ username }) => username)).toEqual(['zhou'])
})
