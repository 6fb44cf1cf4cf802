/*
 * Runs `SessionMirror` on the web backend over a fake IndexedDB. Helpers build windows from places
 * in a transcript, and a wrapper around the backend logs each put, so that tests can check both
 * what is read back and how little is written. Covered are chunks, revisions, cuts of the
 * transcript, live turns, masked passwords, size limits and the telling of listeners.
 */
import 'fake-indexeddb/auto'
import { describe, expect, test, vi } from 'vitest'
import { randomId } from '#platform/randomId.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { type MirrorBackend, mirrorRecordCap } from './MirrorBackend.ts'
import { mirrorScope, onMirrorWrite, SessionMirror } from './SessionMirror.ts'
import type { TranscriptWindow } from './transcriptWindow.ts'
import { WebMirrorBackend } from './WebMirrorBackend.ts'

/**
 * Even places are the user's, which is what `windowOf` relies on to count earlier user turns:
 * before place 7 come 0, 2, 4 and 6, and 7 / 2 rounded up is 4.
 */
const message = (place: number, text = `text ${place}`): SessionMessage => ({
  id: `m${place}`,
  role: place % 2 === 0 ? 'user' : 'assistant',
  content: [{ type: 'text', text }],
})

/** The messages from one place of the transcript to another. */
const windowOf = (from: number, to: number, others: Partial<TranscriptWindow> = {}): TranscriptWindow => ({
  id: 's',
  revision: 1,
  messages: Array.from({ length: to - from }, (_, i) => message(from + i)),
  msgOffset: from,
  userTurnsBefore: Math.ceil(from / 2),
  ...others,
})

/** A mirror of its own, whose writes are noted as "kind id". */
function mirrorWithLog() {
  // The random key keeps the data of each test apart although they share one fake database.
  const store = new WebMirrorBackend(randomId(), Date.now)
  const log: string[] = []
  const backend: MirrorBackend = {
    head: (...args) => store.head(...args),
    getGuarded: (...args) => store.getGuarded(...args),
    put(kind, id, ...args) {
      // Noted before the store is asked, so the log holds the order of the calls, including those
      // the store may turn away.
      log.push(`${kind} ${id}`)
      return store.put(kind, id, ...args)
    },
    remove: (...args) => store.remove(...args),
    removeByPrefix: (...args) => store.removeByPrefix(...args),
    clearLive: (...args) => store.clearLive(...args),
    removeScopes: (...args) => store.removeScopes(...args),
  }
  // Another mirror on the same backend acts like a restart: the stored records are there, but what
  // the first one remembered in memory is not.
  const open = () => new SessionMirror(mirrorScope('me', 'host', 'code'), backend)
  return { mirror: open(), reopen: open, backend, log }
}

const textsOf = (window: TranscriptWindow | undefined) => window?.messages?.map(({ id }) => id)

describe('a session', () => {
  test.each([
    ['200 messages', 0, 200, [3, 4], 120],
    ['210 messages', 0, 210, [3, 4, 5], 160],
    ['a few messages far from the start', 7, 37, [0], 7],
    ['a window that begins within a chunk', 7, 107, [0, 1, 2], 40],
    ['no messages', 12, 12, [], 12],
  ])('of %s is kept in chunks and read from its end', async (_, from, to, chunks, readFrom) => {
    const { mirror, log } = mirrorWithLog()
    await mirror.writeSession(windowOf(from, to, { title: 'Title' }))
    // The header comes last because it makes the chunks count. Chunk n begins at place 40 × n, and
    // reading joins only the last two: of 210 messages chunks 3 to 5 are put, but the window read
    // back starts with chunk 4, at place 160.
    expect(log).toEqual([...chunks.map((place) => `session_chunk s#${place}`), 'session s'])
    expect(await mirror.readSession('s')).toMatchObject(windowOf(readFrom, to, { title: 'Title' }))
  })

  test('writes only the chunks that changed, and none that left the window stays', async () => {
    const { mirror, backend, log } = mirrorWithLog()
    await mirror.writeSession(windowOf(0, 100))
    log.length = 0
    // The first write ended in chunk 2 with places 80 to 99. Now that chunk grows to 119 and chunk
    // 3 begins, so these two are put, while chunk 0 has left the kept part and is removed.
    await mirror.writeSession(windowOf(0, 125, { revision: 2 }))
    expect(log).toEqual(['session_chunk s#2', 'session_chunk s#3', 'session s'])
    expect(await backend.head('session_chunk', 's#0')).toBeUndefined()
  })

  test('starts afresh after a write that failed half-way', async () => {
    const { mirror, backend, log } = mirrorWithLog()
    await mirror.writeSession(windowOf(0, 70))
    // Chunk 0 is the same in both writes, so the put that fails is that of chunk 1. The header is
    // never reached, and the stored revision stays 1.
    const put = vi.spyOn(backend, 'put').mockRejectedValueOnce(new Error('disk full'))
    await expect(mirror.writeSession(windowOf(0, 75, { revision: 2 }))).rejects.toThrow('disk full')
    expect(await mirror.sessionRevision('s')).toBe(1)
    put.mockRestore()
    log.length = 0
    await mirror.writeSession(windowOf(0, 75, { revision: 2 }))
    // Chunk 0 is put again although its text hasn't changed: the failed write had already dropped
    // the record of what is stored.
    expect(log).toEqual(['session_chunk s#0', 'session_chunk s#1', 'session s'])
  })

  test('takes the same revision again, an older one never', async () => {
    const { mirror } = mirrorWithLog()
    await mirror.writeSession(windowOf(0, 3, { revision: 5 }))
    await mirror.writeSession(windowOf(0, 4, { revision: 5 }))
    // Turned away without an error, since 4 is below the stored 5; an equal revision, as in the
    // write before, replaces what is there.
    await mirror.writeSession(windowOf(0, 2, { revision: 4 }))
    expect(textsOf(await mirror.readSession('s'))).toHaveLength(4)
  })

  test.each([
    ['counts its changes anew', (mirror: SessionMirror) => mirror.invalidateSession('s', 9), true],
    ['is another one under the same id', (mirror: SessionMirror) => mirror.deleteSession('s'), false],
  ])('of a computer that %s is kept, whatever its revision', async (_, before, startsOver) => {
    const { mirror } = mirrorWithLog()
    await mirror.writeSession(windowOf(0, 5, { revision: 12 }))
    // Sets a floor of 9 but keeps the stored copy, as 12 isn't older. Floor and stored revision
    // would each refuse the coming revision 3; both `startsOver` and `deleteSession` forget the
    // two together.
    await mirror.invalidateSession('s', 9)
    await before(mirror)
    await mirror.writeSession(windowOf(0, 2, { revision: 3 }), { startsOver })
    expect(textsOf(await mirror.readSession('s'))).toEqual(['m0', 'm1'])
    await mirror.writeSession(windowOf(0, 3, { revision: 4 }))
    expect(textsOf(await mirror.readSession('s'))).toHaveLength(3)
  })

  test('is dropped when it is too long to keep', async () => {
    const { mirror } = mirrorWithLog()
    await mirror.writeSession(windowOf(0, 3))
    // The text alone reaches the cap, so its JSON exceeds it. When the last chunk can't be kept
    // the whole session goes, including the copy of revision 1, rather than leaving an outdated
    // one.
    const messages = [message(0, 'x'.repeat(mirrorRecordCap))]
    await mirror.writeSession(windowOf(0, 1, { revision: 2, messages }))
    expect(await mirror.readSession('s')).toBeUndefined()
  })

  test('carries the length of the archive on while the transcript is the same', async () => {
    const { mirror, reopen } = mirrorWithLog()
    await mirror.writeSession(windowOf(0, 3, { archiveTotal: 12, storageGeneration: 'a' }))
    // This mirror has no total in memory and the next window brings none, so 12 has to come from
    // the stored header. With generation `b` the transcript is another one and the total is
    // dropped.
    const later = reopen()
    await later.writeSession(windowOf(0, 4, { revision: 2, storageGeneration: 'a' }))
    expect((await later.readSession('s'))?.archiveTotal).toBe(12)
    await later.writeSession(windowOf(0, 4, { revision: 3, storageGeneration: 'b' }))
    expect(await later.readSession('s')).not.toHaveProperty('archiveTotal')
  })

  test('that was spoiled costs only the fields that can’t be read', async () => {
    const { mirror } = mirrorWithLog()
    const odd = {
      title: { zh: '标题' },
      cwd: 5,
      model: ['m'],
      colleague: { name: null, kind: 'oa' },
      colleagueId: {},
      storageGeneration: 7,
      fusionRuns: 'none',
      todos: {},
      messages: [{ ...message(0), model: { id: 'm' } }],
    }
    // The cast gets the wrong types past the compiler; they are sorted out by the time the session
    // is read.
    await mirror.writeSession(windowOf(0, 1, odd as object))
    const { title, cwd, model, colleagueId, storageGeneration, todos, ...kept } = (await mirror.readSession(
      's',
    ))!
    // `toEqual` takes an undefined property for a missing one, so this holds when none of these
    // fields came back.
    expect({ title, cwd, model, colleagueId, storageGeneration, todos }).toEqual({})
    expect(kept).toMatchObject({ id: 's', colleague: { kind: 'oa' }, fusionRuns: [] })
    expect(kept.messages).toEqual([message(0)])
  })

  test('keeps no password of a mailbox', async () => {
    const { mirror } = mirrorWithLog()
    const messages = [message(0, '邮箱 ann@example.org 授权码 abcd1234efgh')]
    await mirror.writeSession(windowOf(0, 1, { messages }))
    expect(JSON.stringify(await mirror.readSession('s'))).not.toContain('abcd1234efgh')
    // The masking must work on a copy, as the caller's messages are still in use.
    expect(JSON.stringify(messages)).toContain('abcd1234efgh')
  })
})

describe('a cut of the transcript', () => {
  const live = { sessionId: 's', eventSeq: 1, updatedAt: 1, live: { blocks: [] } }

  test('refuses what was on its way, and takes what comes after it', async () => {
    const { mirror } = mirrorWithLog()
    // Started without waiting in between. Tasks run only after this array is built, but
    // `invalidateSession` raises the floor and the live epoch at once, so the two earlier writes
    // find themselves outdated when their turn comes.
    const operations = [
      mirror.writeSession(windowOf(0, 9, { revision: 4 })),
      mirror.writeLive({ ...live, runId: 'old' }),
      mirror.invalidateSession('s', 5, 'new'),
    ]
    await Promise.all(operations)
    expect(await mirror.readSession('s')).toBeUndefined()
    expect(await mirror.readLive('s')).toBeUndefined()

    // Revision 4 is still below the floor of 5, while 5 itself passes. The live write takes its
    // epoch after the cut and is therefore valid.
    await Promise.all([
      mirror.writeSession(windowOf(0, 9, { revision: 4 })),
      mirror.writeSession(windowOf(0, 2, { revision: 5 })),
      mirror.writeLive({ ...live, runId: 'new' }),
    ])
    expect(textsOf(await mirror.readSession('s'))).toEqual(['m0', 'm1'])
    expect(await mirror.readLive('s')).toEqual({ ...live, runId: 'new' })
  })

  test.each([
    ['r1', true],
    ['r2', false],
    [undefined, false],
  ])('keeps the live turn only of the run that goes on (%s)', async (keepRunId, stays) => {
    const { mirror } = mirrorWithLog()
    await mirror.writeLive({ ...live, runId: 'r1' })
    // Without a run to keep, no stored id matches, so the live turn is cleared as well.
    await mirror.invalidateSession('s', 5, keepRunId)
    expect(Boolean(await mirror.readLive('s'))).toBe(stays)
  })
})

describe('a live turn', () => {
  const record = { sessionId: 's', runId: 'r', eventSeq: 3, updatedAt: 8 }

  test('goes once the transcript holds it', async () => {
    const { mirror } = mirrorWithLog()
    await mirror.writeLive(record)
    // The window is stored, but the live turn belongs to run `r` and stays. The second commit has
    // the same revision, which is accepted, and names the right run.
    await mirror.commitSession(windowOf(0, 2), 'another')
    expect(await mirror.readLive('s')).toEqual(record)
    await mirror.commitSession(windowOf(0, 2), 'r')
    expect(await mirror.readLive('s')).toBeUndefined()
  })

  test('keeps no password of a mailbox that the user told in the middle of it', async () => {
    const { mirror } = mirrorWithLog()
    const text = '邮箱 ann@example.org 授权码 abcd1234efgh'
    const blocks = [{ kind: 'user', id: 'm', text, unread: false } as const]
    await mirror.writeLive({ ...record, live: { blocks } })
    const kept = await mirror.readLive('s')
    expect(kept?.live?.blocks).toMatchObject([{ id: 'm', text: '邮箱 ann@example.org 授权码 •••' }])
    expect(blocks[0]?.text).toBe(text)
  })

  test('that is too long keeps the end of its text', async () => {
    const { mirror } = mirrorWithLog()
    // Longer than the cap, so only the last 65,536 characters are kept: 65,533 times `x` and then
    // `end`.
    await mirror.writeLive({ ...record, text: `${'x'.repeat(mirrorRecordCap)}end` })
    const kept = await mirror.readLive('s')
    expect(kept).toMatchObject(record)
    expect(kept?.text).toHaveLength(65_536)
    expect(kept?.text?.endsWith('xend')).toBe(true)
  })

  test('is written anew after the phone was set back', async () => {
    const { mirror, backend } = mirrorWithLog()
    await mirror.writeLive(record)
    // With the clock at 1000 its live revisions start at 1,000,000, far below the stored one. The
    // read that follows lifts the counter to the stored revision; without it the backend would
    // refuse the write as older.
    const setBack = new SessionMirror(mirrorScope('me', 'host', 'code'), backend, () => 1000)
    await setBack.readLive('s')
    await setBack.writeLive({ ...record, eventSeq: 4 })
    expect((await setBack.readLive('s'))?.eventSeq).toBe(4)
  })
})

test('the list of an earlier loading never replaces a later one', async () => {
  const { mirror } = mirrorWithLog()
  // Both numbers are taken before anything is written, and the writes then happen in reverse, as
  // when the first loading answers late.
  const [first, second] = [mirror.nextListGeneration(), mirror.nextListGeneration()]
  await mirror.writeList([{ id: 'b' }], second)
  await mirror.writeList([{ id: 'a' }], first)
  expect(await mirror.readList()).toEqual([{ id: 'b' }])
  // A list that is too long removes the stored one instead of leaving it to look current.
  await mirror.writeList(['x'.repeat(mirrorRecordCap)], mirror.nextListGeneration())
  expect(await mirror.readList()).toBeUndefined()
})

test('each account, computer and world has one mirror, which tells of its writes', async () => {
  expect(mirrorScope('', undefined, 'code')).toEqual({
    account: expect.stringMatching(/^anonymous-./),
    host: 'unknown-host',
    world: 'code',
  })
  const scope = mirrorScope('ann', 'host', 'code')
  const onWrite = vi.fn()
  const stop = onMirrorWrite(scope, onWrite)
  // The copied scope finds the same mirror, because mirrors are looked up by the scope's values
  // and not by the object.
  await SessionMirror.forScope({ ...scope }).writeSession(windowOf(0, 1))
  await SessionMirror.forScope({ ...scope, account: 'bob' }).writeSession(windowOf(0, 1))
  stop()
  // Would be told as well, but the listener is gone by now; together with the write for `bob`,
  // which has its own mirror, that leaves one call.
  await SessionMirror.forScope(scope).deleteSession('s')
  expect(onWrite).toHaveBeenCalledTimes(1)
})
