/*
 * Runs one sandbox and checks with four phones who sees a post, who is told of it and which
 * requests are refused. The steps build on each other: the first post made is the one that is
 * liked, commented on and, at the end, not deleted.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../server.ts'
import { TestPhone } from '../../testPhone.ts'

let sandbox: Sandbox

beforeAll(async () => {
  sandbox = await startSandbox({ speed: 200 })
})

afterAll(() => sandbox.close())

const nobody = { users: [], groups: [], orgs: [] }
const signIn = (username: string) => TestPhone.connect(sandbox, { username, password: `sandbox-${username}` })

test('a post is seen by whom its author chose, liked, commented and told of', async () => {
  const [demo, lin, emma, ming] = await Promise.all(['demo', 'lin', 'emma', 'ming'].map(signIn))
  const post = async (visibility: string, audience: object = nobody) => {
    const body = { text: visibility, images: [], visibility, audience }
    return (await demo!.ask('POST', '/app/im/moments', body)).body.moment.id as string
  }
  const colleagues = { ...nobody, groups: ['colleagues'] }
  // Made one after another, so that ids keeps the order of the columns below.
  const ids = [
    await post('friends'),
    await post('private'),
    await post('include', colleagues),
    await post('exclude', colleagues),
  ]
  const seenBy = async (phone: typeof demo) => {
    const { moments } = (await phone!.ask('GET', '/app/im/moments?author=demo&limit=20')).body
    return ids.map((id) => moments.some((row: { id: string }) => row.id === id))
  }
  // Rows are demo, lin, emma and ming; columns are the four posts. lin counts as a friend and emma
  // as a colleague, so 'exclude' lets in the one and 'include' the other. ming is neither and sees
  // nothing.
  expect(await Promise.all([demo, lin, emma, ming].map(seenBy))).toEqual([
    [true, true, true, true],
    [true, false, false, true],
    [true, false, true, false],
    [false, false, false, false],
  ])

  const [id] = ids
  expect((await lin!.ask('POST', '/app/im/moments/like', { id, on: true })).body.likeCount).toBe(1)
  const comment = { id, text: '好看', replyTo: 'demo' }
  expect((await lin!.ask('POST', '/app/im/moments/comment', comment)).body.commentCount).toBe(1)
  expect(demo!.frames).toContainEqual({ t: 'im', event: 'moments', op: 'comment', id })
  // demo is both the author and the one answered, yet gets one notice for the comment; with the
  // like that makes 2.
  expect((await demo!.ask('GET', '/app/im/moments/badge')).body).toMatchObject({ notices: 2 })
  const { items } = (await demo!.ask('GET', '/app/im/moments/notices?limit=50')).body
  expect(items.map((row: { kind: string }) => row.kind)).toEqual(['comment', 'like'])
  await demo!.ask('POST', '/app/im/moments/notices/seen')
  expect((await demo!.ask('GET', '/app/im/moments/badge')).body).toMatchObject({ notices: 0 })

  expect(sandbox.faults()).toEqual([])
  const wrong = { text: 'x', images: [], visibility: 'include', audience: nobody }
  expect(await demo!.ask('POST', '/app/im/moments', wrong)).toMatchObject({ status: 400 })
  // lin sees this post, so the answer is 400 for not owning it and not 404.
  expect(await lin!.ask('POST', '/app/im/moments/delete', { id })).toMatchObject({ status: 400 })
  // Both refusals are ShapeErrors, and those count as faults.
  expect(sandbox.faults()).toHaveLength(2)
})
