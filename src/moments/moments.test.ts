import { beforeEach, expect, test, vi } from 'vitest'
import { signInTo } from '#im/data/testSignIn.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { systemClock } from '#platform/clock.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { testPhone } from '#relay/testPhone.ts'
import { heldReply } from '#relay/testRelay.ts'
import { startSandbox } from '../../sandbox/server.ts'
import { Moments } from './Moments.ts'
import { MomentsNews } from './MomentsNews.ts'
import type { PostActs } from './posts/PostActs.ts'
import { CoverPreviews } from './profile/CoverPreviews.ts'
import { PostQueue } from './queue/PostQueue.ts'
import { phoneWithPosts } from './queue/testKeptPosts.ts'
import { uploadMomentPick } from './queue/uploadMomentPick.ts'
import { emptyAudience } from './records/audience.ts'
import type { Moment } from './records/moment.ts'

vi.stubGlobal('window', new EventTarget())

/** Requests whose answer is lost, or which are refused, by the end of their address. */
let lost: { paths: string[]; status?: number | undefined } | undefined
let refused: string | undefined
let refusal = 500
const wholeFetch = fetch
vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
  const path = String(request[0]).split('?')[0]!
  if (refused && path.endsWith(refused)) return Response.json({ error: '不行' }, { status: refusal })
  const reply = await wholeFetch(...request)
  if (lost?.paths.some((end) => path.endsWith(end))) {
    if (lost.status) return new Response('', { status: lost.status })
    throw new TypeError('Failed to fetch')
  }
  return reply
})

const phones = testPhone(startSandbox)
let said: string[]

/** Nothing is tried again by the clock alone. */
const patient = { ...systemClock, after: () => () => {} }

/** Somebody of the cast with everybody's posts on screen. */
async function open(username = 'demo') {
  const it = await signInTo(phones, { username, password: `sandbox-${username}` })
  const kept = phoneWithPosts().start()
  const queue = new PostQueue({ clock: patient, randomId: () => 'a', upload: uploadMomentPick, kept })
  const moments = new Moments(it.messaging, queue, (text) => said.push(text))
  const feed = moments.feedOf()
  const stop = feed.subscribe(() => {})
  await vi.waitFor(() => expect(feed.snapshot().isLoaded).toBe(true))
  const find = (id: string) => feed.snapshot().posts.find((post) => post.id === id)
  const end = () => {
    stop()
    it.close()
  }
  return { moments, feed, find, end, phone: it.phone, hide: it.hide, messaging: it.messaging }
}

let page: Awaited<ReturnType<typeof open>>
let id: string
const order = (action: string, more: object) => phones.sandbox.control({ action, ...more })
const newPost = (text: string, from = 'lin') => (order('moment', { from, text }) as { id: string }).id

beforeEach(async () => {
  said = []
  lost = refused = undefined
  refusal = 500
  id = newPost('早安')
  page = await open()
  return () => page.end()
})

const post = () => page.find(id)!
const texts = ({ comments }: Moment) => comments.map(({ author, text }) => `${author}: ${text}`)

test('what others do shows by itself, and posts that are gone go', async () => {
  order('likeMoment', { from: 'yuan', id })
  await vi.waitFor(() => expect(post().likes).toEqual(['yuan']))
  const later = newPost('晚安')
  await vi.waitFor(() => expect(page.feed.snapshot().posts[0]).toMatchObject({ id: later, text: '晚安' }))
  const lin = await open('lin')
  await lin.moments.acts.remove(lin.find(id)!)
  await vi.waitFor(() => expect(post()).toBeUndefined())
  await lin.moments.acts.setVisibility(lin.find(later)!, 'private', { users: [], groups: [], orgs: [] })
  await vi.waitFor(() => expect(page.find(later)).toBeUndefined())
  lin.end()
})

test('posts of somebody who is blocked go, and are back once they aren’t', async () => {
  const contacts = contactsFor(page.messaging.signIn.ctl)
  const latest = page.moments.latestOf('lin')
  const stop = latest.subscribe(() => {})
  await vi.waitFor(() => expect(latest.snapshot().latest?.moment?.id).toBe(id))
  await contacts.block('lin')
  await vi.waitFor(() => expect([post(), latest.snapshot().latest?.moment]).toEqual([undefined, undefined]))
  await contacts.unblock('lin')
  await vi.waitFor(() => expect([post()?.id, latest.snapshot().latest?.moment?.id]).toEqual([id, id]))
  stop()
})

test('posts of a new friend come at once', async () => {
  const contacts = contactsFor(page.messaging.signIn.ctl)
  const { username } = order('account', {}) as { username: string }
  const posted = newPost('我是新来的', username)
  order('befriend', { account: 'demo', from: username })
  await contacts.loadContacts()
  await page.feed.refresh()
  expect(page.find(posted)).toBeUndefined()
  await contacts.answerFriendRequest(username, true)
  await vi.waitFor(() => expect(page.find(posted)).toBeDefined())
})

test('a post that stands alone stays while it is asked whether it may still be seen', async () => {
  const one = page.moments.postOf(id)
  const counts: number[] = []
  const stop = one.subscribe(() => counts.push(one.snapshot().posts.length))
  await vi.waitFor(() => expect(one.snapshot().posts).toHaveLength(1))
  counts.length = 0
  const lin = await open('lin')
  const audience = { users: ['demo'], groups: [], orgs: [] }
  await lin.moments.acts.setVisibility(lin.find(id)!, 'include', audience)
  await vi.waitFor(() => expect(counts).toContain(1))
  expect(counts).not.toContain(0)
  stop()
  lin.end()
})

test('a post that got out while its author was asked whether to give it up is deleted', async () => {
  const { discard, queue } = page.moments
  queue.enqueueMoment({
    ...{ text: '后悔了', picks: [], visibility: 'friends' },
    audience: { users: [], groups: [], orgs: [] },
  })
  const { key } = queue.snapshot().posts[0]!
  const newest = () => page.feed.snapshot().posts[0]!
  await vi.waitFor(() => expect(newest().text).toBe('后悔了'))
  await discard(key)
  await page.feed.refresh()
  expect(newest().text).toBe('早安')
})

test('a like and a comment show at once, and are undone when the relay refuses them', async () => {
  const { acts } = page.moments
  refused = '/like'
  const liking = acts.like(post(), true)
  expect(post()).toMatchObject({ likes: ['demo'], likeCount: 1 })
  await liking
  expect([post().likeCount, said]).toEqual([0, ['不行']])

  refused = '/comment'
  const draft = page.moments.commentOn('feed')
  draft.open(post(), 'lin')
  draft.write(' 早 ')
  const sending = draft.send()
  expect([texts(post()), draft.bar.snapshot().now]).toEqual([['demo: 早'], undefined])
  await sending
  expect([post().commentCount, draft.snapshot().text]).toEqual([0, '早'])
  expect(draft.bar.snapshot().now?.what).toMatchObject({ replyTo: 'lin', isBack: true })

  refused = undefined
  await draft.send()
  await acts.like(post(), true)
  expect(post()).toMatchObject({
    likes: ['demo'],
    commentCount: 1,
    comments: [{ text: '早', replyTo: 'lin' }],
  })
  await acts.removeComment(post(), post().comments[0]!)
  expect(post().commentCount).toBe(0)
})

test('after an event or an outage posts are looked at again, for lists that lag', async () => {
  const clock = new ManualClock()
  const news = new MomentsNews(page.messaging.signIn, { clock, isHidden: () => false })
  newPost('晚安')
  await vi.waitFor(() => expect(news.snapshot().tick).toBe(1))
  await clock.advance(60_000)
  expect(news.snapshot().tick).toBe(3)
  window.dispatchEvent(new Event('online'))
  await clock.advance(60_000)
  expect(news.snapshot().tick).toBe(6)
})

test('what the user has just done stays in sight while the relay’s list lags', async () => {
  const { signIn } = page.messaging
  const gone = newPost('删我', 'demo')
  await vi.waitFor(() => expect(page.find(gone)).toBeDefined())
  const old = await signIn.ask('GET', '/app/im/moments?limit=20')
  const { acts } = page.moments
  await Promise.all([acts.like(post(), true), acts.comment(post(), '早'), acts.remove(page.find(gone)!)])
  const { ask } = signIn
  vi.spyOn(signIn, 'ask').mockImplementation(async (...request) =>
    request[1].startsWith('/app/im/moments?') ? old : ask(...request),
  )
  await vi.waitFor(() => expect(page.feed.snapshot().isLoading).toBe(false))
  await page.feed.refresh()
  expect([post().likes, texts(post()), post().commentCount, page.find(gone)]).toEqual([
    ['demo'],
    ['demo: 早'],
    1,
    undefined,
  ])
  // An answer stands below what it answers.
  vi.mocked(signIn.ask).mockRestore()
  order('commentMoment', { from: 'lin', text: '早啊', id })
  await page.feed.refresh()
  expect(texts(post())).toEqual(['demo: 早', 'lin: 早啊'])
})

test('a like can be taken back though the relay names only some of many', async () => {
  const { acts } = page.moments
  for (let others = 0; others < 20; others++) order('likeMoment', { from: phones.newAccount().username, id })
  await acts.like(post(), true)
  expect([post().likes.length, post().likeCount, post().likes.at(-1)]).toEqual([21, 21, 'demo'])
  await page.feed.refresh()
  expect(post().likes).toContain('demo')
  await acts.like(post(), false)
  expect([post().likes.includes('demo'), post().likeCount]).toEqual([false, 20])
})

test.each([
  ['a like', (acts: PostActs) => acts.like(post(), true), () => post().likes, ['demo']],
  ['a comment', (acts: PostActs) => acts.comment(post(), '早'), () => texts(post()), ['demo: 早']],
  ['a deletion', (acts: PostActs) => acts.remove(post()), post, undefined],
])('%s whose answer got lost shows, and isn’t said to have failed', async (_, act, shown, outcome) => {
  id = newPost('早安', 'demo')
  await vi.waitFor(() => expect(post()).toBeDefined())
  const { acts, news } = page.moments
  const { signIn } = page.messaging
  const { ask } = signIn
  const { tick } = news.snapshot()
  vi.spyOn(signIn, 'ask').mockImplementationOnce(async (...request) => {
    await ask(...request)
    await vi.waitFor(() => expect(news.snapshot().tick).toBeGreaterThan(tick))
    await vi.waitFor(() => expect(page.feed.snapshot().isLoading).toBe(false))
    return { error: '网络错误' }
  })
  await act(acts)
  expect([shown(), said]).toEqual([outcome, []])
})

test('a new audience whose answer got lost counts as taken', async () => {
  id = newPost('早安', 'demo')
  await vi.waitFor(() => expect(post()).toBeDefined())
  const { signIn } = page.messaging
  const { ask } = signIn
  vi.spyOn(signIn, 'ask').mockImplementationOnce(async (...request) => {
    await ask(...request)
    return { error: '网络错误' }
  })
  const nobody = { users: [], groups: [], orgs: [] }
  expect(await page.moments.acts.setVisibility(post(), 'private', nobody)).toBe(true)
  expect([post().visibility, said]).toEqual(['private', []])
})

test('of two quick taps on a heart the last one counts, also when the relay takes neither', async () => {
  const { acts } = page.moments
  const { signIn } = page.messaging
  const { ask } = signIn
  const late = heldReply<void>()
  vi.spyOn(signIn, 'ask').mockImplementationOnce(async (...request) => {
    const reply = await ask(...request)
    await late.reply
    return reply
  })
  const tapTwice = () => [acts.like(post(), true), acts.like(post(), false)] as const
  const [first, second] = tapTwice()
  await second
  late.give()
  await first
  const { likes } = (await ask('GET', `/app/im/moments/one?id=${id}`))!.ok!.moment as Moment
  expect([likes, post().likes]).toEqual([[], []])

  refused = '/like'
  await Promise.all(tapTwice())
  expect([post().likeCount, said]).toEqual([0, []])
})

test('a refused comment never takes the place of one that was begun since', async () => {
  const draft = page.moments.commentOn('feed')
  refused = '/comment'
  draft.open(post())
  draft.write('第一条')
  const sending = draft.send()
  draft.open(post(), 'lin')
  draft.write('第二条')
  await sending
  expect(draft.snapshot().text).toBe('第二条')
  draft.bar.clear()
  draft.open(post())
  expect(draft.snapshot().text).toBe('第一条')
  const afterRestart = new Moments(page.messaging).commentOn('another screen')
  afterRestart.open(post(), 'lin')
  expect(afterRestart.snapshot().text).toBe('第二条')

  draft.write('第一条')
  const again = draft.send()
  draft.open(post())
  draft.write('另一条')
  await again
  expect(draft.snapshot().text).toBe('第一条\n另一条')
  refused = undefined
  await draft.send()
  draft.open(post())
  expect(draft.snapshot().text).toBe('')

  afterRestart.open(post())
  afterRestart.write('在另一个窗口')
  draft.subscribe(() => {})()
  expect(draft.snapshot().text).toBe('在另一个窗口')
})

test.each([
  ['was lost', undefined],
  ['was trouble behind the relay', 502],
])('a comment whose answer %s is sent once, also if the app ends meanwhile', async (_, status) => {
  const draft = page.moments.commentOn('feed')
  draft.open(post())
  draft.write('只说一次')
  lost = { paths: ['/comment', '/one'], status }
  const sending = draft.send()
  const { keyValue } = page.messaging.surroundings
  const kept = keyValue.keys().map((key) => keyValue.get(key))
  expect(kept.some((text) => text?.includes('只说一次'))).toBe(true)
  await sending
  expect(draft.snapshot().text).toBe('只说一次')
  lost = undefined
  const afterRestart = new Moments(page.messaging, page.moments.queue).commentOn('feed')
  afterRestart.open(post())
  await afterRestart.send()
  await page.feed.refresh()
  await vi.waitFor(() => expect(texts(post())).toEqual(['demo: 只说一次']))
  await page.feed.refresh()
  expect(texts(post())).toEqual(['demo: 只说一次'])
})

test('a comment that is deleted while it is on its way is gone for everybody', async () => {
  const { acts } = page.moments
  const sending = acts.comment(post(), '手滑')
  await acts.removeComment(post(), post().comments[0]!)
  await sending
  expect(texts(post())).toEqual([])
  await page.feed.refresh()
  expect([texts(post()), said]).toEqual([[], []])
})

test('what was deleted doesn’t come back with posts that were asked for before', async () => {
  id = newPost('早安', 'demo')
  await vi.waitFor(() => expect(post()).toBeDefined())
  const { acts } = page.moments
  await acts.comment(post(), '早')
  const { signIn } = page.messaging
  const { ask } = signIn
  const showAgain = (count: number) =>
    vi.spyOn(signIn, 'ask').mockImplementationOnce(async (...request) => {
      await vi.waitFor(async () => {
        await page.feed.refresh()
        expect(post()?.comments).toHaveLength(count)
      })
      return ask(...request)
    })
  showAgain(1)
  await acts.removeComment(post(), post().comments[0]!)
  expect(texts(post())).toEqual([])
  showAgain(0)
  await acts.remove(post())
  expect(post()).toBeUndefined()
})

test.each([500, 403])('a post that could not be deleted is there again (%i)', async (status) => {
  refusal = status
  const own = newPost('留下', 'demo')
  await vi.waitFor(() => expect(page.find(own)).toBeDefined())
  refused = '/delete'
  const removing = page.moments.acts.remove(page.find(own)!)
  expect(page.find(own)).toBeUndefined()
  await removing
  expect([page.find(own)?.text, said]).toEqual(['留下', ['不行']])
})

test('somebody’s very first post that could not be deleted stays there when the relay is asked again', async () => {
  for (const text of ['第一条', '第二条']) newPost(text, 'demo')
  const own = page.moments.feedOf('demo')
  const stop = own.subscribe(() => {})
  await vi.waitFor(() => expect(own.snapshot().posts.length).toBeGreaterThan(1))
  const first = own.snapshot().posts.at(-1)!
  refused = '/delete'
  await page.moments.acts.remove(first)
  await vi.waitFor(() => expect(own.snapshot().isLoading).toBe(false))
  await own.refresh()
  expect(own.snapshot().posts.at(-1)?.id).toBe(first.id)
  stop()
})

test('an old post that could not be deleted hides none of those before it', async () => {
  const own = newPost('留下', 'demo')
  for (let at = 0; at < 45; at++) newPost(`第 ${at}`)
  const { end, feed, find, moments } = await open()
  await vi.waitFor(() => {
    feed.scrolled({ clientHeight: 800, scrollHeight: 1000, scrollTop: 100 })
    expect(find(own)).toBeDefined()
  })
  const ids = () => feed.snapshot().posts.map((it) => it.id)
  const before = ids()
  refused = '/delete'
  await moments.acts.remove(find(own)!)
  await feed.refresh()
  await vi.waitFor(() => expect(feed.snapshot().isLoading).toBe(false))
  expect(ids().slice(0, before.length)).toEqual(before)
  end()
})

test('after a long absence no post is left out between the new ones and those from before', async () => {
  const { phone } = page
  page.end()
  const ids = Array.from({ length: 25 }, (_, at) => newPost(`第 ${at}`))
  const again = await open()
  const { feed } = again
  expect(phone).not.toBe(again.phone)
  feed.scrolled({ clientHeight: 800, scrollHeight: 1000, scrollTop: 100 })
  await vi.waitFor(() => expect(feed.snapshot().posts.length).toBeGreaterThan(25))
  const shown = feed.snapshot().posts.map((it) => it.id)
  expect(shown.slice(0, 25)).toEqual(ids.reverse())
  again.end()
})

test('whoever has come to the end during an outage gets older posts after it', async () => {
  page.end()
  for (let at = 0; at < 25; at++) newPost(`第 ${at}`)
  const { end, feed } = await open()
  refused = '/moments'
  const refreshing = feed.refresh()
  feed.scrolled({ clientHeight: 800, scrollHeight: 1000, scrollTop: 100 })
  await refreshing
  refused = undefined
  await vi.waitFor(async () => {
    await feed.refresh()
    expect(feed.snapshot().posts.length).toBeGreaterThan(25)
  })
  end()
})

test('likes and comments are counted until they were read', async () => {
  const own = newPost('看我', 'demo')
  const { news, notices } = page.moments
  const before = news.snapshot().notices
  order('commentMoment', { from: 'lin', text: '在看', id: own })
  await vi.waitFor(() => expect(news.snapshot().notices).toBe(before + 1))

  refused = '/notices'
  const stop = notices.subscribe(() => {})
  await vi.waitFor(() => expect(notices.snapshot().error).toBe('不行'))
  expect(news.snapshot().notices).toBe(before + 1)
  refused = undefined
  await notices.refresh()
  expect(notices.snapshot().rows[0]).toMatchObject({
    actor: 'lin',
    text: '在看',
    seen: false,
    momentId: own,
  })
  await vi.waitFor(() => expect(news.snapshot().notices).toBe(0))
  stop()
})

test('what nobody looks at any more asks for nothing', async () => {
  const { feedOf, latestOf, news, notices, postOf } = page.moments
  const looked = {
    'author=lin': feedOf('lin'),
    '/latest': latestOf('lin'),
    '/one': postOf(id),
    '/notices?': notices,
  }
  const { signIn } = page.messaging
  const ask = vi.spyOn(signIn, 'ask')
  const paths = () =>
    Object.keys(looked).filter((path) => ask.mock.calls.some((call) => call[1].includes(path)))
  const stops = Object.values(looked).map((store) => store.subscribe(() => {}))
  await vi.waitFor(() => expect(paths()).toEqual(Object.keys(looked)))
  await vi.waitFor(() =>
    expect([feedOf('lin'), postOf(id)].every((list) => list.snapshot().isLoaded)).toBe(true),
  )
  for (const stop of stops) stop()
  ask.mockClear()
  news.changed()
  // The posts that are in sight still follow.
  await vi.waitFor(() => expect(ask).toHaveBeenCalled())
  expect(paths()).toEqual([])
})

test('a post that got out without an answer stands beside itself as failed no longer than until the relay tells of it', async () => {
  const body = { text: '我的', images: [], visibility: 'friends', audience: emptyAudience } as const
  await page.messaging.signIn.ask('POST', '/app/im/moments', { body })
  lost = { paths: ['/app/im/moments'], status: 502 }
  const { queue } = page.moments
  queue.enqueueMoment({ ...body, picks: [], attempt: { body, known: [] } })
  await vi.waitFor(() => expect(queue.snapshot().posts).toMatchObject([{ status: 'failed' }]))
  lost = undefined
  await vi.waitFor(async () => {
    await page.feed.refresh()
    expect(queue.snapshot().posts).toEqual([])
  })
  expect(page.feed.snapshot().posts.filter(({ text }) => text === body.text)).toHaveLength(1)
})

test('a post that shows already is never called failed, though neither its answer nor the look after it comes', async () => {
  const body = { text: '已经在了', images: [], visibility: 'friends', audience: emptyAudience } as const
  const { queue } = page.moments
  const states = new Set<string>()
  queue.subscribe(() => void queue.snapshot().posts.map(({ status }) => states.add(status)))
  const { ask } = page.messaging.signIn
  vi.spyOn(page.messaging.signIn, 'ask').mockImplementation(async (method, path, question) => {
    const reply = await ask(method, path, question)
    if (method !== 'POST' || path !== '/app/im/moments') return reply
    await vi.waitFor(() => expect(page.feed.snapshot().posts).toContainEqual(expect.objectContaining(body)))
    lost = { paths: ['/app/im/moments'], status: 502 }
    return { error: '', status: 502 }
  })
  queue.enqueueMoment({ ...body, picks: [] })
  await vi.waitFor(() => expect(lost).toBeDefined())
  await vi.waitFor(() => expect(queue.snapshot().posts).toEqual([]))
  expect([...states]).not.toContain('failed')
})

test('new posts are unseen until the user looks at them', async () => {
  const { news } = page.moments
  newPost('新的')
  await vi.waitFor(() => expect(news.snapshot().unseen).toBeGreaterThan(0))
  news.attend(true)
  newPost('更新的')
  await page.feed.refresh()
  await news.fetchMomentsBadge()
  expect(news.snapshot().unseen).toBe(0)
})

test('posts that come while the phone is put away are new until it is looked at again', async () => {
  const { news } = page.moments
  page.hide(true)
  news.attend(true)
  newPost('半夜发的')
  await vi.waitFor(() => expect(news.snapshot().unseen).toBeGreaterThan(0))
  page.hide(false)
  await news.fetchMomentsBadge()
  expect(news.snapshot().unseen).toBe(0)
})

test('posts that were seen without a way to the relay are not new afterwards', async () => {
  const { news } = page.moments
  refused = '/seen'
  news.attend(true)
  newPost('看过了')
  await page.feed.refresh()
  refused = undefined
  await news.fetchMomentsBadge()
  news.attend(false)
  await vi.waitFor(async () => {
    await news.fetchMomentsBadge()
    expect(news.snapshot().unseen).toBe(0)
  })
})

test('what is shown of a person elsewhere goes when the relay says so, not when it fails', async () => {
  const latest = page.moments.latestOf('lin')
  const stop = latest.subscribe(() => {})
  await vi.waitFor(() => expect(latest.snapshot().latest?.moment?.id).toBe(id))
  refused = '/latest'
  page.moments.news.changed()
  await vi.waitFor(() => expect(latest.snapshot().latest?.visible).toBe(true))
  refused = undefined
  stop()
  const nobody = page.moments.latestOf('nobody')
  const unfollow = nobody.subscribe(() => {})
  await page.moments.postOf('gone').load()
  expect(page.moments.postOf('gone').snapshot()).toMatchObject({ posts: [], isLoaded: true, error: '' })
  expect(nobody.snapshot().latest).toBeUndefined()
  unfollow()
})

test('the covers of the last people are kept in small, as far as there is room', () => {
  const covers = new CoverPreviews({ me: 'demo', isCurrent: () => true }, memoryKeyValue())
  const keep = (owner: string, size = 100_000) =>
    covers.keep({ owner, file: `${owner}-${size}`, url: 'data:image/jpeg;'.padEnd(size, 'A') })
  const people = Array.from({ length: 13 }, (_, at) => `person${at}`)
  const kept = () => people.filter((owner) => covers.of(owner)).length
  for (const owner of people) keep(owner)
  expect(kept()).toBe(12)
  expect(covers.of('person0')).toBeUndefined()
  keep('person1', 500_000)
  expect(covers.of('person1')?.file).toBe('person1-500000')
  expect(kept()).toBe(10)
  covers.drop('person1')
  expect(kept()).toBe(9)
})
