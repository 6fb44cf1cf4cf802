/*
 * Checks what the chat keeps on the phone and how it reads that back: the local queue, messages
 * pending in the outbox, cached transcripts, and the readers that bring stored or received data
 * into a form that can be drawn. Stores that are built on the same outbox and the same key stand
 * for several windows or several visits, so a second one learns of a message only through what the
 * first has stored. The readers are given broken input on purpose and have to return something
 * usable or undefined, not throw.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { TranscriptCache } from '../mirror/TranscriptCache.ts'
import { readStreamEvent } from './run/streamEvents.ts'
import { readKeptFile } from './sending/enclosures/KeptFiles.ts'
import { LeavingNotes } from './sending/LeavingNotes.ts'
import { loadLocalQueue, saveChatQueue } from './sending/LocalQueue.ts'
import { PendingInsertStore } from './sending/PendingInsertStore.ts'
import { memoryOutbox, said } from './testComputer.ts'
import { readTranscript } from './transcript/readTranscript.ts'

/**
 * Two of these make 1.8 million characters of base64, which is what takes the queue in the first
 * test over the limit.
 */
const image = { type: 'image', mediaType: 'image/png', dataBase64: 'A'.repeat(900_000) } as const
/**
 * The answers of the other windows when there are none: nobody is at work and nothing was taken
 * over. Tests that need a rival spread this and replace haveTaken.
 */
const alone = { areAtWork: async () => false, haveTaken: () => false, takeFrom: () => {} }

test('a queue that is too long for the storage keeps everything but the bytes of its images', () => {
  const storage = memoryKeyValue()
  const small = { id: 'a', text: 'one', images: [{ ...image, dataBase64: 'AA' }] }
  saveChatQueue(storage, 'q', [small])
  expect(loadLocalQueue(storage, 'q')).toEqual([small])
  const large = {
    id: 'b',
    text: '邮箱 mia@example.org 授权码：abcdefghijklmnop',
    images: [image, image],
    imageRefs: [{ id: 'r1' }] as never,
    inputSource: 'typed' as const,
  }
  // Once the whole is too long, the bytes go from both messages, also from the small one that
  // fitted when it was alone. The imageRefs and the text stay.
  saveChatQueue(storage, 'q', [small, large])
  expect(loadLocalQueue(storage, 'q')).toMatchObject([
    { text: 'one', images: [] },
    { id: 'b', images: [], imageRefs: [{ id: 'r1' }], inputSource: 'typed' },
  ])
  // These letters are from the middle of the code in the text, so the code must not be stored in
  // full.
  expect(storage.get('q')).not.toContain('ijkl')
  // An empty queue removes its key instead of leaving an empty list behind.
  saveChatQueue(storage, 'q', [])
  expect(storage.keys()).toEqual([])
})

// In the third case the JSON is a list, but its entries have a numeric id, no text, or are null.
// Each is dropped by itself, which leaves an empty queue.
test.each([['no JSON'], ['{}'], ['[{"id":1,"text":"x","images":[]},{"id":"a"},null]']])(
  'a stored queue that reads %s is empty',
  (text) => expect(loadLocalQueue(memoryKeyValue({ q: text }), 'q')).toEqual([]),
)

test('what the phone has kept of a message can be drawn, however spoiled it is', () => {
  const picture = { type: 'image', mediaType: 'image/png', dataBase64: 'AA' }
  // The first two entries are no objects and disappear. The third is kept with empty data because
  // its bytes are no string, so two images are left of four.
  const images = [null, 7, { ...picture, dataBase64: 5 }, picture]
  const audio = { type: 'audio', source: '/a.webm', waveform: 'loud', transcription: 3 }
  const kept = JSON.stringify([{ id: 'a', text: 'x', images, audio }])
  expect(loadLocalQueue(memoryKeyValue({ q: kept }), 'q')).toMatchObject([
    { images: [{ dataBase64: '' }, picture], audio: { mediaType: '', waveform: undefined } },
  ])
  // Fields of the wrong type fall back to an empty string, 0 or false as long as the file can be
  // identified; the second file has neither id nor ref and gives undefined.
  const file = { id: 'f', name: { first: 'a' }, size: 'big', bytes: 'none', ref: '/inbox/a.txt' }
  expect([readKeptFile(file), readKeptFile({ name: 'a' })]).toEqual([
    { id: 'f', name: '', type: '', size: 0, isVideo: false, ref: '/inbox/a.txt' },
    undefined,
  ])
})

test('a message that arrived is not shown again, whatever comes late', async () => {
  const store = memoryKeyValue({ k: JSON.stringify([{ id: 'old', text: 'earlier', state: 'sent' }]) })
  const pending = new PendingInsertStore(memoryOutbox(store), 'k', new LeavingNotes(store, 'notes'), alone)
  // Kept before the first load, so loading has to merge: the stored message comes first and the
  // new one isn't overwritten.
  await pending.keep({ id: 'new', text: 'later', state: 'unknown' })
  await pending.load()
  expect(pending.snapshot().items.map(({ id }) => id)).toEqual(['old', 'new'])
  // Both messages are found in the history, but the one marked deliveryUnread doesn't count as
  // shown yet. That is why only 'old' is retired below.
  const history = [
    { ...said('new', 'later'), deliveryUnread: true },
    { ...said('old', 'earlier'), insertedMidRun: true },
  ]
  pending.retireShown((sent) => history.find(({ id }) => id === sent.id))
  expect(pending.snapshot().items.map(({ id }) => id)).toEqual(['new'])
  pending.retire('new')
  // These come after the message was retired. Its id has to be remembered, or a late update or
  // keep would put it on the screen a second time.
  await pending.update({ id: 'new', text: 'later', state: 'sent' })
  await pending.keep({ id: 'new', text: 'later', state: 'sent' })
  expect(pending.snapshot().items).toEqual([])
  await pending.load()
  expect(store.get('k')).toBeUndefined()
})

test('a storage that refuses says so, and shows nothing', async () => {
  const refuse = async () => {
    throw new Error('full')
  }
  const pending = new PendingInsertStore(
    { ...memoryOutbox(), set: refuse },
    'k',
    new LeavingNotes(memoryKeyValue(), 'notes'),
    alone,
  )
  // The failed write is reported as false and not thrown, and without the optimistic option the
  // message isn't shown either.
  expect(await pending.keep({ id: 'a', text: 'x' })).toBe(false)
  expect(pending.snapshot().items).toEqual([])
})

test('a change isn’t safe when another window has taken the message over as it was', async () => {
  let isTaken = false
  const outbox = memoryOutbox()
  const others = { ...alone, haveTaken: () => isTaken }
  const pending = new PendingInsertStore(outbox, 'k', new LeavingNotes(memoryKeyValue(), 'notes'), others)
  await pending.keep({ id: 'a', text: 'x' })
  expect(await pending.update({ id: 'a', text: 'y' })).toBe(true)
  const { set } = outbox
  // The other window takes the message while the write is under way. A check made only before
  // writing would miss that and report the change as stored.
  outbox.set = async (key, value) => {
    isTaken = true
    await set(key, value)
  }
  expect(await pending.update({ id: 'a', text: 'z' })).toBe(false)
})

test('two windows that store messages in the same moment keep both, and each once', async () => {
  const outbox = memoryOutbox()
  const storage = memoryKeyValue()
  // Each store gets an outbox object of its own over the same contents, so the two can't rely on
  // sharing the object to take turns.
  const open = () => new PendingInsertStore({ ...outbox }, 'k', new LeavingNotes(storage, 'notes'), alone)
  const [one, other] = [open(), open()]
  const message = { id: 'a', text: 'x', state: 'unknown' } as const
  one.note(message)
  // A second note for the same id, which must not make a second message of it.
  one.note({ ...message, wasTried: true })
  await Promise.all([one.keep(message), other.keep({ ...message, id: 'b' })])
  expect((await open().everywhere()).map(({ id }) => id)).toEqual(['a', 'b'])
})

test('an earlier visit that puts a message into words doesn’t undo that it was sent since', async () => {
  const [storage, outbox] = [memoryKeyValue(), memoryOutbox()]
  const open = () => new PendingInsertStore(outbox, 'k', new LeavingNotes(storage, 'notes'), alone)
  const spoken = { id: 'a', text: '', state: 'unknown' } as const
  const earlier = open()
  await earlier.keep(spoken)
  const sent = { ...spoken, runId: 'r1', wasTried: true } as const
  await open().keep(sent)
  // This store still knows the message without runId and wasTried. Its update may add the text,
  // but has to leave in place what the other visit stored since.
  await earlier.update({ ...spoken, text: 'hello' })
  const later = open()
  await later.load()
  expect(later.snapshot().items).toEqual([{ ...sent, text: 'hello' }])
})

test('a message that another window had taken over is in sight where its turn begins later', async () => {
  // 'a' counts as taken by another window until the store calls takeFrom, which strikes it from
  // this list.
  let taken = ['a']
  const takeFrom = (ids: readonly string[]) => {
    taken = taken.filter((id) => !ids.includes(id))
  }
  const others = { ...alone, haveTaken: (id: string) => taken.includes(id), takeFrom }
  const notes = new LeavingNotes(memoryKeyValue(), 'notes')
  const pending = new PendingInsertStore(memoryOutbox(), 'k', notes, others)
  const message = { id: 'a', text: 'x', state: 'unknown' } as const
  pending.note(message)
  await pending.keep(message, { optimistic: true })
  expect(pending.snapshot().items).toEqual([message])
})

test('the conversations used last stay in memory, each world with a share of its own', () => {
  const cache = new TranscriptCache(1000)
  const transcript = (text: string) => ({
    record: { id: 's' },
    window: { messages: [said('m', text)], msgOffset: 0, userTurnsBefore: 0 },
    shownCount: 40,
    archiveTotal: 0,
  })
  const keys = ['a|h|code|1', 'a|h|code|2', 'a|h|workspace|1', 'a|h|code|3'] as const
  for (const key of keys.slice(0, 3)) cache.set(key, transcript('x'.repeat(300)))
  // Reading the first makes 'code|2' the one of its world that was used longest ago, so it has to
  // go when 'code|3' comes in. The workspace entry isn't touched by what the code world needs.
  cache.get(keys[0])
  cache.set(keys[3], transcript('x'.repeat(300)))
  expect(keys.map((key) => cache.get(key) !== undefined)).toEqual([true, false, true, true])
})

test('whatever a computer sends, a transcript can be drawn', () => {
  const { messages } = readTranscript({
    id: 's1',
    messages: [
      said('m1', 'one'),
      null,
      { id: 'm2', role: 'robot', content: 'text' },
      { id: 3, content: [1, {}] },
    ],
  })!
  // Four entries go in and four come out, even for null. The pager adds the number of messages to
  // msgOffset to see whether a page fits, so a dropped entry would make a good page look wrong. An
  // unknown role becomes assistant, and plain text becomes one block.
  expect(messages?.map(({ id, role, content }) => [id, role, content.length])).toEqual([
    ['m1', 'user', 1],
    ['', 'assistant', 0],
    ['m2', 'assistant', 1],
    ['', 'assistant', 2],
  ])
  expect(readTranscript(null)).toBeUndefined()
})

// 'constructor' is a name that every plain object inherits, so a reader looked up by type must not
// find that one. The other refused events lack a required field or have content that is no list.
test.each([
  [{ type: 'text-delta', text: 'a' }, true],
  [{ type: 'text-delta' }, false],
  [{ type: 'tool-call', block: { id: 't', input: null } }, true],
  [{ type: 'tool-call', block: {} }, false],
  [{ type: 'message-stop', message: { id: 'a', content: 'text' } }, false],
  [{ type: 'constructor' }, false],
  ['done', false],
])('the event %j is understood: %s', (event, isUnderstood) =>
  expect(readStreamEvent(event) !== undefined).toBe(isUnderstood),
)
