/*
 * Tests the size limits, the queue and the download of small document pictures. The queue runs on
 * a manual clock, with made-up tickets and a renderer whose promises stay open until a test calls
 * the matching entry of ends. Nothing goes on by itself: a test awaits clock.advance, with 0 when
 * only promises need to settle, and then compares what was asked, rendered and shown.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { DocThumbnail } from '#files/preview/thumbnail/messages.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { Listeners } from '#shared/Listeners.ts'
import type { WorkbenchChange } from '../../api/WorkbenchNews.ts'
import { DocThumbnailQueue } from './DocThumbnailQueue.ts'
import { isDocThumbnailable, renderDocThumbnail } from './renderDocThumbnail.ts'

afterEach(() => void vi.unstubAllGlobals())

const file = (name: string, size = 1) => ({ fileId: name, name, size })

// Word files may have 4096 KiB, which is 4 << 20 or 4,194,304 bytes, the limit itself included.
// Html may have 192 KiB, 196,608 bytes, so 200,000 is too much and 190,000 is not.
test.each([
  ['a.docx', 4 << 20, true],
  ['a.docx', (4 << 20) + 1, false],
  ['page.HTML', 200_000, false],
  ['page.htm', 190_000, true],
  ['report.xlsb', 1, false],
  ['notes.doc', 1, false],
])('%s of %i bytes has a small picture: %j', (name, size, expected) => {
  expect(isDocThumbnailable({ kind: 'file', attachment: file(name, size) })).toBe(expected)
  expect(isDocThumbnailable({ kind: 'text', attachment: file(name, size) })).toBe(false)
})

function begin() {
  const clock = new ManualClock()
  const news = new Listeners<[WorkbenchChange]>()
  // life is added to the present time to give the end of a link; a negative one makes a link that
  // has already ended.
  const tickets = { life: 600_000, isDown: false, asked: [] as unknown[] }
  const documentTicket = async (fileId: string, message?: object) => {
    // Noted before the outage throws, so failed questions count too.
    tickets.asked.push([fileId, message])
    if (tickets.isDown) throw new Error('offline')
    return { url: `https://relay/${fileId}`, expiresAt: clock.now() + tickets.life }
  }
  const rendered: string[] = []
  const ends: (() => void)[] = []
  // Ignores the signal, so a job that was given up stays open here; the queue has to free its
  // place without waiting for it.
  const render = (_: string, name: string) => {
    rendered.push(name)
    return new Promise<DocThumbnail>((resolve) => {
      ends.push(() => resolve({ kind: 'html', svg: name }))
    })
  }
  const workbench = {
    conv: 'g:1',
    news: { on: news.add } as never,
    files: { documentTicket },
    surroundings: { clock },
  }
  const queue = new DocThumbnailQueue(workbench, render)
  const ask = (name: string, revision = 0) => {
    const shown: (string | undefined)[] = []
    // Notes a picture by its svg, which is the file's name, and a missing picture as undefined.
    const stop = queue.request({ id: name, attachment: file(name), sourceSeq: 7 }, revision, (thumbnail) =>
      shown.push(thumbnail?.kind === 'html' ? thumbnail.svg : undefined),
    )
    return { shown, stop }
  }
  return { ask, clock, ends, news, queue, rendered, tickets }
}

test('two are made at a time, and none that nobody waits for any more', async () => {
  const { ask, clock, ends, rendered, tickets } = begin()
  const asked = ['a', 'b', 'c', 'd'].map((name) => ask(name))
  await clock.advance(0)
  expect(rendered).toEqual(['a', 'b'])
  expect(tickets.asked[0]).toEqual(['a', { conv: 'g:1', seq: 7 }])
  // c is still waiting, so its turn passes without rendering. a is being rendered, and stopping it
  // frees a place at once, which d takes.
  asked[2]!.stop()
  asked[0]!.stop()
  await clock.advance(0)
  expect(rendered).toEqual(['a', 'b', 'd'])
  // a's picture is finished too, but after its stop, so its list stays empty.
  for (const end of ends) end()
  await clock.advance(0)
  expect(asked.map(({ shown }) => shown)).toEqual([[], ['b'], [], ['d']])
})

test('after news only the right to see it is asked for anew; an outage hides nothing before its time', async () => {
  const { ask, clock, ends, news, queue, rendered, tickets } = begin()
  // Held until the end, since the queue hears of news through whileHeard.
  const stop = queue.subscribe(() => {})
  const first = ask('a')
  await clock.advance(0)
  ends[0]!()
  await clock.advance(0)
  first.stop()
  // Same revision and within the 120 seconds of a made picture, so it is delivered during the
  // call, without awaiting anything.
  expect(ask('a').shown).toEqual(['a'])
  news.tell({ records: true, people: false })
  const { revision } = queue.snapshot()
  expect(revision).toBe(1)
  tickets.isDown = true
  // The new revision forces a new ticket, which fails. The link known before lasts until 600,000,
  // so its picture is delivered again without rendering.
  const again = ask('a', revision)
  await clock.advance(0)
  expect(again.shown).toEqual(['a'])
  expect(rendered).toEqual(['a'])
  // Now that link ends and the timer asks once more. The ticket fails again and nothing valid is
  // left, so the picture is taken away.
  await clock.advance(600_000)
  expect(again.shown).toEqual(['a', undefined])
  stop()
})

test('a new link that has ended by a clock that is fast is good for a while', async () => {
  const { ask, clock, ends, tickets } = begin()
  // The link ended twelve minutes before the clock's present time. The queue then counts 120
  // seconds from now instead, so the second ask is answered from what is kept, with one ticket in
  // all.
  tickets.life = -720_000
  const { shown } = ask('a')
  await clock.advance(0)
  ends[0]!()
  await clock.advance(0)
  expect([shown, ask('a').shown, tickets.asked.length]).toEqual([['a'], ['a'], 1])
})

test('a download that takes for ever makes room for others', async () => {
  const { ask, clock, rendered } = begin()
  const [{ shown }] = [ask('a'), ask('b'), ask('c')]
  // No render ever ends here. After 30 seconds a is told that there is no picture, and c gets a
  // free place.
  await clock.advance(30_000)
  expect([shown, rendered]).toEqual([[undefined], ['a', 'b', 'c']])
})

test('no more of a file is read than may be', async () => {
  let cancelled = false
  const endless = () =>
    new ReadableStream({
      // At 64 KiB a piece, the fourth brings the total to 262,144 bytes, past the 196,608 allowed
      // for html.
      pull: (stream) => stream.enqueue(new Uint8Array(64 * 1024)),
      cancel: () => {
        cancelled = true
      },
    })
  // Has no content-length, so only the count kept while reading can stop it.
  const request = vi.fn(async () => new Response(endless()))
  vi.stubGlobal('fetch', request)
  const { signal } = new AbortController()
  const read = vi.fn(async () => undefined)
  await expect(renderDocThumbnail('https://relay/a', 'a.html', signal, read)).rejects.toThrow()
  expect(cancelled).toBe(true)
  // This one states its size, above the limit, and is turned down before its body is read.
  request.mockResolvedValue(new Response('<p>', { headers: { 'content-length': '200000' } }))
  await renderDocThumbnail('https://relay/a', 'a.html', signal, read)
  // Not an http address, so it never gets to fetch; hence two requests below, not three.
  await renderDocThumbnail('file:///a', 'a.html', signal, read)
  expect([read.mock.calls.length, request.mock.calls.length]).toEqual([0, 2])
  // A body can be read only once, so each case needs its own Response.
  request.mockResolvedValue(new Response('<p>'))
  await renderDocThumbnail('https://relay/a', 'a.html', signal, read)
  expect(read).toHaveBeenCalledWith({ name: 'a.html', bytes: new TextEncoder().encode('<p>') }, signal)
})
