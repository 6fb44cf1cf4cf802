/*
 * Runs the post queue against a sandbox relay and checks that a post gets out once, under its own
 * author, or stays for them to decide. Requests pass through a stubbed fetch that notes each by
 * method and path and lets it fail as a test has planned. Each test begins with a new account, an
 * empty phone and a fresh queue, which has to exist before anybody signs in, as signing in hands
 * the account to it. To play an app that ends, a test closes the sign-in and makes another queue
 * over the same phone, so that only what was stored carries over.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { sendWithFetch } from '#im/data/send/files/testFiles.ts'
import { signInTo } from '#im/data/testSignIn.ts'
import type { AlbumPick } from '#media/picker/handles/albumPick.ts'
import { createFileHandle } from '#media/picker/handles/FileHandle.ts'
import type { PickedMedia } from '#media/picker/handles/PickedMedia.ts'
import { type Clock, sleep, systemClock } from '#platform/clock.ts'
import { normalizeRelayUrl } from '#relay/http/addresses.ts'
import { relayNodes } from '#relay/http/relayNodes.ts'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { emptyAudience } from '../records/audience.ts'
import { type PostDraft, PostQueue } from './PostQueue.ts'
import { pickOf } from './picks.ts'
import { phoneWithPosts } from './testKeptPosts.ts'
import { uploadMomentPick } from './uploadMomentPick.ts'

vi.stubGlobal('window', new EventTarget())
// The rest of the module stays as it is. A photo taken from the album holds its own id as content,
// so a queue that starts anew can read one whose handle is gone.
vi.mock('#media/picker/handles/albumPick.ts', async (original) => ({
  ...(await original<object>()),
  pickedFromAlbum: ({ id }: AlbumPick) => createFileHandle(new File([id], 'album.jpg')),
}))

/**
 * With 'unreachable' the relay never gets the request. With the other troubles it has done its
 * work already, and only the answer is late, lost, replaced or never comes.
 */
type Trouble = 'none' | 'unreachable' | 'answer late' | 'answer lost' | 'bad gateway' | 'no end'

/** What goes wrong with the requests to an address, in their order. */
let troubles: Record<string, Trouble[]> = {}
/**
 * A name is noted before its trouble strikes, so a request that never arrives is listed as well.
 */
const asked: string[] = []
/**
 * Taken before the stub is set; the stub would call itself otherwise.
 */
const wholeFetch = fetch
vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
  // Region prefix and query are left out, so one list of troubles serves both regions. The test's
  // own look at the relay has the same name as the queue's and uses up a trouble just the same.
  const name = `${request[1]?.method ?? 'GET'} ${new URL(String(request[0])).pathname.replace(/^\/cn/, '')}`
  asked.push(name)
  // One trouble is used up by each request of that name. Once the list is empty, or if there is
  // none, requests go through.
  const trouble = troubles[name]?.shift()
  if (trouble === 'unreachable') throw new TypeError('Failed to fetch')
  const reply = await wholeFetch(...request)
  if (trouble === 'answer late') await sleep(100)
  if (trouble === 'answer lost') throw new TypeError('Failed to fetch')
  if (trouble === 'bad gateway') return new Response('', { status: 502 })
  if (trouble === 'no end') await new Promise(() => {})
  return reply
})

/** Waits of minutes are over at once. */
const quickClock: Clock = { ...systemClock, after: (ms, action) => systemClock.after(ms / 500, action) }

const phones = testPhone(startSandbox)

const newAccount = () => phones.newAccount()

let account: Record<string, string>
let signedIn: Awaited<ReturnType<typeof signInTo>>
let queue: PostQueue
let posted: string[]
let phone: ReturnType<typeof phoneWithPosts>

async function signIn(as: Record<string, string>) {
  signedIn = await signInTo(phones, as)
  queue.serve(signedIn.messaging.signIn, ({ text }) => posted.push(text))
}

/** The app as it starts on the phone. */
function start() {
  // Counting begins again with each start, so across starts it is the time in a post's key that
  // tells it from an earlier one.
  let ids = 0
  const upload: typeof uploadMomentPick = (pick) => uploadMomentPick({ ...pick, transport: sendWithFetch })
  // The pause of 30 seconds before a retry lasts 60 ms on this clock: 30,000 / 500. The kept posts
  // come from the phone, which outlives the queue.
  queue = new PostQueue({ clock: quickClock, randomId: () => `${++ids}`, upload, kept: phone.start() })
}

beforeEach(async () => {
  account = newAccount()
  troubles = {}
  asked.length = 0
  posted = []
  phone = phoneWithPosts()
  start()
  await signIn(account)
  return () => {
    signedIn.close()
  }
})

/**
 * Each photo has its place as its key and its own content, so '0' and '1' can be told apart in
 * what was sent.
 */
const photos = (count: number) =>
  Array.from({ length: count }, (_, at) =>
    pickOf(createFileHandle(new File([`photo ${at}`], `${at}.jpg`, { type: 'image/jpeg' })), `${at}`),
  )
const draft = (text: string, photoCount = 0): PostDraft => ({
  text,
  picks: photos(photoCount),
  visibility: 'friends',
  audience: emptyAudience,
})

/** What the relay has of whoever is signed in, newest first. */
async function onRelay(): Promise<string[]> {
  const { signIn: current } = signedIn.messaging
  const reply = await current.ask('GET', `/app/im/moments?author=${current.me}&limit=20`)
  const rows = reply?.ok?.moments as { text: string; images: unknown[] }[]
  // One star for each photo: '早安**' is a post with two.
  return rows.map(({ images, text }) => text + '*'.repeat(images.length))
}
const status = () => queue.snapshot().posts.map((post) => `${post.text} ${post.status}`)
/**
 * A post is in the queue as soon as enqueueMoment returns, so this can't pass before the work has
 * begun. An empty queue doesn't prove that the post got out: that is asked of the relay.
 */
const isDone = () => vi.waitFor(() => expect(status()).toEqual([]))

const create = 'POST /app/im/moments'
const lost: Trouble[] = ['answer lost']
const away: Trouble[] = ['unreachable']
/** A post gets out, but neither its answer nor the look after it comes back. */
const outOfReach = () => ({ [create]: [...lost], 'GET /app/im/moments': ['none', ...away] as Trouble[] })

test.each<[string, number, Record<string, Trouble[]>]>([
  ['nothing goes wrong', 2, {}],
  ['the answer to a post with words is lost', 0, { [create]: lost }],
  ['the answer to a post with photos is lost twice', 2, { [create]: [...lost, ...lost] }],
  [
    'there is no way to the relay for a while',
    1,
    { [create]: [...away, ...away], 'GET /app/im/moments': away },
  ],
  [
    'something before the relay answers that it is in trouble, then and to the look after it',
    1,
    { [create]: ['bad gateway'], 'GET /app/im/moments': ['none', 'bad gateway'] },
  ],
  ['uploads break off', 2, { 'POST /app/im/upload/init': away, 'POST /app/im/upload/complete': lost }],
])('a post gets out once when %s', async (_, photoCount, given) => {
  // The first post has the same words and is out before any trouble begins. A lost answer to the
  // second must not be settled by finding the first, which is among the attempt's known ids.
  queue.enqueueMoment(draft('早安'))
  await isDone()
  troubles = structuredClone(given)
  queue.enqueueMoment(draft('早安', photoCount))
  await isDone()
  expect(await onRelay()).toEqual([`早安${'*'.repeat(photoCount)}`, '早安'])
  expect(posted).toEqual(['早安', '早安'])
})

test.each([
  ['before its photo is there', 'POST /app/im/upload/chunk'],
  ['while it goes out', create],
])('a post waits for its author, who signs out %s', async (_, at) => {
  const own = signedIn
  // More failures than the test lives to use up, so the post can't slip out before its author has
  // gone.
  troubles = { [at]: Array(40).fill('unreachable') }
  queue.enqueueMoment(draft('只属于我', 1))
  await vi.waitFor(() => expect(asked).toContain(at))
  own.close()
  const other = newAccount()
  await signIn(other)
  // The way is free again before the retry, so nothing but the check of the author holds the post
  // back.
  troubles = {}
  queue.retry()
  await vi.waitFor(() => expect(status()).toEqual(['只属于我 failed']))
  queue.enqueueMoment(draft('别人的'))
  await vi.waitFor(() => expect(posted).toEqual(['别人的']))
  expect(await onRelay()).toEqual(['别人的'])
  expect(queue.snapshot().posts.map(queue.isOwn)).toEqual([false])

  signedIn.close()
  await signIn(account)
  await isDone()
  expect(await onRelay()).toEqual(['只属于我*'])
})

test('a post waits for its author, who signs out while it is being stored', async () => {
  // Signed in beforehand, because waiting for it later would give the phone time to finish
  // storing. From enqueueMoment to serve nothing is awaited, so the author has changed by the time
  // the queue wants to go on.
  const other = await signInTo(phones, newAccount())
  queue.enqueueMoment(draft('只属于我', 1))
  signedIn.close()
  signedIn = other
  queue.serve(other.messaging.signIn, () => {})
  await vi.waitFor(() => expect(status()).toEqual(['只属于我 failed']))
  expect(await onRelay()).toEqual([])
})

/**
 * Three failures are as many as the queue's tries for one photo in a run, so the post ends up as
 * failed with nothing sent.
 */
const atOnce = { 'POST /app/im/upload/init': [...away, ...away, ...away] }

test.each<[string, Record<string, Trouble[]>, () => unknown]>([
  ['before its photos were sent', atOnce, () => expect(phone.files.size).toBe(2)],
  ['after its answer was lost', outOfReach(), () => expect(status()).toEqual(['早安 failed'])],
  [
    'while the answer is on its way',
    { [create]: ['no end'] },
    async () => expect(await onRelay()).toEqual(['早安**']),
  ],
])('a post gets out once, photos and all, if the app ends %s', async (_, given, isThen) => {
  // Copied, since fetch takes the troubles out of their lists and the same lists serve several
  // cases.
  troubles = structuredClone(given)
  queue.enqueueMoment(draft('早安', 2))
  await vi.waitFor(isThen)
  // The first start finds the post unfinished and has to settle it. The second finds nothing left
  // and must not send it again.
  for (const isDoneAlready of [false, true]) {
    signedIn.close()
    troubles = {}
    start()
    await signIn(account)
    // The relay has the post already, so the checks below would pass at once. The pause gives a
    // second copy time to show up.
    if (isDoneAlready) await sleep(50)
    await vi.waitFor(async () => expect(await onRelay()).toEqual(['早安**']))
    await isDone()
    await vi.waitFor(() => expect(phone.files.size).toBe(0))
  }
})

const never = () => new Promise<never>(() => {})
/** A photo of the album whose upload doesn't begin. */
const fromAlbum = (more: Partial<PickedMedia> = {}) => {
  // The upload reads through readFile and so hangs, while the copy for the phone goes by
  // chunkSource and still works. What is passed in comes last and can swap which of them is stuck.
  const exportOptions = { mode: 'original', stripGps: true, video: 'original' } as const
  const album = { id: 'sea', kind: 'image', exportOptions } as const
  const file = createFileHandle(new File(['sea'], 'album'))
  return pickOf({ ...file, file: undefined, album, readFile: never, ...more }, 'sea')
}

test('a photo of the album is copied, for the user may delete it before the post is out', async () => {
  queue.enqueueMoment({ ...draft('海边'), picks: [fromAlbum()] })
  await vi.waitFor(() => expect([...phone.files.values()]).toMatchObject([{ name: 'album', size: 3 }]))
})

test('a post doesn’t wait for the copy of its photo', async () => {
  const { readFile } = photos(1)[0]!.media
  queue.enqueueMoment({ ...draft('海边'), picks: [fromAlbum({ readFile, chunkSource: never })] })
  await vi.waitFor(async () => expect(await onRelay()).toEqual(['海边*']))
})

test('photos that the app couldn’t read before it ended are read from the album by its next start', async () => {
  // With both ways stuck this photo is neither sent nor copied. The one file on the phone is the
  // ordinary photo's, and the other must come from the album after the start.
  queue.enqueueMoment({ ...draft('海边'), picks: [...photos(1), fromAlbum({ chunkSource: never })] })
  await vi.waitFor(() => expect(phone.files.size).toBe(1))
  signedIn.close()
  start()
  await signIn(account)
  await vi.waitFor(async () => expect(await onRelay()).toEqual(['海边**']))
})

const [region, otherRegion] = relayNodes.map(({ ws }) => normalizeRelayUrl(ws))

test.each([
  ['the other region of its relay', otherRegion!, true],
  ['another relay', 'https://other.example.org', false],
])('a post that waits meets %s', (_, base, isOwn) => {
  const { signIn } = signedIn.messaging
  // The name matches and the sign-in is current, so the base alone decides whether the post is the
  // user's own.
  const ctl = { httpAuth: () => ({ base, token: 't' }) } as typeof signIn.ctl
  queue.serve({ ...signIn, ctl, me: 'ann', isCurrent: () => true } as typeof signIn, () => {})
  expect(queue.isOwn({ author: 'ann', base: region })).toBe(isOwn)
})

test('a post whose photo the phone has lost says so and waits for its author', async () => {
  troubles = structuredClone(atOnce)
  queue.enqueueMoment(draft('海边', 1))
  // The copy has to be there before it is taken away, or it could be stored after the clearing.
  await vi.waitFor(() => expect(phone.files.size).toBe(1))
  signedIn.close()
  phone.files.clear()
  start()
  await signIn(account)
  const error = expect.stringMatching('原文件已不在')
  await vi.waitFor(() => expect(queue.snapshot().posts).toMatchObject([{ error, retryable: false }]))
})

test.each<[string, Record<string, Trouble[]>, () => unknown, string[]]>([
  [
    'waits for its author',
    { 'GET /app/im/moments': Array(1000).fill('unreachable') },
    () => expect(status()).toEqual(['早安 failed']),
    ['早安 failed'],
  ],
  [
    'is no failure if it got out',
    { [create]: ['no end'] },
    async () => expect(await onRelay()).toEqual(['早安']),
    [],
  ],
])('a post of two weeks ago %s', async (_, given, isThen, left) => {
  troubles = given
  // Awaited, so that the phone has the post before the app ends.
  await queue.enqueueMoment(draft('早安'))
  await vi.waitFor(isThen)
  signedIn.close()
  troubles = {}
  start()
  // Fourteen days are beyond the three after which a post isn't sent without its author. The look
  // for an earlier attempt comes before that check, so one that got out is still recognised.
  const later = vi.spyOn(quickClock, 'now').mockReturnValue(Date.now() + 14 * 86_400_000)
  onTestFinished(() => later.mockRestore())
  asked.length = 0
  await signIn(account)
  // A stored post may show as failed right after the start; only after this request does its
  // status tell what the new queue made of it.
  await vi.waitFor(() => expect(asked).toContain('GET /app/im/moments'))
  await vi.waitFor(() => expect(status()).toEqual(left))
  expect(await onRelay()).toHaveLength(1 - left.length)
  // Handing it over again gives it a new creation time, so it counts as fresh and goes out. If the
  // post got out before, the queue is empty and nothing happens here.
  for (const { key } of queue.snapshot().posts) queue.enqueueMoment(queue.takeBack(key)!)
  await vi.waitFor(async () => expect(await onRelay()).toEqual(['早安']))
})

test('a post that is discarded while it goes out is gone', async () => {
  troubles = { [create]: ['answer late'] }
  queue.enqueueMoment(draft('后悔了'))
  await vi.waitFor(() => expect(asked).toContain(create))
  // The deletion begun here may look before the relay has the post and find nothing. Once the late
  // answer is in, the queue sees that the post is gone from it and recalls it a second time.
  queue.discard(queue.snapshot().posts[0]!.key)
  await vi.waitFor(async () => expect([await onRelay(), status(), posted]).toEqual([[], [], []]))
})

test.each([
  ['the line is back', false],
  ['the app has started anew', true],
])('a post whose answer was lost, given up without a network, is deleted once %s', async (_, isNewStart) => {
  // The first listing precedes the post, the second looks for it after the lost answer, and the
  // third belongs to the deletion. That fails too, so the wish to delete has to outlast it.
  troubles = { [create]: [...lost], 'GET /app/im/moments': ['none', 'unreachable', 'unreachable'] }
  queue.enqueueMoment(draft('后悔了'))
  await vi.waitFor(() => expect(status()).toEqual(['后悔了 failed']))
  queue.discard(queue.snapshot().posts[0]!.key)
  if (isNewStart) {
    signedIn.close()
    start()
    await signIn(account)
  }
  await vi.waitFor(async () => expect([await onRelay(), status()]).toEqual([[], []]))
  // The same words are wanted this time: a deletion still lying about would take this post away.
  queue.enqueueMoment(draft('后悔了'))
  await isDone()
  expect(await onRelay()).toEqual(['后悔了'])
})

test('a post that got out without an answer doesn’t stand beside itself as failed', async () => {
  const seen = new Set<string>()
  queue.subscribe(() => seen.add(status().join()))
  troubles = { [create]: [...lost] }
  queue.enqueueMoment(draft('早安'))
  await vi.waitFor(() => expect(posted).toEqual(['早安']))
  // A set keeps each state once, in the order of its first appearance. The empty text is the
  // emptied queue; 'failed' must not turn up even for a moment.
  expect([...seen]).toEqual(['早安 uploading', '早安 posting', ''])
})

test('what is edited after a lost answer takes the place of what got out', async () => {
  troubles = outOfReach()
  queue.enqueueMoment(draft('有错字', 1))
  await vi.waitFor(() => expect(status()).toEqual(['有错字 failed']))
  const { audience, attempt, picks } = queue.takeBack(queue.snapshot().posts[0]!.key)!
  // The attempt goes along with the new words. Its photo has the same file id, by which the queue
  // finds the post that got out, and as the body differs it deletes that one before posting.
  queue.enqueueMoment({ text: '没有错字', picks, attempt, audience, visibility: 'private' })
  await isDone()
  expect(await onRelay()).toEqual(['没有错字*'])
})

test('what the relay refuses stays for its author', async () => {
  queue.enqueueMoment(draft('违禁'))
  await vi.waitFor(() =>
    expect(queue.snapshot().posts[0]).toMatchObject({ status: 'failed', retryable: false }),
  )
  expect(queue.snapshot().posts[0]!.error).not.toBe('')
  asked.length = 0
  queue.retry()
  expect(asked).toEqual([])
})

test('of several photos the one that can’t be read is told by its place', async () => {
  const readFile = async () => ({ ok: false, reason: 'read_failed' }) as const
  const [first, second] = photos(2)
  const broken = { ...second!, media: { ...second!.media, file: undefined, readFile } as PickedMedia }
  queue.enqueueMoment({ ...draft('两张'), picks: [first!, broken] })
  // The place is put before the error only if a photo can't be read and the post has more than
  // one.
  const error = expect.stringMatching(/^2\/2: /)
  await vi.waitFor(() => expect(queue.snapshot().posts).toMatchObject([{ status: 'failed', error }]))
})

test('photos that are there already are not sent again', async () => {
  const sent: string[] = []
  const failures = ['1', '1', '1', '1']
  const upload: typeof uploadMomentPick = async (it) => {
    const { key } = it.pick
    sent.push(key)
    // Photo 1 fails four times: three tries end the first run with 'no 1', the retry fails once
    // more, and its next try succeeds. With photo 0 sent once, that makes '0' and five times '1'.
    if (failures[0] === key) return { error: `no ${failures.shift()}` }
    return uploadMomentPick({ ...it, transport: sendWithFetch })
  }
  queue = new PostQueue({ clock: quickClock, randomId: () => 'a', upload, kept: phone.start() })
  const errors = new Set<string | undefined>()
  queue.subscribe(() => errors.add(queue.snapshot().posts[0]?.error))
  queue.serve(signedIn.messaging.signIn, () => {})
  queue.enqueueMoment(draft('两张', 2))
  await isDone()
  expect(await onRelay()).toEqual(['两张**'])
  expect([sent.join(''), errors.has('no 1')]).toEqual(['011111', true])
})
