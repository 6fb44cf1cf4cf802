import { afterEach, expect, test, vi } from 'vitest'
import { CloudWorkspaceHosts } from './CloudWorkspaceHosts.ts'

afterEach(() => vi.unstubAllGlobals())

const workspace = (digit: string, more: object = {}) => {
  const workspaceId = `${digit.repeat(8)}-1111-4111-8111-111111111111`
  return { workspaceId, hostDeviceId: `cloud-${workspaceId}`, generation: 1, state: 'ready', ...more }
}

function relay() {
  const replies: ((reply: Response) => void)[] = []
  vi.stubGlobal('fetch', () => new Promise<Response>((resolve) => replies.push(resolve)))
  const ctl = { account: 'ann', username: 'ann', httpAuth: () => ({ base: 'https://r', token: 't' }) }
  const asked = (count: number) => vi.waitFor(() => expect(replies).toHaveLength(count))
  const answer = async (body: object, status = 200) => {
    await vi.waitFor(() => expect(replies).not.toHaveLength(0))
    replies.shift()!(new Response(JSON.stringify(body), { status }))
  }
  return { ctl, replies, answer, asked }
}

test('each living workspace is a row; a failure leaves the rows as they are', async () => {
  const { ctl, answer } = relay()
  const list = new CloudWorkspaceHosts(ctl, () => false)
  const first = list.load()
  await answer({
    workspaces: [
      workspace('a', { name: ' 书房 ' }),
      workspace('b', { state: 'provisioning' }),
      workspace('c', { state: 'deleting' }),
      { ...workspace('d'), hostDeviceId: 'cloud-x' },
      null,
    ],
  })
  await first
  const rows = list.snapshot().rows.map(({ name, online, platform }) => [name, online, platform])
  expect(rows).toEqual([
    ['书房', true, 'cloud'],
    ['云 Nimbra · bbbbbbbb', false, 'cloud'],
  ])
  for (const [body, status] of [
    [{}, 500],
    [{ workspaces: 3 }, 200],
  ] as const) {
    const next = list.load()
    await answer(body, status)
    await next
  }
  expect(list.snapshot().rows).toHaveLength(2)
})

test('what was asked for one account never belongs to the next, which asks at once; hidden nobody asks', async () => {
  const { ctl, replies, answer, asked } = relay()
  let isHidden = true
  const list = new CloudWorkspaceHosts(ctl, () => isHidden)
  await list.load()
  expect(replies).toHaveLength(0)
  isHidden = false
  const annas = list.load()
  await list.load()
  await asked(1)
  ctl.username = 'bob'
  const bobs = list.load()
  await asked(2)
  await answer({ workspaces: [workspace('a')] })
  await annas
  expect(list.snapshot().rows).toEqual([])
  await answer({ workspaces: [workspace('b')] })
  await bobs
  expect(list.snapshot().rows).toHaveLength(1)
})
