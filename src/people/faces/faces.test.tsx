/*
 * Checks how faces are asked for, kept, compared and replaced, mostly through a FaceCache whose
 * relay, storage and clock are held by the test. A test queues the relay's next answer, triggers a
 * load or an event, and then looks at what the cache shows, stores and announces. The tests of
 * uploads and of giant pictures go through the real request functions instead, with window.fetch
 * replaced.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { heldReply } from '#relay/testRelay.ts'
import { listen } from '#shared/events.ts'
import { hugePicture, hugePictureUrl } from '#shared/media/testHugePicture.ts'
import { uploadMyAvatar } from './avatars.ts'
import { isAvatarPicture } from './colleagues/avatarPicture.ts'
import { FaceCache } from './FaceCache.ts'
import { askForFace, type FaceAnswer } from './faceRequests.ts'
import { testFaceSource, testPicture } from './testFaces.ts'

const red = await testPicture('red')
const blue = await testPicture('blue')
const fresh = (picture: Blob, etag: string): FaceAnswer => ({ state: 'fresh', picture, etag })
const minutes = 60_000

/**
 * Each call gives a phone with empty storage. Its start function makes a new FaceCache over the
 * same storage, so calling it twice acts out a restart of the app.
 */
function phone() {
  const source = testFaceSource()
  const stored = new Map<string, Blob>()
  const ask = vi.fn<(source: unknown, name: string, etag?: string) => Promise<FaceAnswer>>()
  const clock = new ManualClock()
  const store = memoryKeyValue()
  const start = () =>
    new FaceCache({
      ask,
      store,
      now: clock.now,
      onHidden: () => {},
      pictures: {
        get: async (key) => stored.get(key),
        set: async (key, picture) => void stored.set(key, picture),
        delete: async (key) => void stored.delete(key),
        clear: async () => stored.clear(),
      },
    })
  const changed = vi.fn()
  listen('tovra:avatar-changed', changed)
  return { source, stored, ask, start, changed, pass: (ms: number) => clock.advance(ms) }
}

/**
 * Compares pictures by content, since each object URL is different even for the same picture.
 */
const textOf = async (url: string | null | undefined) => (await fetch(url!)).text()

test('a face is asked for once, kept for the next start and compared there', async () => {
  const { ask, changed, pass, source, start } = phone()
  ask.mockResolvedValueOnce(fresh(red, 'r1'))
  const cache = start()
  const [one, other] = await Promise.all([cache.load(source, ' Lin '), cache.load(source, 'lin')])
  expect(one).toMatchObject({ known: true, url: other.url })
  // Both spellings become "lin", and the two loads at the same time share one question.
  expect(ask.mock.calls).toEqual([[source, 'lin']])

  ask.mockResolvedValueOnce({ state: 'same' })
  const next = start()
  expect(await textOf((await next.load(source, 'lin')).url)).toBe(await red.text())
  // The etag outlived the restart, so the relay can answer that the stored picture is still right.
  expect(ask).toHaveBeenLastCalledWith(source, 'lin', 'r1')
  await next.load(source, 'lin')
  expect(ask).toHaveBeenCalledTimes(2)

  // A load right after the last answer asked nothing; eleven minutes later the face is old enough
  // to be asked for again.
  await pass(11 * minutes)
  ask.mockResolvedValueOnce(fresh(blue, 'b1'))
  await next.load(source, 'lin')
  // The new picture is awaited through its event, as the load may be answered with the old one.
  await vi.waitFor(() => expect(changed).toHaveBeenCalledWith('lin', expect.anything()))
  expect(await textOf(next.peek('lin'))).toBe(await blue.text())
  expect(next.etagsOf(['Lin', 'chen'])).toEqual(['b1', ''])
})

test('the same picture under another mark redraws nothing; one that is gone disappears everywhere', async () => {
  const { ask, changed, source, start, stored } = phone()
  // The picture is stored without an etag, so only its bytes can show that the answer brings
  // nothing new.
  stored.set('lin', red)
  ask.mockResolvedValueOnce(fresh(new Blob([red]), 'new'))
  const cache = start()
  const redraw = vi.fn()
  cache.watch('lin', { source, redraw })
  await vi.waitFor(() => expect(cache.etagsOf(['lin'])).toEqual(['new']))
  // The one redraw is for the face's first appearance. The answer with equal bytes adds neither a
  // redraw nor an event.
  expect([redraw, changed].map(({ mock }) => mock.calls.length)).toEqual([1, 0])

  ask.mockResolvedValueOnce({ state: 'none' })
  source.tell({ event: 'avatar', username: 'Lin' })
  await vi.waitFor(() => expect(changed).toHaveBeenCalledTimes(1))
  // Null means that there is known to be no picture; undefined would mean that nothing is known.
  expect(cache.peek('lin')).toBeNull()
  expect(stored.size).toBe(0)
})

test('another picture of somebody who is only in the faces of groups is told to these', async () => {
  const { ask, changed, source, start } = phone()
  ask.mockResolvedValueOnce(fresh(red, 'r1'))
  const cache = start()
  // Nobody watches this face, so the event is the one way in which a group's picture can hear of
  // the change.
  await cache.load(source, 'lin')
  ask.mockResolvedValueOnce(fresh(blue, 'b1'))
  source.tell({ event: 'avatar', username: 'Lin' })
  await vi.waitFor(() => expect(changed).toHaveBeenCalledWith('lin', expect.anything()))
  expect(cache.etagsOf(['lin'])).toEqual(['b1'])
})

test('a face that could not be asked for comes by itself once the link is back', async () => {
  const { ask, source, start } = phone()
  ask.mockResolvedValueOnce({ state: 'unreachable' })
  const cache = start()
  cache.watch('lin', { source, redraw: () => {} })
  await vi.waitFor(async () => expect(ask).toHaveBeenCalledTimes(1))
  ask.mockResolvedValueOnce(fresh(red, 'r1'))
  await vi.waitFor(() => {
    // That the question was asked doesn't mean that its failure has been dealt with. The link is
    // therefore restored again at each try until the picture is there.
    source.restoreLink()
    expect(cache.peek('lin')).toMatch(/^blob:/)
  })
})

test('a face that changed during an outage is the new one once the link is back', async () => {
  const { ask, pass, source, start, stored } = phone()
  ask.mockResolvedValueOnce(fresh(red, 'r1'))
  const cache = start()
  cache.watch('lin', { source, redraw: () => {} })
  await vi.waitFor(() => expect(stored.get('lin')).toBe(red))
  // Makes the face old enough to be asked for again when the link returns.
  await pass(11 * minutes)
  ask.mockResolvedValueOnce(fresh(blue, 'b1'))
  source.restoreLink()
  await vi.waitFor(() => expect(stored.get('lin')).toBe(blue))
})

test('my own picture is looked at again when the relay tells of friends', async () => {
  const { ask, source, start, stored } = phone()
  ask.mockResolvedValueOnce(fresh(red, 'r1'))
  const cache = start()
  // The source's user name is what marks "me" as the user's own face; the friend event itself
  // names nobody.
  await cache.load(Object.assign(source, { username: 'Me' }), 'me')
  ask.mockResolvedValueOnce(fresh(blue, 'b1'))
  source.tell({ event: 'friend' })
  await vi.waitFor(() => expect(stored.get('me')).toBe(blue))
})

test('a picture that was just sent shows at once, whatever is still on its way', async () => {
  const { ask, source, start, stored } = phone()
  const { reply, give } = heldReply<FaceAnswer>()
  ask.mockReturnValueOnce(reply)
  const cache = start()
  const late = cache.load(source, 'me')
  await vi.waitFor(() => expect(ask).toHaveBeenCalled())
  // The question is still open here. Its late answer, red, must replace neither the shown picture
  // nor the stored one.
  await cache.replace('Me', blue)
  give(fresh(red, 'r1'))
  await late
  expect(await textOf(cache.peek('me'))).toBe(await blue.text())
  expect(stored.get('me')).toBe(blue)
})

// Sending fails in both cases, and what the relay then has decides. Blue is the picture that was
// sent, so it did arrive; red is another one, so the error stands.
test.each([
  ['that arrived though its answer got lost isn’t said to have failed', blue, undefined],
  ['that never arrived is', red, 'Failed to fetch'],
])('a picture %s', async (_, onRelay, error) => {
  vi.spyOn(window, 'fetch').mockImplementation(async (_, { method } = {}) => {
    if (method === 'POST') throw new TypeError('Failed to fetch')
    return new Response(onRelay)
  })
  const ctl = { ...testFaceSource(), account: '', username: 'me' }
  expect(await uploadMyAvatar(ctl, blue)).toBe(error)
})

test('over a silent line nobody waits long for a look at what became of a picture', async () => {
  // Only these two are faked, so that the test can move the time limits on by hand.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  vi.spyOn(window, 'fetch').mockImplementation((_, { method } = {}) =>
    method === 'POST' ? Promise.reject(new Error('网络错误')) : new Promise(() => {}),
  )
  const outcome = uploadMyAvatar({ ...testFaceSource(), account: '', username: 'me' }, blue)
  // The look never gets an answer and its own limit is 30 seconds, so the upload must stop waiting
  // for it well before that.
  await vi.advanceTimersByTimeAsync(5000)
  expect(await Promise.race([outcome, 'still waiting'])).toBe('网络错误')
})

test('what nobody draws goes, oldest first', async () => {
  const { ask, source, start } = phone()
  ask.mockImplementation(async () => fresh(red, 'r'))
  const cache = start()
  const stop = cache.watch('name0', { source, redraw: () => {} })
  // Loading one after the other fixes the order of age. The watched name0 is the oldest and stays,
  // while name5 has to go.
  for (let at = 0; at < 90; at++) await cache.load(source, `name${at}`)
  expect(['name0', 'name5', 'name89'].map((name) => cache.peek(name) !== undefined)).toEqual([
    true,
    false,
    true,
  ])
  stop()
  // No longer watched, name0 is now dropped like any other old face.
  cache.trim(24)
  expect(cache.peek('name0')).toBeUndefined()
})

// The file itself is refused when fetched, and the same picture is refused as a URL.
test('a face with giant dimensions is a letter', async () => {
  vi.spyOn(window, 'fetch').mockResolvedValue(new Response(hugePicture))
  expect(await askForFace(testFaceSource(), 'lin')).toEqual({ state: 'none' })
  expect(isAvatarPicture(hugePictureUrl)).toBe(false)
})
