/*
 * Drives the session methods of a simulated computer as a phone would and checks their replies.
 * beforeEach gives each test a new TestCaller with a world of its own, so one test may delete or
 * rename conversations without upsetting the next. The synced reads turn a first reply into a
 * cursor, let something change and ask again, so that the second reply holds only the difference.
 * Others page backwards by offset or compare a transcript with its archive.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { TestCaller } from './testCaller.ts'
import { wireHash } from './wireHash.ts'

const id = 'recipe-units'
let phone: TestCaller

beforeEach(() => {
  phone = new TestCaller()
})

/**
 * The part of a reply that a cursor is made from. msgOffset is the place of the first message in
 * the whole transcript, so a window of 80 at offset 120 ends at 200, and that sum is the cursor's
 * n.
 */
interface Window {
  messages: { id: string; role: string; wireHash: string }[]
  msgOffset: number
  msgTotal: number
  revision: number
  storageGeneration: string
}

/** What a phone that holds this window says of itself. */
const cursorOf = ({ messages, storageGeneration, revision, msgOffset }: Window) => ({
  g: storageGeneration,
  r: revision,
  n: msgOffset + messages.length,
  last: messages.at(-1)!.id,
  recent: messages.map((message) => message.wireHash).join(''),
})

const sync = (cursor: object) => phone.ask('sessions.get', { id, tail: 80, lean: 1, sync: cursor })

// Hashes are compared by value, in cursors and in the known pairs of the session list, so another
// algorithm on one side would make everything look changed. The fixed string guards against that.
test('the hash is the one that phones compute', () => expect(wireHash([])).toBe('1mjsfpb3rfi'))

describe('reading a transcript again', () => {
  test('costs nothing when nothing changed', async () => {
    const window = await sync({})
    expect(window).toMatchObject({ sync: { mode: 'reset' }, msgOffset: window.msgTotal - 80 })
    const again = await sync(cursorOf(window))
    expect(again).toMatchObject({ sync: { mode: 'unchanged' }, revision: window.revision })
    expect(again.messages).toBeUndefined()
  })

  test('brings only what is new or different', async () => {
    const window = await sync({})
    await phone.say('出错', { sessionId: id, world: 'code' })
    await phone.ask('sessions.rename', { sessionId: id, title: '换算' })
    const { sync: changes, title, msgTotal } = await sync(cursorOf(window))
    expect(changes).toMatchObject({ mode: 'delta', base: window.msgTotal })
    // The question and its answer are the two new entries. Had the window ended at 100, base would
    // be 100, msgTotal 102 and the places 100 and 101; renaming adds no entry, it only shows in
    // title.
    expect(changes.entries.map(({ at }: { at: number }) => at)).toEqual([msgTotal - 2, msgTotal - 1])
    expect(title).toBe('换算')
  })

  test.each([
    ['generation', { g: 'another' }],
    ['revision', { r: Number.MAX_SAFE_INTEGER }],
    ['truncated', { n: 9999 }],
    ['diverged', { last: 'somebody-else' }],
  ])('starts over after "%s"', async (reason, change) => {
    const window = await sync({})
    // The change is spread last, so it spoils one field of a cursor that is otherwise right, and
    // the reason can come from that field alone.
    const reply = await sync({ ...cursorOf(window), ...change })
    expect(reply.sync).toEqual({ mode: 'reset', reason })
    expect(reply.messages).toHaveLength(80)
  })

  test('a plain read names the revision that the phone has', async () => {
    const { revision } = await phone.ask('sessions.get', { id, tail: 1 })
    // The revision came with a tail of 1 and still fits a tail of 80: it belongs to the session,
    // not to the window.
    expect(await phone.ask('sessions.get', { id, tail: 80, ifRevision: revision })).toEqual({
      unchanged: true,
      revision,
    })
  })
})

test('older pages fit together up to the first message', async () => {
  const window: Window = await phone.ask('sessions.get', { id, tail: 40 })
  let { messages, msgOffset } = window
  // Each page has to end where the held part begins. From offset 100, a page of 60 starts at 40,
  // and the next one can bring only the remaining 40.
  while (msgOffset > 0) {
    const page = await phone.ask('sessions.get', { id, before: msgOffset, limit: 60 })
    expect(page.boundaryMessageId).toBe(messages[0]!.id)
    expect(page.msgOffset + page.messages.length).toBe(msgOffset)
    expect(page.userTurnsBefore).toBe(page.msgOffset / 2)
    messages = [...page.messages, ...messages]
    msgOffset = page.msgOffset
  }
  // The offsets already add up to msgTotal, so a repeated message would mean a missing one and
  // make the set smaller.
  expect(new Set(messages.map((message) => message.id)).size).toBe(window.msgTotal)
  const { turns } = await phone.ask('sessions.get', { id, outline: true })
  expect(turns).toHaveLength(messages.filter(({ role }) => role === 'user').length)
})

test('the archive is read from its end, entries and outline alike', async () => {
  const { total, items } = await phone.ask('sessions.archive', { id, offset: 80, limit: 40, carried: 1 })
  // Forty were asked for from 80 on and ten came, so the archive ends after 90 entries. Its
  // outline then has 45 turns: 30 in the last page, 15 in the first.
  expect(items.map(({ index }: { index: number }) => index)).toEqual([80, 81, 82, 83, 84, 85, 86, 87, 88, 89])
  const last = await phone.ask('sessions.archive', { id, outline: true, limit: 30, carried: 1 })
  const first = await phone.ask('sessions.archive', {
    id,
    outline: true,
    before: last.nextBefore,
    limit: 30,
    carried: 1,
  })
  expect([last.hasMore, first.hasMore]).toEqual([true, false])
  expect(first.turns.length + last.turns.length).toBe(total / 2)
})

test('large bodies stay behind until somebody opens them', async () => {
  const { messages } = await phone.ask('sessions.get', { id: 'notes-search', tail: 80, lean: 1, sync: {} })
  // index is the place in the full content, noted before the other parts drop out, because
  // sessions.block finds a part by message and place.
  const lean = messages.flatMap(
    (message: Window['messages'][0] & { content: { type: string; lean?: object }[] }) =>
      message.content.flatMap((part, index) => (part.lean ? [{ messageId: message.id, index, part }] : [])),
  )
  expect(lean.map(({ part }: { part: { type: string } }) => part.type)).toEqual([
    'reasoning',
    'tool_result',
    'tool_result',
  ])
  for (const { messageId, index, part } of lean) {
    const { block } = await phone.ask('sessions.block', { id: 'notes-search', messageId, index })
    expect(JSON.stringify(block).length).toBeGreaterThan(JSON.stringify(part).length)
    expect(block.lean).toBeUndefined()
  }
})

test('the list of sessions tells only what changed', async () => {
  const rows: { id: string }[] = await phone.ask('sessions.list', { limit: 200 })
  // One pair of id and hash for each row, in the order of the list. The hash of all pairs names
  // the state that a delta builds on, as base shows below.
  const known = rows.map((row) => [row.id, wireHash(row)])
  expect((await phone.ask('sessions.list', { limit: 200, listSync: { known } })).listSync.mode).toBe(
    'unchanged',
  )

  await phone.say('表格', { sessionId: 'website-hero', world: 'code' })
  const { listSync } = await phone.ask('sessions.list', { limit: 200, listSync: { known } })
  expect(listSync).toMatchObject({ mode: 'delta', base: wireHash(known), rows: [{ id: 'website-hero' }] })
  expect(listSync.order[0]).toBe('website-hero')
})

test('a new chat with the assistant leaves the old one readable', async () => {
  const before = await phone.ask('sessions.get', { id: 'workspace-main' })
  // Deleting this session empties it but leaves its id readable; the old messages live on under an
  // id that begins with wsar-.
  await phone.ask('sessions.delete', { id: 'workspace-main', world: 'workspace' })
  const after = await phone.ask('sessions.get', { id: 'workspace-main' })
  expect(after).toMatchObject({ messages: [], msgTotal: 0 })
  expect(phone.told('__sessions__').at(-1)).toMatchObject({
    historyReset: { cutIndex: 0, revision: after.revision },
  })

  const others = await phone.ask('sessions.list', { world: 'workspace' })
  const archived = others.find((row: { id: string }) => row.id.startsWith('wsar-'))
  expect((await phone.ask('sessions.get', { id: archived.id })).messages).toHaveLength(before.msgTotal)
})

test('an old computer answers plainly', async () => {
  phone = new TestCaller({ device: 'pc-laptop' })
  expect(Array.isArray(await phone.ask('sessions.list', { query: '笔记' }))).toBe(true)
  expect(Array.isArray(await phone.ask('queue.list', { sessionId: 'workspace-main', withState: true }))).toBe(
    true,
  )
  await expect(phone.ask('sessions.get', { id, tail: 80, lean: 1, sync: {} })).rejects.toThrow(
    'unknown field lean',
  )
})

test('the welcome speaks the language of the phone until it was seen', async () => {
  const welcome = async () => (await phone.ask('sessions.get', { id: 'workspace-main', tail: 1 })).messages[0]
  await phone.ask('workspace.onboarding.get', { locale: 'en' })
  expect(await welcome()).toMatchObject({
    id: 'workspace-welcome-v1',
    content: [{ text: expect.stringMatching(/^Hello!/) }],
  })
  // Being seen fixes the language: the later request for zh must not alter a text that the user
  // has read.
  await phone.ask('workspace.onboarding.seen', { messageId: 'workspace-welcome-v1' })
  await phone.ask('workspace.onboarding.get', { locale: 'zh' })
  expect((await welcome()).content[0].text).toMatch(/^Hello!/)
})

test('a new topic moves the old one into the archive and keeps its end in mind', async () => {
  const sessionId = 'colleague-mia'
  const { msgTotal, storageGeneration } = await phone.ask('sessions.get', { id: sessionId })
  expect(await phone.ask('sessions.newTopic', { sessionId })).toEqual({ ok: true })
  const after = await phone.ask('sessions.get', { id: sessionId })
  expect(after).toMatchObject({ carriedTotal: 2, messages: [{ carried: true }, { carried: true }] })
  // Cursors carry the generation as g, so those made before the new topic no longer fit and lead
  // to a reset.
  expect(after.storageGeneration).not.toBe(storageGeneration)
  const archive = await phone.ask('sessions.archive', { id: sessionId, offset: 0, limit: 1, carried: 1 })
  expect(archive.total).toBe(msgTotal)
})

test('a summary leaves the transcript as it is and the model less to read', async () => {
  const compact = { sessionId: id, providerId: 'pemberlo-official', model: 'jade-large-3' }
  const { tokensBefore, tokensAfter } = await phone.ask('agent.compact', compact)
  expect(tokensAfter).toBeLessThan(tokensBefore)
  const [summary] = (await phone.ask('sessions.get', { id, tail: 1 })).messages
  expect(summary.compaction).toEqual({ tokensBefore, tokensAfter })
  expect(await phone.ask('agent.compact', { ...compact, sessionId: 'colleague-leo' })).toBeNull()
})

test('models that deliberate tell it in the stream and in what changed since', async () => {
  // Only the second model has a label, so the first is listed by its model name. Agreement in
  // round one ends the run before the limit of three.
  const fusion = { models: [{ model: 'jade-large-3' }, { model: 'lumen-4', label: 'Lumen' }], maxRounds: 3 }
  const window = await sync({})
  expect(await phone.ask('fusion.set', { sessionId: id, fusion })).toEqual({ fusion })
  const events = await phone.say('表格', { sessionId: id, world: 'code' })
  expect(events.findLast(({ type }) => type === 'fusion-end')).toMatchObject({
    status: 'consensus',
    rounds: 1,
  })
  const { fusionRuns, sync: changes } = await sync(cursorOf(window))
  expect(fusionRuns).toMatchObject([
    { createdAt: changes.fusionFrom, models: [{ label: 'jade-large-3' }, { label: 'Lumen' }] },
  ])
})
