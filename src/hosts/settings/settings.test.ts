/*
 * Checks the readers of records and the stores for memory and persona without a page. Each store
 * gets an ask function that plays the computer, often with the text in a variable that a save
 * changes or a test sets as another device would. Promises held back let answers come late or in
 * the wrong order, and a ManualClock drives the delay of the search where a test depends on it.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { UnconfirmedError } from '#relay/errors.ts'
import { changedElsewhere } from '../hostDrafts.ts'
import { AssistantMemory } from './AssistantMemory.ts'
import { AssistantPersona } from './AssistantPersona.ts'
import {
  type ChannelState,
  readChannels,
  readMemoryListing,
  readPersona,
  silentMinutes,
} from './assistantRecords.ts'

const minute = 60_000
const channel: ChannelState = { id: 'mail', isConnected: true, isExpired: false }

// The limit is 5 minutes and itself still allowed; 7.4 minutes are past it and are told as 7,
// rounded. lastPollAt 0 is a time like others, as only undefined means that none is known.
test.each([
  ['heard a moment ago', 4, undefined],
  ['heard exactly so long ago as may be', 5, undefined],
  ['silent for too long', 7.4, 7],
])('a channel %s', (_, minutes, silent) => {
  expect(silentMinutes({ ...channel, lastPollAt: 0 }, minutes * minute)).toBe(silent)
})

test('broken records take nothing else along, and channels that are off are left out', () => {
  const listing = readMemoryListing({
    entries: [null, { id: 1, text: 'a' }, { id: 'b', text: 'b' }],
    total: 350,
  })
  expect(listing).toMatchObject({ entries: [{ id: 'b', kind: 'fact', isLearned: false }], total: 350 })
  expect(readChannels({ channels: [{ id: 'a', enabled: false, status: 'expired' }, 'x'] })).toEqual([])
  // {} has neither a text nor a known state. Were it read as an empty persona, a save could write
  // over a file nobody has seen.
  expect(readPersona({})).toBeUndefined()
})

/**
 * Takes the place of hostDrafts. Personas made over the same map and id find the same draft, which
 * is how a test plays a later visit.
 */
function drafts() {
  const kept = new Map<string, Readonly<Record<string, string>>>()
  return {
    get: (id: string) => kept.get(id),
    keep: (id: string, draft: Readonly<Record<string, string>>) => void kept.set(id, draft),
    drop: (id: string) => void kept.delete(id),
  }
}

test('what was typed outlives a new reading, the page and a refused save', async () => {
  const kept = drafts()
  const ask = vi.fn(
    async (method: string): Promise<unknown> =>
      method === 'persona.get' ? { text: 'old' } : { ok: false, error: 'too long' },
  )
  const persona = new AssistantPersona(ask, 'a pc', kept)
  await persona.load()
  persona.type('new')
  await persona.load()
  await persona.save()
  expect(persona.snapshot()).toMatchObject({ draft: 'new', saved: { error: 'too long' } })

  const next = new AssistantPersona(ask, 'a pc', kept)
  expect(next.snapshot().draft).toBe('new')
  await next.load()
  // persona.get gets this reply as well from here on; readPersona finds no text in it, which
  // counts as no news, so the saves go ahead.
  ask.mockResolvedValue({ ok: true })
  // save runs as far as its first await at once and has taken new as its text before newer is
  // typed. Afterwards the draft differs from it, so saved stays undefined and a second save is
  // due.
  const saving = next.save()
  next.type('newer')
  await saving
  expect(next.snapshot()).toMatchObject({ draft: 'newer', file: { text: 'new' }, saved: undefined })
  await next.save()
  expect(kept.get('a pc')).toBeUndefined()
})

test('a text of an earlier visit gives way to a newer one of the computer', async () => {
  const kept = drafts()
  let text: string | undefined = 'old'
  const open = async () => {
    const persona = new AssistantPersona(async () => ({ text }), 'a pc', kept)
    await persona.load()
    return persona
  }
  const first = await open()
  first.type('mine')
  expect((await open()).snapshot().draft).toBe('mine')
  text = 'newer'
  // first was typed in on its own visit and keeps its draft through the news. The visit after it
  // has typed nothing, so there the same draft, begun over old, is given up.
  await first.load()
  expect(first.snapshot().draft).toBe('mine')
  expect((await open()).snapshot()).toMatchObject({ draft: undefined, file: { text: 'newer' } })
})

test('what is typed after a save isn’t outdated by that save, with an answer or without', async () => {
  const kept = drafts()
  let text = 'old'
  let answer = async (): Promise<unknown> => ({ ok: true })
  const ask = async (method: string, params: object) => {
    if (method === 'persona.get') return { text }
    text = (params as { text: string }).text
    return answer()
  }
  const open = async () => {
    const persona = new AssistantPersona(ask, 'a pc', kept)
    await persona.load()
    return persona
  }
  for (const end of [answer, async () => Promise.reject(new Error('连接已断开'))]) {
    answer = end
    const persona = await open()
    persona.type('new')
    const saving = persona.save()
    // This draft is kept with word of the text just sent, new. When a later visit finds new on the
    // computer, it is the user's own save and no reason to drop newer.
    persona.type('newer')
    await saving
    expect((await open()).snapshot().draft).toBe('newer')
    kept.drop('a pc')
    text = 'old'
  }
})

test('what another device has saved is read before it is written over, and stays if nothing was typed', async () => {
  const saved: string[] = []
  let text = '严谨'
  const ask = async (method: string, params: object) => {
    if (method === 'persona.get') return { text }
    text = (params as { text: string }).text
    saved.push(text)
    return { ok: true }
  }
  const kept = drafts()
  const persona = new AssistantPersona(ask, 'a pc', kept)
  await persona.load()
  text = '幽默'
  // Nothing was typed, so there is nothing to send: the save ends well without a command, and 幽默
  // stays.
  await persona.save()
  expect([saved, persona.snapshot().saved]).toEqual([[], {}])

  persona.type('多用比喻')
  // The reading before the save finds 幽默, which is neither the text last seen, 严谨, nor the draft.
  // It is shown as news and noted as seen, so the next save, at which it is known, goes through.
  await persona.save()
  expect(saved).toEqual([])
  expect(persona.snapshot()).toMatchObject({
    file: { text: '幽默' },
    draft: '多用比喻',
    isNewer: true,
    saved: { error: changedElsewhere },
  })
  expect(new AssistantPersona(ask, 'a pc', kept).snapshot().draft).toBe('多用比喻')
  await persona.save()
  expect(saved).toEqual(['多用比喻'])
  expect(persona.snapshot()).toMatchObject({ draft: undefined, isNewer: false, saved: {} })

  // Read anew, it isn't news any more.
  persona.type('少用成语')
  text = '简短'
  await persona.discard()
  persona.type('简短，准确')
  await persona.save()
  expect(saved).toEqual(['多用比喻', '简短，准确'])
})

test('what was saved without an answer isn’t taken for another device’s when it is changed once more', async () => {
  let text = '严谨'
  let isDown = false
  const ask = async (method: string, params: object) => {
    if (method === 'persona.save') {
      // True for the first save alone, which changes the text and then throws. persona.get throws
      // as well until isDown is reset, so the persona can't learn what arrived.
      isDown = text === '严谨'
      text = (params as { text: string }).text
    }
    if (isDown) throw new UnconfirmedError('连接已断开')
    return { ok: true, text }
  }
  const persona = new AssistantPersona(ask, 'a pc', drafts())
  await persona.load()
  persona.type('幽默')
  await persona.save()
  isDown = false
  persona.type('幽默，简短')
  // The file now says 幽默, which this persona has sent but not read back. The last text sent is
  // among the known ones, so it isn't news.
  await persona.save()
  expect(text).toBe('幽默，简短')
})

test('whoever goes back to the old text while the new one is being saved has the old one', async () => {
  const persona = new AssistantPersona(
    async (method) => (method === 'persona.get' ? { text: 'old' } : { ok: true }),
    'a pc',
    drafts(),
  )
  await persona.load()
  persona.type('new')
  const saving = persona.save()
  // old equals the file as the persona still knows it, but is kept as a draft, or new would remain
  // once the save has ended.
  persona.type('old')
  await saving
  expect(persona.snapshot()).toMatchObject({ draft: 'old', file: { text: 'new' } })
})

test('what was typed is given up only once the computer’s text is there', async () => {
  let answer = async (): Promise<unknown> => ({ text: 'old' })
  const persona = new AssistantPersona(() => answer(), 'a pc', drafts())
  await persona.load()
  persona.type('mine')
  answer = async () => Promise.reject(new Error('离线'))
  await persona.discard()
  expect(persona.snapshot()).toMatchObject({ draft: 'mine', saved: { error: '读取失败' } })
  answer = async () => ({ text: 'old' })
  // discard remembers the draft it was asked to give up, mine. By the time the text comes the
  // draft is another one, so it is left alone.
  const discarding = persona.discard()
  persona.type('mine since')
  await discarding
  expect(persona.snapshot().draft).toBe('mine since')
  await persona.discard()
  expect(persona.snapshot()).toMatchObject({ draft: undefined, saved: undefined })
})

test('a save whose answer was lost counts, since the computer shows the text', async () => {
  const kept = drafts()
  let text = 'old'
  const persona = new AssistantPersona(
    async (method, params) => {
      if (method === 'persona.get') return { text }
      ;({ text } = params as { text: string })
      throw new Error('连接已断开')
    },
    'a pc',
    kept,
  )
  await persona.load()
  persona.type('new')
  // After the failure save reads the file once more, finds its own draft there and turns the error
  // into a success.
  await persona.save()
  await settled()
  expect(persona.snapshot()).toMatchObject({ draft: undefined, saved: {}, file: { text: 'new' } })
  expect(persona.snapshot().saved?.error).toBeUndefined()
})

test('an answer that was under way during a save doesn’t bring the old text back', async () => {
  let answer = (_: unknown) => {}
  const ask = vi.fn(
    async (method: string): Promise<unknown> => (method === 'persona.get' ? { text: 'old' } : { ok: true }),
  )
  const persona = new AssistantPersona(ask, 'a pc', drafts())
  await persona.load()
  ask.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)))
  const loading = persona.load()
  persona.type('new')
  await persona.save()
  // By now nothing is being saved any more, so isSaving can't tell that this answer is stale; the
  // count of saves, 1 instead of 0, does.
  answer({ text: 'old' })
  await loading
  expect(persona.snapshot().file?.text).toBe('new')
})

test.each([
  ['was read in part', { text: 'begin', truncated: true }],
  ["couldn't be read", { text: '', state: 'unreadable' }],
])('a persona that %s is never written over', async (_, reply) => {
  const ask = vi.fn(async () => reply)
  const persona = new AssistantPersona(ask, 'a pc', drafts())
  await persona.load()
  await persona.save()
  // The one call is the reading by load. save gives up on a locked file before it asks anything.
  expect(ask).toHaveBeenCalledTimes(1)
})

test('a search waits for the last letter, and an answer to an older one is dropped', async () => {
  const clock = new ManualClock()
  const answers = new Map<string, (reply: unknown) => void>()
  const ask = vi.fn(
    (_: string, params: object) =>
      new Promise<unknown>((resolve) => answers.set((params as { query: string }).query, resolve)),
  )
  const memory = new AssistantMemory(ask, clock)
  memory.search('a')
  memory.search('ab')
  await clock.advance(250)
  expect([...answers.keys()]).toEqual(['ab'])
  memory.search('abc')
  await clock.advance(250)
  answers.get('abc')!({ entries: [{ id: '3', text: 'abc' }] })
  // ab is answered last and with nothing; if it counted, the one hit for abc would be gone.
  answers.get('ab')!({ entries: [] })
  await vi.waitFor(() => expect(memory.snapshot().found).toHaveLength(1))
  memory.search('  ')
  expect(memory.snapshot().found).toBeUndefined()
})

test('what is deleted during a search doesn’t come back with its answer', async () => {
  const clock = new ManualClock()
  const answers: ((reply: object) => void)[] = []
  const ask = async (method: string) =>
    method === 'memory.search' ? new Promise((resolve) => answers.push(resolve)) : { entries: [] }
  const memory = new AssistantMemory(ask, clock)
  memory.search('茶')
  await clock.advance(250)
  await memory.delete('1')
  // This answer still holds the deleted entry. Whether the store searches a second time is left
  // open, hence the optional call below.
  answers[0]!({ entries: [{ id: '1', text: '喝茶' }] })
  answers[1]?.({ entries: [] })
  await vi.waitFor(() => expect(memory.snapshot().isSearching).toBe(false))
  expect(memory.snapshot().found).toEqual([])
})

test.each([
  ['has happened', true, true],
  ['has not', false, true],
  ['nobody can tell of', true, false],
])('a deletion without an answer that %s is told as it is', async (_, happens, isBack) => {
  let entries = [{ id: '1', text: '喝茶' }]
  let isThere = true
  let isLineBack = false
  // The deletion throws in all three cases; what differs is whether the entry goes and whether
  // later readings are answered. It counts as done if a reading shows the entry gone; with no
  // reading it is reported as failed and the old list of one stays.
  const ask = async (method: string) => {
    if (method === 'memory.delete') {
      if (happens) entries = []
      isThere = isBack
      isLineBack = true
    } else if (isLineBack) {
      // Then the page reads them, too.
      isLineBack = false
      void memory.load()
    }
    if (method === 'memory.delete' || !isThere) throw new UnconfirmedError('电脑端无响应（可能离线）')
    return { entries }
  }
  const memory = new AssistantMemory(ask)
  await memory.load()
  const isDone = await memory.delete('1').then(
    () => true,
    () => false,
  )
  expect([isDone, memory.snapshot().listing?.entries.length]).toEqual(
    happens && isBack ? [true, 0] : [false, 1],
  )
})

test('a search that failed is made again with the next reading, and a late failure hides nothing', async () => {
  const clock = new ManualClock()
  const searches: { find: (reply: object) => void; fail: (cause: Error) => void }[] = []
  const ask = async (method: string) =>
    method === 'memory.search' ? new Promise((find, fail) => searches.push({ find, fail })) : { entries: [] }
  const memory = new AssistantMemory(ask, clock)
  memory.search('茶')
  await clock.advance(250)
  searches[0]!.fail(new Error('超时'))
  await vi.waitFor(() => expect(memory.snapshot().found).toBeNull())
  // searches[1] comes from searchAgain and searches[2] from load, which repeats a failed search.
  // The later one is answered first, so the failure of the earlier must not set found to null
  // again.
  const again = memory.searchAgain()
  await memory.load()
  searches[2]!.find({ entries: [{ id: '1', text: '喝茶' }] })
  await vi.waitFor(() => expect(memory.snapshot().found).toHaveLength(1))
  searches[1]!.fail(new Error('超时'))
  await again
  expect(memory.snapshot().found).toHaveLength(1)
})
