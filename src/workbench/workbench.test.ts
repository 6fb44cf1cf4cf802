import { afterEach, describe, expect, it, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import type { ImEvent } from '#relay/socket/frames.ts'
import type { RelayStatus } from '#relay/socket/RelayConnection.ts'
import { Listeners } from '#shared/Listeners.ts'
import { backgroundItemsOf, liveActivity } from './api/liveActivity.ts'
import { resultsApi } from './api/resultsApi.ts'
import { WorkbenchNews } from './api/WorkbenchNews.ts'
import { workbenchApi } from './api/workbenchApi.ts'
import { workbenchRequest } from './api/workbenchRequest.ts'
import { FileClient } from './files/FileClient.ts'
import { groupRosterLoader, type RosterSources } from './people/groupRosterLoader.ts'
import type { FileTicket } from './records/comment.ts'

afterEach(() => vi.unstubAllGlobals())

describe('what the relay is asked', () => {
  const asked = vi.fn(async (..._: unknown[]) => ({}))
  const results = resultsApi(asked, { conv: 'g:1' })
  const workbench = workbenchApi(asked, 'g:1')
  const tasks = '/app/im/workbench-tasks'
  const comment = { id: 'r1', text: 'ok', viewedRevision: 1, mentions: [], requestId: 'q' }
  const create = { op: 'create', text: 'x', requestId: 'q' } as const

  it.each<[string, () => unknown, unknown[]]>([
    [
      'a list with empty filters',
      () => results.list({ q: '', withTags: true, workbenchId: '', cursor: undefined }),
      ['GET', '/app/im/results?q=&withTags=true&workbenchId=&conv=g%3A1'],
    ],
    [
      'a file of a result',
      () => results.commentFile('r1', 'r1', 'f1'),
      ['GET', '/app/im/results?view=commentFile&id=r1&commentId=r1&fileId=f1&conv=g%3A1'],
    ],
    [
      'the picture of a task',
      () => results.commentFile('wb-1', 'wb-1', 'f1'),
      ['GET', `${tasks}?view=image&id=wb-1&fileId=f1&conv=g%3A1`],
    ],
    [
      'a file of a reply to a task',
      () => results.commentFile('wb-1', 'c1', 'f1'),
      ['GET', `${tasks}?view=commentFile&id=wb-1&commentId=c1&fileId=f1&conv=g%3A1`],
    ],
    [
      'a refusal',
      () => results.decide('r1', 't1', false),
      ['POST', '/app/im/result-work', { conv: 'g:1', id: 'r1', taskId: 't1', op: 'deny' }],
    ],
    [
      'leave for a whole batch',
      () => workbench.decide('wb-1', 't1', true, { batch: true }),
      [
        'POST',
        '/app/im/result-work',
        { conv: 'g:1', id: 'wb-1', taskId: 't1', op: 'approve', scope: 'batch' },
      ],
    ],
    [
      'a comment',
      () => results.postComment({ ...comment, conv: 'g:2' } as typeof comment),
      ['POST', '/app/im/results', { ...comment, conv: 'g:1', op: 'comment' }],
    ],
    ...(
      [
        [{ fileIds: ['f'], expectedDeliverable: 'result' }, 'createWithImagesAndDeliverable'],
        [{ fileIds: [], expectedDeliverable: 'result' }, 'createWithDeliverable'],
        [{ fileIds: ['f'] }, 'createWithImages'],
        [{}, 'create'],
      ] as const
    ).map(([fields, op]): [string, () => unknown, unknown[]] => [
      `a new task as "${op}"`,
      () => workbench.write({ ...create, ...fields }),
      ['POST', tasks, { ...create, ...fields, conv: 'g:1', op }],
    ]),
  ])('is right for %s', async (_, ask, request) => {
    await ask()
    expect(asked).toHaveBeenLastCalledWith(...request)
  })

  it('fails with the relay’s own words and status', async () => {
    const ask = vi.fn(async (): Promise<Answer | undefined> => ({ error: '没有权限', status: 403 }))
    const request = workbenchRequest({ ask })
    await expect(request('GET', '/app/im/workbenches')).rejects.toMatchObject({
      message: '没有权限',
      status: 403,
    })
    ask.mockResolvedValue(undefined)
    await expect(request('POST', '/app/im/workbench-assistant')).rejects.toThrow('请先登录')
    expect(ask.mock.calls).toMatchObject([
      [{}, {}, { timeoutMs: 20_000 }],
      [{}, {}, { timeoutMs: 105_000 }],
    ])
  })
})

describe('what colleagues do', () => {
  const running = Array.from({ length: 13 }, (_, at) => ({ label: `p${at}`, status: 'running' }))

  it('is told with their background work, a dozen things at most', () => {
    const items = backgroundItemsOf({
      jobs: [
        { label: 'x'.repeat(130), status: 'queued', kind: 'command', groupTaskId: 't' },
        { label: 'team', status: 'running', members: [{ done: true }, {}] },
        { label: 'over', status: 'done' },
        null,
      ],
      children: [
        { label: 'gone', status: 'done' },
        { label: 'child', status: 'running' },
      ],
      processes: running,
    })
    expect(items).toHaveLength(12)
    expect(items.slice(0, 4)).toEqual([
      {
        id: `job:${'x'.repeat(60)}`,
        kind: 'command',
        label: 'x'.repeat(120),
        status: 'queued',
        groupTaskId: 't',
      },
      { id: 'job:team', kind: 'team', label: 'team', status: 'running', doneCount: 1, totalCount: 2 },
      { id: 'subagent:1:child', kind: 'subagent', label: 'child', status: 'running' },
      { id: 'process:p0', kind: 'process', label: 'p0', status: 'running' },
    ])
  })

  it('comes from their computers where those answer', async () => {
    const summaries = ['a', 'b', 'gone', 'late'].map((id) => ({ id, background: true }))
    const told = { running: 1, binding: { sessionId: 's', accountId: 'u', hostId: 'pc' }, summaries }
    const ask = vi.fn(
      async ({ id }: { id: string }): Promise<unknown> =>
        id === 'a' ? { version: 1, processes: running.slice(0, 1) } : undefined,
    )
    const activity = liveActivity({
      account: () => 'me',
      activity: async () => told,
      colleagueOf: (id) => (id === 'gone' ? undefined : { hostId: 'pc', sessionId: `s-${id}` }),
      ask,
    })
    expect(await activity()).toEqual({
      running: 1,
      summaries: [
        { ...summaries[0], bgItems: [{ id: 'process:p0', kind: 'process', label: 'p0', status: 'running' }] },
        ...summaries.slice(1),
      ],
    })
    expect(ask.mock.calls.map(([{ id }]) => id)).toEqual(['a', 'b'])
    expect(await activity('a')).toMatchObject({ running: 1, body: { version: 1 } })
    expect(await activity('b')).toEqual({ running: 1, summaries })
  })
})

describe('who takes part', () => {
  const group = {
    conv: 'g:1',
    orgId: 'o1',
    members: [{ username: 'Ann' }, { username: 'bob' }, { username: 'helper' }],
    agents: [{ colleagueId: 'c1', name: '小栗', title: '设计', avatar: '🌰' }],
  }
  const sources = (): RosterSources => ({
    participants: vi.fn(async () => ({
      participants: [
        { kind: 'human', id: 'p1', name: 'Ann' },
        { kind: 'ai', id: 'c1', name: 'c1' },
        { kind: 'ai', id: 'c2', name: 'gone' },
        { kind: 'bot', id: 'p3', name: 'helper' },
        { kind: 'human', id: 'p4', name: 'left' },
        { kind: 'human', id: 'bob', name: 'bob' },
        null,
      ],
    })),
    group: async () => ({ ok: group }),
    remarks: async () => ({ ok: { remarks: [{ username: 'ann', remark: '安安' }, null] } }),
    nicknames: async () => Promise.reject(new Error('no network')),
    orgs: async () => ({ ok: { orgs: [{ id: 'o1', name: 'Org' }] } }),
    org: async () => ({
      ok: { members: [{ username: 'ann', realName: '安妮', deptName: '产品', jobTitle: '经理' }] },
    }),
  })

  it('has the names by which the user knows everybody, and nobody who has left', async () => {
    expect((await groupRosterLoader('ann', 'g:1', sources())()).participants).toEqual([
      {
        kind: 'human',
        id: 'p1',
        name: '安安',
        username: 'Ann',
        realName: '安妮',
        self: true,
        aliases: ['安安', '安妮'],
        subtitle: '产品 · 经理',
      },
      { kind: 'ai', id: 'c1', name: '小栗', avatar: '🌰', subtitle: '设计' },
      { kind: 'bot', id: 'p3', name: 'helper', username: 'helper', self: false, aliases: [''], subtitle: '' },
    ])
  })

  it('tells AI colleagues of one name by those for whom they work', async () => {
    const agents = ['Ann', 'bob'].map((owner, at) => ({ colleagueId: `c${at + 1}`, name: '小栗', owner }))
    const from = { ...sources(), group: async () => ({ ok: { ...group, agents } }) }
    const { participants } = await groupRosterLoader('ann', 'g:1', from)()
    const colleagues = participants.filter(({ kind }) => kind === 'ai')
    expect(colleagues.map(({ subtitle }) => subtitle)).toEqual(['安安', 'bob'])
  })

  it('is read once for all who ask within a few seconds, and not kept when it failed', async () => {
    const clock = new ManualClock()
    const from = sources()
    const load = groupRosterLoader('ann', 'g:1', from, clock)
    expect(await load()).toBe(await load())
    await load(true)
    await clock.advance(4999)
    await load()
    expect(from.participants).toHaveBeenCalledTimes(2)
    await clock.advance(1)
    from.group = async () => ({ error: '连不上' })
    await expect(load()).rejects.toThrow('连不上')
    from.group = async () => ({ ok: { ...group, conv: 'g:2' } })
    await expect(load()).rejects.toThrow('Group roster unavailable')
    from.group = async () => ({ ok: group })
    expect((await load()).participants).toHaveLength(3)
  })
})

it('a file is fetched only from its own address', async () => {
  const commentFile = vi.fn(
    async (): Promise<FileTicket> => ({ url: '/app/im/file/f%2F1?ticket=1', name: 'a.txt' }),
  )
  const ctl = { account: '', username: 'ann', httpAuth: () => ({ base: 'https://relay.test', token: 't' }) }
  const files = new FileClient({ ctl, isCurrent: () => true }, { commentFile }, new ManualClock())
  expect(await files.comment('r', 'c', 'f/1')).toEqual({
    name: 'a.txt',
    url: 'https://relay.test/app/im/file/f%2F1?ticket=1',
  })
  for (const url of ['https://elsewhere.test/f', '/app/im/file/f2?ticket=1', '/app/im/file/f%2F1', '']) {
    commentFile.mockResolvedValue({ url, name: 'a.txt' })
    await expect(files.comment('r', 'c', 'f/1')).rejects.toThrow('打开失败')
  }
})

describe('news of a group', () => {
  function follow() {
    const clock = new ManualClock()
    const [im, status, seen] = [new Listeners<[ImEvent]>(), new Listeners<[RelayStatus]>(), new Listeners()]
    const page = { isHidden: false }
    const source = { onIm: im.add, onImStatus: status.add }
    const surroundings = { clock, isHidden: () => page.isHidden, onSeen: seen.add }
    const news = new WorkbenchNews('g:1', source, surroundings)
    const heard: string[] = []
    const stop = news.on(({ people, records }) =>
      heard.push([records && 'records', people && 'people'].filter(Boolean).join('+') || 'work'),
    )
    return { clock, heard, im, news, page, status, stop }
  }

  it.each([
    ['agent-status', 'g:1', 'work'],
    ['agent-status', 'g:2', ''],
    ['bot-runtime', undefined, 'work'],
    ['result-notification', 'g:1', 'records'],
    ['workbench-tasks', 'g:1', 'records'],
    ['workbenches', 'g:2', ''],
    ['nickname', undefined, 'people'],
    // Somebody may have been put out of it.
    ['conv', 'g:1', 'records+people'],
    ['group-agents', 'g:1', 'people'],
    ['group-agents', 'g:2', ''],
    ['message', 'g:1', ''],
  ])('"%s" of %s means %j', async (event, conv, meaning) => {
    const { clock, heard, im } = follow()
    im.tell({ event, conv })
    await clock.advance(350)
    expect(heard.join()).toBe(meaning)
  })

  it('is told once for a burst, again for lists that lag, every few seconds while it is seen, and after an outage', async () => {
    const { clock, heard, im, page, status, stop } = follow()
    im.tell({ event: 'workbenches', conv: 'g:1' })
    await clock.advance(349)
    im.tell({ event: 'friend' })
    expect(heard).toEqual([])
    await clock.advance(1)
    expect(heard.splice(0)).toEqual(['records+people'])
    await clock.advance(5000)
    expect(heard.splice(0)).toEqual(['records+people', 'work'])
    page.isHidden = true
    await clock.advance(20_000)
    expect(heard.splice(0)).toEqual(['records+people'])
    status.tell('online')
    await clock.advance(350)
    expect(heard).toEqual([])
    status.tell('offline')
    status.tell('online')
    await clock.advance(350)
    expect(heard.splice(0)).toEqual(['records+people'])
    stop()
    im.tell({ event: 'friend' })
    page.isHidden = false
    await clock.advance(20_000)
    expect(heard).toEqual([])
  })
})
