/*
 * Walks the workbench API through whole stories against a sandbox relay: results, tasks, spaces,
 * files, a busy group, and a change of account. Most tests start with group(), which makes a new
 * group and hands back the same workbench as seen by its owner and by a member, so that rights and
 * conflicts between the two can be tried. The steps within a test build on each other, since ids
 * and revisions from one answer go into the next request.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { rosterFor } from '#people/roster/Roster.ts'
import { askRelay } from '#relay/http/askRelay.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../sandbox/server.ts'
import { fetchWorkbenchOverview } from './api/workbenchOverview.ts'
import { workbenchRequest } from './api/workbenchRequest.ts'
import { saverKeyOf } from './records/fields.ts'
import { workbenchFor } from './Workbench.ts'

const lin = { username: 'lin', password: 'sandbox-lin' }

// There is no XMLHttpRequest here.
vi.mock('#files/relay/imUploadTransport.ts', async () => ({
  imUploadTransport: (await import('#im/data/send/files/testFiles.ts')).sendWithFetch,
}))

const phone = testPhone(startSandbox, { speed: 20 })

// An EventTarget takes and sends events but has nothing else of a document, so code run here can
// listen on it and no more.
beforeAll(() => {
  vi.stubGlobal('document', new EventTarget())
})

/** The owner of a group with their AI colleague in it, and Lin, who is a member. */
async function group() {
  // A new owner for each call keeps the groups of the tests apart, while Lin is the same account
  // throughout.
  const account = phone.newAccount()
  const [owner, member] = await Promise.all([phone.signIn(account), phone.signIn(lin)])
  const agents = ['col-mia']
  const made = { title: '徒步', members: ['lin'], agents, groupKind: 'personal' }
  const { ok } = await askRelay(owner, 'POST', '/app/im/groups', { body: made })
  const conv = String(ok?.conv)
  // Set before any work is given out. The tasks test relies on finding an assigned task still
  // running when it looks.
  phone.sandbox.control({ action: 'holdWork', account: account.username, conv, on: true })
  const bench = workbenchFor(owner, conv)
  return { conv, owner, files: bench.files, bench: bench.api, member: workbenchFor(member, conv).api }
}

/**
 * Gives a new id at each call. To repeat a request, reuse the object it was spread into rather
 * than calling this again.
 */
const once = () => ({ requestId: crypto.randomUUID() })
const mia = { kind: 'ai', id: 'col-mia' } as const

test('a result is written, changed, discussed and found again', async () => {
  const { bench, member } = await group()
  const { results } = bench
  // Kept in a constant so that both writes below carry the same requestId and the second yields
  // the id of the first.
  const order = { op: 'create', text: '周六八点出发', title: '计划', workbenchId: '', ...once() } as const
  const { id } = (await results.write(order))!
  // An order whose answer was lost is sent again, and carried out once.
  expect(await results.write(order)).toMatchObject({ id })
  // Names revision 1 as its base. The member's edit goes through and makes revision 2; the owner's
  // then fails with 409, as its base is outdated and its new requestId marks it as an order of its
  // own.
  const edit = { op: 'edit', id, revision: 1, text: '周六九点出发', title: '计划' } as const
  await member.results.write({ ...edit, ...once() })
  await expect(results.write({ ...edit, ...once() })).rejects.toMatchObject({ status: 409 })
  expect(await results.version(id, 1)).toMatchObject({ text: '周六八点出发' })
  // One version per page: the newest comes first, and the cursor says that more follow.
  expect(await results.versions(id, { limit: 1 })).toMatchObject({
    versions: [{ revision: 2, editedName: 'lin' }],
    nextCursor: '1',
  })
  // "九点" stands in the changed text alone, so this finds the result by its current revision.
  expect(await results.list({ q: '九点', withTags: true, verifyCount: 1, workbenchId: '' })).toMatchObject({
    results: [{ id, revision: 2 }],
    tags: [expect.any(String)],
    prefix: { hasMore: false, blocks: [{ length: 1 }] },
  })

  // Mentioning the AI colleague in a member's comment gives rise to an approval, whose taskId the
  // decisions below need.
  const comment = { id, viewedRevision: 2, text: '@小满 列个清单', mentions: [mia], ...once() }
  const { taskId } = (await member.results.postComment(comment))!.approvals[0]!
  // The member who asked may not approve it; the owner may.
  await expect(member.results.decide(id, taskId, true)).rejects.toMatchObject({ status: 403 })
  expect(await results.decide(id, taskId, true)).toEqual({ unavailable: false })
  // Deciding a second time is no error: the answer says that there is nothing left to decide.
  expect(await results.decide(id, taskId, true)).toEqual({ unavailable: true })
  expect(await results.comments(id, { sync: 1 })).toMatchObject({
    comments: [{ text: '@小满 列个清单', approvals: [{ status: 'approved' }] }],
    revision: 2,
  })
})

test('tasks go to colleagues, whose computer tells what they are doing', async () => {
  const { bench, member, owner } = await group()
  const { workbench } = bench
  const create = async (text: string) => (await workbench.write({ op: 'create', text, ...once() }))!
  const { id, revision } = await create('订帐篷')
  // Assigned by the owner, the work runs at once, without an approval. The assignment also raises
  // the revision by one, which the completion further down has to allow for.
  await workbench.write({ op: 'assign', id, revision, assignee: mia, ...once() })
  expect(await workbench.get(id)).toMatchObject({ revision: revision + 1, work: { state: 'running' } })

  await rosterFor(owner).refreshColleagueList()
  // The groupTaskId ties what the colleague is seen doing to the task it was given.
  const item = { kind: 'team', label: '订帐篷', groupTaskId: id }
  expect(await workbench.activity()).toMatchObject({
    workingIds: ['col-mia'],
    summaries: [{ id: 'col-mia', background: true, bgItems: [item] }],
  })
  expect(await workbench.activity('col-mia', '')).toMatchObject({ owner: true, body: { inProgress: true } })

  // The two are created one after the other, as each await ends before the next begins. The batch
  // needs the revision of each task beside its id.
  const tasks = [await create('买票'), await create('带水')].map((task) => ({
    id: task.id,
    revision: task.revision,
  }))
  // The same assignment from a member waits for a decision, and both tasks share one batch.
  await member.workbench.write({ op: 'batch_assign', tasks, assignee: mia, ...once() })
  const { work } = (await workbench.get(tasks[0]!.id))!
  expect(work).toMatchObject({ state: 'awaiting', canDecide: true, batch: { total: 2, awaitingCount: 2 } })
  // Decided through the first task, but with batch set, so the second is denied along with it. The
  // task assigned by the owner keeps running.
  await workbench.decide(tasks[0]!.id, work!.id, false, { batch: true })
  expect(await workbench.list({ state: 'open' })).toMatchObject({
    tasks: [{ work: { state: 'denied' } }, { work: { state: 'denied' } }, { work: { state: 'running' } }],
  })
  // The revision from creation plus one for the assignment; the plain one would be outdated by
  // now.
  await workbench.write({ op: 'complete', id, revision: revision + 1, text: '订好了', ...once() })
  // The closing text turns up as the newest reply to the task.
  expect(await workbench.replies(id)).toMatchObject({ comments: [{ text: '订好了' }, {}] })
  expect(await workbench.list({ state: 'done' })).toMatchObject({ tasks: [{ id }] })
})

test('a group has spaces, an assistant that knows them, and a roster', async () => {
  const { bench, conv } = await group()
  const { workbench } = bench
  const made = await workbench.writeSpace({ op: 'create', name: '露营', icon: 'home' })
  const workbenchId = made.workbench!.id
  await workbench.write({ op: 'create', text: '带灯', workbenchId, ...once() })
  // The default space comes first under an empty id and counts 0, because the one task was written
  // into the new space.
  expect(await workbench.spaces()).toMatchObject([
    { id: '', isDefault: true, openTaskCount: 0 },
    { conv, name: '露营', openTaskCount: 1 },
  ])
  const question = { workbenchId, question: '还差什么？', history: [], locale: 'zh' }
  expect(await workbench.askAssistant(question)).toMatchObject({ snapshot: { openTasks: 1 } })
  await workbench.writeSpace({ op: 'delete', id: workbenchId })
  // Deleting the space takes its task out of the group's list, too; it doesn't move to the default
  // space.
  expect(await workbench.list({})).toMatchObject({ tasks: [] })
  // Seen by the owner, who is therefore the one marked as self.
  expect((await bench.participants()).participants).toMatchObject([
    { kind: 'human', self: true },
    { kind: 'human', username: 'lin', name: '林夏' },
    { kind: 'ai', id: 'col-mia', name: '小满' },
  ])
})

test('a file goes to the relay, hangs on a comment and comes back', async () => {
  const { bench, files } = await group()
  const draft = files.file(new File(['帐篷 2'], '清单.txt', { type: 'text/plain' }))
  const percents: number[] = []
  // The signal is never aborted here; the percentages are gathered to see that the last one is
  // 100.
  const fileId = await draft.upload(new AbortController().signal, (percent) => percents.push(percent))
  expect(percents.at(-1)).toBe(100)
  const { id } = (await bench.results.write({ op: 'create', text: '清单', ...once() }))!
  // An empty text will do when a file comes with it. The file is named by the id from the upload,
  // and a later task can name the same one.
  const about = { id, viewedRevision: 1, text: '', mentions: [], fileIds: [fileId], ...once() }
  const comment = (await bench.results.postComment(about))!
  const { name, url } = await files.comment(id, comment.id, fileId)
  expect([name, await (await fetch(url)).text()]).toEqual(['清单.txt', '帐篷 2'])

  const task = (await bench.workbench.write({ op: 'create', text: '', fileIds: [fileId], ...once() }))!
  // A file that hangs on the task itself rather than on a reply is asked for with the task's id in
  // both places.
  expect(await (await fetch((await files.comment(task.id, task.id, fileId)).url)).text()).toBe('帐篷 2')
})

test('all that the relay tells of a busy group can be read, and news of it arrive', async () => {
  const account = phone.newAccount()
  const order = (action: string, more = {}) =>
    phone.sandbox.control({ action, account: account.username, ...more }) as Record<string, string>
  // The sandbox makes the busy group and tells its conv before the owner signs in.
  const conv = order('busyWorkbench').conv!
  const owner = await phone.signIn(account)
  const { api, news } = workbenchFor(owner, conv)
  // The limit equals the number of results the group holds, so one page has them all. Checking 40
  // gives two blocks, where checking a single result in the first test gave one.
  const page = await api.results.list({ q: '', withTags: true, verifyCount: 40, limit: 40 })
  const kinds = new Set(page.results.map(({ kind }) => kind))
  expect([page.results.length, page.tags?.length, kinds.size, page.prefix?.blocks?.length]).toEqual([
    40, 40, 5, 2,
  ])
  const { participants } = await api.participants()
  expect(participants.map(({ kind }) => kind)).toEqual(['human', 'human', 'human', 'bot', 'ai', 'ai'])
  // Compares makers and roster in both directions: nobody outside the roster has saved a result,
  // and everybody in it has, except col-leo. Sets drop repeats and sorting removes the order,
  // which doesn't matter here.
  const makers = new Set(page.results.map(({ createdBy }) => createdBy))
  expect([...makers].sort()).toEqual(
    [...new Set(participants.filter(({ id }) => id !== 'col-leo').map(saverKeyOf))].sort(),
  )

  const { botActivities, runningResults, workingIds } = await api.workbench.activity()
  expect([botActivities.length, runningResults?.length, workingIds.length]).toEqual([1, 3, 3])
  // With an id, the answer is about that one colleague and brings their stream and tasks; the call
  // without one covers the group.
  const { body, tasks } = await api.workbench.activity('col-mia')
  expect(body?.stream[0]).toMatchObject({ kind: 'context', text: expect.stringContaining('退款') })
  expect(tasks.map(({ status }) => status).sort()).toEqual(['awaiting', 'awaiting', 'awaiting', 'running'])

  // The same request the hub makes. The group is picked by its conv, whatever else the owner may
  // be in.
  const groups = await fetchWorkbenchOverview(workbenchRequest(signedInTo(owner)))
  expect(groups.find((group) => group.conv === conv)).toMatchObject({ resultCount: 40, runningCount: 3 })

  const heard = vi.fn()
  // Listening has to start before the work does, or the news could pass unheard. It arrives in its
  // own time, hence the waiting below.
  const stop = news.on(heard)
  order('work', { op: 'start', on: 'task', conv })
  await vi.waitFor(() => expect(heard).toHaveBeenCalledWith({ records: true, people: false }))
  stop()
})

test('whoever still holds a workbench after signing out reaches nobody with it', async () => {
  const { bench, conv, owner } = await group()
  owner.close()
  // Lin signs in on the controller the owner has just left. A workbench asked for now works as
  // Lin's, who is a member of the group, while the one held from before must reject rather than
  // act under the new account.
  await phone.enter(owner, lin)
  expect(await workbenchFor(owner, conv).api.workbench.spaces()).toHaveLength(1)
  await expect(bench.workbench.spaces()).rejects.toThrow()
})
